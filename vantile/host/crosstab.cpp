// The exported functions that generate, compute and redefine crosstabs.
#include "vantile/crosstab/crosstab.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/quoting.h"
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "platform/window/messages.h"
#include "vantile/crosstab/define.h"
#include "vantile/crosstab/pivot.h"
#include "vantile/dialogs/crosstab.h"
#include "vantile/props/props.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/sourcenames.h"
#include "vantile/window/entervantile.h"

struct VnCrosstabChange {
  vn::crosstab::Texts texts;
};

namespace vn {

namespace {

enum class CrosstabKind { fixed, dynamic };

// Calls `function` with the Vantile if that has a table and a crosstab object. Returns `failure` otherwise, or if it is destroyed
// meanwhile.
template <class Result, class Function>
Result withCrosstabObject(VnVantile* handle, Result failure, Function function) {
  auto* const vantile = reinterpret_cast<VnInstance*>(handle);
  if (!vantile || !vantile->table || !crosstabOf(*vantile)) return failure;

  try {
    return function(*vantile);
  } catch (const VantileGone&) {
    return failure;
  }
}

// Returns a source with these texts for the rows of `holder`, or of `vantile` if that is null. A computed crosstab stands for its source.
std::shared_ptr<VnInstance> sourceOfHolder(VnVantile* holder, VnInstance& vantile, const crosstab::Texts& texts) {
  VnInstance& rows = holder ? *reinterpret_cast<VnInstance*>(holder) : vantile;
  if (!rows.table) return nullptr;

  crosstab::Crosstab* const running = crosstab::runningCrosstabOf(rows);
  return callForeign(vantile, [&] {
    if (running) return running->sourceWith(texts);
    fetchRemainingRows(rows);
    return crosstab::makeSourceFrom(rows, texts);
  });
}

crosstab::Model modelOf(VnInstance& vantile, const crosstab::Lists& lists) {
  return crosstab::runningCrosstabOf(vantile) ? crosstab::modelOfFormerCrosstab(crosstab::definitionToWrite(vantile), lists)
                                              : crosstab::modelOfSourceRows(vantile, lists);
}

std::unique_ptr<VnInstance> defineFromRows(VnInstance& vantile, VnInstance& source, const crosstab::Lists& lists) {
  const std::vector<crosstab::ColumnKey> keys = callForeign(vantile, [&] {
    const crosstab::Pivot pivot(viewOf(source), lists);
    const std::vector<crosstab::ColumnKey> fitting = pivot.keys(crosstab::keysThatFit(lists));
    if (fitting.size() < pivot.keyCount()) showMessageBox(vantile, message(Message::crosstabColumnLimit));
    return fitting;
  });
  return crosstab::defineStatic(source, lists, keys, modelOf(vantile, lists));
}

// Without `change`, the Vantile's own lists are used.
VnWindow generateCrosstab(VnVantile* handle, VnVantile** result, const VnCrosstabChange* change, VnVantile* holder, CrosstabKind kind) {
  if (result) *result = nullptr;
  return withCrosstabObject(handle, VnWindow{}, [&](VnInstance& vantile) -> VnWindow {
    const auto source = sourceOfHolder(holder, vantile, change ? change->texts : crosstab::textsOf(vantile));
    const std::optional<crosstab::Lists> lists = source ? crosstab::listsOf(*source) : std::nullopt;
    if (!lists) return 0;

    std::unique_ptr<VnInstance> defined = kind == CrosstabKind::dynamic ? crosstab::defineDynamic(*source, *lists, modelOf(vantile, *lists))
                                                                        : defineFromRows(vantile, *source, *lists);
    if (!defined) return 0;

    auto* const definedHandle = reinterpret_cast<VnVantile*>(defined.get());
    const VnWindow window = vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 0, 0, 0, 0, 0, definedHandle);
    if (!window) return 0;

    static_cast<void>(defined.release());
    if (result) *result = definedHandle;
    return window;
  });
}

void copySourceRows(VnInstance& from, crosstab::Crosstab& into) {
  const Rows& rows = *viewOf(from).rows;
  Rows& copy = *viewOf(into.replaceSource(from.table->columns)).rows;
  for (long index = 0; index < rows.count(); index++) copy.append(std::span(rows.row(index).cells() + 1, std::size_t(copy.columnCount())));
}

bool hasSameLists(const crosstab::Texts& texts, const crosstab::Texts& others) {
  constexpr std::string crosstab::Texts::*lists[] = {&crosstab::Texts::columns, &crosstab::Texts::rows, &crosstab::Texts::values};
  return std::ranges::all_of(lists, [&](auto list) { return crosstab::itemTextsOf(texts.*list) == crosstab::itemTextsOf(others.*list); });
}

// Returns whether a new design for the lists would only lose what the user has added to the present one. A static crosstab needs a new one
// to become dynamic, and so does a design that does not fit its rows.
bool isDesignedFor(const CrosstabChoices& choices, VnInstance& vantile) {
  const crosstab::Crosstab* const running = crosstab::runningCrosstabOf(vantile);
  const bool staysStatic = !vantile.crosstabDynamic && !choices.rebuildsColumns;
  return running && !running->hasFailed() && (vantile.crosstabDynamic || staysStatic) &&
         hasSameLists(choices.texts, crosstab::textsOf(vantile));
}

// The statements bring the window up to date, as they do for a script.
bool runCrosstabDialog(VnInstance& vantile) {
  const std::optional<CrosstabChoices> choices = askForCrosstabChoices(vantile);
  if (!choices) return false;

  const auto& [columns, rows, values, sourceNames] = choices->texts;
  const std::string lists = "vantile.crosstab.columns=" + vm::quoteForStatement(columns) +
                            " vantile.crosstab.rows=" + vm::quoteForStatement(rows) +
                            " vantile.crosstab.values=" + vm::quoteForStatement(values);
  if (!isDesignedFor(*choices, vantile) && !modify(vantile, lists).ok) return false;

  crosstab::Crosstab* const running = crosstab::runningCrosstabOf(vantile);
  const bool hasColumnsToKeep = running && running->source() && viewOf(*running->source()).rowCount() > 0;
  return choices->rebuildsColumns || !hasColumnsToKeep || modify(vantile, "vantile.crosstab.dynamic=no").ok;
}

}  // namespace

}  // namespace vn

