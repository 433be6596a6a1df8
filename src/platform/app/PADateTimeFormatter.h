#pragma once

#include "core/time/PKDateTimeFormatter.h"

class PADateTimeFormatter : public PKDateTimeFormatter {
public:
    std::string format(const PKDateTime&, std::string_view pattern) override;
    std::string formatDayAndMonth(const PKDate&, bool isShort) override;

private:
    // A column of dates is written by one pattern.
    std::string _pattern;
    std::vector<Token> _tokens;
    bool _hasDay = false;
};
