#pragma once

// Opens the library that the settings name, or else the newest one in Documents, and locks it. One that is
// not there or does not open is never passed over: the user points at it, or asks for a new one. False when
// the program is to end instead. Without a library there is no home document afterwards.
[[nodiscard]] bool openLibrary();
