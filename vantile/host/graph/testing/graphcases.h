/* Calls of all exported graph functions, written in C99 to prove that a C program can make them. */
#ifndef GRAPHCASES_H
#define GRAPHCASES_H

#include "include/kqvne80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Receives the source text of a case, its line, and whether it holds. */
typedef void (*GraphCaseCheck)(const char* text, int line, int holds);

/* `window` is a visible window and `dc` a platform::Dc. */
void runGraphCases(VnWindow window, void* dc, GraphCaseCheck check);

#ifdef __cplusplus
}
#endif
#endif
