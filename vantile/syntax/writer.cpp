#include "vantile/syntax/writer.h"

#include <string_view>
#include <variant>

#include "hostapi/quoting.h"
#include "vantile/record/columns.h"
#include "vantile/record/livedocument.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

void writeProperty(std::string& out, const VnInstance& vantile, const PropertyEntry& property, const Record& record,
                   WrittenProperties written) {
  const PropertyOptions& options = property.options;
  const bool isLeftOut = options.has(PropertyFlag::unwritten) && written != WrittenProperties::all;
  if (isLeftOut || options.has(PropertyFlag::ignored)) return;

  const Record* const holder = property.holderIn(record);
  if (!holder || (options.writeCondition && !options.writeCondition(vantile, *holder))) return;

  // A required string is written even if it is empty, because the statement would not compile without it.
  const bool isMandatory = options.has(PropertyFlag::alwaysWritten) || (options.has(PropertyFlag::required) && isQuoted(property));
  if (!isMandatory && hasDefaultValue(property, record)) return;

  auto value = formatProperty(vantile, property, record, ColumnNumbers::written);
  if (!value && !isMandatory) return;
  if (isQuoted(property))
    value = vm::quoteWithTildes(value.value_or(""),
                                options.has(PropertyFlag::plainBackslashes) ? vm::quoteAndTilde : vm::quoteTildeAndBackslash);

  for (const char c : std::string_view(options.writePattern)) {
    if (c == '@')
      out += property.name;
    else if (c != '%')
      out += c;
    else if (value)
      out += *value;
  }
}

void writeStatement(std::string& out, const VnInstance& vantile, std::string_view keyword, const PropertyTable& table, const Record& record,
                    WrittenProperties written) {
  out.append(keyword).append("(");
  writeProperties(out, vantile, table, record, written);
  out.append(")\r\n");
}

bool hasIncompleteDropDown(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  const auto* const dropDown = column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr;
  return dropDown && !dropDown->isComplete();
}

void writeObject(std::string& out, const VnInstance& vantile, const VnObject& object, const PropertyTable& table,
                 WrittenProperties written) {
  const VnColumn* const column = columnOf(vantile, object);
  if (object.generated || (column && column->dropped)) return;

  // A drop-down Vantile that lacks one of its names would not compile. It behaves like a plain edit, and is written as one.
  if (hasIncompleteDropDown(object)) {
    VnColumnObject plain = static_cast<const VnColumnObject&>(object);
    plain.style = VnEdit();
    writeObject(out, vantile, plain, table, written);
    return;
  }

  writeStatement(out, vantile, statementKeyword(object.type), table, object, written);
}

void writeBands(std::string& out, const VnInstance& vantile, WrittenProperties written) {
  const auto writeBand = [&](std::string_view keyword, const VnBand& band) {
    writeStatement(out, vantile, keyword, bandProperties(band.kind), band, written);
  };

  if (vantile.processing == richTextStyle) {
    writeBand(" detail", vantile.detail);
    writeBand(" header", *vantile.headers.front());
    writeBand(" footer", vantile.footer);
    return;
  }

  for (const auto& header : vantile.headers) writeBand(bandName(vantile, *header), *header);
  writeBand("summary", vantile.summary);
  writeBand("footer", vantile.footer);
  writeBand("detail", vantile.detail);
}

}  // namespace

void writeProperties(std::string& out, const VnInstance& vantile, const PropertyTable& table, const Record& record,
                     WrittenProperties written) {
  for (const PropertyEntry& property : table.entries()) writeProperty(out, vantile, property, record, written);
}

std::string writeSyntax(const VnInstance& vantile, WrittenProperties written) {
  fetchLiveDocument(vantile);
  std::string out = "release 8;\r\n";
  writeStatement(out, vantile, "vantile", vantileProperties(), vantile, written);
  writeBands(out, vantile, written);
  if (vantile.table) writeStatement(out, vantile, "table", tableProperties(), *vantile.table, written);
  for (const auto& group : vantile.groups) writeStatement(out, vantile, "group", groupProperties(), *group, written);

  if (vantile.processing == richTextStyle) {
    for (const auto* fields : {&vantile.richTextColumns, &vantile.richTextComputes})
      for (const auto& field : *fields) writeObject(out, vantile, *field, richTextPropertiesOf(field->type), written);
    return out;
  }

  forEachObject(vantile, [&](const VnObject& object) { writeObject(out, vantile, object, propertiesOf(object.type), written); });
  if (!vantile.sparseNames.empty()) writeStatement(out, vantile, "sparse", sparseProperties(), vantile, written);
  if (vantile.htmlTable) writeStatement(out, vantile, "htmltable", htmlTableProperties(), *vantile.htmlTable, written);
  if (vantile.htmlGen) writeStatement(out, vantile, "htmlgen", htmlGenProperties(), *vantile.htmlGen, written);
  return out;
}

}  // namespace vn
