#pragma once

// Called at start-up: tells the rooms below how files from outside are read.
void registerImport();
