#pragma once

// The threads that others make by name, and the dialogs that they open through hooks.
void registerOnline();
