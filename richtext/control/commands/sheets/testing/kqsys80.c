/* Stands in for the design environment's system library. The help context is the address of an int, which receives the help id. */
#include "include/kqrtc80_design.h"

void KQ_HelpForDialogEx(VnParam helpContext, int helpId) { *(int*)helpContext = helpId; }
