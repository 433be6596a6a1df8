#pragma once

#include "core/time/PKDateTimeFormatter.h"

class PADateTimeFormatter : public PKDateTimeFormatter {
public:
    std::string format(const PKDateTime&, std::string_view pattern) override;
    std::string formatDayAndMonth(const PKDate&, bool isShort) override;

private:
    // The last pattern: all dates of a column share it.
    std::string _pattern;
    std::vector<Token> _tokens;
    bool _hasDay = false;
};
