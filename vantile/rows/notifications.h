#pragma once
// Every notification: its code, the mask bit that lets it through, what its slots hold. Rows count from 1, places are in units of the
// definition.

#include <string_view>

#include "platform/draw/geometry.h"
#include "vantile/rows/owner.h"

namespace vn {

using Text = std::string_view;  // of the caller, good while the owner answers

// a cell and what is typed into it: row, column, text
inline constexpr Notification<Param, ObjectRef, Text> itemChanged{0x100, {1, 28}};  // 1 refuses, and itemError follows; 2 drops the edit
inline constexpr Notification<Param, ObjectRef, Text> itemError{0x200,
                                                                {1, 27}};  // 0 message, 1 stay, 2 take the value, 3 leave without storing
inline constexpr Notification<Param, ObjectRef, Text> editChanged{0x90C, {1, 30}};

// the database
inline constexpr Notification<> retrieveStart{0x300, {1, 0}};                  // 1 cancels, 0 frees the rows first, others append
inline constexpr Notification<Param> retrieveEnd{0x301, {1, 2}};               // rows
inline constexpr Notification<Param> retrieveRow{0x302, {1, 1}};               // rows; not 0: cancels
inline constexpr Notification<> updateStart{0x400, {2, 24}};                   // not 0: cancels
inline constexpr Notification<Param, Param, Param> updateEnd{0x401, {2, 25}};  // rows inserted, updated, deleted
inline constexpr Notification<Param, Text, Text, Param, Param> databaseError{0x600,
                                                                             {1, 29}};  // code, text, statement, buffer, row; 0: show it
inline constexpr Notification<Param, Param, Text, Param, Param> sqlPreview{0x90F, {2, 29}};  // request, kind, statement, buffer, row
inline constexpr Notification<> transactionMissing{0x925};                                   // the owner may set one

// the mouse: x, y, row, object
inline constexpr Notification<Param, Param, Param, ObjectRef> doubleClicked{0x500, {1, 15}}, clicked{0x501, {1, 16}},
    rightDoubleClicked{0x502, {1, 6}}, mouseMoved{0x907, {1, 12}}, rightButtonDown{0x90A, {1, 5}}, rightButtonUp{0x90B, {1, 4}};
inline constexpr Notification<Param, ObjectRef> leftButtonUp{0x909, {1, 14}};  // row, object
inline constexpr Notification<> frameHitTest{0x920}, frameRightDown{0x921}, frameLeftDown{0x923}, frameDoubleClicked{0x924};

// focus and keys
inline constexpr Notification<Param, ObjectRef> itemFocusChanged{0x700, {1, 20}};  // row, column
inline constexpr Notification<Param> rowFocusChanged{0x800, {1, 21}};              // the new row
inline constexpr Notification<> rowChosen{0x801};
inline constexpr Notification<Param, Param> rowFocusChanging{0x802, {2, 22}};  // the current row, the new one; not 0: refused
inline constexpr Notification<> tabOut{0x900, {2, 27}}, backTabOut{0x901, {1, 31}}, upOut{0x902, {2, 26}}, downOut{0x903, {2, 28}},
    enterPressed{0x904, {1, 7}}, focusLost{0x905, {1, 17}}, focusGained{0x906, {2, 30}}, systemCharacter{0x912};
inline constexpr Notification<Param, Param> keyDown{0x916, {1, 18}};          // key, 1 Shift + 2 Ctrl; not 0: handled
inline constexpr Notification<> dropDownOpening{0x917, {1, 19}};              // not 0: it stays closed
inline constexpr Notification<Param, ObjectRef> buttonClicking{0x933};        // row, button; not 0: cancels
inline constexpr Notification<Param, Param, ObjectRef> buttonClicked{0x934};  // row, result, button

// the window
inline constexpr Notification<Param, Param> scrolledHorizontally{0x90D, {1, 22}};  // position, pane 1 or 2
inline constexpr Notification<Param> scrolledVertically{0x90E, {2, 23}};           // position
inline constexpr Notification<Param, Param, Param> windowResized{0x910, {1, 3}};   // how, width, height
inline constexpr Notification<> windowMoved{0x911}, graphCreated{0x918, {1, 23}}, objectPlaced{0x935}, gridColumnResized{0x936};
inline constexpr Notification<Text> statusText{0x922, {1, 13}}, htmlAction{0xC00, {2, 21}};  // of an action, 1 refuses

// paper
inline constexpr Notification<Param> printStart{0x913, {1, 8}};        // pages
inline constexpr Notification<Param, Param> printPage{0x914, {1, 9}};  // page, copy; not 0: left out
inline constexpr Notification<Param> printEnd{0x915, {1, 11}};         // sheets
inline constexpr Notification<> previewMarginChanged{0x919, {1, 10}};

}  // namespace vn
