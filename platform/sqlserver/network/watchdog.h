#pragma once
// Cuts a connection if its owner is not done in time. Only that ends a call of the client library that waits for a silent server.

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>
#include <thread>

namespace platform::sqlserver {

class Watchdog {
 public:
  Watchdog(int socket, std::chrono::seconds patience);

 private:
  std::mutex mutex_;
  std::condition_variable_any stopped_;

  // It is destroyed first, which stops and joins the thread.
  std::jthread thread_;
};

}  // namespace platform::sqlserver
