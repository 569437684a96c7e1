#pragma once
// Prints the document of a control with the settings of the control or of its Vantile. The job itself is that of printjob.h.

#include "richtext/control/control.h"

namespace richtext::control {

// Prints the window of a Vantile with that Vantile's settings. The parameters and the result are those of VNM_PRINT.
int printVantile(Control& control, bool isQuiet, platform::PrinterDc* openJob);

// Makes the engine lay out its pages for the printer and the paper that the control's Vantile names.
void followVantilePaper(Control& control);

}  // namespace richtext::control
