#include "vantile/render/texts/listedtext.h"

#include "vantile/children/child.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/texts/celltext.h"

namespace vn {

const VnObject* objectWithFormat(const Lookup& lookup) {
  const VnValueType type = lookup.display.type();
  if (!isNumericType(type) && !isDateTimeType(type)) return nullptr;

  for (const auto& object : lookup.list.detail.objects) {
    const auto* const column = cast<VnColumnObject>(object.get());
    const VnColumn* const data = column ? columnOf(lookup.list, *column) : nullptr;
    if ((data ? data->name : object->name) == lookup.display.name()) return object.get();
  }
  return nullptr;
}

std::string listedText(const Lookup& lookup, Evaluation& listEvaluation) {
  // A function of the host must not destroy the column, and with it this list, while the list is being read.
  const DefinitionInUse parentInUse(childLinkOf(lookup.list)->parent);
  const VnObject* const object = objectWithFormat(lookup);
  return object ? std::string(displayText(*object, listEvaluation).text) : lookup.display.text(listEvaluation.row());
}

}  // namespace vn
