#pragma once
// VnInstance is one Vantile: its settings, its table, and its bands with their objects. The compiler (syntax/compiler.h) creates it from a
// definition text. Everything that exists only at run time, such as the rows and the window, is attached to it through `state`.
// Bands and objects keep their addresses for as long as they exist, but foreign code may destroy them (see lifetime.h).
//
// ARCHITECTURE.md explains the terms that all headers of the engine use, such as band, item, buffer and owner.

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "hostapi/hostcontext.h"
#include "platform/support/stateslots.h"
#include "vantile/record/attr.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/settings.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// A horizontal strip of the page that holds objects. The background and the foreground are layers that cover the whole page.
struct VnBand : Record {
  enum Kind { header, summary, footer, detail, background, foreground, groupHeader, groupTrailer };

  explicit VnBand(Kind kind, int index = 0) : kind(kind), index(index) {}

  const Kind kind;

  // For "header[n]" and for the bands of group n this is n - 1. The numbers of the headers may have gaps.
  int index;

  int height = 0;
  bool heightAutosize = false;
  IntAttr color;
  PointerAttr pointer;

  // The band's part of the document in a rich text Vantile.
  std::string text;

  // Later objects are painted over earlier ones.
  std::vector<std::unique_ptr<VnObject>> objects;

  platform::StateSlots state;

  // Returns the index in `objects` of an object of this band.
  std::size_t positionOf(const VnObject& object) const;

  // Objects are always appended; this moves the newest one to another index.
  void moveLastObjectTo(std::size_t position);
};

// A new group starts wherever the value of one of these expressions changes.
struct VnGroupBy {
  std::vector<AnyAttr> keys;
};

// The order of the groups. It has its own type because it is written differently from the sort order of the rows.
struct VnGroupSort {
  VnSortList list;
};

struct VnGroup : Record {
  // 1 for the outermost group. While a definition is being parsed it is the number that the statement gives.
  int level = 0;

  VnGroupBy by;
  VnGroupSort sort;
  bool newPage = false;
  bool resetPageCount = false;
  VnBand header{VnBand::groupHeader};
  VnBand trailer{VnBand::groupTrailer};
  platform::StateSlots state;
};

struct VnInstance : VnSettings {
  VnInstance();

  // Null if the definition has no table statement.
  std::unique_ptr<VnTable> table;

  // Ordered by index. The first header always exists.
  std::vector<std::unique_ptr<VnBand>> headers;

  VnBand summary{VnBand::summary};
  VnBand footer{VnBand::footer};
  VnBand detail{VnBand::detail};

  // These are null until they receive an object.
  std::unique_ptr<VnBand> background;
  std::unique_ptr<VnBand> foreground;

  // From the outermost to the innermost.
  std::vector<std::unique_ptr<VnGroup>> groups;

  // The fields in the document of a rich text Vantile.
  std::vector<std::unique_ptr<VnObject>> richTextColumns;
  std::vector<std::unique_ptr<VnObject>> richTextComputes;

  // The names of the columns that stay blank where they repeat the row above, separated by tabs.
  std::string sparseNames;

  std::optional<VnHtmlTable> htmlTable;
  std::optional<VnHtmlGen> htmlGen;

  // The highest VnCompute::computeId given out so far.
  int lastComputeId = VN_FIRST_COMPUTED_FIELD - 1;

  // The name of the library entry, nested definition or file that the definition was loaded from; otherwise empty.
  std::string loadedName;

  // The property "vantile.syntax.modified": a modify statement or the user has changed the definition.
  bool isSyntaxModified = false;

  // The services of the host application, or null.
  vm::HostReference host;

  // This is declared after the definition so that it is destroyed first, because run-time state points into the definition.
  platform::StateSlots state;

  // Returns all bands in the order in which their objects are written: background, headers, summary, footer, detail, foreground, and then
  // the header and trailer of each group.
  std::vector<VnBand*> bands() const;

  // Returns the band "header[number]", or null.
  VnBand* findHeader(int number) const;

  // Appends an object to a band, and makes it known by its name and to its table column.
  VnObject& addObject(VnBand& band, std::unique_ptr<VnObject> object);

  // Undoes addObject and returns the object. It also removes a field from a rich text document.
  std::unique_ptr<VnObject> removeObject(VnObject& object);

  // Returns false, and changes nothing, if another object has that name.
  bool renameObject(VnObject& object, std::string_view name);

  // Returns the object with this name in any letter case, or null.
  VnObject* findObject(std::string_view name) const;

  // Returns the column objects in tab order, followed by those without a tab stop.
  std::vector<VnColumnObject*> columnObjects() const;

  // Returns the number of objects of this type in the bands, in constant time.
  int objectCount(VnObjectType type) const { return objectCounts_[std::size_t(type)]; }

 private:
  // Lets the map be searched with a string_view, without allocating a string.
  struct NameHash : std::hash<std::string_view> {
    using is_transparent = void;
  };

  void linkToColumn(VnObject& object);
  void unlinkFromColumn(const VnObject& object);
  void unregisterName(const VnObject& object);

  // A definition may give the same name to several objects.
  std::unordered_multimap<std::string, VnObject*, NameHash, std::equal_to<>> objectsByName_;
  std::array<int, objectTypeCount> objectCounts_{};
};

// Calls `visit(VnObject&)` for every object, in the order in which the definition is written: band by band, then the columns and computed
// fields of a rich text document. The visitor must not add or remove objects.
template <class Visitor>
void forEachObject(const VnInstance& vantile, Visitor visit) {
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects) visit(*object);
  for (const auto& object : vantile.richTextColumns) visit(*object);
  for (const auto& object : vantile.richTextComputes) visit(*object);
}

// Visits every expression of the definition, in whichever statement it occurs. It does not descend into their operands.
void forEachExpression(const VnInstance& vantile, const std::function<void(const Expression&)>& visit);

// Gives the Vantile a new copy of its host context to modify. The application's own context may be shared by other Vantiles. A new copy is
// made every time, because the picture cache notices a change by the context's address.
vm::HostContext& detachHostContext(VnInstance& vantile);

// The property tables of the statements that are not objects. columnProperties() describes one "column=(...)" of the table statement.
const PropertyTable& vantileProperties();
const PropertyTable& bandProperties(VnBand::Kind kind);
const PropertyTable& groupProperties();
const PropertyTable& tableProperties();
const PropertyTable& columnProperties();
const PropertyTable& sparseProperties();
const PropertyTable& htmlTableProperties();
const PropertyTable& htmlGenProperties();

// Both HTML tables as properties of the VnInstance, with the prefixes "htmltable." and "htmlgen.".
const PropertyTable& htmlSettingsProperties();

// Thrown right after a call to foreign code has destroyed the Vantile. It is caught where the request entered the engine.
struct VantileGone {};

}  // namespace vn
