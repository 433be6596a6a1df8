#pragma once

// Until no job of the application's queue is left, and every document that they changed is up to date and
// saved.
void waitUntilIdle();
bool isProgramIdle(); // whether that is so now
