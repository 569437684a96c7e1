#pragma once
// The description of properties. Each keyword of the definition language is declared once, as a row of a table in record/tables:
//
//   constexpr PropertyOf<VnLine> lineRows[] = {
//       {commonRows},                                    // all rows of a base class
//       {penRows, subrecord<&VnLine::pen>},              // all rows of a record inside the line
//       {"x1", &VnLine::x1, required, Effects::layout},  // keyword, member, options, effects of a change
//   };
//
// The type of the member decides how the value is parsed and formatted, its initial value is the default, and the order of the rows is the
// order of the written syntax. The parser, the writer, describe and modify all work from a PropertyTable, the flattened form of such rows.

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/record/attr.h"
#include "vantile/record/effects.h"
#include "vantile/record/propertyoptions.h"

namespace vn {

// The base of every struct that has properties. It lets one pointer-to-member type address the members of all of them.
struct Record {};

struct VnBand;
struct VnColumn;
struct VnColumnNumber;
struct VnColumnType;
struct VnGroupBy;
struct VnGroupSort;
struct VnLinkArguments;
struct VnNestArguments;
struct VnRetrieveArgument;
struct VnSortList;
struct VnUpdateArgument;
enum class DataStorage;
enum class LabelShape;
enum class MethodType;
enum class SlideUp;
enum class TextCase;

template <class... T>
using MemberPointerTo = std::variant<std::monostate, T Record::*...>;

// The member that a keyword stands for; std::monostate in a row that is a group. To support another type of value, add it here and give it
// a parseValue and a formatValue in syntax/compoundvalues.h.
using MemberPointer =
    MemberPointerTo<bool, int, char, std::string, IntAttr, HorizontalAttr, VerticalAttr, BoolAttr, TextAttr, FormatAttr, PointerAttr,
                    DateTimeAttr, NumberAttr, ConditionAttr, AnyAttr, ListAttr, SlideUp, TextCase, LabelShape, MethodType, DataStorage,
                    VnBand*, VnColumnNumber, VnColumnType, VnGroupBy, VnGroupSort, VnSortList, VnNestArguments, VnLinkArguments,
                    std::vector<VnColumn>, std::vector<std::string>, std::vector<VnRetrieveArgument>, std::vector<VnUpdateArgument>>;

template <class T>
concept PropertyType = std::is_constructible_v<MemberPointer, std::in_place_type_t<T Record::*>>;

// A number, a bool or an enumeration: a value that always exists and that can be compared with a default.
template <class T>
concept ScalarValue = std::is_arithmetic_v<T> || std::is_enum_v<T>;

struct Property;

template <class Holder>
struct PropertyOf;

// A view of an array of PropertyOf<T> for any T.
class PropertyList {
 public:
  constexpr PropertyList() = default;

  template <class T, std::size_t Size>
  constexpr PropertyList(const PropertyOf<T> (&rows)[Size]) : rows_(rows), size_(Size), rowAt_(&rowAt<T>) {}

  std::size_t size() const { return size_; }
  const Property& operator[](std::size_t index) const { return rowAt_(rows_, index); }

 private:
  template <class T>
  static const Property& rowAt(const void* rows, std::size_t index) {
    return static_cast<const PropertyOf<T>*>(rows)[index];
  }

  const void* rows_ = nullptr;
  std::size_t size_ = 0;
  const Property& (*rowAt_)(const void* rows, std::size_t index) = nullptr;
};

// Some records inside others are optional, such as the settings of an edit style that a column does not currently have.
enum class IfAbsent { returnNull, create };

// Returns a record that is a member of `outer`.
using SubrecordAccessor = Record* (*)(Record& outer, IfAbsent ifAbsent);

// An accessor together with the types that it leads from and to, so that the compiler can check a table row.
template <class Outer, class Inner>
struct Subrecord {
  SubrecordAccessor accessor;
};

// One row of a table: either a keyword with its member, or a group of further rows.
struct Property {
  // For a group this is the prefix of its keywords.
  std::string_view name;
  MemberPointer member{};

  // The options and effects of a group apply to all its rows.
  PropertyOptions options{};
  Effects effects = Effects::none;

  PropertyList groupRows{};

  // Leads to the record that the rows of a group describe; null if they describe the same record.
  SubrecordAccessor accessor = nullptr;
};

// A row of the table for `Holder`. A member or a group that does not belong to `Holder` is a compile-time error.
template <class Holder>
struct PropertyOf : Property {
  // A keyword.
  template <class Base, PropertyType T>
  requires std::derived_from<Holder, Base>
  constexpr PropertyOf(std::string_view keyword, T Base::*member, const PropertyOptions& options = {}, Effects effects = Effects::none)
      : Property{keyword, MemberPointer(std::in_place_type<T Record::*>, static_cast<T Record::*>(member)), options, effects} {}

  // A keyword without options.
  template <class Base, PropertyType T>
  constexpr PropertyOf(std::string_view keyword, T Base::*member, Effects effects) : PropertyOf(keyword, member, {}, effects) {}

