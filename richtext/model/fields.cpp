#include "richtext/model/fields.h"

#include <algorithm>
#include <utility>

namespace richtext {

const FieldEntry* findField(const FieldTable& fields, int id) {
  const auto entry = std::ranges::find(fields, id, &FieldEntry::id);
  return entry == fields.end() ? nullptr : &*entry;
}

FieldEntry* findField(FieldTable& fields, int id) { return const_cast<FieldEntry*>(findField(std::as_const(fields), id)); }

std::string_view fieldValue(const FieldTable& fields, int id) {
  const FieldEntry* entry = findField(fields, id);
  return entry && entry->value ? std::string_view(*entry->value) : std::string_view();
}

}  // namespace richtext
