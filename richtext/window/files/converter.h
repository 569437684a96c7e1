#pragma once
// The converter is an invisible window that reads or writes RTF for its parent, without a document. Create it as a child window.
//
// Each rtf::Write request (formats/rtf/events.h) is a message, with memorySink or fileSink in wParam and its value in lParam. It returns 1,
// or 0 after the report writeFailed. Write::documentBegin takes the name of the file, which is replaced only by Write::documentEnd.
//
// The parent receives each rtf::Report as WM_COMMAND, with makeParam(control id, report) in wParam and the converter in lParam, and returns
// an rtf::Reply.

#include "richtext/protocol.h"

namespace richtext {

inline constexpr const char* converterClass = "ZXRTF";

namespace converter {

// These read a file or a zero-terminated text and return 0, or replyReadError if the reading was stopped. If the file cannot be opened or
// is not RTF, the first returns the parent's reply to the report that says so.
inline constexpr Request<int, None, msg::Name> readFile{1025};
inline constexpr Request<int, None, msg::Name> readText{1027};

// Returns the value of the last report that had one. An address is valid only while the parent handles that report.
inline constexpr Request<Param> reportValue{1026};

}  // namespace converter

Param converterProc(Window window, unsigned message, Param wParam, Param lParam);
void registerConverter();

}  // namespace richtext
