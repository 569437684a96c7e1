#include "vantile/children/lists.h"

#include <functional>
#include <memory>
#include <variant>
#include <vector>

#include "mbcs/mbcs.h"
#include "vantile/children/child.h"
#include "vantile/children/lookup.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/attached.h"
#include "vantile/storage/children.h"

namespace vn {

namespace {

// A list that foreign code may destroy.
struct WeakList {
  explicit WeakList(VnInstance& list) : vantile(&list), lifetime(lifetimeOf(list)) {}

  VnInstance* vantile;
  LifetimeToken lifetime;
};

// Returns null unless the object is a column with the edit style "ddvn".
const VnDropDownVantile* listStyleOf(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  return column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr;
}

void forEachChild(const VnInstance& parent, const std::function<void(VnInstance& child)>& visit) {
  forEachObject(parent, [&](const VnObject& object) {
    if (VnInstance* const child = childOf(object)) visit(*child);
  });
}

// The visitor may call foreign code. Lists that this destroys are skipped.
void forEachList(VnInstance& parent, const std::function<void(VnInstance& list)>& visit) {
  std::vector<WeakList> lists;
  forEachObject(parent, [&](const VnObject& object) {
    if (listStyleOf(object) && childOf(object)) lists.emplace_back(*childOf(object));
  });
  for (const WeakList& list : lists) {
    if (!list.lifetime.expired()) callChild(parent, [&] { visit(*list.vantile); });
  }
}

Attached attachedList(VnInstance& list) {
  const ChildLink& link = *childLinkOf(list);
  return {.name = link.name, .vantile = list, .view = viewOf(list), .shownBy = link.shownBy, .row = 0};
}

// An incomplete edit style is not written with the definition, so its list is not saved either.
void walkLists(VnInstance& parent, View&, const AttachedVisitor& visit) {
  forEachList(parent, [&](VnInstance& list) {
    const VnDropDownVantile* const style = listStyleOf(childLinkOf(list)->shownBy);
    if (style && style->isComplete()) visit(attachedList(list));
  });
}

const Attaching attachingLists(walkLists);

// ---- Loading ----

bool hasNoRows(VnInstance& list) {
  const Rows& rows = *viewOf(list).rows;
  return rows.count() == 0 && rows.count(Rows::filtered) == 0;
}

void attachLookup(VnInstance& list, const VnDropDownVantile& style) {
  if (!list.state.find<Lookup>()) list.state.set(std::make_shared<Lookup>(Lookup{list, {list, ""}, {list, ""}}));

  Lookup& lookup = *list.state.find<Lookup>();
  if (lookup.data.name() != mbcs::lower(style.dataColumn)) lookup.data = {list, style.dataColumn};
  if (lookup.display.name() != mbcs::lower(style.displayColumn)) lookup.display = {list, style.displayColumn};
}

// A list that has been loaded, but has not been given its first rows.
struct UnfilledList {
  bool replacesAnother = false;
};

// This calls no foreign code. A list that the column no longer needs is added to `discarded`.
void matchListToStyle(VnInstance& parent, VnObject& column, std::vector<std::unique_ptr<VnInstance>>& discarded) {
  const VnDropDownVantile* const style = listStyleOf(column);
  VnInstance* const previous = childOf(column);
  const bool keepsList = previous && style && mbcs::compareNoCase(childLinkOf(*previous)->name, style->name) == 0;
  if (previous && !keepsList) discarded.push_back(releaseChild(column));
  if (!style) return;

  loadChild(parent, column, style->name);
  VnInstance* const list = childOf(column);
  if (!list) return;

  attachLookup(*list, *style);
  if (keepsList) return;

  list->state.get<UnfilledList>().replacesAnother = previous != nullptr;
  Transaction* const ownTransaction = previous ? connectionOf(*previous).ownerTransaction : nullptr;
  connectionOf(*list).ownerTransaction = ownTransaction ? ownTransaction : connectionOf(parent).ownerTransaction;
}

void fillNewList(VnInstance& parent, VnInstance& list) {
  const UnfilledList* const unfilled = list.state.find<UnfilledList>();
  if (!unfilled) return;
  const bool replacesAnother = unfilled->replacesAnother;
  list.state.set<UnfilledList>(nullptr);

  if (&primaryVantile(list) == &list) loadDataStatement(list);
  if (!replacesAnother) restoreRows(viewOf(parent), attachedList(list));
  loadLookups(list);
}

// ---- Retrieving ----

bool hasConnection(const ConnectionState& connection) { return connection.ownerTransaction || !connection.ownSettings.dbms.empty(); }

bool needsRetrieve(VnInstance& list) {
  const VnDropDownVantile* const style = listStyleOf(childLinkOf(list)->shownBy);
  return style && style->autoRetrieve && list.table && list.table->arguments.empty() && &primaryVantile(list) == &list && hasNoRows(list);
}

// A Vantile that shares another one's rows need not have a connection of its own.
VnInstance* findConnectedVantile(VnInstance& vantile) {
  for (VnInstance* const candidate : {&vantile, &primaryVantile(vantile)}) {
    if (hasConnection(connectionOf(*candidate))) return candidate;
  }
  const ChildLink* const link = childLinkOf(vantile);
  return link ? findConnectedVantile(link->parent) : nullptr;
}

void retrieveList(VnInstance& parent, VnInstance& list) {
  VnInstance* const connected = findConnectedVantile(parent);
  if (!connected) return;

  ConnectionState& connection = connectionOf(list);
  connection.ownerTransaction = connectionOf(*connected).ownerTransaction;
  connection.ownSettings = connectionOf(*connected).ownSettings;

  retrievalOf(list).start({}, /*yields=*/false);
  connection.ownerTransaction = connectionOf(parent).ownerTransaction;

  // The parent's row heights and totals may depend on the displayed texts.
  if (!hasNoRows(list)) markDefinitionChanged(parent);
}

}  // namespace

void loadLookups(VnInstance& vantile) {
  std::vector<std::unique_ptr<VnInstance>> discarded;
  forEachObject(vantile, [&](VnObject& object) {
    if (object.type == VnObjectType::column) matchListToStyle(vantile, object, discarded);
  });

  // The Vantiles that share the rows of a discarded list notify their owners.
  callForeign(vantile, [&] { discarded.clear(); });
  forEachList(vantile, [&](VnInstance& list) { fillNewList(vantile, list); });
}

void prepareLookups(VnInstance& vantile) {
  loadLookups(vantile);
  forEachList(vantile, [&](VnInstance& list) {
    if (needsRetrieve(list)) retrieveList(vantile, list);
    prepareLookups(list);
  });
}

SavedRows restoreLookups(VnInstance& nested, View& view) {
  loadLookups(nested);
  SavedRows result = SavedRows::none;
  forEachList(nested, [&](VnInstance& list) {
    const SavedRows saved = &primaryVantile(list) == &list ? restoreRows(view, attachedList(list)) : SavedRows::none;
    if (saved != SavedRows::none && result != SavedRows::damaged) result = saved;
  });
  if (result != SavedRows::none) markDefinitionChanged(nested);
  return result;
}

void lendTransaction(VnInstance& vantile, Transaction* transaction) {
  connectionOf(vantile).ownerTransaction = transaction;
  forEachChild(vantile, [&](VnInstance& child) { lendTransaction(child, transaction); });
}

void withdrawTransaction(VnInstance& vantile, const Transaction* transaction) {
  Transaction*& current = connectionOf(vantile).ownerTransaction;
  if (current == transaction) current = nullptr;
  forEachChild(vantile, [&](VnInstance& child) { withdrawTransaction(child, transaction); });
}

}  // namespace vn
