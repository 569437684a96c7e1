#pragma once
#include "vantile/rows/store/trackedrow.h"
