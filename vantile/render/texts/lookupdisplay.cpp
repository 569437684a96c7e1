// Looks up the texts for the function LOOKUPDISPLAY.
#include "vantile/expr/lookupdisplay.h"

#include <cstddef>
#include <memory>

#include "vantile/record/instance.h"
#include "vantile/render/texts/celltext.h"

namespace vn {

namespace {

// What an Evaluation caches for the lookups of its expressions.
struct LookupCache {
  // This evaluates the format of the column that is looked up.
  std::unique_ptr<Evaluation> evaluation;

  // The format itself may contain a lookup. That one does without a format, which ends the recursion.
  bool isInFormat = false;
};

std::string lookUpDisplayedText(Evaluation& caller, long row, int column) {
  const VnInstance& vantile = caller.vantile();
  LookupCache& cache = caller.caches.get<LookupCache>();
  if (!cache.evaluation) {
    cache.evaluation = std::make_unique<Evaluation>(vantile, caller.rows(), caller.layout());
    cache.evaluation->caches.get<LookupCache>().isInFormat = true;
  }
  cache.evaluation->moveTo(row);

  const bool hasFormat = !cache.isInFormat && vantile.processing != richTextStyle;
  const VnObject* const object = hasFormat ? vantile.table->columns[std::size_t(column) - 1].object : nullptr;
  return codeTableText(column, cast<VnColumnObject>(object), *cache.evaluation, vm::readableDigits);
}

const LookupDisplay lookupDisplay(lookUpDisplayedText);

}  // namespace

}  // namespace vn
