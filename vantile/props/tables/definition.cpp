// The definition as a whole: its text, and lists of what it has.
#include "vantile/expr/attributes.h"
#include "vantile/props/lookup.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

struct Saved {
  bool isModified = false;
};

template <class F>
std::vector<std::string> namesOfObjects(const VnInstance& vantile, F isWanted) {
  std::vector<std::string> names;
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects)
      if (!object->name.empty() && !object->generated && isWanted(*object)) names.push_back(object->name);
  return names;
}

std::optional<std::string> objects(const PropertySubject& of) {
  return joined(namesOfObjects(of.vantile, [](const VnObject&) { return true; }));
}

std::optional<std::string> visualObjects(const PropertySubject& of) {
  const auto isSeen = [](const VnObject& object) { return !object.visible || object.visible->expression || object.visible.integer(1); };
  return joined(namesOfObjects(of.vantile, isSeen));
}

std::optional<std::string> bands(const PropertySubject& of) {
  const VnInstance& vantile = of.vantile;
  std::vector<std::string> names;
  for (const auto& header : vantile.headers) names.push_back(bandName(vantile, *header));
  for (const VnBand* band : {&vantile.detail, &vantile.footer, &vantile.summary}) names.push_back(bandName(vantile, *band));
  for (const auto& group : vantile.groups)
    for (const VnBand* band : {&group->header, &group->trailer}) names.push_back(bandName(vantile, *band));
  for (const VnBand* band : {vantile.background.get(), vantile.foreground.get()})
    if (band) names.push_back(bandName(vantile, *band));
  return joined(names);
}

bool setModified(const PropertySubject& of, const std::string& value) {
  const auto wanted = boolOf(value);
  if (wanted) isModified(of.vantile) = *wanted;
  return wanted.has_value();
}

std::optional<std::string> sparse(const PropertySubject& of) {
  return of.vantile.sparseNames.empty() ? std::nullopt : std::optional(of.vantile.sparseNames);
}
bool setSparse(const PropertySubject& of, const std::string& value) {
  of.vantile.sparseNames = value;
  return true;
}

std::optional<std::string> unknown(const PropertySubject&) { return {}; }

constexpr RuntimeProperty definitionTable[] = {
    {"syntax", [](const PropertySubject& of) -> std::optional<std::string> { return writeSyntax(of.vantile); }},
    {"syntax.modified",
     [](const PropertySubject& of) -> std::optional<std::string> { return yesNo(isModified(of.vantile)); },
     setModified,
     {},
     false},
    {"attributes", [](const PropertySubject&) -> std::optional<std::string> { return joined(vantileKeywords()); }},
    {"bands", bands},
    {"objects", objects},
    {"visualobjects", visualObjects},
    {"name", unknown},
    {"type", [](const PropertySubject&) -> std::optional<std::string> { return "vantile"; }},
    {"nested", [](const PropertySubject& of) -> std::optional<std::string> { return yesNo(of.vantile.objectCount(VnObjectType::report)); }},
    {"column.count",
     [](const PropertySubject& of) -> std::optional<std::string> {
       return std::to_string(of.vantile.table ? of.vantile.table->columns.size() : 0);
     }},
    {"storage", unknown},
    {"storagefull", unknown},
    {"storagepagesize", unknown},
    {"sparse", sparse, setSparse},
};

}  // namespace

bool& isModified(VnInstance& vantile) { return vantile.state.get<Saved>().isModified; }

RuntimeProperties definitionProperties() { return definitionTable; }

}  // namespace vn
