#pragma once
// Converts the texts given with --argument or after --call Retrieve to the types of the definition's retrieval arguments.

#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "app/scriptvalue.h"
#include "app/session.h"

namespace app {

// Owns the values that a VnRetrieveArgs points to.
class RetrievalArguments {
 public:
  // Takes one text for each argument of the open definition; commas separate the values of a list. Throws Failure if the number of texts
  // is wrong or a text does not have the declared type.
  RetrievalArguments(const Session& session, const std::vector<std::string>& texts);
  RetrievalArguments(const RetrievalArguments&) = delete;

  // The result is valid as long as this object lives.
  VnRetrieveArgs get() const { return {int(arguments_.size()), arguments_.data()}; }

  using Value = std::variant<std::string, double, VnDateTime>;

 private:
  // Each has one element for each argument.
  std::vector<std::vector<Value>> values_;
  std::vector<std::vector<const void*>> addresses_;
  std::vector<VnArgument> arguments_;
};

// In a --call step this word stands for a null.
constexpr const char* nullWord = "null";

// Reads the words like RetrievalArguments, but as arguments of VN_Retrieve, which can also be null.
std::vector<ScriptValue> retrievalValues(const Session& session, std::span<const std::string> words);

// Reads a date, a time, or a date with a time.
std::optional<ScriptValue> parseMoment(const std::string& word);

}  // namespace app
