#include "vantile/children/nestedloader.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <numeric>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/window/cursor.h"
#include "vantile/children/child.h"
#include "vantile/children/lists.h"
#include "vantile/children/nestedrows.h"
#include "vantile/record/datacolumn.h"
#include "vantile/record/messages.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/prompts.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/groups.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/storage/children.h"

namespace vn {

namespace {

// The owner may change the root in every notification, which starts the load again.
constexpr int maxLoadAttempts = 8;

// A change to any child that the application can reach also changes the root's definition version.
struct RootVersion {
  long definition = 0;
  long rows = 0;
  bool operator==(const RootVersion&) const = default;
};

RootVersion rootVersionOf(VnInstance& root) { return {definitionVersion(root), viewOf(root).rows->version()}; }

// What lasts until the root's rows are discarded.
struct LoadHistory {
  long idEpoch = 0;
  long rowCount = 0;
  bool isCancelled = false;
  bool hasConnectFailed = false;
  std::set<std::string> shownMessages{};

  // The arguments that the user was asked for, by the name of the child. Nullopt means that the user cancelled.
  std::map<std::string, std::optional<RetrieveArguments>> enteredArguments{};

  // The children whose drop-down lists have been filled.
  std::set<LifetimeToken, std::owner_less<>> childrenWithLists{};

  // The crosstabs that have been computed, and the values for which that was done.
  std::map<LifetimeToken, NestedInputs, std::owner_less<>> computedCrosstabs{};
};

struct LoadState {
  LoadHistory history{};
  long errorCount = 0;

  // The version for which loadRowReports has nothing left to do, unless it `lacksConnection`.
  std::optional<RootVersion> loaded{};
  bool lacksConnection = false;

  // The reference is weak, so that the load counts as ended even if an exception has left it.
  std::weak_ptr<const void> runningLoad{};
};

LoadHistory& historyOf(VnInstance& root) {
  LoadHistory& history = root.state.get<LoadState>().history;
  const long idEpoch = viewOf(root).rows->idEpoch();
  if (history.idEpoch != idEpoch) history = {.idEpoch = idEpoch};
  return history;
}

std::vector<VnReport*> reportsOf(const VnInstance& vantile) {
  std::vector<VnReport*> reports;
  forEachObject(vantile, [&](VnObject& object) {
    if (auto* const report = cast<VnReport>(&object)) reports.push_back(report);
  });
  return reports;
}

// Group headers are repeated at the top of each page.
bool showsFirstRowOfPage(const VnBand& band) { return band.kind == VnBand::header || band.kind == VnBand::groupHeader; }

bool showsLastRowOfPage(const VnBand& band) {
  return band.kind == VnBand::footer || band.kind == VnBand::background || band.kind == VnBand::foreground;
}

bool dependsOnPages(const VnReport* report) {
  return hasChildForEachRow(*report) && (showsFirstRowOfPage(*report->band) || showsLastRowOfPage(*report->band));
}

// Returns the rows for which the report is displayed wherever the pages break. The pages of a nested parent depend on its position, so
// there every row may begin or end one.
std::vector<long> rowsShowing(const VnReport& report, const View& view) {
  const VnBand& band = *report.band;
  const long rowCount = view.rowCount();
  if (!hasChildForEachRow(report) || band.kind == VnBand::summary) return {rowCount - 1};

  std::vector<long> rows;
  if (band.kind == VnBand::detail || (dependsOnPages(&report) && isNestedReport(view.vantile()))) {
    rows.resize(std::size_t(rowCount));
    std::iota(rows.begin(), rows.end(), 0L);
  } else if (band.kind == VnBand::groupHeader || band.kind == VnBand::groupTrailer) {
    const auto& groups = view.vantile().groups;
    const auto group = std::ranges::find_if(groups, [&](const auto& each) { return &each->header == &band || &each->trailer == &band; });
    for (const long first : view.groups().firstRows(int(group - groups.begin()))) {
      // A trailer displays the row before the start of the next group.
      rows.push_back(band.kind == VnBand::groupHeader ? first : (first + rowCount - 1) % rowCount);
    }
  }
  return rows;
}

// A header shows whichever row is the first, for example, so after a sort its child may belong to another row and be the same.
bool mayMoveToOtherRow(const VnReport& report) { return hasChildForEachRow(report) && report.band->kind != VnBand::detail; }

std::shared_ptr<View> findViewWithInputs(const ReportChildren& children, const NestedInputs& inputs) {
  const auto found = std::ranges::find_if(
      children.byRow, [&](const auto& entry) { return entry.second.view->rowCount() > 0 && haveSameValues(entry.second.inputs, inputs); });
  return found == children.byRow.end() ? nullptr : found->second.view;
}

bool retrievesRows(const VnInstance& child) {
  return child.table && child.table->data.empty() && !retrieveStatementOf(*child.table).empty();
}

bool isConnectable(VnInstance& vantile) {
  return connectionOf(vantile).ownerTransaction || !connectionOf(vantile).ownSettings.dbms.empty();
}

// Thrown when foreign code has changed the root, so that nothing which the loader has looked up can be trusted.
struct LoadInterrupted {};

class NestedLoader {
 public:
  NestedLoader(VnInstance& root, WithoutConnection policy) : root_(root), policy_(policy) {}

