#pragma once
// The operations that read a control's document from a file and write it to one. A mode is an RtcFileMode.

#include <string>
#include <string_view>

#include "richtext/control/control.h"

namespace richtext::control {

// Returns at most three characters behind the last point, in lower case. A point at the very start does not count.
std::string fileExtension(std::string_view path);

// Replaces the document with an empty one.
void startNewDocument(Control& control);

// These return `succeeded` or `failed`. The first replaces the document, which is empty after a failure. The second inserts the file at
// the caret; at an input field it shows a message box instead.
int openFile(Control& control, const std::string& path, int mode);
int insertFile(Control& control, const std::string& path, int mode);
int saveFile(Control& control, const std::string& path, int mode);

// Opens the RTF document with which a new control begins. If it cannot be read, unreadDocumentText names it until the text changes.
void openInitialFile(Control& control, const std::string& path);

// Returns what RTCM_UNREADDOCUMENT does.
const std::string& unreadDocumentText(Control& control);

// Shows this text in a message box. Returns false if it is empty.
bool showUnreadDocumentText(Control& control);

// Returns the path that saveFile was given last.
std::string fileBeingSaved(Control& control);

// Inserts a BMP file. Returns 0 or `failed`.
int insertPicture(Control& control, const std::string& path);

}  // namespace richtext::control
