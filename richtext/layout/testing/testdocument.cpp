#include "richtext/layout/testing/testdocument.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace richtext {

TestDocument::TestDocument(std::string_view text, ParagraphFormat format) {
  constexpr int textWidth = 4235;

  Tables tables = newTables();
  tables.fonts = {makeFontEntry({.size = 40, .font = {.faceName = "Courier New"}}, 0, quarterPoints, tables.page.printer)};
  tables.page.width = tables.page.xFromUnits(textWidth);
  document = newDocument(options, std::move(tables), std::move(format));
  add(text);
}

Fragment TestDocument::fragmentOf(std::string_view text, CharFormat format, const ParagraphFormat& paragraphFormat) {
  Fragment fragment;
  for (;;) {
    const std::size_t end = text.find_first_of("\n\v");
    append(fragment, textFragment(text.substr(0, end), format));
    if (end == text.npos) return fragment;

    append(fragment, text[end] == '\n' ? paragraphEndFragment(format, paragraphFormat) : lineBreakFragment(format));
    text.remove_prefix(end + 1);
  }
}

void TestDocument::add(std::string_view added, CharFormat format) {
  add(fragmentOf(added, format, text()[text().paragraphs() - 1].format));
}

void TestDocument::addField(int id, Field field, std::string value, CharFormat format) {
  document.fields->push_back({id, field.text, std::move(value)});
  add(objectFragment(std::move(field), id, format));
}

void TestDocument::addPicture(Box box) { add(objectFragment(Picture{.box = box}, pictureRun, {})); }

CharFormat TestDocument::format(std::string face, int points, int style) {
  const auto styleByte = static_cast<std::uint8_t>(style);
  const FontDescription description{.size = points * 4, .font = {.faceName = std::move(face)}};
  const FontEntry entry = makeFontEntry(description, styleByte, quarterPoints, document.tables.page.printer);
  return {.style = styleByte, .font = findOrAddFont(document.tables.fonts, entry).value()};
}

void TestDocument::setMarks(int number, Marks marks) {
  const Position start = line(number).start;
  const auto change = [&](Paragraph& paragraph) { paragraph.lines[paragraph.lineAt(start.offset)].marks = marks; };
  text().alter(start.paragraph, start.paragraph, change, fit());
}

std::vector<std::string> TestDocument::lines() const {
  std::vector<std::string> lines;
  for (std::optional<LineView> view = line(0); view; view = document.text.next(*view)) {
    std::string& text = lines.emplace_back(view->text());
    std::ranges::replace(text, fieldByte, 'F');
    std::ranges::replace(text, pictureByte, 'P');
  }
  return lines;
}

ParagraphFormat formatWithTabs(TabList tabs, Alignment alignment) {
  return {.alignment = alignment, .tabs = std::make_shared<const TabList>(std::move(tabs))};
}

}  // namespace richtext
