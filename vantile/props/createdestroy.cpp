// Objects and columns come and go.
#include "vantile/expr/parser.h"
#include "vantile/props/modification.h"
#include "vantile/record/columns.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/editing/celleditor.h"

namespace vn {

namespace {

void mark(Modification& changes) {
  changes.any = true;
  changes.touched = changes.touched | Effects::layout | Effects::bands | Effects::names | Effects::editWindows;
  isModified(changes.vantile) = true;
}

// Rows are as wide as they were made.
bool canGetColumns(VnInstance& vantile) {
  const Rows& rows = *viewOf(vantile).rows;
  const bool isEmpty = rows.count(Rows::primary) + rows.count(Rows::deleted) + rows.count(Rows::filtered) == 0;
  return vantile.table && isEmpty && &primaryVantile(vantile) == &vantile && retrievalOf(vantile).state() == Retrieval::idle;
}

bool createColumn(VnInstance& vantile, Tokenizer& in) {
  if (!canGetColumns(vantile)) return false;
  AttributePool values;
  SyntaxContext from{in, vantile, values, false};
  from.accept = [&] { return values.compilePending(*makeNameResolver(vantile)) != ParseOutcome::failed; };
  return parseProperty(from, *tableProperties().find("column"), vantile.table.get());
}

bool remove(Modification& changes, VnObject& object) {
  if (&object == currentCell(changes.vantile).object) {
    const std::string name = object.name;
    if (!acceptText(changes.vantile) || changes.vantile.findObject(name) != &object) return false;
  }
  changes.vantile.removeObject(object);
  return true;
}

}  // namespace

bool create(Modification& changes, Tokenizer& in) {
  const bool isDone =
      in.take(TokenKind::word, "tablecolumn") ? createColumn(changes.vantile, in) : createObject(changes.vantile, in) != nullptr;
  if (isDone) mark(changes);
  return isDone;
}

bool destroy(Modification& changes, Tokenizer& in) {
  VnInstance& vantile = changes.vantile;
  const bool isColumn = in.take(TokenKind::word, "column");
  const auto name = in.take(TokenKind::word);
  VnObject* object = name ? vantile.findObject(name->text) : nullptr;
  const VnColumn* const column = !name || !isColumn ? nullptr : object ? columnOf(vantile, *object) : columnNamed(vantile, name->text);
  if (isColumn ? !column : !object) return false;
  if (isColumn) object = column->object;
  const std::size_t number = column ? std::size_t(column - vantile.table->columns.data()) : 0;
  if (object && !remove(changes, *object)) return false;
  if (isColumn) vantile.table->columns[number].dropped = true;
  mark(changes);
  return true;
}

}  // namespace vn
