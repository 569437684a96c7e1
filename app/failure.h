#pragma once
// The exception that ends kqrun with an error message and exit code 1.

#include <string>

namespace app {

struct Failure {
  // What went wrong, as a phrase that follows the name of the step: "there is no row 7".
  std::string reason;

  // What the user can do about it, in whole sentences.
  std::string advice;

  // The driver's return code if a commit has failed, and otherwise 0.
  int commitCode = 0;
};

// The advice after a failed retrieve.
inline constexpr const char* checkSelect = "Check the SELECT of the definition, and whether --database names the one it was made for.";

}  // namespace app
