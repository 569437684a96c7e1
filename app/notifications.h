#pragma once
// Receives the notifications of the open Vantile: it collects database errors, connects on demand, shows progress on a terminal, and
// implements --notifications.

#include <functional>
#include <string>

#include "include/kqvne80.h"

namespace app {

// Makes this module the owner of the window's notifications. `connect` gives the Vantile a connection as soon as it needs one, for example
// for a nested report beside stored rows. It may throw Failure.
void watchNotifications(VnWindow window, std::function<void()> connect);

// Throws the Failure of `connect` if there has been one since the last call.
void requireConnection();

// From now on every notification is logged to standard error.
void logNotifications();

// Sets a function that is called for each notification, after this module has handled it. An empty function removes it.
void setNotificationListener(std::function<void(int notice)> listener);

// Returns the text of the last database error and forgets it. It is empty if there was none.
std::string takeDatabaseError();

// Whether a nested report could not be loaded, or a crosstab has left out columns, since the last retrieve began. The second function
// throws Failure then, so that no file passes for complete.
bool isPartMissing();
void requireAllParts();
void forgetMissingPart();

}  // namespace app
