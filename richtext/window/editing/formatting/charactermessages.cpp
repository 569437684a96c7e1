// The messages that change the format of characters.
#include "richtext/edit/formatting/characters.h"
#include "richtext/model/fonts.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"

namespace richtext {
namespace {

constexpr int sizeUnitBits = 0x0F;
constexpr int baselineFlags = subscript | superscript;
constexpr int allStyleFlags = bold | underline | italic | strikeOut | baselineFlags;

bool changeFormatOrNotify(Engine& engine, const FormatChange& change) {
  const bool changed = changeFormat(engine.editor, change);
  if (!changed) notify(engine, Notification::fontTableFull);
  return changed;
}

bool changeStyleOrColor(Engine& engine, const FormatChange& change) {
  if (!changeFormatOrNotify(engine, change)) return false;

  if (engine.editor.hasSelection() || engine.editor.heldObject()) requestNotification(engine, Notification::formatChanged);
  return true;
}

// Text cannot be both lowered and raised.
FormatChange styleChange(int flags, int style) {
  return {.changedFlags = std::uint8_t(flags & allStyleFlags), .style = std::uint8_t(style & ~(style & subscript ? superscript : 0))};
}

bool setStyleAndColor(Engine& engine, int style, Param color) {
  constexpr Color sameColor = 0xFFFFFFFF;

  FormatChange change;
  if (std::uint8_t(style) != sameStyle) change = styleChange(allStyleFlags, style);
  if (Color(color) != sameColor) change.color = findColor(engine.editor.document.tables.colors, Color(color));
  return changeStyleOrColor(engine, change);
}

bool changeStyleFlags(Engine& engine, int flags, int style) {
  style &= flags;
  return changeStyleOrColor(engine, styleChange(style & baselineFlags ? flags | baselineFlags : flags, style));
}

// Here only the weight FW_BOLD itself counts as bold.
bool setFont(Engine& engine, int flags, const FontDescription* description) {
  if (!description || !(flags & (changeStyle | changeColor | changeFace | changeSize))) return false;

  const platform::LogFont& font = description->font;
  FormatChange change{.sizeUnit = flags & sizeUnitBits};
  if (flags & changeStyle) {
    change.changedFlags = allStyleFlags;
    change.style = (styleOf(font) & ~bold) | (font.weight == platform::FW_BOLD ? bold : 0);
  }
  if (flags & changeColor) change.color = findColor(engine.editor.document.tables.colors, description->color);
  if (flags & changeFace) change.face = font;
  if (flags & changeSize) change.size = *description;
  if (!changeFormatOrNotify(engine, change)) return false;

  requestNotification(engine, Notification::faceChanged);
  requestNotification(engine, Notification::formatChanged);
  return true;
}

// The window is repainted whether or not the low word of `redrawAndUnit` asks for it.
void replaceDefaultFont(Engine& engine, Param font, Pair redrawAndUnit) {
  const int unit = redrawAndUnit.y & 1 ? printerPixels : screenPixels;
  if (font) setDefaultFont(engine.editor, platform::Font::fromHandle(font).logFont(), unit);
  repaintView(engine);
}

void changeInputLanguage(Engine& engine, int charSet) {
  FontDescription description;
  if (!send(engine.window, msg::printerFont, indexAtCaret, &description) || description.font.charSet == charSet) return;

  description.font.charSet = std::uint8_t(charSet);
  description.font.faceName = faceForCharSet(description.font.faceName, charSet);
  send(engine.window, msg::setFont, changeFace, &description);
}

const MessageTable characterMessages{
    on(msg::style, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.selection().typing.style; }),
    on(msg::setStyleAndColor, Guard::editable, Reach::routedPane, setStyleAndColor),
    on(msg::changeStyleFlags, Guard::editable, Reach::routedPane, changeStyleFlags),
    on(msg::setFont, Guard::editable, Reach::routedPane, setFont),
    on(Request<void, Param, Pair>{msg::setDefaultFont.number}, Guard::notEditingField, Reach::routedPane, replaceDefaultFont),
    on(Request<void, Param>{platform::WM_SETFONT}, Guard::notEditingField, Reach::routedPane,
       [](Engine& engine, Param font) { replaceDefaultFont(engine, font, {}); }),
    on(Request<platform::Font>{platform::WM_GETFONT}, Guard::none, Reach::routedPane,
       [](Engine& engine) { return engine.editor.document.tables.fontOf(engine.editor.selection().typing).screen; }),
    on(Request<void, int>{platform::WM_INPUTLANGCHANGE}, Guard::none, Reach::own, changeInputLanguage),
};

}  // namespace
}  // namespace richtext
