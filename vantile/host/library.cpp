// The exports that concern the library as a whole.
#include "include/kqvne80.h"

void WEP(int) {}
