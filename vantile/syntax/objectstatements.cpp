#include "vantile/syntax/objectstatements.h"

#include "mbcs/mbcs.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"

namespace vn {

namespace {

constexpr int maxLimit = 32000, maxObjectId = 32000;
constexpr int noTabStop = 32766;  // as 0; older definitions have it
constexpr int dateArgument = 4;

std::string doubleSlashes(std::string_view text) {
  std::string doubled;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t size = mbcs::charSize(text, at);
    if (text[at] == '/') doubled += '/';
    doubled += text.substr(at, size);
    at += size;
  }
  return doubled;
}

std::string codeTable(const VnCheckBox& box) {
  const std::string text = doubleSlashes(box.text) + "\t";
  std::string table = text + doubleSlashes(box.on) + "/" + text + doubleSlashes(box.off);
  if (box.threeState) table += "/" + text + doubleSlashes(box.other);
  return table;
}

template <class Style>
void keepInRange(Style& style) {
  if constexpr (requires { style.limit; }) style.limit = std::min(style.limit, maxLimit);
  if constexpr (std::is_same_v<Style, VnRadioButtons>) style.columns = std::min(style.columns, maxLimit);
  if constexpr (std::is_same_v<Style, VnDropDownVantile>)
    if (style.lines > maxLimit) style.lines = 0;
  if constexpr (std::is_same_v<Style, VnEdit>) style.codeTable |= style.validateCode;
}

int nextId(VnInstance& vantile) { return vantile.nextObjectId < maxObjectId ? ++vantile.nextObjectId : 0; }

int nextReportIndex(const VnInstance& vantile, const VnBand& band) {  // counted over all bands of a kind
  int index = 1;
  for (const VnBand* other : vantile.bands())
    if (other->kind == band.kind)
      index +=
          int(std::count_if(other->objects.begin(), other->objects.end(), [](const auto& o) { return o->type == VnObjectType::report; }));
  return index;
}

void dropLoneTarget(VnHtml& html) {  // it is no link
  if (!html.link && html.linkArguments.source.empty()) html.linkTarget = {};
}

bool hasPlace(const VnObject& object) { return object.x && object.y && object.width && object.height; }

// What the rows of a table cannot say: settings that depend on others.
bool complete(const VnInstance& vantile, VnColumnObject& object) {
  if (object.rowInDetail > vantile.rowsPerDetail) return false;
  if (object.name.empty()) object.name = vantile.table->columns[object.column.value - 1].name;
  if (object.tabSequence == noTabStop) object.tabSequence = 0;
  return true;
}
bool complete(const VnInstance& vantile, const VnTableBlob& object) {
  const VnColumn& column = vantile.table->columns[object.column.value - 1];
  return column.type.type == VnValueType::blob && !column.compute && (object.oleClass || object.templateFile);
}
bool complete(const VnInstance& vantile, VnObject& object) {
  if (auto* text = cast<VnText>(&object)) dropLoneTarget(text->html);
  if (auto* compute = cast<VnCompute>(&object)) dropLoneTarget(compute->html);
  if (auto* report = cast<VnReport>(&object)) report->trailFooter |= vantile.processing == compositeStyle;
  if (const auto* blob = cast<VnTableBlob>(&object)) return complete(vantile, *blob);
  auto* column = cast<VnColumnObject>(&object);
  if (!column) return true;
  dropLoneTarget(column->html);
  return complete(vantile, *column);
}

const char* formatFor(VnValueType type) {
  return type == VnValueType::time ? "[time]" : type == VnValueType::dateTime ? "[shortdate] [time]" : "[general]";
}

// A date without a time. What chooses among dates or reckons with them gives what they are.
bool isDay(const VnInstance& vantile, const Expression& date) {
  if (date.kind() == NodeKind::column) return vantile.table->columns[date.index - 1].type.type == VnValueType::date;
  if (date.kind() == NodeKind::retrievalArgument) return vantile.table->arguments[date.index].type == dateArgument;
  if (date.kind() == NodeKind::literal) return !hasTime(date.dateTimeValue);
  switch (date.code()) {
    case OpCode::dateFromText:
    case OpCode::dateFromDateTime:
    case OpCode::dateFromNumbers:
    case OpCode::today:
      return true;
    case OpCode::dateTimeFromText:
    case OpCode::dateTimeFromDate:
      return false;
    default:
      break;
  }
  bool isAny = false, isAll = true;
  forEachChild(date, [&](const Expression& part) {
    if (part.type() != ResultType::date) return;
    isAny = true;
    isAll = isAll && isDay(vantile, part);
  });
  return isAny && isAll;
}

}  // namespace

