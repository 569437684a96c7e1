#include "vantile/dialogs/expression.h"

#include <algorithm>
#include <cstddef>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/dialogs/offeredcolumns.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/expr/templates.h"

namespace vn {

using namespace platform;

namespace {

// What differs between the two dialogs. Every button that is not named here inserts its own text as an operator.
struct EditorVariant {
  DialogDescription description;
  int editId;
  int verifyButtonId;
  int functionListId;
  int columnListId;

  // Verify shows this message for a valid text, and for a permitted blank one if `confirmsBlank` is set.
  Message confirmation;
  bool confirmsBlank;

  // Of an inserted text with "#x" or "#3" only that is selected, instead of all that is in parentheses.
  bool selectsColumnNumber;

  // A filter changes the rows that an aggregate in it would cover, so the user may not write one there.
  bool allowsAggregates;
};

constexpr EditorVariant expressionVariant{.description = {.templateId = 18,
                                                          .helpButtonId = 122,
                                                          .helpTopic = &HelpSettings::sortExpressionTopic,
                                                          .messageTitle = Message::vantile},
                                          .editId = 110,
                                          .verifyButtonId = 111,
                                          .functionListId = 113,
                                          .columnListId = 112,
                                          .confirmation = Message::expressionOk,
                                          .confirmsBlank = false,
                                          .selectsColumnNumber = true,
                                          .allowsAggregates = true};

constexpr EditorVariant filterVariant{
    .description = {.templateId = 7, .helpButtonId = 114, .helpTopic = &HelpSettings::filterTopic, .messageTitle = Message::vantile},
    .editId = 103,
    .verifyButtonId = 104,
    .functionListId = 105,
    .columnListId = 106,
    .confirmation = Message::filterOk,
    .confirmsBlank = true,
    .selectsColumnNumber = false,
    .allowsAggregates = false};

// The bytes of an inserted text that the user is expected to type over.
struct Placeholder {
  std::size_t begin;
  std::size_t end;
};

std::optional<Placeholder> findPlaceholder(std::string_view text, const EditorVariant& variant) {
  const std::size_t numberSign = mbcs::find(text, '#');
  if (variant.selectsColumnNumber && numberSign != text.npos) {
    return Placeholder{numberSign, std::min(mbcs::findFirstOf(text, " ,", numberSign), text.size())};
  }

  const std::size_t opening = mbcs::find(text, '(');
  const std::size_t closing = opening == text.npos ? text.npos : mbcs::find(text, ')', opening);
  if (closing == text.npos || closing == opening + 1) return std::nullopt;
  return Placeholder{opening + 1, closing};
}

// A column without a name is listed with its number and the last part of its name in the database, such as "#3=salary".
std::string listTextOf(const OfferedColumn& column) {
  if (!column.name.empty()) return column.name;

  std::size_t separator = mbcs::rfind(column.dbName, '.');
  if (separator == std::string::npos) separator = mbcs::rfind(column.dbName, ')');
  return column.reference() + "=" + column.dbName.substr(separator == std::string::npos ? 0 : separator + 1);
}

// The edit control has several lines only to wrap a long text, so Enter still means OK.
Param expressionEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  const Param result = edit.getClass().proc(edit, message, wParam, lParam);
  return message == WM_GETDLGCODE ? result & ~Param(DLGC_WANTALLKEYS) : result;
}

class ExpressionEditor : public VantileDialog {
 public:
  ExpressionEditor(const EditorVariant& variant, std::string text, ExpressionRules rules)
      : VantileDialog(variant.description), variant_(variant), rules_(rules), text_(std::move(text)) {}

  std::optional<std::string> edit(VnInstance& vantile, Window owner) { return show(vantile, owner) ? std::optional(text_) : std::nullopt; }

 private:
  void onStart(VnInstance& vantile) override;
  void onCommand(VnInstance& vantile, int id, int code) override;

  void onListSelection(int listId);
  void insert(const std::string& text) const;

  // Reads the edit control into `text_`. If the text is not valid, this tells the user why and returns false.
  bool readAndVerify(const VnInstance& vantile);
  std::optional<Message> findError(const VnInstance& vantile) const;

