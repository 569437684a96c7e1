#include "richtext/formats/blocks/layout.h"

#include <string>
#include <utility>

#include "richtext/edit/fields.h"

namespace richtext {

BlockLines::BlockLines(const Blocks& blocks, Target target)
    : native(blocks.native), text(blocks.text), builder(std::move(target.body.tables), target.body.text.back().format) {}

void BlockLines::addText(Run run) {
  const std::string_view bytes = text.take(run.length);
  hasFillInMark_ |= run.type == tabRun && bytes.starts_with(fillInStartByte);

  // Text that has left its fill-in stretch is ordinary text, and the tab stops of the form do not suit it.
  if (run.type == fillInRun && !hasFillInMark_) {
    run.type = textRun;
    line.tabs = nullptr;
  }
  line.text += bytes;
  line.runs.push_back(std::move(run));
}

void BlockLines::addObject(Run run) {
  line.text += text.take(1);
  line.runs.push_back(std::move(run));
}

void BlockLines::addField(int id, FieldHeader header) {
  Field& field = header.field;
  field.text = text.take(header.textLength);
  if (id < firstStoredFieldId) return;
  if (!registerField(fields_, id, field.flags & showsValue ? field.text.c_str() : nullptr)) return native.fail();

  line.text += fieldByte;
  line.runs.push_back(makeObjectRun(std::move(field), id, header.format));
}

void BlockLines::endLine(bool isLast) {
  constexpr std::size_t lineEndSize = 2;
  line.isWhole = !isLast;
  if (line.isWhole && line.has(breakFlag)) text.take(lineEndSize);

  // Earlier versions copied the flag of a page break even where they left out its byte.
  if (line.has(pageBreakFlag) && !text.takeIfNext("\f")) line.flags &= ~pageBreakFlag;

  if (isIntact()) builder.add(line);
  line = {};
  hasFillInMark_ = false;
}

void BlockLines::takeFields() {
  if (!native.takeIfNext(blockFieldsMarker)) return;

  const auto takeText = [&]() -> std::optional<std::string> {
    const auto size = native.take<std::uint32_t>();
    return size == noBlockText ? std::nullopt : std::optional(std::string(native.take(size)));
  };
  for (auto count = native.take<std::uint32_t>(); count > 0 && native; count--) {
    const int id = takeWord(native);
    std::optional<std::string> name = takeText();
    std::optional<std::string> value = takeText();
    FieldEntry* const field = findField(fields_, id);
    if (!field) return native.fail();

    field->name = std::move(name);
    field->value = std::move(value);
  }
}

std::optional<Reading> BlockLines::finish() {
  if (!isIntact()) return std::nullopt;
  return Reading{.body = builder.finish(), .fields = std::move(fields_), .fontTableFull = builder.fontTableFull};
}

}  // namespace richtext
