#include "vantile/generate/editstyles.h"

#include <algorithm>
#include <span>

#include "vantile/record/codetabletext.h"
#include "vantile/syntax/wordchoices.h"

namespace vn::generator {
namespace {

using vm::StoredEditStyle;

// Writes the attributes of one edit style, which all have the same prefix.
class StyleWriter {
 public:
  StyleWriter(Draft& draft, std::string_view prefix) : draft_(draft), prefix_(prefix) {}

  template <class Value>
  StyleWriter& value(std::string_view keyword, const Value& value) {
    draft_ << prefix_ << "." << keyword << "=" << value << " ";
    return *this;
  }

  StyleWriter& flag(std::string_view keyword, bool isOn) { return value(keyword, YesNo{isOn}); }
  StyleWriter& flagIfOn(std::string_view keyword, bool isOn) { return isOn ? flag(keyword, isOn) : *this; }
  StyleWriter& flagIfOff(std::string_view keyword, bool isOn) { return isOn ? *this : flag(keyword, isOn); }
  StyleWriter& textIfGiven(std::string_view keyword, std::string_view text) { return text.empty() ? *this : value(keyword, Quoted{text}); }
  StyleWriter& textOrBlank(std::string_view keyword, std::string_view text) { return value(keyword, Quoted{text.empty() ? " " : text}); }

  StyleWriter& textCase(TextCase textCase) {
    constexpr WordChoice<TextCase> words[] = {{"any", TextCase::any}, {"upper", TextCase::upper}, {"lower", TextCase::lower}};
    return value("case", wordFor(words, textCase));
  }

  StyleWriter& nameIfGiven(std::string_view keyword, std::string_view name) { return name.empty() ? *this : value(keyword, Name{name}); }

 private:
  Draft& draft_;
  std::string_view prefix_;
};

// ---- Styles of the catalog

// How an option is written: only if it is on, or either way. A query has some options always on, and some never.
enum Writing { ifOn, always };
enum InQuery { asStored, forcedOn, forcedOff };

struct Option {
  std::string_view keyword;
  int bit;
  InQuery inQuery = asStored;
  Writing writing = ifOn;
};

constexpr Option editOptions[] = {
    {"autoselect", 29, asStored, always},
    {"password", 28, forcedOff},
    {"required", 19, forcedOff},
    {"nilisnull", 20},
    {"autohscroll", 27, forcedOn},
    {"autovscroll", 26},
    {"hscrollbar", 25},
    {"vscrollbar", 24},
    {"displayonly", 21, forcedOff},
    {"codetable", 23, forcedOff},
    {"validatecode", 22, forcedOff},
};
constexpr Option listOptionsBeforeCase[] = {{"sorted", 31}, {"allowedit", 30, forcedOn, always}};
constexpr Option listOptions[] = {
    {"required", 22, forcedOff}, {"nilisnull", 23},           {"autohscroll", 29, forcedOn},
    {"vscrollbar", 28},          {"showlist", 27, forcedOff}, {"useasborder", 26, forcedOff},
};
constexpr Option checkBoxOptions[] = {{"lefttext", 31}, {"scale", 28, asStored, always}, {"3d", 29, asStored, always}};
constexpr Option radioOptions[] = {{"lefttext", 31}, {"3d", 30}, {"scale", 29, asStored, always}};
constexpr Option vantileOptionsBeforeCase[] = {{"allowedit", 31, forcedOn, always}};
constexpr Option vantileOptions[] = {
    {"required", 22, forcedOff}, {"nilisnull", 23},  {"autohscroll", 30},         {"hsplitscroll", 24},
    {"hscrollbar", 25},          {"vscrollbar", 29}, {"showlist", 28, forcedOff}, {"useasborder", 21, forcedOff, always},
};
constexpr Option maskOptions[] = {{"autoskip", 30}, {"spin", 29}, {"readonly", 28}, {"codetable", 27}, {"required", 31}, {"useformat", 26}};

// The bit for upper case; that for lower case is the one below it.
constexpr int editUpperCaseBit = 31;
constexpr int listUpperCaseBit = 25;
constexpr int vantileUpperCaseBit = 27;

class StoredStyleWriter {
 public:
  StoredStyleWriter(Draft& draft, const StoredEditStyle& style)
      : draft_(draft), style_(style), isQuery_(draft.style.isQuery), flags_(style.flags) {
    if (isQuery_) flags_ = flagsForQuery();
  }

  void write() {
    if (flags_ & StoredEditStyle::edit) return writeEdit();
    if (flags_ & StoredEditStyle::dropDownList) return writeList();
    if (flags_ & StoredEditStyle::checkBox) return writeCheckBox();
    if (flags_ & StoredEditStyle::dropDownVantile) return writeVantile();
    if (flags_ & StoredEditStyle::radioButtons) return writeRadioButtons();
    if (flags_ & StoredEditStyle::editMask) return writeMask();
  }

