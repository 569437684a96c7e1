#include "vantile/props/tables/crosstab.h"

#include <optional>
#include <string>
#include <utility>

#include "vantile/crosstab/crosstab.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/syntax/sourcenames.h"

namespace vn {

namespace {

struct PendingCrosstabTexts {
  std::optional<crosstab::Texts> texts{};
};

template <std::string crosstab::Texts::*member>
PropertyValue getCrosstabText(const PropertySubject& subject) {
  return valueIfNotEmpty(crosstab::textsOf(subject.vantile).*member);
}

// Only the list that is being set must compile. The others may be about to get new texts too.
template <std::string crosstab::Texts::*member>
bool setCrosstabText(const PropertySubject& subject, const std::string& text) {
  VnInstance& vantile = subject.vantile;
  crosstab::Crosstab* const running = crosstab::runningCrosstabOf(vantile);
  if (!running) return false;

  crosstab::Texts texts = vantile.state.get<PendingCrosstabTexts>().texts.value_or(crosstab::textsOf(vantile));
  texts.*member = text;
  if (member == &crosstab::Texts::sourceNames) {
    if (parseSourceNames(text).empty()) return false;
  } else {
    const auto source = running->sourceWith({.columns = text, .rows = text, .values = text, .sourceNames = texts.sourceNames});
    if (!source || !crosstab::listsOf(*source)) return false;
  }
  vantile.state.get<PendingCrosstabTexts>().texts = std::move(texts);
  return true;
}

template <std::string crosstab::Texts::*member>
constexpr RuntimeProperty crosstabTextProperty(std::string_view name) {
  return {name, getCrosstabText<member>, setCrosstabText<member>,
          Effects::crosstab | Effects::layout | Effects::bands | Effects::names | Effects::editWindows};
}

constexpr RuntimeProperty crosstabTable[] = {
    crosstabTextProperty<&crosstab::Texts::columns>("crosstab.columns"),
    crosstabTextProperty<&crosstab::Texts::rows>("crosstab.rows"),
    crosstabTextProperty<&crosstab::Texts::values>("crosstab.values"),
    crosstabTextProperty<&crosstab::Texts::sourceNames>("crosstab.sourcenames"),
};

}  // namespace

RuntimeProperties crosstabProperties() { return crosstabTable; }

bool applyCrosstabTexts(VnInstance& vantile, bool isListComplete) {
  const std::optional<crosstab::Texts> texts = std::exchange(vantile.state.get<PendingCrosstabTexts>().texts, std::nullopt);
  crosstab::Crosstab* const running = crosstab::runningCrosstabOf(vantile);
  return isListComplete && texts && running && running->redefine(*texts);
}

}  // namespace vn
