#pragma once
// Converts the texts given with --argument or after --call Retrieve to the types of the definition's retrieval arguments.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "app/scriptvalue.h"
#include "app/session.h"

namespace app {

// Returns the arguments of VN_Retrieve for the texts of --argument, one for each argument of the open definition; commas separate the
// values of a list. Throws Failure if the number of texts is wrong or a text does not have the declared type.
std::vector<ScriptValue> argumentValues(const Session& session, std::span<const std::string> texts);

// In a --call step this word stands for a null.
constexpr const char* nullWord = "null";

// Reads the words after --call Retrieve like argumentValues, but also accepts nulls.
std::vector<ScriptValue> retrievalValues(const Session& session, std::span<const std::string> words);

// Reads a date, a time, or a date with a time.
std::optional<ScriptValue> parseMoment(const std::string& word);

}  // namespace app