  // A group of rows for `Holder` itself or for one of its base classes.
  template <class Base, std::size_t Size>
  requires std::derived_from<Holder, Base>
  constexpr PropertyOf(const PropertyOf<Base> (&rows)[Size], const PropertyOptions& options = {}, Effects effects = Effects::none)
      : Property{{}, {}, options, effects, rows} {}

  // A group of rows for a record inside `Holder`.
  template <class Inner, std::size_t Size, class Base>
  requires std::derived_from<Holder, Base>
  constexpr PropertyOf(const PropertyOf<Inner> (&rows)[Size], Subrecord<Base, Inner> inner, std::string_view prefix = {},
                       const PropertyOptions& options = {}, Effects effects = Effects::none)
      : Property{prefix, {}, options, effects, rows, inner.accessor} {}
};

// `subrecord<&VnLine::pen>` is the Subrecord for a member that is a record or an optional record.
template <auto Member>
inline constexpr std::monostate subrecord{};

template <class Outer, std::derived_from<Record> Inner, Inner Outer::*Member>
inline constexpr Subrecord<Outer, Inner> subrecord<Member>{
    [](Record& outer, IfAbsent) -> Record* { return &(static_cast<Outer&>(outer).*Member); }};

template <class Outer, class Inner, std::optional<Inner> Outer::*Member>
inline constexpr Subrecord<Outer, Inner> subrecord<Member>{[](Record& outer, IfAbsent ifAbsent) -> Record* {
  std::optional<Inner>& inner = static_cast<Outer&>(outer).*Member;
  if (!inner && ifAbsent == IfAbsent::create) inner.emplace();
  return inner ? &*inner : nullptr;
}};

// All properties of one statement, with the groups expanded.
class PropertyTable {
 public:
  struct Entry {
    // The keyword, including the prefixes of its groups.
    std::string name;

    // The row that declares the keyword.
    const Property* definition = nullptr;

    // The group of the edit style that the keyword belongs to, or null.
    const Property* editStyle = nullptr;

    // These include the options and effects of the enclosing groups.
    PropertyOptions options;
    Effects effects = Effects::none;

    // Only a ScalarValue has a default value.
    bool isScalar = false;
    int defaultValue = 0;

    // The accessors that lead from the record of the statement to the holder, the record that contains the member.
    std::array<SubrecordAccessor, 3> path{};

    // Returns the holder inside `record`, the record of the statement. Creating the holder of an edit style replaces the previous style.
    Record* holderIn(Record& record, IfAbsent ifAbsent = IfAbsent::returnNull) const;
    const Record* holderIn(const Record& record) const { return holderIn(const_cast<Record&>(record)); }

    template <class T>
    bool hasType() const {
      return std::holds_alternative<T Record::*>(definition->member);
    }

    // Returns `visit(member)`, where `member` is the entry's pointer of type `T Record::*`.
    template <class Visitor>
    auto visitMember(Visitor visit) const {
      using Result = std::invoke_result_t<Visitor, bool Record::*>;
      return std::visit(
          [&](auto member) -> Result {
            // Only groups have no member, and groups do not become entries.
            if constexpr (std::is_same_v<decltype(member), std::monostate>)
              return Result();
            else
              return visit(member);
          },
          definition->member);
    }
  };

  // The default values are read from `prototype`, a newly constructed record, which may be changed in the process. `commonOptions` apply
  // to all rows. Rows whose typeMask has no bit in common with that of `commonOptions` are left out.
  PropertyTable(const PropertyList& rows, Record& prototype, const PropertyOptions& commonOptions);

  // Returns the entry for a keyword in any letter case, or null.
  const Entry* find(std::string_view keyword) const;

  // The entries in the order in which they are written.
  std::span<const Entry> entries() const { return entries_; }

  // The indexes of the entries that can contain attributes. A member with two keywords appears only once.
  std::span<const std::size_t> attributes() const { return attributes_; }

 private:
  void addRows(const PropertyList& rows, const Entry& group);
  void inspectMembers(Record& prototype);
  void buildHashTable();

  std::vector<Entry> entries_;
  std::vector<std::size_t> attributes_;

  // An open-addressing hash table of the keywords. A bucket holds the index of an entry plus 1, or 0 if it is free.
  std::vector<std::uint16_t> buckets_;
};

using PropertyEntry = PropertyTable::Entry;

// Returns whether the list names the keyword. A name that ends with a period stands for all keywords that begin with it.
bool isNamedIn(std::span<const std::string_view> names, std::string_view keyword);

// Copies the properties that the statements of both tables have under the same keyword and with the same type, except those that `leftOut`
// names. The records are those of the statements.
void copyProperties(const PropertyTable& fromTable, const Record& from, const PropertyTable& toTable, Record& to,
                    std::span<const std::string_view> leftOut = {});

// Visits every attribute of the record that is not empty, including those in lists such as sort keys and table columns.
void forEachAttr(const PropertyTable& table, Record& record, const std::function<void(VnAttr&)>& visit);

}  // namespace vn
