#pragma once

// Lets devices and links to charts find their way in.
void registerImportDialogs();
