// Where rows come from and go to.
#include "hostapi/database/kqselect.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/rows/operations.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace vm;

namespace {

constexpr int mostCrosstabTexts = 256;

std::optional<std::string> given(const std::string& text) { return text.empty() ? std::nullopt : std::optional(text); }

// Of several sources one counts: the one that was set last.
template <std::string VnTable::*Source>
bool setSource(const PropertySubject& of, const std::string& text) {
  VnTable* const table = of.vantile.table.get();
  if (!table || text.empty() || !argumentReferences(text, table->arguments)) return false;
  for (std::string VnTable::*other : {&VnTable::retrieve, &VnTable::procedure, &VnTable::unbound}) (table->*other).clear();
  table->*Source = text;
  return true;
}
template <std::string VnTable::*Source>
std::optional<std::string> source(const PropertySubject& of) {
  return of.vantile.table ? given(of.vantile.table.get()->*Source) : std::nullopt;
}

// A SELECT may stand as a list of its parts, which no database reads: "KQSELECT(TABLE(...) ...)".
std::optional<std::string> selectInParts(const PropertySubject& of) {
  const auto text = source<&VnTable::retrieve>(of);
  return text && isKqselect(*text) ? text : std::nullopt;
}

std::optional<std::string> filter(const PropertySubject& of) {
  return of.vantile.table && of.vantile.table->filter ? std::optional(of.vantile.table->filter->source) : std::nullopt;
}

std::optional<std::string> columns(const PropertySubject& of) {
  std::vector<std::string> names;
  for (std::size_t i = 0; of.vantile.table && i < of.vantile.table->columns.size(); i++) {
    const VnColumn& column = of.vantile.table->columns[i];
    if (!column.dropped) names.push_back(column.name.empty() ? "#" + std::to_string(i + 1) : column.name);
  }
  return joined(names);
}

std::optional<std::string> gridColumns(const PropertySubject& of) {  // from left to right
  std::vector<std::string> names;
  for (const GridColumn& column : gridColumnsOf(of.vantile, screenTargetOf(of.vantile))) {
    const auto* const shown = cast<VnColumnObject>(column.object);
    const int number = shown ? shown->column.value : cast<VnCompute>(column.object)->computeId;
    names.push_back(column.object->name.empty() ? "#" + std::to_string(number) : column.object->name);
  }
  return names.empty() ? std::nullopt : std::optional(joined(names));
}

std::optional<std::string> crosstabData(const PropertySubject& of) {
  const bool isThere = of.vantile.table && std::size_t(of.index) < of.vantile.table->crosstabData.size();
  return isThere ? given(of.vantile.table->crosstabData[std::size_t(of.index)]) : std::nullopt;
}
bool setCrosstabData(const PropertySubject& of, const std::string& value) {
  if (!of.vantile.table || of.index >= mostCrosstabTexts) return false;
  auto& texts = of.vantile.table->crosstabData;
  texts.resize(std::max(texts.size(), std::size_t(of.index) + 1));
  texts[std::size_t(of.index)] = value;
  return true;
}

constexpr RuntimeProperty sectionTable[] = {
    {"table.select", source<&VnTable::retrieve>, setSource<&VnTable::retrieve>},
    {"table.sqlselect", source<&VnTable::retrieve>, setSource<&VnTable::retrieve>},
    {"table.select.attribute", selectInParts},
    {"table.procedure", source<&VnTable::procedure>, setSource<&VnTable::procedure>},
    {"table.filter", filter, [](const PropertySubject& of, const std::string& text) { return setFilter(of.vantile, text); }},
    {"table.columns", columns},
    {"table.gridcolumns", gridColumns},
    {"table.crosstabdata", crosstabData, setCrosstabData},
};

}  // namespace

RuntimeProperties tableSectionProperties() { return sectionTable; }

}  // namespace vn
