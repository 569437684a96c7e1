// The properties of the definition as a whole: its text, and lists of what it contains.
#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "vantile/crosstab/crosstab.h"
#include "vantile/props/lookup.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

PropertyValue getSyntax(const PropertySubject& subject) { return writeSyntax(crosstab::definitionToWrite(subject.vantile)); }

PropertyValue getSyntaxModified(const PropertySubject& subject) { return yesOrNo(subject.vantile.isSyntaxModified); }

bool setSyntaxModified(const PropertySubject& subject, const std::string& text) {
  const auto isModified = parseYesOrNo(text);
  if (isModified) subject.vantile.isSyntaxModified = *isModified;
  return isModified.has_value();
}

// "header" and "trailer" stand for the properties of bands with a number, such as "header[2].height". "queryclear" is an action.
PropertyValue getVantileAttributes(const PropertySubject&) {
  std::vector<std::string> keywords = vantileKeywords();
  std::erase(keywords, "queryclear");
  keywords.insert(keywords.end(), {"header", "trailer"});
  std::ranges::sort(keywords);
  return joinWithTabs(keywords);
}

// The order differs from that of VnInstance::bands().
PropertyValue getBands(const PropertySubject& subject) {
  const VnInstance& vantile = subject.vantile;
  std::vector<std::string> names;
  const auto append = [&](const VnBand* band) {
    if (band) names.push_back(bandName(vantile, *band));
  };

  for (const auto& header : vantile.headers) append(header.get());
  append(&vantile.detail);
  append(&vantile.footer);
  append(&vantile.summary);
  for (const auto& group : vantile.groups) {
    append(&group->header);
    append(&group->trailer);
  }
  append(vantile.background.get());
  append(vantile.foreground.get());
  return joinWithTabs(names);
}

template <class Predicate>
std::string listObjects(const VnInstance& vantile, Predicate isWanted) {
  std::vector<std::string> names;
  forEachObject(vantile, [&](const VnObject& object) {
    if (!object.name.empty() && !object.generated && isWanted(object)) names.push_back(object.name);
  });
  return joinWithTabs(names);
}

PropertyValue getObjects(const PropertySubject& subject) {
  return listObjects(subject.vantile, [](const VnObject&) { return true; });
}

PropertyValue getVisualObjects(const PropertySubject& subject) {
  const auto mayBeVisible = [](const VnObject& object) {
    return !object.visible || object.visible->expression || object.visible.integer(1);
  };
  return listObjects(subject.vantile, mayBeVisible);
}

PropertyValue getVantileType(const PropertySubject&) { return "vantile"; }

PropertyValue getNested(const PropertySubject& subject) { return yesOrNo(subject.vantile.objectCount(VnObjectType::report) > 0); }

PropertyValue getColumnCount(const PropertySubject& subject) {
  return std::to_string(subject.vantile.table ? subject.vantile.table->columns.size() : 0);
}

PropertyValue getSparse(const PropertySubject& subject) { return valueIfNotEmpty(subject.vantile.sparseNames); }

bool setSparse(const PropertySubject& subject, const std::string& names) {
  subject.vantile.sparseNames = names;
  return true;
}

PropertyValue getNoValue(const PropertySubject&) { return std::nullopt; }

PropertyValue getLoadedName(const PropertySubject& subject) {
  if (subject.vantile.loadedName.empty()) return getNoValue(subject);
  return subject.vantile.loadedName;
}

constexpr RuntimeProperty definitionTable[] = {
    {"syntax", getSyntax},
    {.name = "syntax.modified", .get = getSyntaxModified, .set = setSyntaxModified, .changesDefinition = false},
    {"attributes", getVantileAttributes},
    {"bands", getBands},
    {"objects", getObjects},
    {"visualobjects", getVisualObjects},
    {"type", getVantileType},
    {"nested", getNested},
    {"column.count", getColumnCount},
    {"sparse", getSparse, setSparse},
    {"name", getLoadedName},

    // The memory use of a Vantile is not measured.
    {"storage", getNoValue},
    {"storagefull", getNoValue},
    {"storagepagesize", getNoValue},
};

}  // namespace

RuntimeProperties definitionProperties() { return definitionTable; }

}  // namespace vn
