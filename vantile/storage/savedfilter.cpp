#include "vantile/storage/savedfilter.h"

#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

constexpr std::string_view filtersStorageName = "filters";

}  // namespace

std::string savedFilterOf(const VnInstance& vantile) {
  if (!vantile.table || !filterOf(*vantile.table)) return {};
  return formatProperty(vantile, *tableProperties().find("filter"), *vantile.table, ColumnNumbers::written).value_or("");
}

void putSavedFilter(platform::Storage& children, std::string_view rowStreamName, const std::string& filter) {
  if (filter.empty()) return;
  platform::Storage* const filters = children.storage(filtersStorageName);
  (filters ? *filters : children.createStorage(filtersStorageName)).createStream(rowStreamName) = filter;
}

const std::string* findSavedFilter(const platform::Storage* children, std::string_view rowStreamName) {
  const platform::Storage* const filters = children ? children->storage(filtersStorageName) : nullptr;
  return filters ? filters->stream(rowStreamName) : nullptr;
}

LoadedRows stateOfSavedRows(const VnInstance& vantile, const std::string* savedFilter) {
  return savedFilter && !savedFilter->empty() && *savedFilter == savedFilterOf(vantile) ? LoadedRows::filtered : LoadedRows::unfiltered;
}

}  // namespace vn
