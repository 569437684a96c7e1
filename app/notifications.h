#pragma once
// What a Vantile tells while it works.

#include <string>

#include "include/kqvne80.h"

namespace app {

void listen(VnWindow window);  // shows how far long work has come, when somebody looks on
void printNotifications();     // from now on
std::string takeError();       // what the database has complained about since the last call

}  // namespace app
