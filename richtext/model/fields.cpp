#include "richtext/model/fields.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "mbcs/mbcs.h"
#include "richtext/protocol.h"

namespace richtext {

bool isPageNumber(const FieldEntry& entry) {
  return entry.value == unsetFieldValue && (entry.name == pageNumberName || entry.name == pageCountName);
}

FieldEntry* findPageNumber(FieldTable& fields, std::string_view name) {
  const auto entry = std::ranges::find_if(fields, [&](const FieldEntry& field) { return field.name == name && isPageNumber(field); });
  return entry == fields.end() ? nullptr : &*entry;
}

bool isSameFieldName(std::string_view a, std::string_view b) { return a.size() == b.size() && mbcs::upper(a) == mbcs::upper(b); }

bool containsName(const FieldNames& names, std::string_view name) {
  return std::ranges::any_of(names, [&](const std::string& other) { return isSameFieldName(other, name); });
}

const FieldEntry* findField(const FieldTable& fields, int id) {
  if (fields.empty()) return nullptr;

  // Most tables number their fields without gaps, which spares a search through the others.
  const auto expected = static_cast<std::size_t>(id - fields.front().id);
  if (expected < fields.size() && fields[expected].id == id) return &fields[expected];

  const auto entry = std::ranges::find(fields, id, &FieldEntry::id);
  return entry == fields.end() ? nullptr : &*entry;
}

FieldEntry* findField(FieldTable& fields, int id) { return const_cast<FieldEntry*>(findField(std::as_const(fields), id)); }

int fieldIdForName(const FieldTable& fields, std::string_view name, NamedField which) {
  const auto isWanted = [&](const FieldEntry& entry) {
    return entry.name && isSameFieldName(*entry.name, name) && isPageNumber(entry) == (which == NamedField::pageNumber);
  };
  const auto entry = std::ranges::find_if(fields, isWanted);
  return entry == fields.end() ? newFieldId(fields) : entry->id;
}

int newFieldId(const FieldTable& fields) {
  int largest = firstFieldId;
  for (const FieldEntry& entry : fields) largest = std::max(largest, entry.id);
  return largest + 1;
}

std::string_view fieldValue(const FieldTable& fields, int id) {
  const FieldEntry* entry = findField(fields, id);
  if (entry && isPageNumber(*entry)) return entry->pageNumber;
  return entry && entry->value ? std::string_view(*entry->value) : std::string_view();
}

}  // namespace richtext
