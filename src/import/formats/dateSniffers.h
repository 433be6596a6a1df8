#pragma once

class PKDateTime;
class PKReader;

// The start of the workout in a file, without making a workout of the rest; false when the file does not
// tell.
bool factorLogWorkoutDateTime(PKReader&, PKDateTime&);
bool jsonWorkoutDateTime(PKReader&, PKDateTime&);
bool pwxWorkoutDateTime(PKReader&, PKDateTime&);
bool srmWorkoutDateTime(PKReader&, PKDateTime&);
bool tcxWorkoutDateTime(PKReader&, PKDateTime&);
