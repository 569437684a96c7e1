#pragma once
// One run of the random window test. It opens a definition and performs random operations, while the owner interferes from inside its
// notifications. After each step every window must look as it does when it is painted afresh.

#include <string>

#include "include/kqvm80.h"
#include "platform/testing/seededruns.h"
#include "vantile/window/testing/randomoperations.h"

namespace vn {

// Where the windows of a session are. Neighbours are children of one top-level window, in which they overlap.
enum class RandomWindows { apart, neighbours };

// The rows are retrieved from `database`, and all changes to it are rolled back. A fault fails the current test, with the definition and
// all steps in the message. A single run also prints the notifications, and saves pictures that differ in the temporary folder.
void runRandomSession(const std::string& definition, VmTransaction* database, platform::RandomSource& random,
                      RandomWindows arrangement = RandomWindows::apart);

// Opens the definition in two windows, brings the first into `state`, and performs `operation` there once, with random values. Afterwards
// the window must look as it does when it is painted afresh and when it is replaced by a copy that was saved and loaded, and an update must
// leave the database with the rows of the window. The rest is as in runRandomSession.
//
// Returns the rows after the operation and the message boxes that it has shown, as a text. With the same seed it is the same in all states
// that keep the rows.
std::string runOperationInState(const std::string& definition, VmTransaction* database, const RandomOperation& state,
                                const RandomOperation& operation, platform::RandomSource& random);

}  // namespace vn
