#include "vantile/record/property.h"

#include "vantile/record/instance.h"

namespace vn {

namespace {

constexpr char fold(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

// A few characters tell the keywords of a table apart.
std::size_t hashOf(std::string_view keyword) {
  const std::size_t size = keyword.size();
  std::size_t hash = size;
  if (size > 2)
    for (const std::size_t at : {std::size_t(0), size / 2, size - 3, size - 2, size - 1})
      hash = hash * 31 + std::uint8_t(fold(keyword[at]));
  return hash;
}

bool sameKeyword(std::string_view a, std::string_view b) {
  return a == b || std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return fold(x) == fold(y); });
}

template <class M>
constexpr bool isPlain = std::is_arithmetic_v<M> || std::is_enum_v<M>;

// One function for each type of member that holds attributes, by itself or in a list.
template <class Visit>
struct AttrsOf {
  const Visit& visit;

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
    for (auto& [name, value] : arguments.values) (*this)(value);
  }
  void operator()(std::vector<VnUpdateArgument>& arguments) const {
    for (VnUpdateArgument& argument : arguments) (*this)(argument.expression);
  }
  void operator()(std::vector<VnColumn>& columns) const {
    for (VnColumn& column : columns) forEachAttr(columnProperties(), column, visit);
  }
};

using AttrVisit = AttrsOf<std::function<void(VnAttr&)>>;
template <class M>
constexpr bool holdsAttrs = std::is_invocable_v<AttrVisit, M&>;

}  // namespace

Record* PropertyTable::Entry::holderIn(Record& record, bool make) const {
  Record* at = &record;
  for (const SubrecordAccessor step : path) {
    if (!step || !at) break;
    at = step(*at, make);
  }
  return at;
}

PropertyTable::PropertyTable(const PropertyList& rows, Record& fresh, const PropertyOptions& usual, unsigned types) {
  open(rows, {}, Entry{{}, nullptr, nullptr, usual, 0, false, {}}, types);
  for (Entry& entry : entries_) {
    const auto look = [&]<class M>(M Record::*member) {
      entry.isScalar = isPlain<M>;
      if constexpr (isPlain<M>) entry.defaultValue = int(entry.holderIn(fresh, true)->*member);
      if constexpr (holdsAttrs<M>) {
        const auto same = [&](std::size_t other) {
          return entries_[other].definition->member == entry.definition->member && entries_[other].path == entry.path;
        };
        if (std::none_of(attributes_.begin(), attributes_.end(), same)) attributes_.push_back(std::size_t(&entry - entries_.data()));
      }
    };
    std::visit(
        [&](auto member) {
          if constexpr (!std::is_same_v<decltype(member), std::monostate>) look(member);
        },
        entry.definition->member);
  }
  index();
}

void PropertyTable::open(const PropertyList& rows, const std::string& prefix, const Entry& around, unsigned types) {
  for (std::size_t i = 0; i < rows.count; ++i) {
    const Property& row = rows.at(rows.first, i);
    Entry entry = around;
    entry.name = prefix + std::string(row.name);
    entry.definition = &row;
    entry.options = around.options | row.options;
    if (!(entry.options.types & types)) continue;
    if (!row.rows.count) {
      entries_.push_back(std::move(entry));
      continue;
    }
    if (row.options.is(options::family)) entry.family = &row;
    if (row.reach) *std::find(entry.path.begin(), entry.path.end(), nullptr) = row.reach;
    open(row.rows, entry.name, entry, types);
  }
}

void PropertyTable::index() {
  places_.resize(std::bit_ceil(entries_.size() * 2));
  for (std::size_t i = 0; i < entries_.size(); ++i) {
    if (entries_[i].name.empty()) continue;
    std::size_t place = hashOf(entries_[i].name) & (places_.size() - 1);
    while (places_[place]) place = (place + 1) & (places_.size() - 1);
    places_[place] = std::uint16_t(i + 1);
  }
}

const PropertyTable::Entry* PropertyTable::find(std::string_view keyword) const {
  for (std::size_t place = hashOf(keyword);; ++place) {
    const std::uint16_t found = places_[place & (places_.size() - 1)];
    if (!found) return nullptr;
    if (sameKeyword(entries_[found - 1].name, keyword)) return &entries_[found - 1];
  }
}

void forEachAttr(const PropertyTable& table, Record& record, const std::function<void(VnAttr&)>& visit) {
  const AttrVisit each{visit};
  for (const std::size_t at : table.attributes()) {
    const PropertyTable::Entry& entry = table.entries()[at];
    Record* holder = entry.holderIn(record, false);
    if (!holder) continue;
    std::visit(
        [&](auto member) {
          if constexpr (requires { each(holder->*member); }) each(holder->*member);
        },
        entry.definition->member);
  }
}

}  // namespace vn
