#pragma once

#include "core/samples/PKDataFrameList.h"

// Whole channels as flat arrays, row by row.

// Whether a sensor fills the channel: neither time and distance, nor what the workout computes for itself.
bool isSensorChannel(std::string_view name);

// The frame that holds values of the channel. Null where there are none: head units also write the channels
// of sensors that nobody has.
PKDataFrame* findRecorded(const PKDataFrameList&, std::string_view channel);

// Whether a frame holds more than time and distance. Heart beats, which come with a row each, do not count.
bool hasSensorSamples(const PKDataFrame&);

// Up to this speed an athlete on land stands still.
inline constexpr double standingOnLand = 1;

// Which speed a row of more than a few seconds has: what its distance says, or that of the sample at its end.
enum class LongRows { ByDistance, AsRecorded };

// The recordings as all computations see them. The speed follows from distance and time where none has a
// value, where it stands at 0 while the distance grows, in long rows, and in open water. Such speeds are
// never stored.
PKDataFrameList withSpeed(
    const PKDataFrameList&, std::string_view sportGroup, LongRows = LongRows::ByDistance);

// A distance or a position that changes faster has jumped.
inline constexpr double jumpSpeed = 144;

// Raise it when the same samples come to give other metrics. Stored workouts are then measured again.
inline constexpr uint32_t metricRulesVersion = 11;

// Changes with every recorded sample, and with the sport.
std::string recordingStamp(const PKDataFrameList&, std::string_view sport);

// How long each row lasted. A row's time is its end; rows without a time lasted nothing.
std::vector<double> rowDurations(const PKDataFrame&);

// The first row of a stretch. A row at 0 s, as TCX files have one, goes with the recording's first second: it
// holds the position of her door.
uint32_t firstRowAfter(const PKVector& time, double start);

// Which rows hold more than time and distance. The others are pauses of the recording.
std::vector<bool> recordedRows(const PKDataFrame&);

// A channel at the rows of a frame, whichever frame recorded it. Empty when none did.
std::vector<double> valuesAtRows(const PKDataFrameList&, const PKDataFrame& rows, std::string_view channel);
// The same for values that no frame holds: those computed for the rows of the first frame.
std::vector<double> valuesAtRows(
    const PKDataFrame& computedFor, const PKDataFrame& rows, std::vector<double> values);
