// The statements "create" and "destroy", which add and remove objects and table columns.
#include <cstddef>
#include <string>
#include <string_view>

#include "vantile/crosstab/crosstab.h"
#include "vantile/props/modification.h"
#include "vantile/record/columns.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"

namespace vn {

namespace {

constexpr Effects effectsOnObjectList = Effects::layout | Effects::bands | Effects::names | Effects::editWindows;

// A row has space only for the columns that existed when it was made, so there must be no rows, now or from a running retrieve.
bool canAddTableColumn(VnInstance& vantile) {
  const Rows& rows = *viewOf(vantile).rows;
  const bool hasRows = rows.count(Rows::primary) + rows.count(Rows::deleted) + rows.count(Rows::filtered) > 0;
  return vantile.table && !hasRows && !isInQueryMode(vantile) && &primaryVantile(vantile) == &vantile &&
         retrievalOf(vantile).state() == Retrieval::idle;
}

// Fails if the user is editing the object and the text is rejected.
bool destroyObject(VnInstance& vantile, VnObject& object) {
  if (&object == currentCell(vantile).object) {
    // Accepting the text notifies the owner, who may destroy the object first.
    const std::string name = object.name;
    if (!acceptText(vantile) || vantile.findObject(name) != &object) return false;
  }

  vantile.removeObject(object);
  return true;
}

// `name` is the name of the column, or of an object that displays it.
bool destroyColumn(VnInstance& vantile, std::string_view name) {
  const VnObject* const namedObject = vantile.findObject(name);
  const VnColumn* const column = namedObject ? columnOf(vantile, *namedObject) : columnNamed(vantile, name);
  if (!column) return false;

  // The owner may add columns during destroyObject, which would invalidate the pointer.
  const auto index = std::size_t(column - vantile.table->columns.data());
  VnObject* const object = column->object;
  if (object && !destroyObject(vantile, *object)) return false;

  noteColumnsOfSelect(*vantile.table);
  vantile.table->columns[index].dropped = true;
  return true;
}

// A graph may use the computed field that has come or gone.
void noteObjectListChange(Modification& modification) {
  discardGraphs(modification.vantile);
  modification.noteChange(effectsOnObjectList);
}

}  // namespace

bool runCreateStatement(Modification& modification, Tokenizer& tokens) {
  VnInstance& vantile = modification.vantile;

  // A dynamic crosstab gets the object in its design, and shows it when it is next computed.
  VnInstance* const design = crosstab::designOf(vantile);
  const bool isTableColumn = tokens.take(TokenKind::word, "tablecolumn");
  if (isTableColumn && canAddTableColumn(vantile)) noteColumnsOfSelect(*vantile.table);
  const bool isCreated = isTableColumn ? canAddTableColumn(vantile) && createTableColumn(vantile, tokens)
                                       : createObject(design ? *design : vantile, tokens) != nullptr;
  if (isCreated) noteObjectListChange(modification);
  return isCreated;
}

bool runDestroyStatement(Modification& modification, Tokenizer& tokens) {
  const bool isColumn = tokens.take(TokenKind::word, "column");
  const auto name = tokens.take(TokenKind::word);
  if (!name) return false;

  VnInstance* const design = crosstab::designOf(modification.vantile);
  if (VnObject* const designed = design ? design->findObject(name->text) : nullptr) {
    // The lists of a crosstab decide which columns its table has.
    if (isColumn) return false;
    design->removeObject(*designed);
  } else if (isColumn) {
    if (!destroyColumn(modification.vantile, name->text)) return false;
  } else {
    VnObject* const object = modification.vantile.findObject(name->text);
    if (!object || !destroyObject(modification.vantile, *object)) return false;
  }

  noteObjectListChange(modification);
  return true;
}

}  // namespace vn
