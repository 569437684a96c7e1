#pragma once
// The empty document with which a window begins, and which it gets before a file is opened.

#include "richtext/window/engine.h"

namespace richtext {

// Replaces the document with an empty one on the same printer and in the same units, and notifies the parent. The header and the footer
// are emptied too. A field that is being edited must have been closed.
void setUpDocument(Engine& engine);

// Lets a window without the style hasPanes print and save the header and the footer of a document.
void createHiddenPanes(Engine& host);

}  // namespace richtext
