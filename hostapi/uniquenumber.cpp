#include "hostapi/uniquenumber.h"

#include <climits>
#include <random>

namespace vm {

int uniqueNumber() {
  static std::random_device randomDevice;
  static int last = std::uniform_int_distribution<int>(0, INT_MAX - 1)(randomDevice);
  last = last == INT_MAX ? 1 : last + 1;
  return last;
}

}  // namespace vm
