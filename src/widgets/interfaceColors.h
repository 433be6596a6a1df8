#pragma once

// Indices into the table of interface colours, for PKApp::paletteColor. These numbers must not change: the
// two appearances, or a file of the user's, fill the table line by line.
namespace InterfaceColor {
inline constexpr int text = 0;
inline constexpr int selectedText = 1;
inline constexpr int disabledText = 2;
inline constexpr int hoverText = 3;
inline constexpr int disabledLabel = 4;
inline constexpr int error = 6;

// In entries and lists
inline constexpr int fieldText = 7;
inline constexpr int faintFieldText = 8; // placeholders, and what cannot be edited
inline constexpr int selectedFieldText = 9;

// Backgrounds
inline constexpr int view = 12;
inline constexpr int alternateRow = 13; // every second row of a report
inline constexpr int selection = 14;
inline constexpr int dialog = 15;
inline constexpr int field = 16;
inline constexpr int accentedField = 17;
inline constexpr int selectedField = 18;
inline constexpr int bar = 19;

inline constexpr int tabLine = 20;
inline constexpr int menuHighlight = 21;
inline constexpr int barEdge = 24;
inline constexpr int rule = 25; // also header lines and the grip of a splitter
inline constexpr int busyText = 26;

// Charts
inline constexpr int chartAxis = 27; // also the labels of ticks and ranges
inline constexpr int chartCursor = 28;
inline constexpr int chartHighlight = 29; // lies over a selected range

// How a figure stands to its limits, or a workout to its plan
inline constexpr int alert = 30;
inline constexpr int warning = 31;
inline constexpr int good = 32;

// Tracks on the map
inline constexpr int workoutTrack = 33;
inline constexpr int rangeTrack = 34;
inline constexpr int selectionTrack = 35;
} // namespace InterfaceColor
