#include "vantile/render/celltext.h"

#include <cstdio>
#include <unordered_map>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/editmask.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/formatting.h"
#include "vantile/record/instance.h"
#include "vantile/rows/codetable.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

using Kind = DisplayFormat::Kind;

struct ValueKind {
  VnValueType type;
  Kind format;
  MaskKind mask;
  std::string_view usualFormat;  // in place of an invalid one
};
constexpr ValueKind valueKinds[] = {
    {VnValueType::character, Kind::text, MaskKind::text, ""},
    {VnValueType::timestamp, Kind::text, MaskKind::text, ""},
    {VnValueType::number, Kind::number, MaskKind::number, "[GENERAL]"},
    {VnValueType::real, Kind::number, MaskKind::number, "[GENERAL]"},
    {VnValueType::long_, Kind::number, MaskKind::number, "[GENERAL]"},
    {VnValueType::ulong, Kind::number, MaskKind::number, "[GENERAL]"},
    {VnValueType::decimal, Kind::number, MaskKind::decimal, "[GENERAL]"},
    {VnValueType::dateTime, Kind::dateTime, MaskKind::dateTime, "[SHORTDATE] [TIME]"},
    {VnValueType::date, Kind::dateTime, MaskKind::date, "[SHORTDATE]"},
    {VnValueType::time, Kind::dateTime, MaskKind::time, "[TIME]"},
};
const ValueKind* kindOf(VnValueType type) {
  const auto* found = std::find_if(std::begin(valueKinds), std::end(valueKinds), [&](const ValueKind& kind) { return kind.type == type; });
  return found == std::end(valueKinds) ? nullptr : found;
}

bool isGeneral(std::string_view mask) { return mbcs::compareNoCase(mask, "[general]") == 0; }

class Format {  // of the values of one object
 public:
  Format(const FormatAttr& given, const ValueKind& kind) : given_(given), kind_(&kind) {
    if (!variesByRow()) use(given_ ? given_->constant() : std::string_view());
  }
  const DisplayFormat* on(Evaluation& at) {  // null: a text as it stands
    if (variesByRow()) {
      const std::string_view mask = evalText(given_, at);
      if (mask != mask_) use(mask);
    }
    return format_ ? &*format_ : nullptr;
  }

 private:
  bool variesByRow() const { return given_ && given_->expression; }
  void use(std::string_view mask) {
    const bool isText = kind_->format == Kind::text;
    mask_ = mask;
    format_.reset();
    if (isText && (mask.empty() || isGeneral(mask))) return;
    if (!mask.empty()) format_ = DisplayFormat::compile(kind_->format, mask);
    if (!format_ && !isText) format_ = DisplayFormat::compile(kind_->format, kind_->usualFormat);
  }

  VnAttr given_;
  const ValueKind* kind_;
  std::string mask_;
  std::optional<DisplayFormat> format_;
};

class MaskCache {  // of an edit mask
 public:
  MaskCache(const TextAttr& given, const ValueKind& kind) : given_(given), kind_(kind.mask) {}
  const EditMask* on(Evaluation& at) {
    const std::string_view text = evalText(given_, at);
    if (!mask_ || text != text_) {
      text_ = text;
      mask_ = EditMask::compile(text, kind_);
    }
    return mask_ ? &*mask_ : nullptr;
  }

 private:
  VnAttr given_;
  MaskKind kind_;
  std::string text_;
  std::optional<EditMask> mask_;
};

struct Display {  // how an object shows its values; made once for all rows that an evaluation passes
  const ValueKind* kind = nullptr;
  std::optional<Format> format{};
  std::optional<MaskCache> mask{};
  const CodeTable* codes = nullptr;
  bool isPassword = false, asksForText = false;  // asks: the rows of another Vantile have it
};
struct Displays {
  std::unordered_map<const VnObject*, Display> ofObject;
};

bool showsCodes(const VnEditStyle& style) {
  if (const auto* edit = std::get_if<VnEdit>(&style)) return edit->codeTable;
  if (const auto* mask = std::get_if<VnEditMask>(&style)) return mask->codeTable;
  return std::holds_alternative<VnDropDownList>(style);
}

Display displayOf(const VnColumnObject& column, const VnInstance& vantile) {
  Display display{kindOf(vantile.table->columns[std::size_t(column.column.value) - 1].type.type)};
  if (!display.kind) return display;
  display.format.emplace(column.format, *display.kind);
  display.asksForText = std::holds_alternative<VnDropDownVantile>(column.style);
  if (showsCodes(column.style)) display.codes = codeTableOf(vantile, column.column.value);
  if (const auto* edit = std::get_if<VnEdit>(&column.style)) display.isPassword = edit->password;
  if (const auto* mask = std::get_if<VnEditMask>(&column.style)) {
    const bool usesFormat = mask->useFormat && column.format && !isGeneral(column.format->constant());
    if (mask->mask && !usesFormat) display.mask.emplace(mask->mask, *display.kind);
  }
  return display;
}
Display displayOf(const VnCompute& compute, const VnInstance& vantile) {
  Display display{kindOf(computedValueType(vantile, compute.expression))};
  if (display.kind) display.format.emplace(compute.format, *display.kind);
  return display;
}
template <class T>
Display& displayAt(const T& object, Evaluation& at) {
  auto& displays = at.caches.get<Displays>().ofObject;
  const auto found = displays.find(&object);
  return found != displays.end() ? found->second : displays.emplace(&object, displayOf(object, at.vantile())).first->second;
}

FormattedText keep(FormattedValue formatted, Evaluation& at) { return {at.storeText(std::move(formatted.text)), formatted.color}; }

