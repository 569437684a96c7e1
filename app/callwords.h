#pragma once
// Reads the words of a --call step. All that kqrun knows about a method comes from the VmMethod that its library supplies.

#include <string>
#include <vector>

#include "app/scriptvalue.h"
#include "app/steps.h"

namespace app {

// Finds a method by its name in any case, with or without "VN_". Throws Failure if there is none.
const VmMethod& findMethod(const std::string& name);

// A parameter together with the words that were given for it. There is at most one, unless the parameter takes all remaining arguments.
struct CallParameter {
  VmParameter parameter;
  Words words;
};

// Distributes the words over the parameters; optional ones without a word are left out. Throws a Failure that shows the parameters if
// there are too few or too many words, or if one is of the wrong kind.
std::vector<CallParameter> matchWords(const VmMethod& method, Words words);

// Returns the argument for a parameter that is no transaction and has at most one word. This reads the file of a blob.
ScriptValue argumentFor(const CallParameter& matched);

// Returns the FILE of the word "@FILE".
inline std::string blobFileOf(const std::string& word) { return word.substr(1); }

}  // namespace app
