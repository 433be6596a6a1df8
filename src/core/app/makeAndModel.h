#pragma once

#include <string>
#include <string_view>

// "Garmin EDGE520", or the make alone: the newest models have no name yet.
inline std::string makeAndModel(std::string_view make, std::string_view model)
{
    std::string text(make);
    if (!make.empty() && !model.empty())
        text += ' ';
    return text.append(model);
}