 private:
  std::uint32_t flagsForQuery() const {
    const bool hasValues = !style_.items.empty();
    if ((flags_ & StoredEditStyle::edit) && hasValues) {
      constexpr std::uint32_t editCaseBits = 3u << (editUpperCaseBit - 1);
      return StoredEditStyle::dropDownList | (flags_ & editCaseBits) >> (editUpperCaseBit - listUpperCaseBit);
    }
    if (flags_ & (StoredEditStyle::editMask | StoredEditStyle::checkBox))
      return hasValues ? StoredEditStyle::dropDownList : StoredEditStyle::edit;
    return flags_;
  }

  bool has(int bit) const { return flags_ >> bit & 1; }
  TextCase caseAt(int upperBit) const { return has(upperBit) ? TextCase::upper : has(upperBit - 1) ? TextCase::lower : TextCase::any; }
  int limit() const { return isQuery_ ? 0 : style_.limit; }
  std::string_view item(std::size_t index) const { return index < style_.items.size() ? std::string_view(style_.items[index]) : ""; }

  void writeOptions(StyleWriter& writer, std::span<const Option> options) const {
    for (const Option& option : options) {
      const bool isOn = isQuery_ && option.inQuery != asStored ? option.inQuery == forcedOn : has(option.bit);
      option.writing == always ? writer.flag(option.keyword, isOn) : writer.flagIfOn(option.keyword, isOn);
    }
  }

  // A mask that has become a plain field in a query does not keep its text as a format.
  void writeEdit() {
    StyleWriter writer(draft_, "edit");
    writer.value("limit", limit()).textCase(caseAt(editUpperCaseBit));
    if (style_.flags & StoredEditStyle::edit) writer.textIfGiven("format", style_.text);
    writeOptions(writer.flagIfOff("focusrectangle", style_.focusRectangle), editOptions);
  }

  void writeList() {
    StyleWriter writer(draft_, "ddlb");
    writeOptions(writer.value("limit", limit()), listOptionsBeforeCase);
    writeOptions(writer.textCase(caseAt(listUpperCaseBit)), listOptions);
  }

  void writeCheckBox() {
    StyleWriter writer(draft_, "checkbox");
    writer.textOrBlank("text", style_.text).textOrBlank("on", item(0)).textOrBlank("off", item(1)).textIfGiven("other", item(2));
    writeOptions(writer, checkBoxOptions);
  }

  void writeVantile() {
    StyleWriter writer(draft_, "ddvn");
    writer.nameIfGiven("name", style_.text).nameIfGiven("displaycolumn", item(0)).nameIfGiven("datacolumn", item(1));
    writer.value("percentwidth", style_.percentWidth).value("lines", style_.lines).value("limit", style_.limit);
    writeOptions(writer, vantileOptionsBeforeCase);
    writeOptions(writer.textCase(caseAt(vantileUpperCaseBit)), vantileOptions);
  }

  void writeRadioButtons() {
    if (isQuery_) {
      draft_ << "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no ";
      return;
    }
    StyleWriter writer(draft_, "radiobuttons");
    writeOptions(writer.value("columns", std::max(style_.limit, 1)), radioOptions);
  }

  void writeMask() {
    StyleWriter writer(draft_, "editmask");
    writeOptions(writer.textOrBlank("mask", style_.text).flagIfOff("focusrectangle", style_.focusRectangle), maskOptions);
    writer.textIfGiven("spinrange", style_.spinRange);
    if (style_.limit != 0) writer.value("spinincr", style_.limit);
  }

  Draft& draft_;
  const StoredEditStyle& style_;
  bool isQuery_;
  std::uint32_t flags_;
};

// The values of a check box are listed without texts of their own. A slash in a value is doubled.
std::string checkBoxValues(const StoredEditStyle& style) {
  std::string text;
  for (const std::string& value : style.items) {
    for (const char byte : value) text.append(byte == '/' ? 2 : 1, byte);
    text += '/';
  }
  return text;
}

std::string codeTableOf(const StoredEditStyle& style) {
  std::vector<CodeTableEntry> entries;
  for (std::size_t index = 0; index < style.items.size(); index += 2) {
    entries.push_back({style.items[index], style.items[std::min(index + 1, style.items.size() - 1)]});
  }
  return formatCodeTable(entries);
}

}  // namespace

void writeEditStyle(Draft& draft, const StoredEditStyle& style) {
  draft << "edit.name=" << Quoted{style.name} << " ";
  if (style.accelerator == '"') {
    draft << "accelerator='\"' ";
  } else if (style.accelerator != 0 && style.accelerator != ' ') {
    draft << "accelerator=" << Quoted{{&style.accelerator, 1}} << " ";
  }
  StoredStyleWriter(draft, style).write();
}

void writeCodeTable(Draft& draft, const StoredEditStyle& style) {
  const bool isCheckBox = style.flags & StoredEditStyle::checkBox;
  if (style.items.empty() || (style.flags & StoredEditStyle::dropDownVantile) || (isCheckBox && !draft.style.isQuery)) return;
  draft << " values=" << Quoted{isCheckBox ? checkBoxValues(style) : codeTableOf(style)} << " ";
}

}  // namespace vn::generator