VnWindow vnCrosstabDef(VnVantile* source, VnVantile** result) {
  return vn::generateCrosstab(source, result, nullptr, nullptr, vn::CrosstabKind::fixed);
}

VnWindow vnCrosstabDefDynamic(VnVantile* source, VnVantile** result) {
  return vn::generateCrosstab(source, result, nullptr, nullptr, vn::CrosstabKind::dynamic);
}

VnCrosstabChange* vnCrosstabBuildModel(VnVantile* crosstab, const char* columns, const char* rows, const char* values, VnVantile* source,
                                       VnVantile* names) {
  using platform::textOrEmpty;
  return vn::withCrosstabObject<VnCrosstabChange*>(crosstab, nullptr, [&](vn::VnInstance& vantile) -> VnCrosstabChange* {
    const vn::crosstab::Texts texts{std::string(textOrEmpty(columns)), std::string(textOrEmpty(rows)), std::string(textOrEmpty(values)),
                                    vn::crosstab::textsOf(vantile).sourceNames};
    const auto checked = vn::sourceOfHolder(names ? names : source, vantile, texts);
    if (!checked || !vn::crosstab::listsOf(*checked)) return nullptr;
    return &(vantile.state.get<VnCrosstabChange>() = {texts});
  });
}

VnWindow vnCrosstabModifyStatic(VnVantile* crosstab, VnVantile** result, VnCrosstabChange* change, VnVantile* source) {
  return vn::generateCrosstab(change ? crosstab : nullptr, result, change, source, vn::CrosstabKind::fixed);
}

VnWindow vnCrosstabModifyDynamic(VnVantile* crosstab, VnVantile** result, VnCrosstabChange* change, VnVantile* source) {
  return vn::generateCrosstab(change ? crosstab : nullptr, result, change, source, vn::CrosstabKind::dynamic);
}

int vnCrosstabCalcData(VnVantile* crosstab, VnVantile* rows) {
  return vn::withCrosstabObject<int>(crosstab, VNE_BADARGUMENT, [&](vn::VnInstance& vantile) -> int {
    vn::crosstab::Crosstab* const running = vn::crosstab::runningCrosstabOf(vantile);
    auto* const holder = reinterpret_cast<vn::VnInstance*>(rows);
    if (!running || holder == &vantile || (holder && !holder->table)) return VNE_BADARGUMENT;

    if (holder) {
      const bool isComplete = vn::callForeign(vantile, [&] { return vn::fetchRemainingRows(*holder); });
      if (!isComplete) return VNE_FAILED;
      vn::copySourceRows(*holder, *running);
    }
    return running->derive() ? VN_OK : VNE_FAILED;
  });
}

int vnCrosstabDLG(VnWindow window) {
  bool isRedefined = false;
  vn::enterVantile(vn::Window(window), [&](vn::VnInstance& vantile) { isRedefined = vn::runCrosstabDialog(vantile); });
  return isRedefined;
}
