#include "richtext/formats/joining.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "platform/draw/textlines.h"
#include "richtext/edit/fields.h"

namespace richtext {
namespace {

bool hasValue(const FieldEntry& field) { return field.value.value_or(unsetFieldValue) != unsetFieldValue; }

// A page number is another field than one that merely has its name.
bool isSameField(const FieldEntry& one, const FieldEntry& other) {
  if (!one.name || !other.name) return one.name == other.name && one.id == other.id;
  return isSameFieldName(*one.name, *other.name) && isPageNumber(one) == isPageNumber(other);
}

class FieldJoiner {
 public:
  FieldJoiner(FieldTable& fields, const FieldNames& rowFields) : fields_(fields), formerCount_(fields.size()), rowFields_(rowFields) {}

  // Returns false if the table is full.
  bool join(const FieldEntry& field, const FieldTable& others) {
    // The reading may have several fields of one name, so those that it has added do not count.
    const auto end = fields_.begin() + formerCount_;
    const auto known = std::find_if(fields_.begin(), end, [&](const FieldEntry& other) { return isSameField(other, field); });
    if (known == end) return add(field, others);

    const bool showsRow = known->name && containsName(rowFields_, *known->name);
    if (!showsRow && hasValue(field)) {
      if (!hasValue(*known)) known->value = field.value;
      if (known->value != field.value) return texts_.emplace(field.id, *field.value).second;
    }
    ids_[field.id] = known->id;
    return true;
  }

  // Gives the fields of a text their ids in the table, or their values as text.
  void applyTo(Fragment& text) const {
    for (Paragraph& paragraph : text) paragraph = joined(paragraph);
  }

 private:
  bool add(const FieldEntry& field, const FieldTable& others) {
    const int id = findField(fields_, field.id) ? std::max(newFieldId(fields_), newFieldId(others)) : field.id;
    if (id > maxFieldWord || !registerField(fields_, id, field.name ? field.name->c_str() : nullptr)) return false;

    fields_.back().value = field.value;
    fields_.back().pageNumber = field.pageNumber;
    ids_[field.id] = id;
    return true;
  }

  Paragraph joined(const Paragraph& paragraph) const {
    Paragraph result{.format = paragraph.format};
    auto line = paragraph.lines.begin();
    int offset = 0;
    for (Run run : paragraph.runs) {
      const std::string_view bytes = std::string_view(paragraph.bytes).substr(offset, run.length);
      offset += run.length;
      if (const auto text = texts_.find(run.type); run.field() && text != texts_.end()) {
        addText(result, text->second, run.format, line == paragraph.lines.end() ? Marks() : line->marks);
      } else {
        if (const auto id = ids_.find(run.type); run.field() && id != ids_.end()) run.type = id->second;
        addRun(result, bytes, std::move(run));
      }
      for (; line != paragraph.lines.end() && line->end <= offset; ++line) {
        result.lines.push_back(*line);
        result.lines.back().end += result.size() - offset;
      }
    }
    return result;
  }

  static void addRun(Paragraph& paragraph, std::string_view bytes, Run run) {
    paragraph.bytes += bytes;
    appendRun(paragraph.runs, std::move(run));
  }

  // There are line breaks between the lines of a value.
  static void addText(Paragraph& paragraph, std::string_view text, CharFormat format, const Marks& marks) {
    const std::string lines = platform::withLineBreaks(text, {&lineBreakByte, 1});
    for (std::size_t start = 0; start <= lines.size();) {
      const std::size_t end = std::min(lines.find(lineBreakByte, start), lines.size());
      const Paragraph part = textFragment(std::string_view(lines).substr(start, end - start), format).front();
      paragraph.bytes += part.bytes;
      for (const Run& run : part.runs) appendRun(paragraph.runs, run);
      if (end < lines.size()) {
        addRun(paragraph, {&lineBreakByte, 1}, {.length = 1, .type = lineBreakRun, .format = format});
        paragraph.lines.push_back({paragraph.size(), End::lineBreak, marks});
      }
      start = end + 1;
    }
  }

  FieldTable& fields_;
  const std::size_t formerCount_;
  const FieldNames& rowFields_;

  // The ids that the fields of the reading get, and the values of those that become text.
  std::unordered_map<int, int> ids_;
  std::unordered_map<int, std::string> texts_;
};

}  // namespace

void keepFormatBeforeCaret(Section& section, const Target& target) {
  const ParagraphFormat& atCaret = target.body.text.back().format;
  Paragraph& first = section.text.front();
  if (target.hasTextBefore && section.text.size() > 1) {
    first.format = {atCaret.alignment, atCaret.spacing, first.format.tabs ? first.format.tabs : atCaret.tabs};
  }
  if (!target.isWithinLine || first.lines.empty()) return;

  // The end of a page stays with the second part of the caret's line.
  Marks& marks = first.lines.front().marks;
  const Marks inserted = std::exchange(marks, target.marks);
  marks.pageBreak = inserted.pageBreak;
  marks.pageEnd = inserted.pageEnd;
}

void keepFormatBehindCaret(Section& section, const Target& target) {
  const ParagraphFormat& atCaret = target.body.text.back().format;
  Paragraph& last = section.text.back();
  const bool joinsText = target.hasTextBehind || (target.hasTextBefore && section.text.size() == 1);
  const bool bringsTabs = last.format.tabs && !last.bytes.empty();
  const std::shared_ptr<const TabList> tabs = bringsTabs ? last.format.tabs : atCaret.tabs;
  if (joinsText || last.bytes.empty()) last.format = atCaret;
  last.format.tabs = tabs;
}

bool joinFields(Reading& reading, FieldTable& fields, const FieldNames& rowFields) {
  FieldJoiner joiner(fields, rowFields);
  for (const FieldEntry& field : reading.fields) {
    if (!joiner.join(field, reading.fields)) return false;
  }
  joiner.applyTo(reading.body.text);
  if (reading.header) joiner.applyTo(reading.header->text);
  if (reading.footer) joiner.applyTo(reading.footer->text);
  return true;
}

}  // namespace richtext
