#pragma once
// The options of a property: everything about parsing, writing and describing it that the type of its member does not imply.
// A row of a property table combines them with |, as in `range(0, 3) | alwaysWritten`.

#include <climits>

namespace vn {

struct Record;
struct VnInstance;

enum class PropertyFlag : unsigned {
  // A statement without this property is a syntax error.
  required = 1 << 0,

  // The value is parsed and then discarded.
  ignored = 1 << 1,

  // Only a definition can give the value; a modify statement fails.
  readOnly = 1 << 2,

  // The property exists only in a rich text Vantile, or only in the other styles.
  richTextOnly = 1 << 3,
  notInRichText = 1 << 4,

  // A modify statement fails unless the Vantile has a crosstab object.
  requiresCrosstab = 1 << 5,

  // The "attributes" property does not list this one.
  unlisted = 1 << 6,

  // The property is left out of the written syntax.
  unwritten = 1 << 7,

  // The property is written even if it has its default value.
  alwaysWritten = 1 << 8,

  // While the property's write condition is false, describe reports that it has no value.
  absentUnlessWritten = 1 << 9,

  // A bool is given as 1 or 0 instead of yes or no.
  asDigit = 1 << 10,

  // A bool means the opposite of its member.
  inverted = 1 << 11,

  // A string is given as a word without quotes.
  asWord = 1 << 12,

  // A string is converted to lower case.
  lowerCase = 1 << 13,

  // A string is a code table, and is written and described in the canonical form of codetabletext.h.
  codeTable = 1 << 14,

  // Backslashes in a string are written without a tilde before them.
  plainBackslashes = 1 << 15,

  // A group holds the properties of one edit style. In a column statement the first keyword of a style selects it, and a keyword of another
  // style is then an error. The next three flags mark the exceptions to this rule.
  editStyle = 1 << 16,

  // Several styles have this keyword. It may accompany any style that has it too, and is then discarded.
  sharedByStyles = 1 << 17,

  // The keyword may follow another style. It selects its own style unless that other one is more specific than the plain edit.
  overridesPlainEdit = 1 << 18,

  // The keyword selects no style, and is discarded unless other keywords select its style.
  selectsNoStyle = 1 << 19,

  // These say that the function of the same name in PropertyOptions is set. They are needed because GCC, when it compiles with sanitizers,
  // cannot compare a function pointer with null in a constant expression.
  hasWriteCondition = 1 << 20,
  hasNormalizer = 1 << 21,

  // In a column statement the keyword must follow "id", because the type of the column decides what the value means.
  followsId = 1 << 22,
};

struct PropertyOptions {
  // Receives the record that contains the member.
  using WriteCondition = bool (*)(const VnInstance& vantile, const Record& holder);
  using Normalizer = int (*)(int value);

  constexpr PropertyOptions() = default;
  constexpr PropertyOptions(PropertyFlag flag) : flags(unsigned(flag)) {}

  constexpr bool has(PropertyFlag flag) const { return (flags & unsigned(flag)) != 0; }

  unsigned flags = 0;

  // An int outside this range is an error.
  int minimum = INT_MIN;
  int maximum = INT_MAX;

  // One bit for each VnObjectType, or each VnBand::Kind, that has the property.
  unsigned typeMask = ~0u;

  // What describe returns if the property has no value; null stands for "?".
  const char* missingValue = nullptr;

  // How the property appears in the written syntax: @ stands for the keyword and % for the value, as in "@=% ".
  const char* writePattern = nullptr;

  // The property is written only if this returns true.
  WriteCondition writeCondition = nullptr;

  // Maps a parsed int to the value that is stored.
  Normalizer normalizer = nullptr;
};

// Merges two sets of options. Where both set the same thing, `b` wins.
constexpr PropertyOptions operator|(PropertyOptions a, const PropertyOptions& b) {
  a.flags |= b.flags;
  a.typeMask &= b.typeMask;
  if (b.minimum != INT_MIN) a.minimum = b.minimum;
  if (b.maximum != INT_MAX) a.maximum = b.maximum;
  if (b.missingValue) a.missingValue = b.missingValue;
  if (b.writePattern) a.writePattern = b.writePattern;
  if (b.has(PropertyFlag::hasWriteCondition)) a.writeCondition = b.writeCondition;
  if (b.has(PropertyFlag::hasNormalizer)) a.normalizer = b.normalizer;
  return a;
}

constexpr PropertyOptions operator|(PropertyFlag a, PropertyFlag b) { return PropertyOptions(a) | PropertyOptions(b); }

}  // namespace vn
