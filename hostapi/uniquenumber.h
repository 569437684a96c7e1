#pragma once
// Numbers that identify something for as long as the process runs.

namespace vm {

// Returns a positive number that no earlier call has returned. The first one is random, so that the numbers of two processes differ.
int uniqueNumber();

}  // namespace vm
