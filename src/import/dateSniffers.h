#pragma once

class PKDateTime;
class PKReader;

// The start of the workout in a file, without reading the rest of it; false when the file does not tell.
bool pwxWorkoutDateTime(PKReader&, PKDateTime&);
bool tcxWorkoutDateTime(PKReader&, PKDateTime&);
