/* The context of the stand-in for the design library: a design with the column "name" and at most one computed field. */
#ifndef STANDINS_H
#define STANDINS_H

#include "include/kqrtc80_design.h"

typedef struct StandInDesign {
  /* The calls that change the design, each followed by a semicolon. */
  char log[1024];

  char computeName[64];
  char expression[64];

  /* What every expression is verified as. */
  int expressionType;

  RtcFormatPageData format;
} StandInDesign;

#endif
