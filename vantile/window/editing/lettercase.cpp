#include "vantile/window/editing/lettercase.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/children/lookup.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/validation.h"
#include "vantile/window/editing/celleditor.h"

namespace vn {

namespace {

struct ListedTexts {
  std::vector<std::string> displayed{};
  std::vector<std::string> values{};
};

ListedTexts listedTextsOf(const VnInstance& vantile, const VnColumnObject& object) {
  ListedTexts texts;
  if (const Lookup* const lookup = lookupOf(object)) {
    for (long row = 0; row < viewOf(lookup->list).rowCount(); row++) {
      texts.displayed.push_back(lookup->display.text(row));
      texts.values.push_back(lookup->data.text(row));
    }
  } else if (const CodeTable* const codes = showsCodes(object.style) ? displayedCodesOf(vantile, object.column.value) : nullptr) {
    for (int index = 0; index < codes->count(); index++) {
      texts.displayed.push_back(codes->displayOf(index));
      texts.values.push_back(codes->valueOf(index));
    }
  }
  return texts;
}

std::string withoutCase(std::string_view text) { return mbcs::upper(vm::trimTrailingBlanks(vm::withOrdinaryBlanks(text))); }

// Returns nullopt if several texts differ from `text` only in case and in their kinds of blanks, or none.
std::optional<std::string> findIgnoringCase(const std::vector<std::string>& texts, std::string_view text) {
  const std::string upper = withoutCase(text);
  std::optional<std::string> found;
  for (const std::string& candidate : texts) {
    if (withoutCase(candidate) != upper || candidate == found) continue;
    if (found) return std::nullopt;
    found = candidate;
  }
  return found;
}

}  // namespace

std::string inCaseOfColumn(VnInstance& vantile, std::string text) {
  const CellPosition cell = currentCell(vantile);
  switch (cell.object ? textCaseOf(cell.editStyle()) : TextCase::any) {
    case TextCase::upper:
      return mbcs::upper(text);
    case TextCase::lower:
      return mbcs::lower(text);
    default:
      return text;
  }
}

std::string spellingInList(const VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  if (!cell.object || cell.queryStyle || textCaseOf(cell.object->style) == TextCase::any) return text;

  const ListedTexts texts = listedTextsOf(vantile, *cell.object);
  const bool isListed =
      std::ranges::find(texts.displayed, text) != texts.displayed.end() || std::ranges::find(texts.values, text) != texts.values.end();
  if (isListed) return text;

  const std::string plain = vm::withOrdinaryBlanks(text);
  for (const std::string_view typed : {std::string_view(plain), vm::withoutSurroundingSpace(plain)})
    if (const std::optional<std::string> displayed = findIgnoringCase(texts.displayed, typed)) return *displayed;
  return findIgnoringCase(texts.values, text).value_or(text);
}

}  // namespace vn
