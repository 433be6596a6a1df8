#pragma once

#include <cerrno>

// Whether that error of flock means that another program has the lock, and not that the disk knows no locks.
// Windows and Samba shares say EACCES.
inline bool isLockTaken(int error)
{
    return error == EWOULDBLOCK || error == EACCES;
}
