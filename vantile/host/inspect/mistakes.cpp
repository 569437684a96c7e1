// The exported functions that find the mistakes in a definition.
#include <algorithm>
#include <memory>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/picture.h"
#include "include/kqvne80info.h"
#include "vantile/children/lookup.h"
#include "vantile/children/nestedinputs.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/expr/parser.h"
#include "vantile/host/inspect/inspection.h"
#include "vantile/host/withvantile.h"
#include "vantile/rows/truncate.h"
#include "vantile/storage/definitions.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/ignoredvalues.h"

using namespace vn;
using namespace vn::inspect;

namespace {

void addMissingListColumns(std::vector<std::string>& lines, const VnObject& column, const VnDropDownVantile& style, VnInstance& list) {
  const struct {
    const char* property;
    const std::string& name;
  } names[] = {{"ddvn.datacolumn", style.dataColumn}, {"ddvn.displaycolumn", style.displayColumn}};
  for (const auto& [property, name] : names) {
    if (LookupColumn(list, name).type() != VnValueType::none) continue;
    lines.push_back("column " + column.name + ": " + property + "=\"" + name + "\": The list " + style.name +
                    " has no such column or computed field.");
  }
}

// Adds the drop-down lists and pictures that cannot be loaded from any of the libraries, and the columns that lists do not have.
// Names that depend on the row are not checked, nor are web addresses.
void addMissingFiles(std::vector<std::string>& lines, const VnInstance& vantile) {
  if (!vantile.host || vantile.host->libraries.empty()) return;

  const auto add = [&](const VnObject& object, std::string_view property, std::string_view name) {
    std::ostringstream line;
    line << statementKeyword(object.type) << ' ' << object.name << ": " << property << "=\"" << name
         << "\": The file is missing or damaged.";
    lines.push_back(line.str());
  };
  const auto isMissingPicture = [&](const std::string& name) {
    const bool isLocal = !name.empty() && name.find("://") == name.npos;
    return isLocal && !vm::Picture::load({.name = name, .libraries = vantile.host->libraries});
  };
  forEachObject(vantile, [&](const VnObject& object) {
    const auto* const column = cast<VnColumnObject>(&object);
    const auto* const list = column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr;
    if (list && !list->name.empty()) {
      const std::unique_ptr<VnInstance> loaded = loadNamed(vantile, list->name);
      if (loaded)
        addMissingListColumns(lines, object, *list, *loaded);
      else
        add(object, "ddvn.name", list->name);
    }

    const auto* const bitmap = cast<VnBitmap>(&object);
    const auto* const button = cast<VnButton>(&object);
    const TextAttr* const fileName = bitmap ? &bitmap->fileName : button ? &button->fileName : nullptr;
    const std::string picture(fileName && *fileName && !hasExpression(*fileName) ? (*fileName)->constant() : "");
    if (isMissingPicture(picture)) add(object, "filename", picture);
  });
}

void addUselessTabSequence(std::vector<std::string>& lines, const VnInstance& vantile) {
  const auto hasSequence = [](const VnColumnObject* column) { return column->tabSequence != 0; };
  if (hasNestedReports(vantile) && std::ranges::any_of(vantile.columnObjects(), hasSequence))
    lines.emplace_back("tabsequence: A Vantile with a report object cannot be edited.");
}

// Returns what is ignored in a definition and in its nested reports, each of them once. `reports` has the names of those that are done.
std::vector<std::string> ignoredIn(VnInstance& vantile, std::set<std::string>& reports) {
  std::vector<std::string> lines = ignoredValues(vantile);
  addMissingFiles(lines, vantile);
  forEachObject(vantile, [&](const VnObject& object) {
    const auto* const report = cast<VnReport>(&object);
    const std::unique_ptr<VnInstance> child = report ? loadNamed(vantile, report->dataObject) : nullptr;
    if (!child) return;

    if (child->table) {
      for (const std::string& mistake : mistakesInCriteria(*report, *child, vantile))
        lines.push_back("report " + object.name + ": criteria=" + mistake);
    }
    if (!reports.insert(report->dataObject).second) return;
    for (const std::string& line : ignoredIn(*child, reports)) lines.push_back(report->dataObject + ": " + line);
  });
  return lines;
}

}  // namespace

VnInfoList* vnInfoIgnoredValues(VnVantile* vantile) {
  VnInstance& instance = *reinterpret_cast<VnInstance*>(vantile);
  std::set<std::string> reports;
  std::vector<std::string> lines = ignoredIn(instance, reports);
  addUselessTabSequence(lines, instance);
  return lines.empty() ? nullptr : newTextList(lines);
}

void vnInfoUnknownName(VnWindow window, const char* expression, char* name) {
  *name = '\0';
  withVantile(window, [&](const VnInstance& vantile) {
    copyToBuffer(unknownNameIn(expression ? expression : "", *makeNameResolver(vantile)), name, VN_ERROR_SIZE);
    return 1;
  });
}

void vnInfoSyntaxMistake(const char* definition, char* mistake) {
  copyToBuffer(compileSyntax(definition ? definition : "").mistake, mistake, VN_ERROR_SIZE);
}
