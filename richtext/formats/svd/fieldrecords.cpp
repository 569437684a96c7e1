// The records that hold the names and values of the field table.
#include <string>

#include "richtext/edit/fields.h"
#include "richtext/formats/svd/loader.h"

namespace richtext::svd {
namespace {

// The text ends at its zero, or else with the record.
std::string takeFieldText(ByteReader& record) {
  const std::string_view text = record.take(record.left());
  return std::string(text.substr(0, text.find('\0')));
}

// Reads the start of a value record, and returns its entry, which is added if necessary. Returns null after failing the record.
FieldEntry* takeValueEntry(Loader& loader, ByteReader& record) {
  constexpr std::size_t unusedBytes = 8;
  constexpr std::size_t oldUnusedBytes = 5;
  const bool isOld = loader.tag == Tag::oldFieldValue;
  const int id = isOld ? takeByte(record) : takeWord(record);
  record.take(isOld ? oldUnusedBytes : unusedBytes);
  if (record && registerField(loader.target.fields, id, nullptr)) return findField(loader.target.fields, id);

  record.fail();
  return nullptr;
}

void readValueIfUnset(Loader& loader, ByteReader& record) {
  FieldEntry* const entry = takeValueEntry(loader, record);
  if (entry && (!entry->value || entry->value == unsetFieldValue)) entry->value = takeFieldText(record);
}

void readValue(Loader& loader, ByteReader& record) {
  if (FieldEntry* const entry = takeValueEntry(loader, record)) entry->value = takeFieldText(record);
}

void readName(Loader& loader, ByteReader& record) {
  const int id = loader.tag == Tag::oldFieldName ? takeByte(record) : takeWord(record);
  FieldEntry* const entry = findField(loader.target.fields, id);
  if (entry && record.left() > 0) entry->name = takeFieldText(record);
}

constexpr RecordHandler presentFieldRows[] = {
    {Tag::fieldValue, readValueIfUnset},
    {Tag::fieldName, readName},
};

constexpr RecordHandler oldFieldRows[] = {
    {Tag::oldFieldValue, readValue},
    {Tag::fieldValue, readValue},
    {Tag::oldFieldName, readName},
    {Tag::fieldName, readName},
};

}  // namespace

RecordTable presentFieldRecords() { return presentFieldRows; }
RecordTable oldFieldRecords() { return oldFieldRows; }

}  // namespace richtext::svd
