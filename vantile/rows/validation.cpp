#include "vantile/rows/validation.h"

#include <cfloat>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace vm;

namespace {

using ParsedValue = std::optional<DbValue>;  // nothing: the text is none of this type

ParsedValue wholeNumber(double number, double least, double most) {
  const double whole = std::trunc(number);
  return number >= least && whole <= most ? ParsedValue(whole) : std::nullopt;
}

ParsedValue realNumber(double number) { return std::abs(number) <= FLT_MAX ? ParsedValue(widenReal(float(number))) : std::nullopt; }

ParsedValue decimalNumber(std::string_view text, int places) {
  auto exact = Decimal::parse(normalizeUserNumber(text).value_or(""));
  if (const auto number = exact ? std::nullopt : parseUserNumber(text)) exact = exactDecimal(*number);  // 1.5e3
  const auto rescaled = exact ? exact->rescaled(places) : std::nullopt;
  return rescaled ? ParsedValue(*rescaled) : std::nullopt;
}

ParsedValue dateOrTime(std::string_view text, DateKind kind) {
  const auto moment = parseDateTime(text, kind);
  return moment ? ParsedValue(*moment) : std::nullopt;
}

ParsedValue parse(const std::string& text, VnColumnType type) {
  switch (type.type) {
    case VnValueType::dateTime:
      return dateOrTime(text, DateKind::dateTime);
    case VnValueType::date:
      return dateOrTime(text, DateKind::date);
    case VnValueType::time:
      return dateOrTime(text, DateKind::time);
    case VnValueType::decimal:
      return decimalNumber(text, type.size);
    case VnValueType::number:
    case VnValueType::real:
    case VnValueType::long_:
    case VnValueType::ulong:
      break;
    default:
      return text;
  }
  const auto number = parseUserNumber(text);
  if (!number) return {};
  if (type.type == VnValueType::real) return realNumber(*number);
  if (type.type == VnValueType::long_) return wholeNumber(*number, -2147483648.0, 2147483647);
  if (type.type == VnValueType::ulong) return wholeNumber(*number, 0, 4294967295);
  return *number;
}

bool isText(VnValueType type) { return type == VnValueType::character || type == VnValueType::timestamp; }
bool isTooLong(const std::string& text, VnColumnType type) { return isText(type.type) && type.size > 0 && int(text.size()) > type.size; }

bool isOfCodeTable(const VnInstance& vantile, const std::string& text, int column, const VnColumnObject& object) {
  const auto* edit = std::get_if<VnEdit>(&object.style);
  if (!edit || !edit->validateCode) return true;
  const CodeTable* table = codeTableOf(vantile, column);
  return table && table->displayFor(text);
}

struct Test {  // of one text
  VnInstance& vantile;
  const std::optional<std::string>& text;
  long row;
  int column;
  bool hasColumn() const { return vantile.table && column >= 1 && column <= int(vantile.table->columns.size()); }
  const VnColumn& definition() const { return vantile.table->columns[std::size_t(column) - 1]; }
  Evaluation evaluation() const {
    Evaluation at(vantile, row);
    at.textBeingValidated = text;
    return at;
  }
};

bool isValid(const Test& test) {
  if (!test.definition().validation) return true;
  Evaluation at = test.evaluation();
  return evalBool(test.definition().validation, at);
}

bool isPassword(const Test& test) {  // nobody else shall read what was typed
  const auto columns = test.vantile.columnObjects();
  return std::any_of(columns.begin(), columns.end(), [&](const VnColumnObject* object) {
    const auto* edit = std::get_if<VnEdit>(&object->style);
    return object->column.value == test.column && edit && edit->password;
  });
}

std::string complaint(const Test& test, bool isMissing) {
  if (const VnAttr& own = test.definition().validationMessage) {
    Evaluation at = test.evaluation();
    const std::string text = own->expression ? evaluateToText(*own->expression, at) : own->source;  // also words without quotes
    if (!text.empty()) return text;
  }
  if (isMissing) return message(Message::valueRequired);
  if (isPassword(test)) return message(Message::validationFailed, {test.definition().name});
  constexpr std::size_t mostShown = 80;
  std::string_view shown = test.text ? std::string_view(*test.text) : "null!";
  if (shown.size() > mostShown) shown = shown.substr(0, mbcs::charStart(shown, mostShown));
  return message(Message::validationFailed, {shown});
}

}  // namespace

bool requiresValue(const VnColumnObject& object) {
  return std::visit(
      [](const auto& style) {
        if constexpr (requires { style.required; }) return style.required;
        return false;
      },
      object.style);
}

ItemErrorAction reportItemError(VnInstance& vantile, const std::optional<std::string>& text, long row, int column, bool isMissing) {
  const int answer =
      notify(vantile, itemError, row + 1, columnReference(vantile, column), text ? std::string_view(*text) : std::string_view());
  if (answer >= rejectSilently && answer <= keepOldValue) return ItemErrorAction(answer);
  const Test test{vantile, text, row, column};
  if (!test.hasColumn()) return keepOldValue;  // the owner has changed the definition
  showMessageBox(vantile, complaint(test, isMissing));
  return rejectSilently;
}

ValidatedText validateText(VnInstance& vantile, std::optional<std::string> text, long row, int column, const VnColumnObject* shownBy) {
  const Test test{vantile, text, row, column};
  if (!test.hasColumn()) return {ValidatedText::unchanged};
  const VnColumnType type = test.definition().type;
  if (type.type == VnValueType::blob || type.type == VnValueType::none) return {ValidatedText::unchanged};
  const ParsedValue value = text ? parse(*text, type) : DbValue();

  if (vantile.processing == richTextStyle) shownBy = nullptr;
  const bool isMissing = !text && shownBy && requiresValue(*shownBy);
  const bool isGood = value && !isMissing && !(text && isTooLong(*text, type)) &&
                      !(text && shownBy && !isOfCodeTable(vantile, *text, column, *shownBy)) && isValid(test);
  if (!isGood) {
    const ItemErrorAction answer = reportItemError(vantile, text, row, column, isMissing);
    if (answer == rejectSilently) return {ValidatedText::rejected};
    if (answer == keepOldValue || !value) return {ValidatedText::unchanged};  // what cannot be a value is never stored as another one
  }
  const Cell* cells = test.hasColumn() ? viewOf(vantile).cells(row) : nullptr;  // the owner may have taken the row away
  const bool isSame = !cells || cellsEqual(cells[column], cellOf(*value), type.type);
  return isSame ? ValidatedText{ValidatedText::unchanged} : ValidatedText{ValidatedText::changed, *value};
}

}  // namespace vn