FormattedValue formatValue(const DisplayFormat& format, const Cell& value, const ValueKind& kind) {
  if (value.isNull()) return format.formatNull();
  if (kind.type == VnValueType::decimal) return format.formatDecimal(value.decimal());
  if (kind.format == Kind::text) return format.formatText(value.text());
  return kind.format == Kind::number ? format.formatNumber(value.number()) : format.formatDateTime(value.dateTime());
}
FormattedText formatText(const DisplayFormat* format, std::string_view text, Evaluation& at) {
  if (!format) return {text};
  return keep(isNull(text) ? format->formatNull() : format->formatText(text), at);
}

const Cell* cellOf(const VnColumnObject& column, Evaluation& at) {
  const Cell* cells = at.rows().cells(at.row());
  return cells ? &cells[column.column.value] : nullptr;
}

FormattedText inFormat(Display& display, const Cell& value, Evaluation& at) {
  const DisplayFormat* format = display.format->on(at);
  return format ? keep(formatValue(*format, value, *display.kind), at) : FormattedText{value.text()};
}

// A value may stand in the table as its format writes it, or plainly.
const std::string* findCode(const Display& display, std::string_view formatted, const Cell& value) {
  if (value.isNull()) return formatted.empty() ? display.codes->displayFor("null!") : nullptr;
  const std::string* code = display.codes->displayFor(formatted);
  return code || display.kind->format != Kind::number ? code : display.codes->displayFor(rawText(value, display.kind->type));
}

FormattedText columnText(const VnColumnObject& column, Evaluation& at) {
  const Cell* value = cellOf(column, at);
  Display& display = displayAt(column, at);
  if (!value || !display.kind) return {};
  if (display.mask && display.codes)
    if (const std::string* code = findCode(display, inFormat(display, *value, at).text, *value)) return {*code};
  if (display.mask) {
    const EditMask* mask = display.mask->on(at);
    if (mask) return {at.storeText(mask->format(toDbValue(*value, display.kind->type)))};
  }
  if (display.asksForText) {
    if (auto text = at.layout().lookupDisplay(at.row(), column.column.value)) return {at.storeText(std::move(*text))};
  }
  const FormattedText shown = inFormat(display, *value, at);
  if (display.isPassword) return {at.storeText(std::string(mbcs::charCount(shown.text), '*')), shown.color};
  const std::string* code = display.codes ? findCode(display, shown.text, *value) : nullptr;
  return code ? FormattedText{*code, shown.color} : shown;
}

FormattedText computedText(const VnCompute& compute, Evaluation& at) {
  Display& display = displayAt(compute, at);
  if (!display.kind) return {};
  const Expression& expression = *compute.expression->expression;
  const DisplayFormat* format = display.format->on(at);
  switch (expression.type()) {
    case ResultType::boolean:
      return formatText(format, expression.boolean(at) ? "true" : "false", at);
    case ResultType::number:
      return keep(formatValue(*format, expression.number(at), *display.kind), at);
    case ResultType::date:
    case ResultType::time:
      return keep(formatValue(*format, expression.dateTime(at), *display.kind), at);
    default:
      return formatText(format, expression.text(at), at);
  }
}

std::string printed(const char* format, auto... values) {
  char text[64];
  return std::string(text, std::size_t(std::snprintf(text, sizeof text, format, values...)));
}

}  // namespace

FormattedText displayText(const VnObject& object, Evaluation& at) {
  if (const auto* column = cast<VnColumnObject>(&object)) return columnText(*column, at);
  if (const auto* compute = cast<VnCompute>(&object)) return computedText(*compute, at);
  if (const auto* text = cast<VnText>(&object)) return {evalText(text->text, at)};
  if (const auto* button = cast<VnButton>(&object)) return {evalText(button->text, at)};
  const auto* box = cast<VnGroupBox>(&object);
  return {box ? evalText(box->text, at) : std::string_view()};
}

FormattedText itemText(const VnObject& object, Evaluation& at) {
  const auto* column = cast<VnColumnObject>(&object);
  if (!column) return displayText(object, at);
  const Cell* value = cellOf(*column, at);
  Display& display = displayAt(*column, at);
  return value && !value->isNull() && display.kind ? inFormat(display, *value, at) : FormattedText{};
}

DbValue toDbValue(const Cell& value, VnValueType type) {
  const ValueKind* kind = kindOf(type);
  if (value.isNull() || !kind) return {};
  if (type == VnValueType::decimal) return value.decimal();
  if (kind->format == Kind::text) return std::string(value.text());
  return kind->format == Kind::number ? DbValue(value.number()) : DbValue(value.dateTime());
}

MaskKind maskKindOf(VnValueType type) {
  const ValueKind* kind = kindOf(type);
  return kind ? kind->mask : MaskKind::text;
}

std::string itemText(const VnColumnObject& column, const Cell& value, Evaluation& at) {
  Display& display = displayAt(column, at);
  return display.kind ? std::string(inFormat(display, value, at).text) : "";
}

std::string rawText(const Cell& value, VnValueType type) {
  const ValueKind* kind = kindOf(type);
  if (value.isNull() || !kind) return {};
  if (kind->format == Kind::text) return std::string(value.text());
  if (type == VnValueType::decimal) {
    static const DisplayFormat general = *DisplayFormat::compile(Kind::number, "[GENERAL]");
    return general.formatDecimal(value.decimal()).text;
  }
  if (kind->format == Kind::number) return formatGeneralNumber(value.number());

  const VnDateTime moment = value.dateTime();
  const std::string date = printed("%04d-%02d-%02d", moment.year + 1900, moment.month + 1, moment.day);
  const std::string time = printed("%02d:%02d:%02d:%06u", moment.hour, moment.minute, moment.second, unsigned(moment.microseconds));
  return type == VnValueType::date ? date : type == VnValueType::time ? time : date + " " + time;
}

}  // namespace vn
