// The exports that concern the library as a whole.
#include "include/kqvne80.h"

void WEP(int) {}

int vnControlInfo() { return 0; }
int vnControlStyle(VnParam, VnParam, VnParam, VnParam) { return 0; }
int vnControlFlags(VnParam, VnParam, VnParam) { return 0; }
int vnControlStyleDlgProc(VnWindow, uint32_t, VnParam, VnParam) { return 1; }
