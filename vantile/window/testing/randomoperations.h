#pragma once
// The operations of the random window tests: what the user and the application can do to a window, and the states in which they can find
// it. To cover a new feature, add a row to one of the tables in randomoperations.cpp.

#include <string>
#include <vector>

#include "include/kqvm80.h"
#include "platform/draw/geometry.h"
#include "platform/testing/seededruns.h"
#include "platform/window/testing/person.h"
#include "platform/window/window.h"

namespace vn {

// What an operation works on. All random values are chosen beforehand, and each operation uses those that it needs.
struct RandomStep {
  platform::Person& person;
  VmTransaction* database;
  platform::Window window;

  // This is the target of an operation that involves two Vantiles. It is often the same window.
  platform::Window otherWindow;

  // These are counted from 1. Most exist, and most rows are visible.
  int row = 0;
  int otherRow = 0;
  int column = 0;

  // These lie in the client area or just outside it.
  platform::Point point{};
  platform::Point otherPoint{};

  // A number from 0 to 9999 that selects among the variants of an operation.
  int variant = 0;

  // One of the operation's texts, with its placeholders replaced.
  std::string text{};
};

struct RandomOperation {
  const char* name;

  // How often the operation is chosen, relative to the others in its table.
  int weight;

  void (*perform)(const RandomStep& step);
  std::vector<std::string> texts{};

  // The comparisons that runOperationInState leaves out, because they do not hold after the operation.
  enum Unchecked { nothing, rows, appearance, rowsAndAppearance };
  Unchecked unchecked = nothing;

  // This is for a state in which every operation must have the same outcome as in the first state of the table.
  bool keepsRows = false;
};

const std::vector<RandomOperation>& userOperations();

// The application performs these operations both on its own and, as the owner, inside notifications.
const std::vector<RandomOperation>& applicationOperations();

// Each of these brings a window that has retrieved its rows into a state that other operations must respect.
const std::vector<RandomOperation>& windowStates();

const RandomOperation& pickByWeight(const std::vector<RandomOperation>& operations, platform::RandomSource& random);

// Fills in the random values of `step`. Its window must be open.
void chooseStepValues(RandomStep& step, const RandomOperation& operation, platform::RandomSource& random);

// Brings the window of `step` into one of the window states, and returns its name. The random values of `step` are chosen here.
const char* enterRandomState(RandomStep step, platform::RandomSource& random);

// The libraries of the random tests hold children for reports and drop-down lists. One of them is full of mistakes.
const std::vector<std::string>& librariesOfRandomTests();

// Returns the whole Vantile with its rows and their status, or an empty text after a failure.
std::string fullStateOf(platform::Window window);

// Puts a Vantile that fullStateOf has saved into a window. Returns whether that succeeded.
bool loadFullState(platform::Window window, const std::string& state);

// Retrieves with arguments that select a few rows of the shop database.
void retrieveWithArguments(platform::Window window, bool yields);

}  // namespace vn
