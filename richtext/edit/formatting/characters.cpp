#include "richtext/edit/formatting/characters.h"

#include <functional>

namespace richtext {
namespace {

struct FontTableFull {};

FontEntry changedFont(const Editor& editor, const FontEntry& font, std::uint8_t style, const FormatChange& change) {
  if (!change.face && !change.size) return restyled(font, style);

  const platform::LogFont& former = (change.sizeUnit == screenPixels ? font.screen : font.printer).logFont();
  FontDescription description{.size = change.size ? change.size->size : font.size, .font = change.face.value_or(former)};
  description.font.height = change.size ? change.size->font.height : former.height;
  description.font.width = 0;

  // An empty face name stands for the face at the caret.
  const Tables& tables = editor.document.tables;
  if (description.font.faceName.empty()) description.font.faceName = tables.fontOf(editor.selection().typing).face();
  return makeFontEntry(description, style, change.sizeUnit, tables.page.printer, editor.options.fontsAsDescribed);
}

// Adds a font to the table if it is needed.
CharFormat changedFormat(Editor& editor, CharFormat format, const FormatChange& change) {
  format.style = std::uint8_t((format.style & ~change.changedFlags) | (change.style & change.changedFlags));
  format.color = change.color.value_or(format.color);
  if (!change.changedFlags && !change.face && !change.size) return format;

  Tables& tables = editor.document.tables;
  const std::optional<std::uint16_t> font = findOrAddFont(tables.fonts, changedFont(editor, tables.fontOf(format), format.style, change));
  if (!font) throw FontTableFull{};
  format.font = *font;
  return format;
}

// The end of a line is formatted along with the character before it, so that the line keeps that format when it is emptied.
bool includesLineEnd(const Text& text, Range range) {
  const LineView line = text.lineOf(range.to);
  return !line.isLast && !line.line->isWrapped() && line.columns() > 0 && range.to == line.at(line.columns());
}

void changeFormatsIn(Editor& editor, Range range, const std::function<CharFormat(const Run&)>& change) {
  if (!range.hasBytes()) return;
  if (includesLineEnd(editor.text(), range)) range.to.offset++;

  int index = range.from.paragraph;
  editor.alter(range.from.paragraph, range.to.paragraph, [&](Paragraph& paragraph) {
    const int first = splitRunAt(paragraph, index == range.from.paragraph ? range.from.offset : 0);
    const int end = splitRunAt(paragraph, index == range.to.paragraph ? range.to.offset : paragraph.size());
    for (int run = first; run < end; run++) paragraph.runs[run].format = change(paragraph.runs[run]);
    index++;
  });
}

// The values of fields are in the active code page, so they get no font for another script.
CharFormat changedFormatOfRun(Editor& editor, const Run& run, const FormatChange& change) {
  CharFormat format = changedFormat(editor, run.format, change);
  if (run.field()) format.font = fontForActiveCodePage(editor.document.tables.fonts, format.font);
  return format;
}

Range rangeToFormat(const Editor& editor) {
  Range range = editor.selection().range();
  if (!editor.hasSelection() && editor.heldObject() && editor.heldObject()->field()) range.to.offset++;
  return range;
}

}  // namespace

bool changeFormat(Editor& editor, const FormatChange& change) {
  editor.modified = true;
  try {
    const CharFormat typing = changedFormat(editor, editor.selection().typing, change);
    changeFormatsIn(editor, rangeToFormat(editor), [&](const Run& run) { return changedFormatOfRun(editor, run, change); });
    editor.setTyping(typing);
    return true;
  } catch (const FontTableFull&) {
    return false;
  }
}

void setDefaultFont(Editor& editor, const platform::LogFont& font, int unit) {
  Tables& tables = editor.document.tables;
  const bool wasModified = editor.modified;
  const std::uint8_t style = styleOf(font);
  tables.fonts[0] = makeFontEntry({.font = font}, style, unit, tables.page.printer, editor.options.fontsAsDescribed);
  changeFormatsIn(editor, editor.selection().range(),
                  [&](const Run& run) { return CharFormat{.style = style, .color = run.format.color}; });
  editor.modified = wasModified;
  editor.refit();
  editor.readTypingFormat();
}

}  // namespace richtext
