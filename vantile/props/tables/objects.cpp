// What every object and column has besides the keywords of its statement.
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/props/lookup.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

using namespace vm;

namespace {

constexpr std::string_view styles[] = {"edit", "ddlb", "checkbox", "radiobuttons", "ddvn", "editmask"};  // as they stand in VnEditStyle

std::optional<std::string> type(const PropertySubject& of) {
  if (const auto* ole = cast<VnOle>(of.object)) return std::to_string(ole->oleType);
  return std::string(of.object ? statementKeyword(of.object->type) : "column");
}

std::optional<std::string> name(const PropertySubject& of) {
  const std::string& name = of.object ? of.object->name : of.column->name;
  return name.empty() ? std::nullopt : std::optional(name);
}
bool setName(const PropertySubject& of, const std::string& value) {
  Tokenizer in(value);
  const auto word = in.take(TokenKind::word);
  const bool isName = word && in.take(TokenKind::end) && value.find('.') == value.npos && !equalsIgnoringAsciiCase(value, "vantile");
  if (!isName) return false;
  if (of.object) return of.vantile.renameObject(*of.object, value);
  if (of.vantile.findObject(value) || columnNamed(of.vantile, value)) return false;
  of.column->name = mbcs::lower(value);
  return true;
}

std::optional<std::string> editStyle(const PropertySubject& of) {
  return std::string(styles[cast<VnColumnObject>(of.object)->style.index()]);
}
template <std::size_t... Index>
VnEditStyle freshStyle(std::size_t wanted, std::index_sequence<Index...>) {
  VnEditStyle style;
  ((wanted == Index ? void(style.emplace<Index>()) : void()), ...);
  return style;
}
bool setEditStyle(const PropertySubject& of, const std::string& value) {
  auto* const column = cast<VnColumnObject>(of.object);
  const auto style = std::ranges::find_if(styles, [&](std::string_view word) { return equalsIgnoringAsciiCase(word, value); });
  if (style == std::end(styles)) return false;
  const auto index = std::size_t(style - styles);
  if (column->style.index() != index) column->style = freshStyle(index, std::make_index_sequence<std::size(styles)>());
  return true;
}

constexpr RuntimeProperty objectTable[] = {
    // the last one is of columns only
    {"type", type},
    {"attributes", [](const PropertySubject& of) -> std::optional<std::string> { return joined(keywordsOf(of.object)); }},
    {"name", name, setName, Effects::names},
    {"edit.style", editStyle, setEditStyle, Effects::editWindows},
};

}  // namespace

RuntimeProperties objectProperties(const VnObject* object) {
  const RuntimeProperties all = objectTable;
  return cast<VnColumnObject>(object) ? all : all.first(all.size() - 1);
}

}  // namespace vn
