// What a process leaves behind that is killed in the middle of its work.
#pragma once

#include <functional>

// Repeats the step in a child process and kills it: after some steps, and then a little later from round to round. The
// step answers false when it has failed, which ends the test. No other threads may run at the call.
void RepeatAndKill(int round, const std::function<bool()>& step);

// Does the work in a child process and kills it before its system call of that number, from 1, that changes a file.
// False when the work has ended before, which must have succeeded.
bool KillBeforeWrite(int number, const std::function<bool()>& work);