  const EditorVariant& variant_;
  const ExpressionRules rules_;
  std::string text_;
  std::vector<OfferedColumn> columns_;
};

void ExpressionEditor::onStart(VnInstance& vantile) {
  columns_ = offeredColumns(rules_.subject ? *rules_.subject : vantile);
  const auto addToList = [&](int listId, const std::string& text) {
    dialog.getDlgItem(listId).sendMessage(LB_ADDSTRING, 0, param(text.c_str()));
  };
  for (const OfferedColumn& column : columns_) addToList(variant_.columnListId, listTextOf(column));

  constexpr int allRows = 0;
  for (const std::string_view function : functionTemplates()) addToList(variant_.functionListId, withRange(function, allRows));

  const Window editControl = dialog.getDlgItem(variant_.editId);
  editControl.setWindowProc(expressionEditProc);
  editControl.setWindowText(text_);
  editControl.sendMessage(EM_SETSEL, 0, -1);
}

void ExpressionEditor::onCommand(VnInstance& vantile, int id, int code) {
  if (id == variant_.editId) return;

  if (id == variant_.columnListId || id == variant_.functionListId) {
    if (code == LBN_SELCHANGE) onListSelection(id);
  } else if (id == variant_.verifyButtonId) {
    if (readAndVerify(vantile) && (!text_.empty() || variant_.confirmsBlank)) showMessage(vantile, message(variant_.confirmation));
  } else if (id != IDOK) {
    insert(" " + dialog.getDlgItemText(id) + " ");
  } else if (readAndVerify(vantile)) {
    accept();
  } else {
    messageBeep();
  }
}

// The selection is removed, so that the same entry can be chosen again.
void ExpressionEditor::onListSelection(int listId) {
  const Window list = dialog.getDlgItem(listId);
  const Param index = list.sendMessage(LB_GETCURSEL);
  if (index == LB_ERR) return;

  list.sendMessage(LB_SETCURSEL, -1);
  insert(listId == variant_.columnListId ? " " + columns_[std::size_t(index)].reference() + " " : getListText(list, int(index)));
}

void ExpressionEditor::insert(const std::string& text) const {
  const Window editControl = dialog.getDlgItem(variant_.editId);
  int start = 0;
  editControl.sendMessage(EM_GETSEL, param(&start));
  editControl.sendMessage(EM_REPLACESEL, 0, param(text.c_str()));

  if (const std::optional<Placeholder> placeholder = findPlaceholder(text, variant_)) {
    editControl.sendMessage(EM_SETSEL, start + Param(placeholder->begin), start + Param(placeholder->end));
    editControl.sendMessage(EM_SCROLLCARET);
  }
  editControl.setFocus();
}

bool ExpressionEditor::readAndVerify(const VnInstance& vantile) {
  text_ = dialog.getDlgItemText(variant_.editId);
  if (text_.find_first_not_of(" \t\r\n") == std::string::npos) text_.clear();

  const std::optional<Message> error = findError(vantile);
  if (!error) return true;

  showMessage(vantile, message(*error));
  dialog.getDlgItem(variant_.editId).setFocus();
  return false;
}

std::optional<Message> ExpressionEditor::findError(const VnInstance& vantile) const {
  if (text_.empty()) return rules_.mayBeEmpty ? std::nullopt : std::optional(Message::nullExpression);

  AttributePool attributes;
  const VnAttr attribute(attributes.intern(rules_.isCondition ? AttrKind::condition : AttrKind::any, text_));
  if (attributes.compilePending(*makeNameResolver(rules_.subject ? *rules_.subject : vantile)) == ParseOutcome::failed)
    return Message(attributes.firstError());
  if (!attribute->expression) return Message::invalidExpression;
  if (!variant_.allowsAggregates && hasAggregate(*attribute->expression)) return Message::aggregateNotAllowed;
  return std::nullopt;
}

}  // namespace

std::optional<std::string> editExpression(VnInstance& vantile, Window owner, std::string text, ExpressionRules rules) {
  return ExpressionEditor(expressionVariant, std::move(text), rules).edit(vantile, owner);
}

std::optional<std::string> editFilter(VnInstance& vantile) {
  const std::string text = vantile.table && vantile.table->filter ? vantile.table->filter->source : "";
  return ExpressionEditor(filterVariant, text, {.mayBeEmpty = true, .isCondition = true}).edit(vantile, {});
}

}  // namespace vn
