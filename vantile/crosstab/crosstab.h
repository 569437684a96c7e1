#pragma once
// A running crosstab. Up to three Vantiles make one:
//
//   the source   has the columns and rows of the statement (source.h);
//   the design   is the definition of a dynamic crosstab as it was written, with one set of value columns under placeholder headings;
//   the shown    Vantile is the one in the window. It has the computed rows, and if it is dynamic, a copy of the design for each key.
//
// A static crosstab has no separate design. Its columns are fixed, and it finds their values by the headers that its definition stores.
// Functions that compute rows or ask the database may throw VantileGone.

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/pivot.h"
#include "vantile/crosstab/source.h"
#include "vantile/record/instance.h"
#include "vantile/rows/derived.h"

namespace vn::crosstab {

class Crosstab : public DerivedRows {
 public:
  explicit Crosstab(VnInstance& shown) : shown_(shown) {}

  VnInstance* source() override { return source_.get(); }

  // Returns whether the last computation has failed, because the definition does not fit the source.
  bool hasFailed() const { return hasFailed_; }
  VnInstance& makeSourceFor(std::span<const DbColumnInfo> result) override;
  void discardSourceRows() override;
  bool derive() override;

  // Makes a source without rows.
  VnInstance& replaceSource(std::vector<VnColumn> columns);

  // Returns the source with these texts instead of its own. If there is no source yet, the database describes the statement first.
  // Returns null if it cannot.
  std::shared_ptr<VnInstance> sourceWith(const Texts& texts);

  // Generates a dynamic design for other lists and computes it from the source rows that are there. Columns whose expression stays keep
  // their name and look. Returns false, and changes nothing, if the lists are invalid.
  bool redefine(const Texts& texts);

  // Returns null if the crosstab is static or has not been computed yet.
  VnInstance* design() const { return shown_.crosstabDynamic ? design_.get() : nullptr; }

  // Call this after a property of a designed object or column has changed. `property` is null unless it is a member of the object.
  // It calls no foreign code.
  void designChanged(const VnObject* object, const PropertyEntry* property);

 private:
  struct Computation;

  // These return false if the definition does not fit the source.
  bool compute();
  bool fillStatic(Computation& computation);
  bool fillDynamic(Computation& computation);

  // Sends a progress text. Returns false if the owner has meanwhile made the crosstab start again.
  bool announce(Message text, const Computation& computation);

  bool prepareDesign(const Computation& computation);
  void adoptDesign(std::unique_ptr<VnInstance> design);
  void recompileSortAndFilter();
  void showKeys(const Lists& lists, std::vector<ColumnKey> keys);

  VnInstance& shown_;
  std::shared_ptr<VnInstance> source_;
  std::unique_ptr<VnInstance> design_;

  // The sort order that the design came with. It returns when another one names a column that has gone.
  std::string designedSort_;

  // What the design was last expanded for.
  Lists shownLists_;
  std::vector<ColumnKey> shownKeys_;

  // Increases whenever the source changes or a computation begins.
  long generation_ = 0;

  bool hasTooManyKeys_ = false;

  // The sort order or the filter has named a column that has gone.
  bool hasLostSort_ = false;
  bool hasLostFilter_ = false;
  bool hasFailed_ = false;
};

// Returns null unless the Vantile has the crosstab style and its table holds the computed columns ("crosstabonly=yes").
Crosstab* runningCrosstabOf(VnInstance& vantile);

// Returns the design of a dynamic crosstab, or null.
VnInstance* designOf(const VnInstance& vantile);

// Returns the Vantile whose syntax stands for this one: itself, or its design with the current settings, bands and statement.
const VnInstance& definitionToWrite(const VnInstance& vantile);

}  // namespace vn::crosstab
