#include "vantile/record/property.h"

#include <algorithm>
#include <bit>

#include "hostapi/text.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

// The length and five of the characters distinguish the keywords of a table well enough, and are quicker to hash than all characters.
std::size_t keywordHash(std::string_view keyword) {
  const std::size_t size = keyword.size();
  std::size_t hash = size;
  if (size < 3) return hash;

  for (const std::size_t offset : {std::size_t(0), size / 2, size - 3, size - 2, size - 1})
    hash = hash * 31 + std::uint8_t(vm::asciiLower(keyword[offset]));
  return hash;
}

// Has an overload for each type of member that is an attribute or contains attributes.
struct AttrWalker {
  const std::function<void(VnAttr&)>& visit;

  void operator()(VnAttr& attr) const {
    if (attr) visit(attr);
  }
  void operator()(VnSortList& list) const {
    for (VnSortKey& key : list.keys) (*this)(key.expression);
  }
  void operator()(VnGroupSort& sort) const { (*this)(sort.list); }
  void operator()(VnGroupBy& by) const {
    for (AnyAttr& key : by.keys) (*this)(key);
  }
  void operator()(VnNestArguments& arguments) const {
    for (AnyAttr& value : arguments.values) (*this)(value);
  }
  void operator()(VnLinkArguments& arguments) const {
    for (VnLinkArgument& argument : arguments.values) (*this)(argument.value);
  }
  void operator()(std::vector<VnUpdateArgument>& arguments) const {
    for (VnUpdateArgument& argument : arguments) (*this)(argument.expression);
  }
  void operator()(std::vector<VnColumn>& columns) const {
    for (VnColumn& column : columns) forEachAttr(columnProperties(), column, visit);
  }
};

template <class T>
constexpr bool containsAttrs = std::is_invocable_v<AttrWalker, T&>;

}  // namespace

Record* PropertyTable::Entry::holderIn(Record& record, IfAbsent ifAbsent) const {
  Record* holder = &record;
  for (const SubrecordAccessor accessor : path) {
    if (!accessor || !holder) break;
    holder = accessor(*holder, ifAbsent);
  }
  return holder;
}

PropertyTable::PropertyTable(const PropertyList& rows, Record& prototype, const PropertyOptions& commonOptions) {
  Entry root;
  root.options = commonOptions;
  addRows(rows, root);
  inspectMembers(prototype);
  buildHashTable();
}

// Each row inherits the prefix, the options, the effects and the path that `group` has accumulated.
void PropertyTable::addRows(const PropertyList& rows, const Entry& group) {
  for (std::size_t i = 0; i < rows.size(); ++i) {
    const Property& row = rows[i];
    Entry entry = group;
    entry.name += row.name;
    entry.definition = &row;
    entry.options = group.options | row.options;
    entry.effects |= row.effects;
    if (entry.options.typeMask == 0) continue;

    if (row.groupRows.size() == 0) {
      entries_.push_back(std::move(entry));
      continue;
    }

    if (row.options.has(PropertyFlag::editStyle)) entry.editStyle = &row;
    if (row.accessor) *std::ranges::find(entry.path, nullptr) = row.accessor;
    addRows(row.groupRows, entry);
  }
}

// Records the default values, and which entries contain attributes.
void PropertyTable::inspectMembers(Record& prototype) {
  for (std::size_t index = 0; index < entries_.size(); ++index) {
    Entry& entry = entries_[index];
    const auto isSameMember = [&](std::size_t other) {
      return entries_[other].definition->member == entry.definition->member && entries_[other].path == entry.path;
    };

    entry.visitMember([&]<class T>(T Record::*member) {
      if constexpr (ScalarValue<T>) {
        entry.isScalar = true;
        entry.defaultValue = int(entry.holderIn(prototype, IfAbsent::create)->*member);
      } else if constexpr (containsAttrs<T>) {
        if (std::ranges::none_of(attributes_, isSameMember)) attributes_.push_back(index);
      }
    });
  }
}

void PropertyTable::buildHashTable() {
  buckets_.resize(std::bit_ceil(entries_.size() * 2));
  const std::size_t mask = buckets_.size() - 1;

  for (std::size_t index = 0; index < entries_.size(); ++index) {
    // A row without a keyword exists only to add something to the written syntax.
    if (entries_[index].name.empty()) continue;

    std::size_t bucket = keywordHash(entries_[index].name) & mask;
    while (buckets_[bucket] != 0) bucket = (bucket + 1) & mask;
    buckets_[bucket] = std::uint16_t(index + 1);
  }
}

const PropertyEntry* PropertyTable::find(std::string_view keyword) const {
  const std::size_t mask = buckets_.size() - 1;
  for (std::size_t bucket = keywordHash(keyword) & mask; buckets_[bucket] != 0; bucket = (bucket + 1) & mask) {
    const Entry& entry = entries_[buckets_[bucket] - 1];
    if (entry.name == keyword || vm::equalsIgnoringAsciiCase(entry.name, keyword)) return &entry;
  }
  return nullptr;
}

bool isNamedIn(std::span<const std::string_view> names, std::string_view keyword) {
  return std::ranges::any_of(names,
                             [&](std::string_view name) { return name.ends_with('.') ? keyword.starts_with(name) : keyword == name; });
}

void copyProperties(const PropertyTable& fromTable, const Record& from, const PropertyTable& toTable, Record& to,
                    std::span<const std::string_view> leftOut) {
  for (const PropertyEntry& property : fromTable.entries()) {
    const Record* const holder = property.holderIn(from);
    const PropertyEntry* const target = toTable.find(property.name);
    if (!holder || !target || isNamedIn(leftOut, property.name)) continue;

    property.visitMember([&]<class T>(T Record::*member) {
      if (const auto* const targetMember = std::get_if<T Record::*>(&target->definition->member))
        target->holderIn(to, IfAbsent::create)->** targetMember = holder->*member;
    });
  }
}

void forEachAttr(const PropertyTable& table, Record& record, const std::function<void(VnAttr&)>& visit) {
  const AttrWalker walk{visit};
  for (const std::size_t index : table.attributes()) {
    const PropertyEntry& entry = table.entries()[index];
    Record* const holder = entry.holderIn(record);
    if (!holder) continue;

    entry.visitMember([&]<class T>(T Record::*member) {
      if constexpr (containsAttrs<T>) walk(holder->*member);
    });
  }
}

}  // namespace vn
