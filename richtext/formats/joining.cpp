#include "richtext/formats/joining.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "mbcs/mbcs.h"
#include "richtext/edit/fields.h"

namespace richtext {
namespace {

bool hasValue(const FieldEntry& field) { return field.value.value_or(unsetFieldValue) != unsetFieldValue; }

bool areEqualNames(const std::optional<std::string>& one, const std::optional<std::string>& other) {
  return one && other ? mbcs::compareNoCase(*one, *other) == 0 : one.has_value() == other.has_value();
}

// A page number is another field than one that merely has its name.
bool isSameField(const FieldEntry& one, const FieldEntry& other) {
  return areEqualNames(one.name, other.name) && isPageNumber(one) == isPageNumber(other) && (one.name || one.id == other.id);
}

// Returns "{NAME_copy}", and with later numbers "{NAME_copy2}" and so on.
std::string nameOfCopy(std::string name, int number) {
  const bool hasBraces = name.ends_with('}');
  if (hasBraces) name.pop_back();
  name += "_copy";
  if (number > 1) name += std::to_string(number);
  return hasBraces ? name + "}" : name;
}

void forEachField(Reading& reading, const std::function<void(Run&)>& visit) {
  for (Section* const section : {&reading.body, reading.header ? &*reading.header : nullptr, reading.footer ? &*reading.footer : nullptr}) {
    if (!section) continue;
    for (Paragraph& paragraph : section->text) {
      for (Run& run : paragraph.runs) {
        if (run.field()) visit(run);
      }
    }
  }
}

class FieldJoiner {
 public:
  FieldJoiner(Reading& reading, const FieldTarget& target)
      : reading_(reading), target_(target), fields_(target.fields), formerCount_(target.fields.size()) {}

  bool run() {
    forEachField(reading_, [&](const Run& run) { idsInText_.insert(run.type); });
    for (const FieldEntry& field : reading_.fields) {
      if (!join(field)) return false;
    }
    forEachField(reading_, [&](Run& run) { rename(run); });
    target_.fields = std::move(fields_);
    return true;
  }

 private:
  // Each of these returns false if the table is full.
  bool join(const FieldEntry& field) {
    if (const FieldEntry* const original = findOriginal(field)) return use(field, *original);

    FieldEntry* const known = findKnown(field);
    if (!known) return add(field, field.name);
    if (takesValue(*known, field)) {
      known->isMergeField |= field.isMergeField;
      return use(field, *known);
    }
    if (!idsInText_.contains(field.id)) return true;
    return field.name ? joinCopy(field) : add(field, field.name);
  }

  // The same text may have been inserted before.
  bool joinCopy(const FieldEntry& field) {
    for (int number = 1;; number++) {
      const std::string name = nameOfCopy(*field.name, number);
      if (containsName(target_.rowFields, name)) continue;

      const auto hasName = [&](const FieldEntry& other) { return areEqualNames(other.name, name); };
      const auto former = std::ranges::find_if(fields_, hasName);
      if (former != fields_.end() && former->value == field.value) return use(field, *former);
      if (former == fields_.end() && std::ranges::none_of(reading_.fields, hasName)) return add(field, name);
    }
  }

  bool use(const FieldEntry& field, const FieldEntry& joined) {
    joined_[field.id] = {joined.id, joined.name};
    return true;
  }

  bool add(const FieldEntry& field, const std::optional<std::string>& name) {
    const int id = findField(fields_, field.id) ? std::max(newFieldId(fields_), newFieldId(reading_.fields)) : field.id;
    if (id > maxFieldWord || !registerField(fields_, id, name ? name->c_str() : nullptr)) return false;

    fields_.back().value = field.value;
    fields_.back().pageNumber = field.pageNumber;
    fields_.back().isMergeField = field.isMergeField;
    return use(field, fields_.back());
  }

  // Returns the field from which a copy was made, if it belongs to this document.
  const FieldEntry* findOriginal(const FieldEntry& field) const {
    const auto original = std::ranges::find(fields_, field.copyKey, &FieldEntry::copyKey);
    return field.copyKey == 0 || original == fields_.end() ? nullptr : &*original;
  }

  // The reading may have several fields of one name, so those that it has added do not count.
  FieldEntry* findKnown(const FieldEntry& field) {
    const auto end = fields_.begin() + formerCount_;
    const auto known = std::find_if(fields_.begin(), end, [&](const FieldEntry& other) { return isSameField(other, field); });
    return known == end ? nullptr : &*known;
  }

  // Returns whether a field of the document can stand for one of the reading. It gets the value if it has none that can be read.
  bool takesValue(FieldEntry& known, const FieldEntry& field) const {
    const bool showsRow = known.name && containsName(target_.rowFields, *known.name);
    if (showsRow || !hasValue(field) || known.value == field.value) return true;
    if (hasValue(known) && (isJoined(known) || target_.keepsValue(known.id))) return false;

    known.value = field.value;
    return true;
  }

  // Returns whether a field of the reading has become this one already.
  bool isJoined(const FieldEntry& known) const {
    return std::ranges::any_of(joined_, [&](const auto& joined) { return joined.second.id == known.id; });
  }

  void rename(Run& run) const {
    const auto found = joined_.find(run.type);
    if (found == joined_.end()) return;

    const auto& [id, name] = found->second;
    run.type = id;
    if (!name || !(run.field()->flags & showsValue) || areEqualNames(run.field()->text, name)) return;

    Field renamed = *run.field();
    renamed.text = *name;
    run.object = std::make_shared<const Object>(std::move(renamed));
  }

  struct JoinedField {
    int id = 0;
    std::optional<std::string> name{};
  };

  Reading& reading_;
  const FieldTarget& target_;
  FieldTable fields_;
  const std::size_t formerCount_;
  std::unordered_set<int> idsInText_;

  // What has become of each field of the reading.
  std::unordered_map<int, JoinedField> joined_;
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
  if (joinsText || last.bytes.empty()) last.format = atCaret;
  last.format.tabs = atCaret.tabs;
}

bool joinFields(Reading& reading, const FieldTarget& target) { return FieldJoiner(reading, target).run(); }

}  // namespace richtext
