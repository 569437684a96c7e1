// Fields, the fields of forms, footnotes and bookmarks.
#include <string_view>

#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

void onFieldInstruction(ReaderState& reader, int) {
  reader.group.isInInstruction = true;
  openContent(reader, Destination::text, Report::instructionBegin, {GroupContent::formattedPart, Report::instructionEnd});
}

// Some programs mark the result as optional, too.
void onFieldResult(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  openContent(reader, Destination::text, Report::resultBegin, {GroupContent::formattedPart, Report::resultEnd});
}

// A page number without a field around it.
void onPageNumber(ReaderState& reader, int) {
  if (reader.group.destination != Destination::text) return;

  const auto reportPart = [&](Report begin, std::string_view text, Report end) {
    reader.report(begin);
    reader.reportText(text);
    reader.report(end, pack(&reader.group.chars));
  };
  reader.report(Report::fieldBegin);
  reportPart(Report::instructionBegin, "PAGE", Report::instructionEnd);
  reportPart(Report::resultBegin, "1", Report::resultEnd);
  reader.report(Report::fieldEnd);
}

void onFootnote(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  if (reader.group.isDeleted) return skipGroup(reader);
  if (reader.group.destination != Destination::text || reader.group.isInFootnote || reader.outerGroups.empty()) return;

  reader.footnote = {.format = reader.outerGroups.back().chars};
  reader.footnote.format.raise = reader.footnote.format.lower = 0;
  reader.group.isInFootnote = true;
  reader.group.destination = Destination::footnote;
  reader.group.contents.push_back({GroupContent::footnote});
}

void onBookmark(ReaderState& reader, int) { reader.group.destination = Destination::nowhere; }

const WordTable fieldWords{
    {"absw", reportsSigned(Report::frameWidth)},
    {"bkmkend", onBookmark},
    {"bkmkstart", onBookmark},
    {"chpgn", onPageNumber},
    {"field", opens(Destination::text, Report::fieldBegin, {GroupContent::part, Report::fieldEnd})},
    {"flddirty", reports(Report::fieldDirty)},
    {"fldedit", doNothing},
    {"fldinst", onFieldInstruction},
    {"fldlock", reports(Report::fieldLocked)},
    {"fldmuli", [](ReaderState& reader, int number) { reader.report(Report::multiLineField, number != 0); }},
    {"fldrslt", onFieldResult},
    {"fldwidth", reportsSigned(Report::fieldWidth)},
    {"footnote", onFootnote},
};

// ---- Forms

void onFormField(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  if (reader.outerGroups.empty()) return;

  reader.group.destination = Destination::nowhere;
  reader.form = {};
  reader.group.contents.push_back({GroupContent::formField});
}

void onFormName(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  reader.group.destination = Destination::formName;
}

void onFormItem(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  reader.form.items.emplace_back();
  reader.group.destination = Destination::formItem;
}

WordAction setsForm(int FormField::*member) {
  return [member](ReaderState& reader, int number) { reader.form.*member = number; };
}

const WordTable formWords{
    {"ffdefres", setsForm(&FormField::defaultChoice)},
    {"ffl", onFormItem},
    {"ffname", onFormName},
    {"ffres", setsForm(&FormField::choice)},
    {"fftype", setsForm(&FormField::type)},
    {"formfield", onFormField},
};

}  // namespace
}  // namespace richtext::rtf
