// The messages that read and change the text as a whole, and the line of the caret.
#include <optional>
#include <string>
#include <string_view>

#include "mbcs/mbcs.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/fillin.h"
#include "richtext/edit/insert.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

// Copies as many whole characters as fit before a terminating zero. Returns the number of bytes written, including the zero.
int copyToBuffer(std::string_view text, int size, char* buffer) {
  if (size <= 0 || !buffer) return 0;

  const std::size_t count = std::ssize(text) < size ? text.size() : mbcs::charStart(text, size - 1);
  *std::copy_n(text.data(), count, buffer) = '\0';
  return int(count) + 1;
}

// ---- The whole text

void setWholeText(Engine& engine, const char* text) {
  Editor& editor = engine.editor;
  if (editor.options.readOnly) return;

  const CharFormat typing = editor.selection().typing;
  editor.select(editor.text().end(), Position{});
  if (editor.hasSelection()) deleteSelection(editor, UndoKind::none);
  editor.setTyping(typing);
  insertText(editor, text ? text : "", UndoKind::none);
  acceptScrollX(engine);
}

// Every line but the last counts two bytes for its end, even a wrapped one, so this is only an upper bound.
Param textLengthBound(Engine& engine) {
  const Document& document = engine.editor.document;
  constexpr int lineEndSize = 2;
  Param length = -lineEndSize;
  for (std::optional<LineView> line = document.text.line(0); line; line = document.text.next(*line)) {
    length += line->length + (line->line->how == End::forced ? 0 : lineEndSize) + line->line->marks.pageBreak;
  }
  for (int index = 0; index < document.text.paragraphs(); index++) {
    for (const Run& run : document.text[index].runs) length += run.object ? std::ssize(textOfField(document, run)) - 1 : 0;
  }
  return length;
}

bool insertGivenText(Engine& engine, int length, const char* text) {
  if (!text || length < 0) return false;

  insertText(engine.editor, length == 0 ? std::string_view(text) : std::string_view(text, length));
  requestNotification(engine, Notification::caretMoved);
  return true;
}

bool insertTypedText(Engine& engine, const char* text) {
  if (!text) return false;

  Editor& editor = engine.editor;
  const JoinedSteps joined(editor.undoList);
  if (editor.hasSelection()) deleteSelection(editor, UndoKind::erased);
  if (*text) editor.chooseFontForActiveCodePage();
  return insertGivenText(engine, 0, text);
}

bool copySelectedText(Engine& engine, std::string* text) {
  const Editor& editor = engine.editor;
  if (!text || !editor.hasSelection()) return false;

  *text = selectedPlainText(editor);
  return true;
}

void reformat(Engine& engine) {
  const Progress progress(engine, Label::format);
  Editor& editor = engine.editor;
  editor.refit(wrappingFit(editor.document, editor.options));
  send(engine.window, msg::goToStart);
}

// ---- The line of the caret

// The last line ends with the character that marks the end of the document.
int copyLineFrom(const Editor& editor, int column, int size, char* buffer) {
  const LineView line = editor.caretLine();
  std::string text(line.text());
  if (line.isLast) text += editor.options.markCharacter;
  if (column < std::ssize(text)) return copyToBuffer(std::string_view(text).substr(column), size, buffer);

  copyToBuffer("", size, buffer);
  return 0;
}

const Line& caretLineOf(const Engine& engine) { return *engine.editor.caretLine().line; }

void changeCaretMarks(Engine& engine, const std::function<void(Marks&)>& change) {
  const int line = engine.editor.caretLine().number;
  engine.editor.changeMarks(line, line, change);
}

bool togglePageBreak(Engine& engine) {
  const bool breaks = !caretLineOf(engine).marks.pageBreak;
  changeCaretMarks(engine, [&](Marks& marks) {
    marks.pageBreak = breaks;
    marks.pageEnd = false;
  });
  engine.editor.modified = true;
  send(engine.window, msg::goBy, 0, 1);
  return breaks;
}

