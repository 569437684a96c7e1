#pragma once

#include <array>
#include <climits>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "vantile/record/attr.h"
#include "vantile/record/effects.h"
#include "vantile/record/value.h"

namespace vn {

struct Record {};  // the base of everything that has properties
struct VnInstance;
struct VnBand;
struct VnColumn;
struct VnColumnNumber;
struct VnColumnType;
struct VnGroupBy;
struct VnGroupSort;
struct VnSortList;
struct VnNestArguments;
struct VnLinkArguments;
struct VnRetrieveArgument;
struct VnUpdateArgument;
enum class SlideUp { no, allAbove, directlyAbove };
enum class TextCase { any, upper, lower };
enum class LabelShape { oval = 3, rectangle = 5, roundRectangle = 6 };
enum class MethodType { sql, procedure };
enum class DataStorage { memory, disk };

template <class... T>
using PointersTo = std::variant<std::monostate, T Record::*...>;
using MemberPointer =
    PointersTo<bool, int, char, std::string, IntAttr, HorizontalAttr, VerticalAttr, BoolAttr, TextAttr, FormatAttr, PointerAttr,
               DateTimeAttr, NumberAttr, ConditionAttr, AnyAttr, ListAttr, SlideUp, TextCase, LabelShape, MethodType, DataStorage, VnBand*,
               VnColumnNumber, VnColumnType, VnGroupBy, VnGroupSort, VnSortList, VnNestArguments, VnLinkArguments, std::vector<VnColumn>,
               std::vector<std::string>, std::vector<VnRetrieveArgument>, std::vector<VnUpdateArgument>>;
template <class M>
concept PropertyType = std::is_constructible_v<MemberPointer, std::in_place_type_t<M Record::*>>;

struct PropertyOptions {  // joined with |: what the right one sets replaces what the left one has
  unsigned marks = 0;
  int low = INT_MIN, high = INT_MAX;
  unsigned types = ~0u;  // object types that have the property
  const char *missing = nullptr, *as = nullptr;
  bool (*when)(const VnInstance&, const Record&) = nullptr;
  Effects effects{};
  // The first mark says that `when` is set: under -fsanitize g++ allows no null test of a function here.
  constexpr PropertyOptions operator|(const PropertyOptions& o) const {
    return {marks | o.marks,
            o.low != INT_MIN ? o.low : low,
            o.high != INT_MAX ? o.high : high,
            types & o.types,
            o.missing ? o.missing : missing,
            o.as ? o.as : as,
            o.marks & 1 ? o.when : when,
            effects | o.effects};
  }
  constexpr bool is(const PropertyOptions& o) const { return marks & o.marks; }  // options.is(always)
};
namespace options {
constexpr PropertyOptions required{2}, unlisted{4}, unwritten{8}, hidden{4 | 8};  // hidden: a second name
constexpr PropertyOptions always{16};                                             // written although it has its default value
constexpr PropertyOptions digit{32}, inverse{64};    // a switch read and shown as a number; one that says the opposite of its member
constexpr PropertyOptions bareBackslash{1 << 14};    // written without a tilde before its backslashes
constexpr PropertyOptions word{128};                 // a text without quotes
constexpr PropertyOptions ignored{256}, fixed{512};  // read without effect; not to be changed while the Vantile runs
constexpr PropertyOptions family{1024};  // a record has one of these groups: its first keyword chooses it and shuts out the others
constexpr PropertyOptions beside{2048};  // a keyword of such a group that may stand beside another one, and then has no effect
constexpr PropertyOptions inDocuments{4096}, inBands{8192};  // only in rich text; only in all other styles
// What else than the picture of the object a change touches.
constexpr PropertyOptions layout{.effects = Effects::layout}, bands{.effects = Effects::bands}, device{.effects = Effects::device},
    names{.effects = Effects::names}, editWindows{.effects = Effects::editWindows}, labels{.effects = Effects::labels},
    crosstabs{.effects = Effects::crosstab};
constexpr PropertyOptions range(int low, int high = INT_MAX) { return {.low = low, .high = high}; }
constexpr PropertyOptions missing(const char* answer) {
  return {.missing = answer};
}  // what describe answers when it is not given; else "?"
constexpr PropertyOptions as(const char* form) { return {.as = form}; }  // how it is written: @ the keyword, % the value
constexpr PropertyOptions when(bool (*test)(const VnInstance&,
                                            const Record&)) {  // written only then; asked with the record that has the member
  return {.marks = 1, .when = test};
}
template <class... T>
constexpr PropertyOptions only(T... type) {
  return {.types = ((1u << unsigned(type)) | ...)};
}
template <class... T>
constexpr PropertyOptions except(T... type) {
  return {.types = ~((1u << unsigned(type)) | ...)};
}
}  // namespace options

struct Property;
template <class T>
struct PropertyOf;
struct PropertyList {  // the rows of some record, its type forgotten
  const void* first = nullptr;
  std::size_t count = 0;
  const Property& (*at)(const void* first, std::size_t index) = nullptr;
  constexpr PropertyList() = default;
  template <class T, std::size_t N>
  constexpr PropertyList(const PropertyOf<T> (&rows)[N])
      : first(rows),
        count(N),
        at([](const void* from, std::size_t i) -> const Property& { return static_cast<const PropertyOf<T>*>(from)[i]; }) {}
};

using SubrecordAccessor = Record* (*)(Record& holder, bool make);  // a record inside; null when it is absent and not to be made
template <class Holder, class Inner>
struct Subrecord {
  SubrecordAccessor reach;
};

struct Property {         // one keyword, or a group of them
  std::string_view name;  // of a group: the prefix
  MemberPointer member{};
  PropertyOptions options{};
  PropertyList rows{};  // of a group
  SubrecordAccessor reach = nullptr;
};

template <class Holder>
struct PropertyOf : Property {  // only members of `Holder` fit: the compiler names the wrong row
  template <class T, PropertyType M>
  requires std::derived_from<Holder, T>
  constexpr PropertyOf(std::string_view keyword, M T::*field, const PropertyOptions& o = {})
      : Property{keyword, MemberPointer(std::in_place_type<M Record::*>, static_cast<M Record::*>(field)), o} {}
  template <class T, std::size_t N>
  requires std::derived_from<Holder, T>
  constexpr PropertyOf(const PropertyOf<T> (&rows)[N], const PropertyOptions& o = {}) : Property{{}, {}, o, rows} {}
  template <class T, std::size_t N, class H>
  requires std::derived_from<Holder, H>
  constexpr PropertyOf(const PropertyOf<T> (&rows)[N], Subrecord<H, T> inside, std::string_view prefix = {}, const PropertyOptions& o = {})
      : Property{prefix, {}, o, rows, inside.reach} {}
};

template <class T, class M>
Subrecord<T, M> partType(M T::*);
template <class T, class M>
Subrecord<T, M> partType(std::optional<M> T::*);
template <class T, class M>
T holderOf(M T::*);
template <auto Field>
inline constexpr decltype(partType(Field)) part{[](Record& holder, bool make) -> Record* {  // part<&VnLine::pen>
  auto& inside = static_cast<decltype(holderOf(Field))&>(holder).*Field;
  if constexpr (requires { inside.emplace(); }) {
    if (!inside && make) inside.emplace();
    return inside ? &*inside : nullptr;
  } else
    return &inside;
}};

class PropertyTable {  // the rows of a statement with all groups laid open
 public:
  struct Entry {
    std::string name;            // with the prefixes of its groups, as written
    const Property* definition;  // of its member
    const Property* family;      // the group marked so that it stands in; null: none
    PropertyOptions options;     // its own and those of its groups
    int defaultValue;            // the default of a plain value
    bool isScalar;               // a number, a switch or a choice
    std::array<SubrecordAccessor, 3> path;
    Record* holderIn(Record& record, bool make) const;  // the record that has the member
    const Record* holderIn(const Record& record) const { return holderIn(const_cast<Record&>(record), false); }
  };
  // `fresh` is a record as it is made: it has the defaults.
  PropertyTable(const PropertyList& rows, Record& fresh, const PropertyOptions& usual, unsigned types = ~0u);
  const Entry* find(std::string_view keyword) const;                       // in any case; null: none
  std::span<const Entry> entries() const { return entries_; }              // as written
  std::span<const std::size_t> attributes() const { return attributes_; }  // the entries that can hold an expression, each member once

 private:
  void open(const PropertyList& rows, const std::string& prefix, const Entry& around, unsigned types);
  void index();
  std::vector<Entry> entries_;
  std::vector<std::size_t> attributes_;
  std::vector<std::uint16_t> places_;  // a hash table of entries, 0: free, else index + 1
};

// Every attribute that is given, those inside lists too, each once.
void forEachAttr(const PropertyTable& table, Record& record, const std::function<void(VnAttr&)>& visit);

}  // namespace vn
