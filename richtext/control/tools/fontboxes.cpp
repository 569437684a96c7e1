#include "richtext/control/tools/fontboxes.h"

#include <string>

#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "richtext/control/dialogs/kit.h"
#include "richtext/control/dialogs/localtext.h"
#include "richtext/model/fonts.h"

namespace richtext::control {
namespace {

using namespace platform;

constexpr int faceBoxWidth = 120;
constexpr int sizeBoxWidth = 60;
constexpr int fontBoxTop = 4;
constexpr int fontBoxHeight = 22;

// A typed size must be below 128 points.
constexpr int barSizeLimit = 512;

Window createFontBox(Window bar, FontBoxId id, int x, int width, unsigned style, WindowProc editProc) {
  const Window box = createWindow({.className = "combobox",
                                   .style = WS_CHILD | WS_VISIBLE | CBS_DROPDOWN | style,
                                   .x = x,
                                   .y = fontBoxTop,
                                   .width = width,
                                   .height = fontBoxHeight,
                                   .parent = bar,
                                   .id = id});
  box.sendMessage(WM_SETFONT, Font({.height = -10, .faceName = "MS Sans Serif"}).handle());
  for (const Window part : box.children()) {
    if (part.getClass().name == "edit") part.setWindowProc(editProc);
  }
  return box;
}

// Tab, Enter and Escape go to the bar instead of the edit field.
bool isKeyForBar(unsigned message, Param key) {
  const bool isKeyMessage = message == WM_KEYDOWN || message == WM_CHAR || message == WM_KEYUP;
  return isKeyMessage && (key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE);
}

void sendKeyToBar(Window edit, Request<void, int, const BoxKey*> request, Param key) {
  const BoxKey pressed{edit.getParent(), int(key)};
  send(pressed.box.getParent(), request, int(pressed.box.getWindowLong(GWL_ID)), &pressed);
}

Param callEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  return message == WM_GETDLGCODE ? DLGC_WANTALLKEYS : getClassInfo("edit")->proc(edit, message, wParam, lParam);
}

// An item that the arrow keys pass over is not applied, because that would take the focus back to the document.
bool isBrowsingByKeys() { return getKeyState(VK_UP) < 0 || getKeyState(VK_DOWN) < 0; }

}  // namespace

int FontBoxes::create() {
  const int sizeBoxLeft = iconBarGap + faceBoxWidth + iconBarGap;
  faceBox_ = createFontBox(bar_, faceBoxId, iconBarGap, faceBoxWidth, CBS_OWNERDRAWFIXED, faceEditProc);
  sizeBox_ = createFontBox(bar_, sizeBoxId, sizeBoxLeft, sizeBoxWidth, 0, sizeEditProc);
  faceBox_.sendMessage(CB_LIMITTEXT, maxFaceNameLength);
  listFonts();
  return sizeBoxLeft + sizeBoxWidth + iconBarGap;
}

void FontBoxes::listFonts() {
  const std::string face = faceBox_.getWindowText();
  lists_.listFaces();
  fillFaceBox(faceBox_, lists_);
  showInBox(faceBox_, face);
  listSizes();
}

void FontBoxes::showFont(const FontDescription& font, FontChange unit) {
  font_ = font;
  if (font_.size == 0) font_.size = lists_.sizeOfHeight(font.font.height, unit);
  const FontFace* const face = lists_.findFace(font.font.faceName);
  isScreenFont_ = face ? face->isScreenFont : unit == screenPixels;

  showInBox(faceBox_, font.font.faceName);
  listSizes();
  showSize(font_.size);
}

void FontBoxes::showSize(int size) const { showInBox(sizeBox_, sizeToText(size)); }

std::optional<FontPart> FontBoxes::onNotification(int id, int code) {
  if (id == sizeBoxId && code == CBN_KILLFOCUS) normalizeSizeBox(sizeBox_);
  if ((id != faceBoxId && id != sizeBoxId) || (code != CBN_SELCHANGE && code != CBN_EDITCHANGE)) return std::nullopt;

  if (id == faceBoxId) {
    takeFace();
  } else {
    takeSize();
  }
  if (code == CBN_EDITCHANGE || isBrowsingByKeys()) return std::nullopt;
  return id == faceBoxId ? FontPart::face : FontPart::size;
}

std::optional<FontPart> FontBoxes::onFaceKey(int key) {
  if (key != VK_TAB && key != VK_RETURN) return std::nullopt;
  showInBox(faceBox_, faceBox_.getWindowText());
  takeFace();
  return FontPart::face;
}

std::optional<FontPart> FontBoxes::onSizeKey(int key) {
  if (key == VK_TAB) faceBox_.setFocus();
  if (key != VK_RETURN) return std::nullopt;

  if (!takeSize()) {
    messageBeep();
    sizeBox_.setFocus();
    return std::nullopt;
  }
  showSize(font_.size);
  return FontPart::size;
}

void FontBoxes::drawItem(const DrawItem& item) const { drawFaceItem(item, lists_); }

void FontBoxes::takeFace() {
  if (const FontFace* const face = lists_.findFace(faceBox_.getWindowText())) isScreenFont_ = face->isScreenFont;
  listSizes();
  if (!takeSize()) lists_.applySize(font_, lists_.offeredSizes().front());
}

bool FontBoxes::takeSize() {
  const int size = textToSize(sizeBox_.getWindowText());
  if (size <= 0 || size >= barSizeLimit) return false;
  lists_.applySize(font_, size);
  if (isScreenFont_) font_.font.height = -quarterPointsToPixels(size, screenDevice().logPixelsY);
  return true;
}

void FontBoxes::listSizes() {
  lists_.listSizes(faceBox_.getWindowText());
  fillSizeBox(sizeBox_, lists_);
}

Param faceEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  if (!isKeyForBar(message, wParam)) return callEditProc(edit, message, wParam, lParam);
  if (message == WM_KEYUP) sendKeyToBar(edit, faceBoxKey, wParam);
  return 0;
}

Param sizeEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  if (!isKeyForBar(message, wParam)) return callEditProc(edit, message, wParam, lParam);

  // Enter acts when it is released, so that no part of the keystroke reaches the document, to which the focus returns.
  if (message == (wParam == VK_RETURN ? WM_KEYUP : WM_KEYDOWN)) sendKeyToBar(edit, sizeBoxKey, wParam);
  return 0;
}

}  // namespace richtext::control
