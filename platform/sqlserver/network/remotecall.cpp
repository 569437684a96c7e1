#include "platform/sqlserver/network/remotecall.h"

#include <cstring>
#include <utility>

namespace platform::sqlserver {

RemoteCall::RemoteCall(const Wire& wire, const char* procedure) : handle_(wire.handle()) {
  // This drops what is left of a call that was never sent.
  sybDb().dbrpcinit(handle_, "", DBRPCRESET);
  isValid_ = sybDb().dbrpcinit(handle_, procedure, /*options=*/0) == SUCCEED;
}

void RemoteCall::add(const char* name, int status, int type, int length, const void* bytes) {
  constexpr int noMaximum = -1;
  auto* const value = static_cast<BYTE*>(const_cast<void*>(bytes));
  isValid_ = isValid_ && sybDb().dbrpcparam(handle_, name, BYTE(status), type, noMaximum, length, value) == SUCCEED;
}

void RemoteCall::addInteger(int value, bool isOutput) {
  constexpr int fixedLength = -1;
  add(nullptr, isOutput ? DBRPCRETURN : 0, SYBINT4, fixedLength, &integers_.emplace_back(value));
}

void RemoteCall::addText(std::string utf8) {
  // The library sends longer ones without converting their characters.
  constexpr std::size_t maxVarCharLength = 4000;
  const std::string& text = texts_.emplace_back(std::move(utf8));
  add(nullptr, 0, text.size() > maxVarCharLength ? SYBNTEXT : SYBVARCHAR, int(text.size()), text.data());
}

void RemoteCall::addLargeValue(const char* name, LargeType type, std::string bytes) {
  const std::string& value = texts_.emplace_back(std::move(bytes));
  add(name, 0, type == LargeType::text ? SYBNTEXT : SYBIMAGE, int(value.size()), value.data());
}

bool RemoteCall::send() { return isValid_ && sybDb().dbrpcsend(handle_) == SUCCEED; }

std::optional<int> RemoteCall::output(int number) const {
  const BYTE* const bytes = number <= sybDb().dbnumrets(handle_) ? sybDb().dbretdata(handle_, number) : nullptr;
  if (!bytes || sybDb().dbretlen(handle_, number) != sizeof(DBINT)) return std::nullopt;

  DBINT value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

}  // namespace platform::sqlserver
