#pragma once
// One function for each source that brings a window class; `registerControls` calls them all.

namespace platform {

void registerStatic();
void registerButton();
void registerEdit();
void registerScrollBar();
void registerListBox();
void registerDialog();
void registerMessageIcon();

}  // namespace platform
