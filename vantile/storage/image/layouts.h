#pragma once
// Where the records of an image store the properties of a definition. A layout pairs offsets with entries of the property tables, which
// know the member and the text of each property. The writer and the reader walk the same layouts, so a new property needs one more keyword
// in layouts.cpp and no code.
//
// Stored images have records of the given sizes, so the fields of newer properties follow behind the end. An older image does not have
// them, and leaves the properties at their defaults.

#include <cstddef>
#include <cstdint>
#include <vector>

#include "vantile/record/objects.h"
#include "vantile/record/property.h"

namespace vn::image {

enum class FieldForm {
  // A reference to a value node, a text or a list; the type of the property's member says which.
  reference,

  // Numbers.
  int32,
  int16,
  uint16,
  uint8,

  // A 32-bit number that is stored less 1.
  index32,

  // A 32-bit number that is stored less the default of its property, so that zeros stand for defaults.
  difference32,

  // A 16-bit number that is stored as `noTabStop` if it is 0.
  tabSequence,

  // One bit of a word.
  bits16,
  bits32,

  // A reference to a record that holds further properties of the same statement.
  record,

  // The same, but the reference is 0 if none of these properties has a value.
  optionalRecord,

  // The same for a record of attributes, where equal records are one block.
  sharedRecord,
};

constexpr int noTabStop = 32766;

// The size of the field of a newer property.
constexpr std::size_t newerFieldSize = 4;

struct RecordLayout;

struct Field {
  std::size_t offset = 0;
  FieldForm form = FieldForm::reference;

  // Null if the field refers to a record.
  const PropertyEntry* property = nullptr;

  // The property belongs to the "vantile(" statement, although the record describes something else.
  bool isSetting = false;

  // For a bit: its mask, and the value that the property has if it is set.
  std::uint32_t mask = 0;
  int valueIfSet = 1;

  // The layout of the record that the field refers to.
  const RecordLayout* target = nullptr;
};

struct RecordLayout {
  // The size of the block in every stored image, not counting a list at its end.
  std::size_t size = 0;

  std::vector<Field> fields{};
};

// An edit style adds its fields to those of the column object.
struct EditStyleLayout {
  // The bit of the style in the word at object_record::editStyle.
  std::uint32_t kindBit = 0;

  RecordLayout layout{};
};

struct Layouts {
  // These three describe the statement "vantile(" and the statement "sparse(". The first two share the main block.
  RecordLayout settings;
  RecordLayout sparse;
  RecordLayout richText;

  RecordLayout htmlTable;
  RecordLayout htmlGen;
  RecordLayout band;
  RecordLayout group;
  RecordLayout table;
  RecordLayout column;

  // The newer properties of the records that end with a list. Their fields follow the list. Those of a table and its columns are placed by
  // fieldsOfEntry, where the table is entry 0.
  RecordLayout newerOfGroup;
  RecordLayout newerOfTable;
  RecordLayout newerOfColumn;

  // These are indexed by VnObjectType, and by the index of the style in VnEditStyle.
  std::vector<RecordLayout> objects;
  std::vector<EditStyleLayout> editStyles;
};

const Layouts& layouts();

// Returns where one of `count` entries has its newer properties. The fields of all entries for one property are adjacent, so that those of
// the properties that a later version adds follow behind them.
RecordLayout fieldsOfEntry(const RecordLayout& newerProperties, std::size_t entry, std::size_t count);

}  // namespace vn::image
