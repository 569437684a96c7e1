// The exported functions that list the built-in functions, and the resources that a definition needs.
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "include/kqvne80info.h"
#include "platform/controls/controls.h"
#include "platform/window/window.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/templates.h"
#include "vantile/host/inspect/inspection.h"
#include "vantile/storage/definitions.h"

using namespace vn;
using namespace vn::inspect;

namespace {

class ResourceCollector {
 public:
  explicit ResourceCollector(const VnInstance& vantile) {
    addBands(vantile);
    for (const auto& group : vantile.groups) {
      for (const AnyAttr& key : group->by.keys) addFunctions(key);
      addFunctions(group->sort.list.source);
    }
    if (vantile.table) addTable(*vantile.table);
  }

  const std::vector<std::string>& names() const { return names_; }

 private:
  void addBands(const VnInstance& vantile) {
    std::vector<const VnBand*> bands{vantile.background.get()};
    for (const auto& header : vantile.headers) bands.push_back(header.get());
    bands.insert(bands.end(), {&vantile.footer, &vantile.detail, &vantile.summary, vantile.foreground.get()});
    for (const auto& group : vantile.groups) bands.insert(bands.end(), {&group->header, &group->trailer});

    for (const VnBand* band : bands) {
      if (!band) continue;
      for (const auto& object : band->objects) addObject(*object);
    }
  }

  void addObject(const VnObject& object) {
    constexpr std::string_view definitionExtension = ".vno";
    if (object.generated) return;

    if (const auto* bitmap = cast<VnBitmap>(&object); bitmap && bitmap->fileName) add(bitmap->fileName->constant());
    if (const auto* report = cast<VnReport>(&object)) add(report->dataObject, definitionExtension);
    if (const auto* field = cast<VnCompute>(&object)) addFunctions(field->expression);

    const auto* const column = cast<VnColumnObject>(&object);
    if (const auto* dropDown = column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr) add(dropDown->name, definitionExtension);
  }

  void addTable(const VnTable& table) {
    for (const VnColumn& column : table.columns) {
      addFunctions(column.validation);
      addFunctions(column.validationMessage);
    }
    addFunctions(table.filter);
    addFunctions(table.sort.source);
  }

  void addFunctions(const VnAttr& expression) {
    if (expression) addFunctions(expression->source);
  }

  void addFunctions(std::string_view expression) {
    for (const std::string& function : hostFunctionsCalledIn(expression)) add(function, ".fun");
  }

  void add(std::string_view name, std::string_view extension = {}) {
    if (!name.empty()) names_.push_back(std::string(name).append(extension));
  }

  std::vector<std::string> names_;
};

}  // namespace

void vnInfoFunctions(VnParam, VnWindow listBox, int range, int16_t* count, VnInfoList** list) {
  const auto templates = functionTemplates();
  if (count) *count = std::int16_t(templates.size());
  if (list) *list = listBox ? nullptr : newTextList(std::vector<std::string>(templates.begin(), templates.end()));
  if (!listBox) return;

  for (const std::string_view text : templates)
    Window(listBox).sendMessage(platform::LB_ADDSTRING, 0, reinterpret_cast<Param>(withRange(text, range).c_str()));
}

VnInfoList* vnInfoResourceNames(VnParam, VnParam, const char* library, const char* entry) {
  if (!library || !entry) return nullptr;

  const std::string libraries[] = {library};
  const auto vantile = loadEntry(libraries, entry, nullptr);
  return vantile ? newTextList(ResourceCollector(*vantile).names()) : nullptr;
}
