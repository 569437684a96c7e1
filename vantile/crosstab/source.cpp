#include "vantile/crosstab/source.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributepool.h"
#include "vantile/generate/described.h"
#include "vantile/generate/names.h"
#include "vantile/record/columns.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/sourcenames.h"

namespace vn::crosstab {

namespace {

std::string sourceOfList(const ListAttr& list) { return list ? list->source : std::string(); }

// A decimal may have more digits than a double. Returns its column if the value is one of a decimal column: these functions return it as it
// is.
const VnColumn* decimalColumnOf(const Expression& value, const VnInstance& source) {
  constexpr OpCode passingFunctions[] = {OpCode::firstNumber, OpCode::lastNumber, OpCode::minNumber, OpCode::maxNumber};
  if (value.aggregate && std::ranges::count(passingFunctions, value.code()) > 0) return decimalColumnOf(*value.aggregate->argument, source);

  const VnColumn* const column = value.kind() == NodeKind::column ? columnAt(source, value.index) : nullptr;
  return column && column->type.type == VnValueType::decimal ? column : nullptr;
}

VnColumnType storedTypeOf(const Expression& value, const VnInstance& source) {
  if (value.type() == ResultType::number) {
    const VnColumn* const column = decimalColumnOf(value, source);
    return column ? column->type : VnColumnType{VnValueType::number};
  }
  if (value.type() == ResultType::time) return {VnValueType::time};
  if (value.type() != ResultType::date) return {VnValueType::character};
  return {yieldsDateOnly(source, value) ? VnValueType::date : VnValueType::dateTime};
}

std::vector<ListItem> itemsOf(const ListAttr& list, const VnInstance& source) {
  std::vector<ListItem> items;
  if (!list || !list->expression) return items;

  for (const ExpressionPtr& item : list->expression->operands) {
    const ExpressionPtr& value = item->operands.front();
    items.push_back({item->name, value, storedTypeOf(*value, source)});
  }
  return items;
}

VnCrosstab& crosstabObjectIn(VnInstance& vantile) {
  if (!vantile.foreground) vantile.foreground = std::make_unique<VnBand>(VnBand::foreground);
  for (const auto& object : vantile.foreground->objects)
    if (auto* const existing = cast<VnCrosstab>(object.get())) return *existing;
  return *cast<VnCrosstab>(&vantile.addObject(*vantile.foreground, std::make_unique<VnCrosstab>()));
}

}  // namespace

Texts textsOf(const VnInstance& vantile) {
  const VnCrosstab* const object = crosstabOf(vantile);
  if (!object) return {};
  return {sourceOfList(object->columns), sourceOfList(object->rows), sourceOfList(object->values), object->sourceNames};
}

void setTexts(VnInstance& vantile, const Texts& texts) {
  AttributePool attributes;
  VnCrosstab& object = crosstabObjectIn(vantile);
  object.columns = ListAttr(attributes.intern(AttrKind::list, texts.columns));
  object.rows = ListAttr(attributes.intern(AttrKind::list, texts.rows));
  object.values = ListAttr(attributes.intern(AttrKind::list, texts.values));
  object.sourceNames = texts.sourceNames;
  attributes.compilePending(*makeNameResolver(vantile));
}

std::optional<Lists> listsOf(const VnInstance& source) {
  const VnCrosstab& object = *crosstabOf(source);
  Lists lists{itemsOf(object.columns, source), itemsOf(object.rows, source), itemsOf(object.values, source)};
  if (lists.columns.empty() || lists.rows.empty() || lists.values.empty()) return std::nullopt;
  return lists;
}

std::vector<std::string> itemTextsOf(const std::string& list) {
  std::vector<std::string> texts;
  Tokenizer tokens(list);
  std::size_t begin = 0;
  int depth = 0;
  while (begin < list.size()) {
    const Token token = tokens.next();
    if (token.kind == TokenKind::openParen) depth++;
    if (token.kind == TokenKind::closeParen) depth--;

    const bool isSeparator = depth == 0 && token.kind == TokenKind::symbol && token.text == ",";
    if (!isSeparator && token.kind != TokenKind::end) continue;
    texts.emplace_back(vm::trimSurroundingBlanks(tokens.slice(begin, token.begin)));
    begin = isSeparator ? tokens.position() : list.size();
  }
  return texts;
}

std::vector<VnColumn> columnsOfResult(std::span<const DbColumnInfo> result) {
  using namespace generator;
  std::vector<VnColumn> columns;
  UsedNames names;
  for (const DbColumnInfo& info : result) {
    VnColumn& column = columns.emplace_back();
    const ColumnOrigin origin{.name = info.name, .number = int(columns.size()), .isComputed = info.name.empty()};
    const std::string name = generatedName(origin, NameOf::column);
    column.name = names.claim(name) ? name : names.claimNumbered(name, NameOf::column);
    column.dbName = info.name;
    column.type = columnTypeOf(info);
  }
  return columns;
}

std::shared_ptr<VnInstance> makeSource(std::vector<VnColumn> columns, const Texts& texts, const VnInstance& model) {
  const std::vector<std::string> names = parseSourceNames(texts.sourceNames);
  for (std::size_t index = 0; index < columns.size(); index++) {
    if (names.size() == columns.size()) columns[index].name = mbcs::lower(names[index]);
    columns[index].object = nullptr;
    columns[index].validation = {};
    columns[index].validationMessage = {};
  }

  auto source = std::make_shared<VnInstance>();
  source->host = model.host;
  source->table = std::make_unique<VnTable>();
  source->table->columns = std::move(columns);
  source->table->arguments = model.table->arguments;
  source->table->dataStorage = model.table->dataStorage;
  setTexts(*source, texts);
  return source;
}

std::shared_ptr<VnInstance> makeSourceFrom(VnInstance& holder, const Texts& texts) {
  auto source = makeSource(holder.table->columns, texts, holder);
  viewOf(*source).setRows(viewOf(holder).rows);
  viewOf(*source).arguments = viewOf(holder).arguments;
  return source;
}

}  // namespace vn::crosstab
