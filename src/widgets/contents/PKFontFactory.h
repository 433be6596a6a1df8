#pragma once

#include "widgets/contents/PKFont.h"

#include <map>
#include <mutex>
#include <tuple>

// Hands out fonts by size (percent of the interface font) and look. Chart threads ask as well as widgets.
class PKFontFactory : public PKObject {
public:
    const PKFont* font(float percent, bool bold, bool italic, bool monospaced);

protected:
    virtual std::unique_ptr<PKFont> createFont(float percent, bool bold, bool italic, bool monospaced) = 0;

private:
    std::mutex _mutex;
    std::map<std::tuple<long, bool, bool, bool>, std::unique_ptr<PKFont>> _fonts;
};