std::optional<VnObjectType> takeObjectKeyword(vm::Tokenizer& in) {
  for (int type = 0; type <= int(VnObjectType::groupBox); ++type)
    if (in.take(vm::TokenKind::word, statementKeyword(VnObjectType(type)))) return VnObjectType(type);
  if (in.take(vm::TokenKind::word, "oval")) return VnObjectType::ellipse;
  return std::nullopt;
}

std::unique_ptr<VnObject> parseObject(SyntaxContext& from, VnObjectType type) {
  VnInstance& vantile = from.vantile;
  auto object = makeObject(type);
  if (type == VnObjectType::column) object->band = &vantile.detail;
  const PropertyTable& table = propertiesOf(type);
  const auto given = parseProperties(from, table, *object);
  if (!given || !complete(vantile, *object)) return nullptr;
  if (auto* column = cast<VnColumnObject>(object.get()))
    if (auto* box = std::get_if<VnCheckBox>(&column->style)) box->threeState = wasGiven(table, *given, "checkbox.other");

  const bool isValue = type == VnObjectType::column || type == VnObjectType::compute;
  if (isValue && vantile.processing == richTextStyle) {
    object->band = nullptr;
    return object;
  }
  return object->band && (!isValue || hasPlace(*object)) ? std::move(object) : nullptr;
}

VnValueType computedValueType(const VnInstance& vantile, const AnyAttr& shown) {
  using enum VnValueType;
  const Expression* expression = shown ? shown->expression.get() : nullptr;
  switch (expression ? expression->type() : ResultType::unknown) {
    case ResultType::unknown:
      return none;
    case ResultType::number:
      return number;
    case ResultType::time:
      return time;
    case ResultType::date:
      return isDay(vantile, *expression) ? date : dateTime;
    default:
      return character;
  }
}

void normalizeEditStyle(VnInstance& vantile, VnColumnObject& column) {
  std::visit([](auto& style) { keepInRange(style); }, column.style);
  if (const auto* box = std::get_if<VnCheckBox>(&column.style)) vantile.table->columns[column.column.value - 1].values = codeTable(*box);
}

// Columns and computed fields of a rich text Vantile are entries of its document, not objects of a band.
VnObject& placeObject(VnInstance& vantile, std::unique_ptr<VnObject> object) {
  VnObject& placed = *object;
  if (auto* compute = cast<VnCompute>(&placed)) compute->computeId = nextId(vantile);
  if (auto* report = cast<VnReport>(&placed)) report->reportIndex = nextReportIndex(vantile, *placed.band);
  if (auto* column = cast<VnColumnObject>(&placed)) normalizeEditStyle(vantile, *column);
  if (placed.band) return vantile.addObject(*placed.band, std::move(object));
  if (placed.type == VnObjectType::column)
    vantile.richTextColumns.push_back(std::move(object));
  else
    vantile.richTextComputes.insert(vantile.richTextComputes.begin(), std::move(object));
  vantile.renameObject(placed, placed.name);
  return placed;
}

void addDefaultFormats(AttributePool& values, const VnInstance& vantile, VnObject& object) {
  const auto add = [&](FormatAttr& format, VnValueType type) {
    if (!format) format = FormatAttr(values.intern(AttrKind::format, formatFor(type)));
  };
  if (auto* column = cast<VnColumnObject>(&object)) add(column->format, vantile.table->columns[column->column.value - 1].type.type);
  if (auto* compute = cast<VnCompute>(&object)) add(compute->format, computedValueType(vantile, compute->expression));
}

}  // namespace vn
