#include "vantile/syntax/objectstatements.h"

#include <cstddef>
#include <utility>
#include <variant>

#include "vantile/expr/expression.h"
#include "vantile/record/checkboxvalues.h"
#include "vantile/record/columns.h"
#include "vantile/syntax/propertylist.h"

namespace vn {

namespace {

constexpr int maxComputeId = 32000;

int nextComputeId(VnInstance& vantile) { return vantile.lastComputeId < maxComputeId ? ++vantile.lastComputeId : 0; }

int nextReportIndex(const VnInstance& vantile, VnBand::Kind bandKind) {
  int index = 1;
  forEachObject(vantile, [&](const VnObject& object) {
    if (object.type == VnObjectType::report && object.band->kind == bandKind) ++index;
  });
  return index;
}

void dropTargetWithoutLink(VnHtml& html) {
  if (!html.link && html.linkArguments.source.empty()) html.linkTarget = {};
}

bool completeColumn(const VnInstance& vantile, VnColumnObject& column, const GivenProperties& given) {
  if (column.name.empty()) column.name = columnOf(vantile, column)->name;
  if (auto* box = std::get_if<VnCheckBox>(&column.style)) box->threeState = given.contains("checkbox.other");
  dropTargetWithoutLink(column.html);
  return column.rowInDetail <= vantile.rowsPerDetail;
}

// Applies the defaults and the rules that depend on other properties. Returns false if the object breaks a rule.
bool completeObject(const VnInstance& vantile, VnObject& object, const GivenProperties& given) {
  if (auto* column = cast<VnColumnObject>(&object)) return completeColumn(vantile, *column, given);
  if (auto* blob = cast<VnTableBlob>(&object)) return isBlobColumn(*columnOf(vantile, *blob)) && (blob->oleClass || blob->templateFile);

  if (auto* text = cast<VnText>(&object)) dropTargetWithoutLink(text->html);
  if (auto* field = cast<VnCompute>(&object)) dropTargetWithoutLink(field->html);
  if (auto* report = cast<VnReport>(&object); report && !given.contains("trail_footer")) {
    report->trailFooter = vantile.processing == compositeStyle;
  }
  return true;
}

FormatAttr defaultFormat(AttributePool& attributes, VnValueType type) {
  const char* format = "[general]";
  if (type == VnValueType::time) format = "[time]";
  if (type == VnValueType::dateTime) format = "[shortdate] [time]";
  return FormatAttr(attributes.intern(AttrKind::format, format));
}

}  // namespace

std::optional<VnObjectType> takeObjectKeyword(Tokenizer& tokens) {
  for (std::size_t type = 0; type < objectTypeCount; ++type)
    if (tokens.take(TokenKind::word, statementKeyword(VnObjectType(type)))) return VnObjectType(type);
  if (tokens.take(TokenKind::word, "oval")) return VnObjectType::ellipse;
  return std::nullopt;
}

std::unique_ptr<VnObject> parseObject(SyntaxContext& context, VnObjectType type) {
  VnInstance& vantile = context.vantile;
  auto object = makeObject(type);
  if (type == VnObjectType::column) object->band = &vantile.detail;

  const auto given = parseProperties(context, propertiesOf(type), *object);
  if (!given || !completeObject(vantile, *object, *given)) return nullptr;

  // The tables cannot require a position for columns and computed fields, because those of a rich text document have none.
  const bool isField = type == VnObjectType::column || type == VnObjectType::compute;
  if (isField && vantile.processing == richTextStyle) {
    object->band = nullptr;
    return object;
  }

  const bool hasPosition = object->x && object->y && object->width && object->height;
  if (object->band && (!isField || hasPosition)) return object;

  context.explain(object->band ? "x, y, width and height are required" : "band is missing");
  return nullptr;
}

VnObject& placeObject(VnInstance& vantile, std::unique_ptr<VnObject> object) {
  VnObject& placed = *object;
  if (auto* field = cast<VnCompute>(&placed)) field->computeId = nextComputeId(vantile);
  if (auto* report = cast<VnReport>(&placed)) report->reportIndex = nextReportIndex(vantile, placed.band->kind);
  if (auto* column = cast<VnColumnObject>(&placed)) normalizeEditStyle(vantile, *column);
  if (placed.band) return vantile.addObject(*placed.band, std::move(object));

  if (placed.type == VnObjectType::column)
    vantile.richTextColumns.push_back(std::move(object));
  else
    vantile.richTextComputes.insert(vantile.richTextComputes.begin(), std::move(object));

  // This makes the field known by its name, and to its table column.
  vantile.renameObject(placed, placed.name);
  if (VnColumn* const column = columnOf(vantile, placed); column && !column->object) column->object = &placed;
  return placed;
}

bool isBlobColumn(const VnColumn& column) { return column.type.type == VnValueType::blob && !column.compute; }

void normalizeEditStyle(VnInstance& vantile, VnColumnObject& column) {
  if (auto* edit = std::get_if<VnEdit>(&column.style)) edit->codeTable |= edit->validateCode;
  if (const auto* box = std::get_if<VnCheckBox>(&column.style); box && hasValues(*box)) makeCodeTable(*columnOf(vantile, column), *box);
}

bool yieldsDateOnly(const VnInstance& vantile, const Expression& expression) {
  if (expression.kind() == NodeKind::column) return columnAt(vantile, expression.index)->type.type == VnValueType::date;
  if (expression.kind() == NodeKind::retrievalArgument) return vantile.table->arguments[expression.index].type == VNT_DATE;
  if (expression.kind() == NodeKind::literal) return !hasTime(expression.dateTimeValue);

  const OpCode code = expression.code();
  if (code == OpCode::dateFromDateTime) return true;
  if (code == OpCode::dateTimeFromText || code == OpCode::dateTimeFromDate) return false;

  // Any other function, such as if() or max(), passes on the kind of its date operands.
  bool hasDateOperand = false;
  bool areAllDateOnly = true;
  forEachChild(expression, [&](const Expression& operand) {
    if (operand.type() != ResultType::date) return;
    hasDateOperand = true;
    areAllDateOnly = areAllDateOnly && yieldsDateOnly(vantile, operand);
  });

  // Without one, a built-in function such as today() returns a plain date.
  return hasDateOperand ? areAllDateOnly : expression.kind() == NodeKind::other;
}

VnValueType computedValueType(const VnInstance& vantile, const VnAttr& expression) {
  const Expression* const root = expression ? expression->expression.get() : nullptr;
  switch (root ? root->type() : ResultType::unknown) {
    case ResultType::unknown:
      return VnValueType::none;
    case ResultType::number:
      return VnValueType::number;
    case ResultType::time:
      return VnValueType::time;
    case ResultType::date:
      return yieldsDateOnly(vantile, *root) ? VnValueType::date : VnValueType::dateTime;
    default:
      return VnValueType::character;
  }
}

void addDefaultFormat(AttributePool& attributes, const VnInstance& vantile, VnObject& object) {
  auto* const column = cast<VnColumnObject>(&object);
  if (column && !column->format) column->format = defaultFormat(attributes, columnOf(vantile, object)->type.type);

  auto* const field = cast<VnCompute>(&object);
  if (field && !field->format) field->format = defaultFormat(attributes, computedValueType(vantile, field->expression));
}

}  // namespace vn
