#include "vantile/generate/generate.h"

#include <algorithm>

#include "platform/files/library.h"
#include "vantile/generate/described.h"
#include "vantile/generate/givencolumns.h"
#include "vantile/generate/layouts.h"
#include "vantile/generate/table.h"
#include "vantile/record/messages.h"

namespace vn::generator {
namespace {

struct LayoutChoice {
  Presentation presentation;

  // Null stands for a definition that consists of its table alone.
  Layout forSelect;
  Layout forDescription;
};

constexpr LayoutChoice layoutChoices[] = {
    {Presentation::tabular, layOutDescribedTable, layOutGivenTable},
    {Presentation::form, layOutDescribedForm, layOutGivenForm},
    {Presentation::label, layOutColumnList, layOutColumnList},
    {Presentation::graph, layOutGraph, layOutGraph},
    {Presentation::crosstab, layOutDescribedTable, layOutCrosstab},
    {Presentation::group, layOutGroupReport, layOutGroupReport},
    {Presentation::nested, layOutColumnList, nullptr},
    {Presentation::ole, layOutOle, layOutOle},
    {Presentation::richText, layOutLetter, layOutLetter},
};

Generated generate(const Style& style, const Request& request, const Description& description, FieldsOrError source) {
  const auto choice = std::ranges::find(layoutChoices, style.presentation, &LayoutChoice::presentation);
  if (!source.fields || choice == std::end(layoutChoices)) return {.error = source.error};
  if (style.presentation == Presentation::richText && !platform::Library::loadLibrary("kqrtc80")) return {};

  Fields& fields = *source.fields;
  Draft draft(style, description, fields);
  writeOpening(draft);
  writeTable(draft, fields, request);
  if (const Layout layout = fields.areDescribed ? choice->forSelect : choice->forDescription) layout(draft, fields);
  writeClosing(draft);
  return {.syntax = draft.takeText()};
}

Generated invalidStyle(const Request& request) { return {.error = message(Message::invalidStyle, {request.style})}; }

}  // namespace

Generated fromSelect(vm::Transaction& database, const Request& request) {
  const std::optional<Style> style = parseStyle(request.style, nullptr);
  return style ? generate(*style, request, {}, describedFields(database, request, *style)) : invalidStyle(request);
}

Generated fromDescription(const Description& description, const Request& request) {
  const std::optional<Style> style = parseStyle(request.style, description.source);
  return style ? generate(*style, request, description, givenFields(description, request)) : invalidStyle(request);
}

}  // namespace vn::generator
