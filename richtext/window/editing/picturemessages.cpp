// The messages that insert pictures, and that read and change the picture at the caret. Their lengths are document units.
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "platform/files/file.h"
#include "richtext/edit/pictures.h"
#include "richtext/window/editing/clipboard.h"
#include "richtext/window/messagetable.h"

namespace richtext {
namespace {

// Both halves of a size or an offset have this value if no picture is at the caret.
constexpr std::uint16_t noPictureLength = 0x8000;

// These convert a pair of lengths by way of printer pixels.
Size unitsToScreen(const Engine& engine, Size units) {
  const PageSetup& page = engine.editor.document.tables.page;
  return {page.printer.toScreenX(page.xFromUnits(units.cx).device), page.printer.toScreenY(page.yFromUnits(units.cy).device)};
}

Size screenToUnits(const Engine& engine, Size pixels) {
  const PageSetup& page = engine.editor.document.tables.page;
  return {page.xFromDevice(page.printer.toPrinterX(pixels.cx)).units, page.yFromDevice(page.printer.toPrinterY(pixels.cy)).units};
}

// Only the low word of the parameter counts.
Scaling scalingFromParameter(Scaling parameter) { return Scaling(std::uint16_t(parameter)); }

bool insertOverSelection(Engine& engine, Picture picture, CaretSide side) {
  cutReplacedSelection(engine);
  return insertPicture(engine.editor, std::move(picture), side) == Outcome::done;
}

bool insertBitmapPicture(Engine& engine, const platform::Bitmap* bitmap) {
  std::optional<Picture> picture = bitmap ? pictureFromDib(bitmap->toDib()) : std::nullopt;
  return picture && insertOverSelection(engine, std::move(*picture), CaretSide::before);
}

bool insertPictureFile(Engine& engine, Scaling scaling, const char* name) {
  const platform::WaitCursor wait;
  const std::optional<std::string> contents = name ? platform::readFile(name) : std::nullopt;
  std::optional<Picture> picture = contents ? pictureFromBmpFile(*contents) : std::nullopt;
  if (!picture) return false;

  picture->scaling = scalingFromParameter(scaling);
  return insertOverSelection(engine, std::move(*picture), CaretSide::after);
}

bool setPictureScaling(Engine& engine, Scaling scaling) {
  return changePictureAtCaret(engine.editor, [&](Picture& picture) { picture.scaling = scalingFromParameter(scaling); });
}

Scaling getPictureScaling(Engine& engine) {
  const Picture* const picture = pictureAtCaret(engine.editor);
  return picture ? picture->scaling : Scaling::noPicture;
}

bool setPictureSizeInUnits(Engine& engine, Pair size) {
  return changePictureAtCaret(engine.editor, [&](Picture& picture) { setBoxSize(picture, unitsToScreen(engine, {size.x, size.y})); });
}

Pair getPictureSizeInUnits(Engine& engine) {
  const Picture* const picture = pictureAtCaret(engine.editor);
  if (!picture) return {noPictureLength, noPictureLength};

  const Size size = screenToUnits(engine, {picture->box.width, picture->box.ascent + picture->box.descent});
  return {size.cx, size.cy};
}

bool setPictureOffsetInUnits(Engine& engine, SignedPair offset) {
  const Size pixels = unitsToScreen(engine, {offset.x, offset.y});
  return changePictureAtCaret(engine.editor, [&](Picture& picture) { picture.offset = {pixels.cx, pixels.cy}; });
}

SignedPair getPictureOffsetInUnits(Engine& engine) {
  const Picture* const picture = pictureAtCaret(engine.editor);
  if (!picture) return {std::int16_t(noPictureLength), std::int16_t(noPictureLength)};

  const Size offset = screenToUnits(engine, {picture->offset.x, picture->offset.y});
  return {offset.cx, offset.cy};
}

const MessageTable pictureMessages{
    on(msg::insertBitmap, Guard::editable, Reach::routedPane, insertBitmapPicture),
    on(msg::insertBitmapFile, Guard::editable, Reach::routedPane, insertPictureFile),
    on(msg::setScaling, Guard::editable, Reach::routedPane, setPictureScaling),
    on(msg::scaling, Guard::editable, Reach::routedPane, getPictureScaling),
    on(msg::setPictureSize, Guard::editable, Reach::routedPane, setPictureSizeInUnits),
    on(msg::pictureSize, Guard::editable, Reach::routedPane, getPictureSizeInUnits),
    on(msg::setPictureOffset, Guard::editable, Reach::routedPane, setPictureOffsetInUnits),
    on(msg::pictureOffset, Guard::editable, Reach::routedPane, getPictureOffsetInUnits),
};

}  // namespace
}  // namespace richtext
