#pragma once
// Each of these functions registers one window class and is defined in the source file of that class. registerControls calls them all.
// This header is private to platform/controls.

namespace platform {

void registerStatic();
void registerButton();
void registerEdit();
void registerScrollBar();
void registerListBox();
void registerComboBox();
void registerDialog();
void registerMessageIcon();
void registerSheetTabs();

}  // namespace platform
