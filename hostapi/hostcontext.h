#pragma once
// The settings and callbacks that the host application passes to the libraries, including the functions that it adds to expressions.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqvm80.h"

namespace vm {

// Returns the contents of the file at a web address, or nullopt if it cannot be loaded.
using WebLoader = std::function<std::optional<std::string>(std::string_view address)>;

// The types of the application's scripts; VmType explains them.
enum class HostType : std::uint16_t {
  int16 = VMT_INT16,
  int32 = VMT_INT32,
  real = VMT_REAL,
  number = VMT_NUMBER,
  decimal = VMT_DECIMAL,
  text = VMT_TEXT,
  boolean = VMT_BOOLEAN,
  uint16 = VMT_UINT16,
  uint32 = VMT_UINT32,
  blob = VMT_BLOB,
  date = VMT_DATE,
  time = VMT_TIME,
  dateTime = VMT_DATETIME,
  character = VMT_CHARACTER,
  enumeration = VMT_ENUMERATION
};

struct HostObject;

// A value that is passed to or from a script: a single value, an object or a list. A null value is none of these, but has a type too.
struct HostValue {
  HostType type = HostType::int32;
  DbValue value{};
  HostObject* object = nullptr;
  bool isList = false;
  std::vector<HostValue> list{};

  bool isNull() const { return std::holds_alternative<std::monostate>(value) && !object && !isList; }
};

// A function of the application that expressions can call. Its result type must be known when an expression is compiled.
struct HostFunction {
  HostType result = HostType::number;
  std::function<HostValue(std::span<const HostValue> arguments)> call;
};

struct HostContext {
  // Scripts may not call the methods that touch files, the database or the clipboard.
  bool restricted = false;

  // The Vantiles that this host creates do not prompt the user.
  bool noPrompts = false;

  // No message boxes are shown.
  bool noMessages = false;

  // The name of the application. It is the title of the message boxes of a Vantile that has no title of its own.
  std::string title;

  // The entry libraries in which definitions and pictures are searched, in order.
  std::vector<std::string> libraries;

  // The folders in which files that are named without a path are searched.
  std::vector<std::string> searchPath;

  // The callbacks may be empty.
  WebLoader webLoader;

  // Returns the function with this name that accepts arguments of these types, or null. The host owns the function.
  std::function<const HostFunction*(std::string_view lowerName, std::span<const HostType> argumentTypes)> findFunction;
};

// Refers to the context of a Vantile or a graph, and may be empty. The application owns the context that it passes as a pointer. One that
// the libraries have made lives as long as anything refers to it.
class HostReference {
 public:
  HostReference() = default;
  HostReference(HostContext* ownedByApplication) : context_(std::shared_ptr<void>(), ownedByApplication) {}
  HostReference(std::shared_ptr<HostContext> shared) : context_(std::move(shared)) {}

  operator HostContext*() const { return context_.get(); }
  HostContext* operator->() const { return context_.get(); }

 private:
  std::shared_ptr<HostContext> context_;
};

}  // namespace vm
