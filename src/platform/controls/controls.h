#pragma once

// The peers that widgets make by name, a class for each in a file of its own.
void registerControls();
