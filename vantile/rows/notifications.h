#pragma once
// Gives every notification its mask bit and the types of its arguments, so that the compiler checks each call of `notify`:
//
//   const int reply = notify(vantile, rowFocusChanging, currentRow + 1, newRow + 1);
//
// The meaning of the arguments and replies is documented with the codes in kqvne80.h.

#include <string_view>

#include "include/kqvne80.h"
#include "vantile/record/basetypes.h"
#include "vantile/rows/owner.h"

namespace vn {

// ---- Editing ----

inline constexpr Notification<Param, ObjectRef, std::string_view> itemChanged{VNN_ITEMCHANGED, {.first = VNF1_ITEMCHANGED}};
inline constexpr Notification<Param, ObjectRef, std::string_view> itemError{VNN_ITEMERROR, {.first = VNF1_ITEMERROR}};
inline constexpr Notification<Param, ObjectRef, std::string_view> editChanged{VNN_EDITCHANGED, {.first = VNF1_EDITCHANGED}};

// ---- The database ----

inline constexpr Notification<> retrieveStart{VNN_RETRIEVESTART, {.first = VNF1_RETRIEVESTART}};
inline constexpr Notification<Param> retrieveEnd{VNN_RETRIEVEEND, {.first = VNF1_RETRIEVEEND}};
inline constexpr Notification<Param> retrieveRow{VNN_RETRIEVEROW, {.first = VNF1_RETRIEVEROW}};
inline constexpr Notification<> updateStart{VNN_UPDATESTART, {.second = VNF2_UPDATESTART}};
inline constexpr Notification<Param, Param, Param> updateEnd{VNN_UPDATEEND, {.second = VNF2_UPDATEEND}};
inline constexpr Notification<Param, std::string_view, std::string_view, Param, Param> databaseError{VNN_DATABASEERROR,
                                                                                                     {.first = VNF1_DATABASEERROR}};
inline constexpr Notification<Param, Param, std::string_view, Param, Param> sqlPreview{VNN_SQLPREVIEW, {.second = VNF2_SQLPREVIEW}};
inline constexpr Notification<> transactionMissing{VNN_NOTRANSACTION};

// ---- The mouse ----

inline constexpr Notification<Param, Param, Param, ObjectRef> doubleClicked{VNN_DOUBLECLICKED, {.first = VNF1_DOUBLECLICKED}};
inline constexpr Notification<Param, Param, Param, ObjectRef> clicked{VNN_CLICKED, {.first = VNF1_CLICKED}};
inline constexpr Notification<Param, Param, Param, ObjectRef> rightDoubleClicked{VNN_RIGHTDOUBLECLICKED,
                                                                                 {.first = VNF1_RIGHTDOUBLECLICKED}};
inline constexpr Notification<Param, Param, Param, ObjectRef> mouseMoved{VNN_MOUSEMOVE, {.first = VNF1_MOUSEMOVE}};
inline constexpr Notification<Param, Param, Param, ObjectRef> rightButtonDown{VNN_RIGHTBUTTONDOWN, {.first = VNF1_RIGHTBUTTONDOWN}};
inline constexpr Notification<Param, Param, Param, ObjectRef> rightButtonUp{VNN_RIGHTBUTTONUP, {.first = VNF1_RIGHTBUTTONUP}};
inline constexpr Notification<Param, ObjectRef> leftButtonUp{VNN_LEFTBUTTONUP, {.first = VNF1_LEFTBUTTONUP}};
inline constexpr Notification<> frameHitTest{VNN_NCHITTEST};
inline constexpr Notification<> frameRightDown{VNN_NCRBUTTONDOWN};
inline constexpr Notification<> frameLeftDown{VNN_NCLBUTTONDOWN};
inline constexpr Notification<> frameDoubleClicked{VNN_NCLBUTTONDBLCLK};

// ---- Focus, keyboard and buttons ----

inline constexpr Notification<Param, ObjectRef> itemFocusChanged{VNN_ITEMFOCUSCHANGED, {.first = VNF1_ITEMFOCUSCHANGED}};
inline constexpr Notification<Param> rowFocusChanged{VNN_ROWFOCUSCHANGED, {.first = VNF1_ROWFOCUSCHANGED}};
inline constexpr Notification<> rowChosen{VNN_ROWCHOSEN};
inline constexpr Notification<Param, Param> rowFocusChanging{VNN_ROWFOCUSCHANGING, {.second = VNF2_ROWFOCUSCHANGING}};
inline constexpr Notification<> tabOut{VNN_TABOUT, {.second = VNF2_TABOUT}};
inline constexpr Notification<> backTabOut{VNN_BACKTABOUT, {.first = VNF1_BACKTABOUT}};
inline constexpr Notification<> upOut{VNN_UPOUT, {.second = VNF2_UPOUT}};
inline constexpr Notification<> downOut{VNN_DOWNOUT, {.second = VNF2_DOWNOUT}};
inline constexpr Notification<> enterPressed{VNN_ENTER, {.first = VNF1_ENTER}};
inline constexpr Notification<> focusLost{VNN_KILLFOCUS, {.first = VNF1_KILLFOCUS}};
inline constexpr Notification<> focusGained{VNN_SETFOCUS, {.second = VNF2_SETFOCUS}};
inline constexpr Notification<> systemCharacter{VNN_SYSCHAR};
inline constexpr Notification<Param, Param> keyDown{VNN_KEYDOWN, {.first = VNF1_KEYDOWN}};
inline constexpr Notification<> dropDownOpening{VNN_DROPDOWN, {.first = VNF1_DROPDOWN}};
inline constexpr Notification<Param, ObjectRef> buttonClicking{VNN_BUTTONCLICKING};
inline constexpr Notification<Param, Param, ObjectRef> buttonClicked{VNN_BUTTONCLICKED};

// ---- The window ----

inline constexpr Notification<Param, Param> scrolledHorizontally{VNN_HSCROLL, {.first = VNF1_HSCROLL}};
inline constexpr Notification<Param> scrolledVertically{VNN_VSCROLL, {.second = VNF2_VSCROLL}};
inline constexpr Notification<Param, Param, Param> windowResized{VNN_RESIZED, {.first = VNF1_RESIZED}};
inline constexpr Notification<> windowMoved{VNN_MOVED};
inline constexpr Notification<> graphCreated{VNN_GRAPHCREATED, {.first = VNF1_GRAPHCREATED}};
inline constexpr Notification<> objectPlaced{VNN_OBJECTPLACED};
inline constexpr Notification<> gridColumnResized{VNN_GRIDCOLUMNRESIZED};
inline constexpr Notification<std::string_view> statusText{VNN_STATUSTEXT, {.first = VNF1_STATUSTEXT}};
inline constexpr Notification<std::string_view> htmlAction{VNN_HTMLACTION, {.second = VNF2_HTMLACTION}};

// ---- OLE objects; the argument is the address of the window's VnOleControlInfo ----

inline constexpr Notification<Param> oleOpening{VNN_OLEOPENING};
inline constexpr Notification<Param> oleActivated{VNN_OLEACTIVATED};
inline constexpr Notification<Param> oleUiDeactivated{VNN_OLEUIDEACTIVATED};
inline constexpr Notification<Param> oleAsking{VNN_OLEASK};
inline constexpr Notification<Param> oleTelling{VNN_OLETELL};
inline constexpr Notification<Param> oleFrameLeft{VNN_OLEFRAMELEFT};
inline constexpr Notification<Param> oleFrameEntered{VNN_OLEFRAMEENTERED};

// ---- Printing ----

inline constexpr Notification<Param> printStart{VNN_PRINTSTART, {.first = VNF1_PRINTSTART}};
inline constexpr Notification<Param, Param> printPage{VNN_PRINTPAGE, {.first = VNF1_PRINTPAGE}};
inline constexpr Notification<Param> printEnd{VNN_PRINTEND, {.first = VNF1_PRINTEND}};
inline constexpr Notification<> previewMarginChanged{VNN_PRINTMARGINCHANGED, {.first = VNF1_PRINTMARGINCHANGED}};

}  // namespace vn
