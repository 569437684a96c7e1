#pragma once
// The settings and callbacks that the host application passes to the libraries, including the functions that it adds to expressions.

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"

namespace vm {

// Returns the contents of the file at a web address, or nullopt if it cannot be loaded.
using WebLoader = std::function<std::optional<std::string>(std::string_view address)>;

// The types of the application's scripts. Values from 0x4000 on stand for enumerations.
enum class HostType : std::uint16_t {
  int16 = 1,
  int32 = 2,
  real = 3,
  number = 4,
  decimal = 5,
  text = 6,
  boolean = 7,
  uint16 = 9,
  uint32 = 10,
  blob = 11,
  date = 12,
  time = 13,
  dateTime = 14,
  character = 18
};

// A value that is passed to or from a script. A null value has a type too; its `value` is empty.
struct HostValue {
  HostType type = HostType::int32;
  DbValue value{};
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

  // The exit code with which the application has been asked to quit.
  int quitCode = 0;

  // The name of the application.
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

}  // namespace vm
