/* One call of each method, written in C99 to prove that a C program can make them. The cases run in order on one Vantile, which
   methods_test.cpp opens on a table of 20 rows. */
#ifndef METHODCASES_H
#define METHODCASES_H

#include "include/kqvne80.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { MAX_CASE_ARGUMENTS = 7 };

typedef struct MethodCase {
  VmFunction method;
  const char* result;
  int count;
  VmValue arguments[MAX_CASE_ARGUMENTS];
} MethodCase;

/* Calls the methods on `vantile`, and passes each case and its call to `check`. `secondary` has the same columns. */
void runMethodCases(VmObject* vantile, VmObject* transaction, VnWindow secondary, void (*check)(const MethodCase*, int status, VmCall*));

#ifdef __cplusplus
}
#endif
#endif
