/*
 * Keeps each setting as a sorted map from day number to value, where a value holds until the next
 * day in the map. Look-ups find the step in force, set() and remove() change single steps, and
 * encode() and decode() turn the whole into bytes and back. decode() stores through set(), so
 * values read from bytes meet the same checks as new ones.
 */
#include "athlete/PKDatedValues.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"

#include <algorithm>

double PKDatedValues::valueOn(std::string_view key, const PKDate& date, bool exact) const
{
    const auto setting = _settings.find(key);
    if (setting == _settings.end())
        return missingValue;
    // This is the first step after the day, so the one before it is in force. With steps on days
    // 100 and 200, day 150 finds 200 and goes back to 100; day 99 finds 100, which has nothing
    // before it.
    const auto next = setting->second.upper_bound(date.dayNumber());
    if (next == setting->second.begin())
        return missingValue;
    const auto& [day, value] = *std::prev(next);
    return exact && day != date.dayNumber() ? missingValue : value;
}

PKAthleteValues PKDatedValues::valuesOn(const PKDate& date) const
{
    PKAthleteValues values;
    for (const auto key : AthleteSetting::dated)
        *values.forSetting(key) = valueOn(key, date);
    return values;
}

PKDataFrame PKDatedValues::steps(std::string_view key) const
{
    std::vector<double> days, values;
    // For an unknown setting the frame still gets both vectors, with no rows.
    if (const auto setting = _settings.find(key); setting != _settings.end())
        for (const auto& [day, value] : setting->second) {
            days.push_back(day);
            values.push_back(value);
        }
    PKDataFrame frame;
    frame.addVector(Attribute::date, PKVector(std::move(days)));
    frame.addVector(key, PKVector(std::move(values)));
    return frame;
}

bool PKDatedValues::set(std::string_view key, const PKDate& date, double value)
{
    // The look-up is exact, so a value equal to the one in force from an earlier day is still
    // stored as a step of its own, and stays when the earlier one is removed.
    if (isMissingValue(value) || !std::isfinite(value) || valueOn(key, date, true) == value)
        return false;
    _settings[std::string(key)][date.dayNumber()] = value;
    return true;
}

bool PKDatedValues::remove(std::string_view key, const PKDate& date)
{
    const auto setting = _settings.find(key);
    // A setting that loses its last step stays as an empty map, which valueOn() treats like an
    // unknown one.
    return setting != _settings.end() && setting->second.erase(date.dayNumber());
}

bool PKDatedValues::fillDefaults()
{
    constexpr std::pair<std::string_view, double> defaults[] = {
        { AthleteSetting::weight, 70 },
        { AthleteSetting::height, 1.72 },
        { AthleteSetting::sftp, 250 },
        { AthleteSetting::mhr, 180 },
        { AthleteSetting::thr, 160 },
        { AthleteSetting::tpace, 4.66 },
        { AthleteSetting::tswimpace, 2 },
        { AthleteSetting::tcadence, 90 },
    };
    const PKDate firstDay(1980, 1, 1);
    bool isChanged = false;
    // Only a missing step of the first day is filled in, so a second call changes nothing.
    for (const auto& [key, value] : defaults)
        if (isMissingValue(valueOn(key, firstDay, true)))
            isChanged |= set(key, firstDay, value);
    return isChanged;
}

void PKDatedValues::encode(PKEncoder& encoder) const
{
    for (const auto& [key, steps] : _settings) {
        PKEncoder& setting = encoder.addObject(Field::mapEntry);
        setting.encodeString(Field::key, key);
        // Each day comes right before its value, and the key before them all. decode() needs this
        // order, as it stores a value under the key and day it read last.
        for (const auto& [day, value] : steps) {
            setting.encodeVarint(Field::dayNumber, day);
            setting.encodeDouble(Field::value, value);
        }
    }
}

void PKDatedValues::decode(std::string_view bytes)
{
    // The bytes replace the settings and are not merged with them.
    _settings.clear();
    PKDecoder settings(bytes);
    while (settings.readNext()) {
        std::string key;
        PKDate date;
        PKDecoder setting(settings.valueSpan());
        while (setting.readNext())
            if (setting.fieldNumber() == Field::key)
                key = setting.stringValue();
            else if (setting.fieldNumber() == Field::dayNumber)
                date = PKDate(setting.unsignedValue());
            else if (setting.fieldNumber() == Field::value)
                set(key, date, setting.doubleValue());
    }
}
