// Where the rows come from and how changes go back: "table(" and its columns.
#include "vantile/record/tables/common.h"

namespace vn {

namespace {

const VnColumn& columnOf(const Record& record) { return static_cast<const VnColumn&>(record); }

// The choices of a check box are written with the object that shows the column.
bool hasOwnValues(const VnInstance&, const Record& record) {
  const auto* shown = cast<VnColumnObject>(columnOf(record).object);
  return !shown || !std::holds_alternative<VnCheckBox>(shown->style);
}

}  // namespace

constexpr PropertyOptions fromDatabase = when([](const VnInstance&, const Record& column) { return !columnOf(column).compute; });
constexpr PropertyOf<VnColumn> columnList[] = {
    {"compute", &VnColumn::compute, fixed},
    {"type", &VnColumn::type, always | fixed | fromDatabase},
    {"key", &VnColumn::key},
    {"identity", &VnColumn::identity},
    {"update", &VnColumn::update},
    {"updatewhereclause", &VnColumn::updateWhereClause, always},
    {"criteria.dialog", &VnColumn::criteriaDialog},
    {"validation", &VnColumn::validation},
    {"validationmsg", &VnColumn::validationMessage},
    {"initial", &VnColumn::initial},
    {"name", &VnColumn::name, word},
    {"dbname", &VnColumn::dbName, always | fromDatabase | bareBackslash},
    {"values", &VnColumn::values, editWindows | as("\r\n @=% ") | when(hasOwnValues)},
    {"id", &VnColumn::id, ignored | hidden},
};

constexpr PropertyOptions withMethod =
    when([](const VnInstance&, const Record& method) { return !static_cast<const VnUpdateMethod&>(method).name.empty(); });
constexpr PropertyOf<VnUpdateMethod> methodList[] = {
    {"method.type", &VnUpdateMethod::type, always | withMethod},
    {"method", &VnUpdateMethod::name},
    {"method.arguments", &VnUpdateMethod::arguments, withMethod},
    {"", &VnUpdateMethod::name, as("\r\n")},
};

constexpr PropertyOptions withUpdate =
    when([](const VnInstance&, const Record& table) { return !static_cast<const VnTable&>(table).updateTable.empty(); });
constexpr PropertyOf<VnTable> tableList[] = {
    {"column", &VnTable::columns, as("%")},
    {"crosstabdata", &VnTable::crosstabData, as("%") | when([](const VnInstance& vantile, const Record&) {
                                               return vantile.processing == crosstabStyle && !vantile.crosstabDynamic;
                                             })},
    {"retrieve", &VnTable::retrieve, as(" @=%\r\n ")},
    {"procedure", &VnTable::procedure, as(" @=%\r\n ")},
    {"unbound", &VnTable::unbound, as(" @ = \"yes\"\r\n ")},
    {"language", &VnTable::language, as(" @=%\r\n ")},
    {methodList, part<&VnTable::insertMethod>, "insert.", as(" @ = %")},
    {methodList, part<&VnTable::deleteMethod>, "delete.", as(" @ = %")},
    {methodList, part<&VnTable::updateMethod>, "update.", as(" @ = %")},
    {"update", &VnTable::updateTable, as(" @=%")},
    {"updatewhere", &VnTable::updateWhere, range(0, 2) | always | as(" @=%") | withUpdate},
    {"updatekeyinplace", &VnTable::updateKeyInPlace, always | as(" @=%\r\n ") | withUpdate},
    {"retrieve.asneeded", &VnTable::retrieveAsNeeded, as(" @=%\r\n ")},
    {"data.storage", &VnTable::dataStorage, as(" @=%\r\n ")},
    {"arguments", &VnTable::arguments, as(" @=%\r\n")},
    {"sort", &VnTable::sort, as(" @=%\r\n") | bareBackslash},
    {"filter", &VnTable::filter, as(" @=%\r\n ")},
    {"sort.sequence", &VnTable::sortSequence, unwritten},
    {"data", &VnTable::unbound, ignored | hidden},
};

const PropertyTable& tableProperties() {
  static const PropertyTable table = tableOf(tableList, {});
  return table;
}

const PropertyTable& columnProperties() {
  static const PropertyTable table = tableOf(columnList, as("@=% "));
  return table;
}

}  // namespace vn
