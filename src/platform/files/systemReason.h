#pragma once

#include <cerrno>
#include <cstring>
#include <string>

// What an error number of the system means, for a person to read. Of a full disk the system says that no
// space is left on the device: next to a watch that reads as if the watch were full, and people would delete
// rides from it.
inline std::string systemReason(int error)
{
    return error == ENOSPC ? "The disk is full." : std::strerror(error);
}
