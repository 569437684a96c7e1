#include "vantile/storage/gridarrangement.h"

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/files/bytes.h"
#include "vantile/record/gridtable.h"

namespace vn {

namespace {

class ArrangementWriter {
 public:
  ArrangementWriter(std::string& out, const VnInstance& vantile) : out_(out) {
    forEachObject(vantile, [&](const VnObject& object) { numbers_.emplace(&object, std::uint32_t(numbers_.size())); });
  }

  void put(const GridTable::Arrangement& arrangement) {
    putCount(numbers_.size());
    putCount(arrangement.entries.size());
    for (const GridTable::Entry& entry : arrangement.entries) {
      putObject(entry.column);
      putList(entry.members);
    }
    putList(arrangement.closedByProgram);
    putCount(arrangement.spread.size());
    for (const GridTable::Spread& spread : arrangement.spread) {
      putObject(spread.object);
      out_.put<std::int32_t>(spread.covered.before);
      out_.put<std::int32_t>(spread.covered.behind);
      putList(spread.covered.columns);
      putList(spread.parts);
    }
  }

 private:
  void putCount(std::size_t count) { out_.put<std::uint32_t>(count); }
  void putObject(const VnObject* object) { out_.put<std::uint32_t>(numbers_.at(object)); }

  void putList(const auto& objects) {
    putCount(objects.size());
    for (const VnObject* object : objects) putObject(object);
  }

  platform::ByteWriter out_;
  std::unordered_map<const VnObject*, std::uint32_t> numbers_;
};

class ArrangementReader {
 public:
  ArrangementReader(std::string_view bytes, const VnInstance& vantile) : in_(bytes) {
    forEachObject(vantile, [&](VnObject& object) { objects_.push_back(&object); });
  }

  // The result means nothing if the reader has failed.
  GridTable::Arrangement take() {
    if (in_.take<std::uint32_t>() != objects_.size()) in_.fail();

    GridTable::Arrangement arrangement;
    takeEach([&] {
      VnObject* const column = takeObject();
      arrangement.entries.push_back({column, takeList<VnObject*>()});
    });
    arrangement.closedByProgram = takeList<const VnObject*>();
    takeEach([&] {
      GridTable::Spread spread{.object = takeObject(), .covered = {}, .place = {}};
      spread.covered.before = in_.take<std::int32_t>();
      spread.covered.behind = in_.take<std::int32_t>();
      spread.covered.columns = takeList<const VnObject*>();
      spread.parts = takeList<VnObject*>();
      arrangement.spread.push_back(std::move(spread));
    });
    if (in_.left() > 0) in_.fail();
    return arrangement;
  }

  explicit operator bool() const { return bool(in_); }

 private:
  void takeEach(const auto& takeOne) {
    for (auto count = in_.take<std::uint32_t>(); count > 0 && in_; count--) takeOne();
  }

  VnObject* takeObject() {
    const auto number = in_.take<std::uint32_t>();
    if (number < objects_.size()) return objects_[number];
    in_.fail();
    return nullptr;
  }

  template <class Pointer>
  std::vector<Pointer> takeList() {
    std::vector<Pointer> list;
    takeEach([&] { list.push_back(takeObject()); });
    return list;
  }

  platform::ByteReader in_;
  std::vector<VnObject*> objects_;
};

}  // namespace

std::string writeGridArrangement(const VnInstance& vantile) {
  std::string bytes;
  const GridTable* const table = vantile.processing == gridStyle ? gridTableOf(vantile) : nullptr;
  if (const auto arrangement = table ? table->arrangement() : std::nullopt) ArrangementWriter(bytes, vantile).put(*arrangement);
  return bytes;
}

bool readGridArrangement(std::string_view bytes, VnInstance& vantile) {
  GridTable* const table = gridTableOf(vantile);
  if (!table || vantile.processing != gridStyle) return false;

  ArrangementReader reader(bytes, vantile);
  GridTable::Arrangement arrangement = reader.take();
  return reader && table->arrange(std::move(arrangement));
}

}  // namespace vn