bool breakAtLineEnd(Engine& engine) {
  Editor& editor = engine.editor;
  const LineView line = editor.caretLine();
  editor.moveCaret(line.at(line.columns()));
  beepIfRefused(breakLine(editor, End::paragraph, UndoKind::none));
  return true;
}

// Unlike the Tab key, this works on any line and cannot be undone.
bool insertTabAtCaret(Engine& engine) {
  Editor& editor = engine.editor;
  editor.insert(textFragment("\t", editor.selection().typing), UndoKind::none);
  return true;
}

const MessageTable textMessages{
    on(Request<void, None, const char*>{platform::WM_SETTEXT}, Guard::notEditingField, Reach::routedPane, setWholeText),
    on(Request<int, int, char*>{platform::WM_GETTEXT}, Guard::none, Reach::routedPane,
       [](Engine& engine, int size, char* buffer) { return copyToBuffer(plainText(engine.editor.document), size, buffer); }),
    on(Request<Param>{platform::WM_GETTEXTLENGTH}, Guard::none, Reach::routedPane, textLengthBound),
    on(msg::insertText, Guard::editable, Reach::routedPane, insertGivenText),
    on(msg::insertTypedText, Guard::editable, Reach::routedPane, insertTypedText),
    on(msg::selectedText, Guard::editable, Reach::routedPane, copySelectedText),
    on(msg::reformat, Guard::editable, Reach::routedPane, reformat),
    on(msg::hardenLineEnds, Guard::editable, Reach::routedPane,
       [](Engine& engine, bool hardens) { setAllLineEnds(engine.editor, hardens ? End::paragraph : End::word); }),

    on(msg::overwriteText, Guard::editable, Reach::routedPane,
       [](Engine& engine, int length, const char* text) {
         return text && length >= 0 && overwriteText(engine.editor, {text, std::size_t(length)});
       }),
    on(msg::lineText, Guard::editable, Reach::routedPane,
       [](Engine& engine, int size, char* buffer) { return copyLineFrom(engine.editor, 0, size, buffer); }),
    on(msg::restOfLine, Guard::editable, Reach::routedPane,
       [](Engine& engine, int size, char* buffer) { return copyLineFrom(engine.editor, engine.editor.caretPlace().column, size, buffer); }),
    on(msg::lineLength, Guard::none, Reach::routedPane, [](Engine& engine, int line) { return engine.editor.text().line(line).columns(); }),
    on(msg::insertTab, Guard::none, Reach::routedPane, insertTabAtCaret),
    on(msg::breakAtLineEnd, Guard::none, Reach::routedPane, breakAtLineEnd),
    on(msg::togglePageBreak, Guard::editable, Reach::routedPane, togglePageBreak),
    on(msg::hasPageBreak, Guard::editable, Reach::routedPane, [](Engine& engine) { return caretLineOf(engine).marks.pageBreak; }),
    on(msg::endsWithBreak, Guard::none, Reach::own, [](Engine& engine) { return !caretLineOf(engine).isWrapped(); }),
    on(msg::endsWithWrap, Guard::none, Reach::own,
       [](Engine& engine) { return caretLineOf(engine).how == End::word || caretLineOf(engine).how == End::lineBreak; }),
    on(msg::lineEditable.isOn, Guard::none, Reach::routedPane, [](Engine& engine) { return !caretLineOf(engine).marks.locked; }),
    on(msg::lineEditable.set, Guard::none, Reach::routedPane,
       [](Engine& engine, bool isEditable) { changeCaretMarks(engine, [&](Marks& marks) { marks.locked = !isEditable; }); }),
    on(msg::lineUnprinted.isOn, Guard::none, Reach::routedPane, [](Engine& engine) { return caretLineOf(engine).marks.unprinted; }),
    on(msg::lineUnprinted.set, Guard::none, Reach::routedPane,
       [](Engine& engine, bool isUnprinted) { changeCaretMarks(engine, [&](Marks& marks) { marks.unprinted = isUnprinted; }); }),
};

}  // namespace
}  // namespace richtext