  bool hasLoaded() const { return hasLoaded_; }
  bool lacksConnection() const { return lacksConnection_; }

  // Runs `work` until foreign code no longer interrupts it.
  void run(const std::function<void()>& work);

  void loadView(VnInstance& parent, View& view);
  void loadReport(VnInstance& parent, View& view, VnReport& report, std::span<const long> rows);

 private:
  // One report object on one row of its parent.
  struct Place {
    View& parentView;
    const VnReport& report;
    VnInstance& child;
    RowId key;
  };

  // The outcome of filling a child's view. A child that is postponed gets another chance in a later load. One that is not in the file with
  // the parent's rows stays empty unless there is a connection.
  enum class Outcome { filled, notInFile, postponed, damaged, selectError, invalidArguments, columnsDiffer };

  void checkRoot() const;
  void callOut(const std::function<void()>& work);
  void reportOnce(const std::string& text);
  void noteChange();

  VnInstance* loadDefinition(VnInstance& parent, VnReport& report);
  void loadRow(const Place& place, ReportChildren& children, long row, Evaluation& evaluation);
  Outcome fill(const Place& place, const NestedInputs& inputs, View& view, bool mayBeInFile);
  Outcome fillCrosstab(const Place& place, const NestedInputs& inputs, View& view);
  void arrange(VnInstance& child, View& view, RowSource source);
  void fillLists(VnInstance& child, View& view);
  void reportFailure(const Place& place, Outcome outcome);

  bool mayRetrieve(const Place& place);
  std::optional<RetrieveArguments> argumentsFor(const Place& place, const NestedInputs& inputs);
  bool connect();
  Outcome retrieve(const Place& place, const NestedInputs& inputs, View& view);
  Outcome fetchRows(VnInstance& child, const View& view);

  VnInstance& root_;
  const WithoutConnection policy_;
  RootVersion version_{};
  bool hasLoaded_ = false;
  bool lacksConnection_ = false;

  // The nested views that enclose the child being loaded.
  std::vector<std::shared_ptr<View>> ancestors_;

