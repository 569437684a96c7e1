// The properties of the "table(" statement, of its columns and of its update methods.
#include <variant>

#include "vantile/record/checkboxvalues.h"
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOptions writtenUnlessComputed =
    writtenIf([](const VnInstance&, const Record& column) { return !static_cast<const VnColumn&>(column).compute; });

// The column object of a check box makes its code table again.
constexpr PropertyOptions writtenUnlessCheckBox = writtenIf([](const VnInstance&, const Record& column) {
  const auto* object = cast<VnColumnObject>(static_cast<const VnColumn&>(column).object);
  const auto* box = object ? std::get_if<VnCheckBox>(&object->style) : nullptr;
  return !box || !hasValues(*box);
});

constexpr PropertyOptions writtenIfStaticCrosstab =
    writtenIf([](const VnInstance& vantile, const Record&) { return vantile.processing == crosstabStyle && !vantile.crosstabDynamic; });

constexpr PropertyOf<VnColumn> tableColumnRows[] = {
    {"compute", &VnColumn::compute, readOnly},
    {"type", &VnColumn::type, alwaysWritten | readOnly | writtenUnlessComputed},
    {"key", &VnColumn::key},
    {"identity", &VnColumn::identity},
    {"update", &VnColumn::update},
    {"updatewhereclause", &VnColumn::updateWhereClause, alwaysWritten},
    {"criteria.dialog", &VnColumn::criteriaDialog},
    {"validation", &VnColumn::validation},
    {"validationmsg", &VnColumn::validationMessage},
    {"initial", &VnColumn::initial},
    {"name", &VnColumn::name, asName},
    {"dbname", &VnColumn::dbName, alwaysWritten | writtenUnlessComputed | plainBackslashes},
    {"values", &VnColumn::values, writtenAs("\r\n @=% ") | codeTable | writtenUnlessCheckBox, Effects::editWindows},
    {"id", &VnColumn::id, ignored | alias},
};

constexpr PropertyOptions onlyWithMethod = absentUnlessWritten | writtenIf([](const VnInstance&, const Record& method) {
                                             return !static_cast<const VnUpdateMethod&>(method).name.empty();
                                           });

constexpr PropertyOf<VnUpdateMethod> methodRows[] = {
    {"method.type", &VnUpdateMethod::type, alwaysWritten | onlyWithMethod},
    {"method", &VnUpdateMethod::name},
    {"method.arguments", &VnUpdateMethod::arguments, onlyWithMethod},
    // This row has no keyword. It ends the line if the method has been written.
    {"", &VnUpdateMethod::name, writtenAs("\r\n")},
};

constexpr PropertyOptions writtenIfUpdatable =
    writtenIf([](const VnInstance&, const Record& table) { return !static_cast<const VnTable&>(table).updateTable.empty(); });

constexpr PropertyOf<VnTable> tableRows[] = {
    {"column", &VnTable::columns, writtenAs("%")},
    {"crosstabdata", &VnTable::crosstabData, writtenAs("%") | writtenIfStaticCrosstab},
    {"retrieve", &VnTable::retrieve, lineBreakAfter},
    {"procedure", &VnTable::procedure, lineBreakAfter},
    {"unbound", &VnTable::unbound, writtenAs(" @ = \"yes\"\r\n ")},
    {"language", &VnTable::language, lineBreakAfter | unlisted},
    {methodRows, subrecord<&VnTable::insertMethod>, "insert.", writtenAs(" @ = %")},
    {methodRows, subrecord<&VnTable::deleteMethod>, "delete.", writtenAs(" @ = %")},
    {methodRows, subrecord<&VnTable::updateMethod>, "update.", writtenAs(" @ = %")},
    {"update", &VnTable::updateTable, blankBefore},
    {"updatewhere", &VnTable::updateWhere, range(0, 2) | alwaysWritten | blankBefore | writtenIfUpdatable},
    {"updatekeyinplace", &VnTable::updateKeyInPlace, alwaysWritten | lineBreakAfter | writtenIfUpdatable},
    {"retrieve.asneeded", &VnTable::retrieveAsNeeded, lineBreakAfter},
    {"data.storage", &VnTable::dataStorage, lineBreakAfter},
    {"arguments", &VnTable::arguments, writtenAs(" @=%\r\n")},
    {"sort", &VnTable::sort, writtenAs(" @=%\r\n") | plainBackslashes},
    {"filter", &VnTable::filter, lineBreakAfter},
    {"sort.sequence", &VnTable::sortSequence, unwritten},
    {"data", &VnTable::unbound, ignored | alias},
};

}  // namespace vn::tables

namespace vn {

const PropertyTable& tableProperties() {
  static const PropertyTable table = tables::makeTable(tables::tableRows);
  return table;
}

const PropertyTable& columnProperties() {
  static const PropertyTable table = tables::makeTable(tables::tableColumnRows, tables::blankAfter);
  return table;
}

}  // namespace vn
