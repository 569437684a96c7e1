#pragma once

namespace platform {

bool openScreen();  // false without a display; windows then stay in memory
void closeScreen();

}  // namespace platform