  DatabaseHandle database_;
  std::set<std::string> databaseErrors_;
  std::optional<platform::WaitCursor> waitCursor_;
  std::string sql_;
};

void NestedLoader::run(const std::function<void()>& work) {
  const auto running = std::make_shared<const bool>(true);
  root_.state.get<LoadState>().runningLoad = running;

  for (int attempt = 0; attempt < maxLoadAttempts && !viewOf(root_).criteria; attempt++) {
    version_ = rootVersionOf(root_);
    ancestors_.clear();
    try {
      return work();
    } catch (const LoadInterrupted&) {
      if (database_) database_->cancel();
    }
  }
}

void NestedLoader::checkRoot() const {
  if (rootVersionOf(root_) != version_ || viewOf(root_).criteria) throw LoadInterrupted{};
}

void NestedLoader::callOut(const std::function<void()>& work) {
  callChild(root_, work);

  // The application may have withdrawn its connection and closed it.
  if (database_ && !database_.isOwned() && &*database_ != connectionOf(root_).ownerTransaction &&
      &*database_ != connectionOf(primaryVantile(root_)).ownerTransaction) {
    database_ = {};
    throw LoadInterrupted{};
  }
  checkRoot();
}

void NestedLoader::reportOnce(const std::string& text) {
  if (historyOf(root_).shownMessages.insert(text).second) callOut([&] { reportIncompleteRows(root_, text); });
}

void NestedLoader::noteChange() {
  hasLoaded_ = true;
  for (const std::shared_ptr<View>& view : ancestors_) markNestedChanged(*view);
}

// ---- Walking the tree ----

void NestedLoader::loadView(VnInstance& parent, View& view) {
  if (view.rowCount() == 0) return;

  for (VnReport* const report : reportsOf(parent)) {
    std::vector<long> rows;
    callOut([&] { rows = rowsShowing(*report, view); });
    loadReport(parent, view, *report, rows);
  }
}

void NestedLoader::loadReport(VnInstance& parent, View& view, VnReport& report, std::span<const long> rows) {
  VnInstance* const child = loadDefinition(parent, report);
  if (!child) return;

  ReportChildren& children = childrenOf(view, report);
  Evaluation evaluation(parent, view);
  const auto load = [&](long row) { loadRow({view, report, *child, childKeyOf(view, row, report)}, children, row, evaluation); };

  // The children in a file are all loaded while their rows still pass them the saved arguments, because other rows may show them later.
  if (mayMoveToOtherRow(report) && children.byRow.empty()) {
    std::ranges::for_each(rowsWithSavedReport(view, report), load);
    for (auto& [row, nested] : children.byRow) nested.outlivesRow = true;
  }
  std::ranges::for_each(rows, load);
}

// Returns null if the definition cannot be nested.
VnInstance* NestedLoader::loadDefinition(VnInstance& parent, VnReport& report) {
  const VnInstance* const previous = childOf(report);
  if (previous && childLinkOf(*previous)->name != report.dataObject) callOut([&] { releaseChild(report); });

  const bool wasLoaded = childOf(report) != nullptr;
  const std::variant<VnInstance*, ChildError> loaded = loadChild(parent, report, report.dataObject);
  if (const auto* const error = std::get_if<ChildError>(&loaded)) {
    reportOnce(message(*error == ChildError::recursion ? Message::reportRecursion : Message::reportNotLoaded, {report.dataObject}));
    return nullptr;
  }

  VnInstance& child = *std::get<VnInstance*>(loaded);
  if (child.processing == richTextStyle) {
    reportOnce(message(Message::richTextNotNested, {report.dataObject}));
    return nullptr;
  }
  if (!wasLoaded) {
    noteChange();
    connectionOf(child).ownerTransaction = connectionOf(parent).ownerTransaction;
  }
  if (child.table) installCriteria(report, child);
  return &child;
}

void NestedLoader::loadRow(const Place& place, ReportChildren& children, long row, Evaluation& evaluation) {
  NestedInputs inputs;
  evaluation.moveTo(row);
  callOut([&] { inputs = evaluateInputs(place.report, place.child, evaluation); });

  // A child that has stopped sharing is left without rows.
  const bool isShared = &primaryVantile(place.child) != &place.child;
  const NestedChild* const old = findNestedChild(place.parentView, row, place.report);
  const bool endsSharing = old && old->isShared && !isShared;
  const bool hasOtherRows = isShared && (!old || !old->isShared || old->view->rows != viewOf(place.child).rows);

  if (!old || endsSharing || hasOtherRows || !haveSameValues(old->inputs, inputs)) {
    const VnTable noTable;
    const VnTable& table = place.child.table ? *place.child.table : noTable;
    auto view = std::make_shared<View>(place.child, isShared ? viewOf(place.child).rows : std::make_shared<Rows>(table, Rows::onHeap));
    view->arguments = valuesForExpressions(inputs.arguments, inputs.arguments.size());
    Outcome outcome = isShared || endsSharing ? Outcome::filled : fill(place, inputs, *view, /*mayBeInFile=*/!old);

    if (outcome == Outcome::notInFile) {
      const std::shared_ptr<View> same = mayMoveToOtherRow(place.report) ? findViewWithInputs(children, inputs) : nullptr;
      if (same)
        view = same;
      else if (connectionOf(root_).ownerTransaction)
        outcome = fill(place, inputs, *view, /*mayBeInFile=*/false);
    }
    if (outcome == Outcome::postponed) {
      if (children.byRow.erase(place.key) > 0) noteChange();
      return;
    }
    children.byRow[place.key] = {.view = view, .inputs = std::move(inputs), .isShared = isShared};
    historyOf(root_).rowCount += view->rowCount();
    noteChange();
    reportFailure(place, outcome);
  }

  const std::shared_ptr<View> view = children.byRow[place.key].view;
  fillLists(place.child, *view);
  if (!hasNestedReports(place.child)) return;

  ancestors_.push_back(view);
  loadView(place.child, *view);
  ancestors_.pop_back();
}

// The rows in a file belong to the inputs that the row had when it was loaded, so they never replace other rows.
NestedLoader::Outcome NestedLoader::fill(const Place& place, const NestedInputs& inputs, View& view, bool mayBeInFile) {
  VnInstance& child = place.child;
  SavedRows saved = SavedRows::none;
  if (mayBeInFile) {
    const Attached attached{.name = childLinkOf(child)->name, .vantile = child, .view = view, .shownBy = place.report, .row = place.key};
    callOut([&] { saved = restoreRows(place.parentView, attached); });
  }
  const bool hasSavedRows = saved == SavedRows::restored || saved == SavedRows::damaged;
  if (hasSavedRows && !derivedRowsOf(child)) arrange(child, view, RowSource::file);
  if (saved == SavedRows::missing) return Outcome::notInFile;
  if (saved != SavedRows::none) return saved == SavedRows::damaged ? Outcome::damaged : Outcome::filled;
  if (!child.table) return Outcome::filled;

  if (derivedRowsOf(child) && retrievesRows(child)) return fillCrosstab(place, inputs, view);

  for (const std::vector<DbValue>& values : child.table->data) appendValues(*view.rows, values);
  if (retrievesRows(child)) {
    if (const Outcome outcome = retrieve(place, inputs, view); outcome != Outcome::filled) return outcome;
  } else if (child.processing == compositeStyle && view.rowCount() == 0) {
    appendValues(*view.rows, {});
  }

  arrange(child, view, RowSource::database);
  return Outcome::filled;
}

// The sort order and the filter may need the texts of the lists.
void NestedLoader::arrange(VnInstance& child, View& view, RowSource source) {
  fillLists(child, view);
  callOut([&] { arrangeChildRows(child, view, source); });
}

// The columns of a crosstab may depend on its rows, so it has only one set of rows, which the views of all parent rows display.
NestedLoader::Outcome NestedLoader::fillCrosstab(const Place& place, const NestedInputs& inputs, View& view) {
  VnInstance& child = place.child;
  const auto& computed = historyOf(root_).computedCrosstabs;
  if (const auto found = computed.find(lifetimeOf(child)); found == computed.end() || !haveSameValues(found->second, inputs)) {
    derivedRowsOf(child)->discardSourceRows();
    if (const Outcome outcome = retrieve(place, inputs, view); outcome != Outcome::filled) return outcome;

    historyOf(root_).computedCrosstabs[lifetimeOf(child)] = inputs;
    viewOf(child).arguments = view.arguments;
    bool fits = false;
    callOut([&] { fits = derivedRowsOf(child)->derive(); });
    if (!fits) reportOnce(message(Message::refreshCrosstab));
  }
  view.setRows(viewOf(child).rows);
  view.arguments = viewOf(child).arguments;
  return Outcome::filled;
}

void NestedLoader::fillLists(VnInstance& child, View& view) {
  if (view.rowCount() == 0 || !historyOf(root_).childrenWithLists.insert(lifetimeOf(child)).second) return;

  SavedRows saved = SavedRows::none;
  callOut([&] {
    saved = restoreLookups(child, view);
    if (saved == SavedRows::none) prepareLookups(child);
  });
  if (saved == SavedRows::damaged) reportOnce(message(Message::reportNotLoaded, {childLinkOf(child)->name}));
}

void NestedLoader::reportFailure(const Place& place, Outcome outcome) {
  if (outcome == Outcome::filled || outcome == Outcome::notInFile) return;
  if (outcome == Outcome::damaged) return reportOnce(message(Message::reportNotLoaded, {place.report.dataObject}));

  if (outcome == Outcome::selectError) root_.state.get<LoadState>().errorCount++;
  Message reason = Message::selectError;
  if (outcome != Outcome::selectError)
    reason = outcome == Outcome::columnsDiffer ? Message::columnListsDiffer : Message::invalidSelectArguments;

  // Only the database's own errors can differ from row to row.
  const bool isNew = outcome == Outcome::selectError ? databaseErrors_.insert(database_->message()).second
                                                     : historyOf(root_).shownMessages.insert(message(reason)).second;
  const DatabaseHandle database = database_;
  if (!isNew) {
    // Cancelling resets the error, but an application can still ask the connection for it.
    const int code = database->returnCode();
    const std::string text = message(reason, {database->message()});
    database->cancel();
    if (outcome == Outcome::selectError) database->fail(code, text);
    return;
  }
  callOut([&] {
    const VnTable& table = *place.child.table;
    if (outcome == Outcome::columnsDiffer)
      reportColumnMismatch(root_, *database, table, dataColumnsOf(table), sql_);
    else
      reportSelectError(root_, *database, reason, sql_);
  });
}

// ---- Retrieving ----

bool NestedLoader::mayRetrieve(const Place& place) {
  const bool hasArguments = !place.report.nestArguments.values.empty();
  if (!place.report.criteria.empty() && !(supportsQueryMode(place.child) && takesCriteria(place.child))) {
    reportOnce(message(Message::criteriaOnCompoundSelect));
    return false;
  }
  if (const std::vector<std::string> errors = invalidCriteriaOf(place.child); !errors.empty()) {
    reportOnce(errors.front());
    return false;
  }

  // Only inside composites is a crosstab sure to have a single parent row.
  const auto isComposite = [](const std::shared_ptr<View>& view) { return view->vantile().processing == compositeStyle; };
  const bool hasOneParentRow = root_.processing == compositeStyle && std::ranges::all_of(ancestors_, isComposite);
  if (hasArguments && place.child.processing == crosstabStyle && !hasOneParentRow) {
    reportOnce(message(Message::crosstabWithArguments, {place.report.dataObject}));
    return false;
  }
  return !historyOf(root_).isCancelled;
}

// If the report object passes no arguments at all, the user is asked once for all its rows.
std::optional<RetrieveArguments> NestedLoader::argumentsFor(const Place& place, const NestedInputs& inputs) {
  std::optional<RetrieveArguments> arguments;
  if (hasMatchingArguments(place.report, place.child)) arguments = inputs.arguments;

  if (Prompts* const prompts = !arguments && place.report.nestArguments.values.empty() ? promptsFor(root_) : nullptr) {
    // The question waits for a connection, so that it does not come up while the window is being created.
    if (!connect()) return std::nullopt;

    const std::string name = place.report.dataObject;
    if (historyOf(root_).enteredArguments.emplace(name, std::nullopt).second) {
      callOut([&] { arguments = prompts->arguments(root_, place.child.table->arguments); });
      historyOf(root_).enteredArguments[name] = arguments;
    }
    arguments = historyOf(root_).enteredArguments[name];

    if (!arguments) {
      // The user knows what it means to cancel the question, but the application does not.
      const UnattendedScope withoutMessageBox;
      reportOnce(message(Message::wrongNestArguments));
      return std::nullopt;
    }
  }

  if (arguments && !checkRetrieveArguments(*arguments, place.child.table->arguments)) return arguments;
  reportOnce(message(Message::wrongNestArguments));
  return std::nullopt;
}

bool NestedLoader::connect() {
  if (database_) return true;

  // A Vantile that shares another one's rows need not have a connection of its own.
  VnInstance& connected = isConnectable(root_) ? root_ : primaryVantile(root_);
  const bool mayTry = isConnectable(connected) || policy_ == WithoutConnection::report;
  if (connectionOf(connected).ownerTransaction || (mayTry && !std::exchange(historyOf(root_).hasConnectFailed, true))) {
    callOut([&] { database_ = connectDatabase(connected); });
  }
  if (!database_) {
    lacksConnection_ = true;
    return false;
  }

  historyOf(root_).hasConnectFailed = false;
  waitCursor_.emplace();
  return true;
}

NestedLoader::Outcome NestedLoader::retrieve(const Place& place, const NestedInputs& inputs, View& view) {
  const std::optional<RetrieveArguments> arguments = mayRetrieve(place) ? argumentsFor(place, inputs) : std::nullopt;
  if (!arguments || !connect()) return Outcome::postponed;

  VnInstance& child = place.child;
  view.arguments = valuesForExpressions(*arguments, child.table->arguments.size());
  useItemsInCriteria(child, inputs);
  std::optional<std::string> sql;
  callOut([&] { sql = buildRetrieveSql(child, *arguments, *database_); });
  sql_ = sql.value_or(retrieveStatementOf(*child.table));
  if (!sql) return Outcome::invalidArguments;

  bool isExecuted = false;
  prepareRetrieve(*database_, *child.table, sql_);
  callOut([&] { isExecuted = database_->describe() && database_->execute(); });
  return isExecuted ? fetchRows(child, view) : Outcome::selectError;
}

NestedLoader::Outcome NestedLoader::fetchRows(VnInstance& child, const View& view) {
  const auto target = bindRetrievedRows(database_->columns(), child, view.rows);
  if (!target) return Outcome::columnsDiffer;

  std::optional<BlobAccess> blobs = blobAccessFor(child, *database_);
  std::vector<Cell> cells(static_cast<std::size_t>(target->rows->columnCount()));
  for (bool hasRow = true; hasRow;) {
    callOut([&] { hasRow = database_->fetch(); });
    if (historyOf(root_).isCancelled) {
      database_->cancel();
      return Outcome::filled;
    }
    if (hasRow) {
      readResultRow(database_->columns(), target->bindings, cells);
      bool hasBlobs = true;
      if (blobs) callOut([&] { hasBlobs = blobs->read(*database_, cells); });
      target->rows->append(cells);
      if (!hasBlobs && !historyOf(root_).isCancelled) {
        sql_ = blobs->sql();
        return Outcome::selectError;
      }
    }
  }
  return database_->returnCode() == dbNoMoreRows ? Outcome::filled : Outcome::selectError;
}

bool mayLoad(VnInstance& root) {
  if (!hasNestedReports(root) || childLinkOf(root) || isLoadingNestedReports(root) || isDefinitionInUse(root)) return false;
  return !viewOf(root).criteria && !retrievalOf(primaryVantile(root)).isReceivingRows();
}

}  // namespace

bool loadRowReports(VnInstance& root, WithoutConnection policy) {
  if (!mayLoad(root)) return false;

  LoadState& state = root.state.get<LoadState>();
  const bool mayFindConnection = connectionOf(root).ownerTransaction ||
                                 (!historyOf(root).hasConnectFailed && (isConnectable(root) || policy == WithoutConnection::report));
  if (state.loaded == rootVersionOf(root) && !(state.lacksConnection && mayFindConnection)) return false;

  NestedLoader loader(root, policy);
  loader.run([&] { loader.loadView(root, viewOf(root)); });
  if (loader.hasLoaded()) markDefinitionChanged(root);
  state.loaded = rootVersionOf(root);
  state.lacksConnection = loader.lacksConnection();
  return loader.hasLoaded();
}

bool hasPageReports(const VnInstance& root) { return hasNestedReports(root) && std::ranges::any_of(reportsOf(root), dependsOnPages); }

void loadPageReports(VnInstance& root, std::span<const RowSpan> pages) {
  if (!mayLoad(root)) return;

  NestedLoader loader(root, WithoutConnection::report);
  loader.run([&] {
    View& view = viewOf(root);
    for (VnReport* const report : reportsOf(root)) {
      std::vector<long> rows;
      for (const RowSpan& page : pages) rows.push_back(showsFirstRowOfPage(*report->band) ? page.first : page.end - 1);
      std::erase_if(rows, [&](long row) { return row < 0 || row >= view.rowCount(); });
      if (dependsOnPages(report) && !rows.empty()) loader.loadReport(root, view, *report, rows);
    }
  });
}

void cancelNestedLoad(VnInstance& root) { historyOf(root).isCancelled = true; }

bool isLoadingNestedReports(const VnInstance& root) {
  const LoadState* const state = root.state.find<LoadState>();
  return state && !state->runningLoad.expired();
}

long nestedRowCount(VnInstance& root) { return historyOf(root).rowCount; }

long nestedErrorCount(VnInstance& root) { return root.state.get<LoadState>().errorCount; }

}  // namespace vn
