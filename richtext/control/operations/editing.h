#pragma once
// The operations that change or copy the text of a control: the clipboard, RTF, and the formats of characters and paragraphs. They concern
// the active pane.

#include <string>

#include "richtext/control/control.h"

namespace richtext::control {

// Sends WM_CUT, WM_COPY or WM_CLEAR if something is selected, and returns the length of the selection.
int applyToSelection(Control& control, unsigned message);

// Returns the length of the clipboard's text, or `failed` if it has none.
int paste(Control& control);

// Deletes the field at the caret, or else the selection.
Param deleteAtCaret(Control& control);

// Replaces the selection. Returns the length of the text, or `failed`.
int replaceText(Control& control, const std::string& text);

// Inserts RTF at the caret of a pane, and routes to the body afterwards. Returns the number of characters added, or `failed`.
int pasteRtf(Control& control, const std::string& rtf, Pane pane);

// These return an empty text if there is nothing to copy. The caret and the selection stay.
std::string selectionAsRtf(Control& control);
std::string paneAsRtf(Control& control);

// Returns the text for a definition: each field that shows a row has "??" in the place of its value.
std::string paneAsTemplate(Control& control);

// These apply Style flags or a color, and leave the other as it is. The text gets the nearest color that the document has.
void setTextStyle(Control& control, int style);
void setTextColor(Control& control, Color color);

// Gives the text these Style flags of a style. It keeps its other flags.
void changeTextStyle(Control& control, int flags, int style);

// Gives the text a part of what a description says: `changes` holds FontChange flags and the unit of the font's height, and `styles` Style
// flags. The text keeps the rest of its formats.
void changeFont(Control& control, const FontDescription& chosen, int changes, int styles);

// Sets one Style flag if it is clear at the caret, and otherwise clears it. Subscript and superscript exclude each other.
void toggleStyle(Control& control, Style flag);

// Returns the font and the color at the caret.
FontDescription fontAtCaret(const Control& control);

// These take an RtcParagraphSetting. An unknown one reads as 0 and changes nothing.
int paragraphSetting(const Control& control, int which);
void setParagraphSetting(Control& control, int which, int length);

}  // namespace richtext::control
