#include "richtext/edit/formatting/characters.h"

#include <cstdint>
#include <functional>
#include <string>

namespace richtext {
namespace {

struct FontTableFull {};

const std::string& faceAtCaret(const Editor& editor) { return editor.document.tables.fontOf(editor.selection().typing).face(); }

FontEntry changedFont(const Editor& editor, const FontEntry& font, std::uint8_t style, const FormatChange& change) {
  if (!change.face && !change.size) return restyled(font, style);

  const platform::LogFont& former = (change.sizeUnit == screenPixels ? font.screen : font.printer).logFont();
  FontDescription description{.size = change.size ? change.size->size : font.size, .font = change.face.value_or(former)};
  description.font.height = change.size ? change.size->font.height : former.height;
  description.font.width = 0;

  // An empty face name stands for the face at the caret.
  if (description.font.faceName.empty()) description.font.faceName = faceAtCaret(editor);
  return makeFontEntry(description, style, change.sizeUnit, editor.document.tables.page.printer, editor.options.fontsAsDescribed);
}

// Another face does not change the letters of a text, so text of another script gets the variant of the face for that script. Values of
// fields are in the active code page, and get no such variant.
FormatChange changeForRun(const Editor& editor, const Run& run, FormatChange change) {
  if (!change.face) return change;

  std::string& face = change.face->faceName;
  if (face.empty()) face = faceAtCaret(editor);
  const std::uint8_t own = run.field() ? defaultCharSet : charSetOfFace(editor.document.tables.fontOf(run.format).face());
  const std::uint8_t wanted = charSetOfFace(face);
  if (wanted == own || (wanted != defaultCharSet && !run.field())) return change;

  face = faceForCharSet(face, own);
  change.face->charSet = own;
  return change;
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
    changeFormatsIn(editor, rangeToFormat(editor),
                    [&](const Run& run) { return changedFormat(editor, run.format, changeForRun(editor, run, change)); });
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
