#pragma once

// Lets every room tell the lower ones of its documents, classes and hooks. Once the application object is
// there.
void registerRooms();
