#pragma once

// Waits until no queued job is left, and every document that jobs changed is up to date and saved.
void waitUntilIdle();
bool isProgramIdle(); // whether there is nothing to wait for
