#include "platform/sqlserver/network/watchdog.h"

#include <sys/socket.h>

namespace platform::sqlserver {

Watchdog::Watchdog(int socket, std::chrono::seconds patience)
    : thread_([this, socket, patience](const std::stop_token& stop) {
        std::unique_lock lock(mutex_);
        stopped_.wait_for(lock, stop, patience, [] { return false; });
        if (!stop.stop_requested()) shutdown(socket, SHUT_RDWR);
      }) {}

}  // namespace platform::sqlserver
