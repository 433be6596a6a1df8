/*
 * Which directions a sync may change; both are off until set.
 */
#pragma once

struct SyncPermissions {
    bool upload = false;
    bool download = false;
};
