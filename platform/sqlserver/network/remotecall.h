#pragma once
// Calls a procedure of the server itself, such as sp_cursorfetch, with arguments in their own types instead of as text.

#include <deque>
#include <optional>
#include <string>

#include "platform/sqlserver/network/wire.h"

namespace platform::sqlserver {

class RemoteCall {
 public:
  RemoteCall(const Wire& wire, const char* procedure);

  void add(int value) { addInteger(value, /*isOutput=*/false); }
  void addOutput(int value) { addInteger(value, /*isOutput=*/true); }

  // The text is UTF-8 and must not be empty, because the library sends an empty one as null.
  void addText(std::string utf8);

  // Adds a text in UTF-8 or an image to the parameter `name`, which has to stay valid. It must not be empty either.
  enum class LargeType { text, image };
  void addLargeValue(const char* name, LargeType type, std::string bytes);

  // Sends the call without waiting for the answer.
  bool send();

  // The value of an output argument, counted from 1, after the end of the call. Returns nullopt if it has none.
  std::optional<int> output(int number) const;

 private:
  void addInteger(int value, bool isOutput);
  void add(const char* name, int status, int type, int length, const void* bytes);

  DBPROCESS* handle_;
  bool isValid_ = false;

  // The library reads the values only when it sends the call.
  std::deque<std::string> texts_{};
  std::deque<DBINT> integers_{};
};

}  // namespace platform::sqlserver
