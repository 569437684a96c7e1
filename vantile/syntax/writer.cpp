#include "vantile/syntax/writer.h"

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

constexpr std::string_view lineEnd = "\r\n";

void writeStatement(std::string& out, const VnInstance& vantile, std::string_view word, const PropertyTable& table, const Record& record) {
  out.append(word).append("(");
  writeProperties(out, vantile, table, record);
  out.append(")").append(lineEnd);
}

bool isWritten(const VnInstance& vantile, const VnObject& object) {
  const auto* column = cast<VnColumnObject>(&object);
  return !object.generated && !(column && vantile.table->columns[column->column.value - 1].dropped);
}

void writeObjects(std::string& out, const VnInstance& vantile, const std::vector<std::unique_ptr<VnObject>>& objects,
                  const PropertyTable& (*properties)(VnObjectType)) {
  for (const auto& object : objects)
    if (isWritten(vantile, *object)) writeStatement(out, vantile, statementKeyword(object->type), properties(object->type), *object);
}

void writeBands(std::string& out, const VnInstance& vantile) {
  const auto write = [&](std::string_view word, const VnBand& band) {
    writeStatement(out, vantile, word, bandProperties(band.kind), band);
  };
  const auto& headers = vantile.headers;
  if (vantile.processing == richTextStyle) {
    write(" detail", vantile.detail);
    write(" header", *headers.front());
    write(" footer", vantile.footer);
    return;
  }
  for (std::size_t i = 0; i < headers.size(); ++i)
    write(headers.size() == 1 ? "header" : "header[" + std::to_string(i + 1) + "]", *headers[i]);
  write("summary", vantile.summary);
  write("footer", vantile.footer);
  write("detail", vantile.detail);
}

}  // namespace

void writeProperties(std::string& out, const VnInstance& vantile, const PropertyTable& table, const Record& record) {
  for (const PropertyTable::Entry& property : table.entries()) {
    const PropertyOptions& options = property.options;
    const Record* holder = property.holderIn(record);
    if (!holder || options.is(options::unwritten | options::ignored)) continue;
    if ((options.marks & 1) && !options.when(vantile, *holder)) continue;
    const bool isAlways = options.is(options::always) || (options.is(options::required) && isQuoted(property));
    if (!isAlways && hasDefaultValue(property, record)) continue;
    const auto value = formatProperty(vantile, property, record);
    if (!value && !isAlways) continue;
    const std::string_view marks = options.is(options::bareBackslash) ? "\"~" : "\"\\~";
    for (const char* form = options.as; *form; ++form) {
      if (*form == '@')
        out += property.name;
      else if (*form == '%' && isQuoted(property))
        out.append("\"").append(escapeWithTildes(value.value_or(""), marks)).append("\"");
      else if (*form == '%')
        out += value.value_or("");
      else
        out += *form;
    }
  }
}

std::string writeSyntax(const VnInstance& vantile) {
  std::string out = "release 8;\r\n";
  writeStatement(out, vantile, "vantile", vantileProperties(), vantile);
  writeBands(out, vantile);
  if (vantile.table) writeStatement(out, vantile, "table", tableProperties(), *vantile.table);
  for (const auto& group : vantile.groups) writeStatement(out, vantile, "group", groupProperties(), *group);
  if (vantile.processing == richTextStyle) {
    writeObjects(out, vantile, vantile.richTextColumns, richTextPropertiesOf);
    writeObjects(out, vantile, vantile.richTextComputes, richTextPropertiesOf);
    return out;
  }
  for (const VnBand* band : vantile.bands()) writeObjects(out, vantile, band->objects, propertiesOf);
  if (!vantile.sparseNames.empty()) writeStatement(out, vantile, "sparse", sparseProperties(), vantile);
  if (vantile.htmlTable) writeStatement(out, vantile, "htmltable", htmlTableProperties(), *vantile.htmlTable);
  if (vantile.htmlGen) writeStatement(out, vantile, "htmlgen", htmlGenProperties(), *vantile.htmlGen);
  return out;
}

}  // namespace vn
