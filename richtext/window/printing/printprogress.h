#pragma once
// Shows which page is being printed and lets the user cancel. The engine's own dialog serves unless the caller supplies one with
// msg::setPrintProgress. Without a progress display the functions here do nothing, and a job cannot be cancelled.

#include "platform/controls/dialog.h"
#include "richtext/window/engine.h"

namespace richtext {

// Shows the dialog and disables the window behind it.
void openPrintProgress(Engine& engine, const PrintProgress& settings);

// Removes the display. A caller's dialog that has cancelled the job is left alone, unless `alwaysDestroys` is set.
void closePrintProgress(Engine& engine, bool alwaysDestroys);

// These set the page number that is shown, and add one to it.
void showPrintedPage(Engine& engine, int page);
void showNextPrintedPage(Engine& engine);

// Gives the user a chance to cancel. This dispatches messages, so it counts as foreign code.
void pollPrintProgress(Engine& engine);

bool isJobCancelled(Engine& engine);

// Dispatches the waiting messages, and returns whether printing is to go on.
bool pumpWhilePrinting();

// The procedure of the engine's dialog. The parameter of the dialog is the address of the printer's name, a std::string.
Param printDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

}  // namespace richtext
