#include "richtext/control/dialogs/fontlists.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "hostapi/lists/stylelists.h"
#include "mbcs/mbcs.h"
#include "richtext/control/dialogs/kit.h"
#include "richtext/control/dialogs/localtext.h"
#include "richtext/model/fonts.h"

namespace richtext::control {
namespace {

using namespace platform;

enum FaceIconId { noFaceIcon = 0, trueTypeIcon = 20, deviceFontIcon = 21, screenFontIcon = 24 };

FaceIconId iconOf(const FontFace& face) {
  if (face.isScreenFont) return screenFontIcon;
  if (face.type & trueTypeFont) return trueTypeIcon;
  return face.type & deviceFont ? deviceFontIcon : noFaceIcon;
}

FontChange heightUnitOf(const FontFace& face) { return face.isScreenFont ? screenPixels : printerPixels; }

}  // namespace

void FontLists::listFaces() {
  *this = {};
  const std::optional<Printer> printer = Printer::defaultPrinter();
  if (!printer) return;

  // Every installed face is scalable and can be printed, so the screen has none of its own to add.
  printerResolution_ = printer->deviceFor(Printer::currentMode()).logPixelsY;
  for (const LogFont& font : Font::enumFonts()) addFace({.font = font, .type = trueTypeFont});
}

void FontLists::listSizes(std::string_view faceName) {
  sizes_.clear();
  const std::string plainName = faceForCharSet(std::string(faceName), defaultCharSet);
  for (const FontFace& face : faces_) {
    if (mbcs::compareNoCase(face.font.faceName, plainName) != 0) continue;

    LogFont font = face.font;
    font.charSet = charSetOfFace(faceName);
    addSize(font, face.type, face.isScreenFont);
  }
}

void FontLists::addFace(const FontFace& face) {
  if (face.isScreenFont && !(face.type & rasterFont)) return;

  const auto isBefore = [](const FontFace& a, const FontFace& b) { return mbcs::compare(a.font.faceName, b.font.faceName) < 0; };
  const auto place = std::ranges::lower_bound(faces_, face, isBefore);
  if (place != faces_.end() && place->font.faceName == face.font.faceName) {
    place->type |= face.type;
  } else {
    faces_.insert(place, face);
  }
}

void FontLists::addSize(LogFont font, int type, bool isScreenFont) {
  const auto place = std::ranges::lower_bound(sizes_, font.height, {}, [](const FaceSize& listed) { return listed.face.font.height; });
  if (place != sizes_.end() && place->face.font.height == font.height) return;

  font.width = 0;
  font.faceName = faceForCharSet(font.faceName, font.charSet);
  const FontFace face{font, type, isScreenFont};
  sizes_.insert(place, {face, sizeOfHeight(font.height, heightUnitOf(face))});
}

const FontFace* FontLists::findFace(std::string_view name) const {
  const auto found = std::ranges::find_if(faces_, [&](const FontFace& face) { return face.font.faceName == name; });
  return found == faces_.end() ? nullptr : &*found;
}

std::vector<int> FontLists::offeredSizes() const {
  std::vector<int> sizes;
  if (!sizes_.empty() && sizes_.front().face.type & rasterFont) {
    for (const FaceSize& listed : sizes_) sizes.push_back(listed.size);
  } else {
    for (const int points : vm::standardFontSizes) sizes.push_back(points * quartersPerPoint);
  }
  return sizes;
}

void FontLists::applySize(FontDescription& description, int size) const {
  FontFace face = sizes_.empty() ? FontFace{} : sizes_.front().face;
  face.font.height = -quarterPointsToPixels(size, resolutionOf(heightUnitOf(face)));
  if (const auto listed = std::ranges::find(sizes_, size, &FaceSize::size); listed != sizes_.end()) face = listed->face;

  description.size = size;
  description.font = withStyle(face.font, styleOf(description.font));
}

int FontLists::sizeOfHeight(int height, FontChange unit) const {
  return std::abs(mulDiv(height, quarterPointsPerInch, resolutionOf(unit)));
}

int FontLists::resolutionOf(FontChange unit) const { return unit == screenPixels ? screenDevice().logPixelsY : printerResolution_; }

void fillFaceBox(Window box, const FontLists& lists) {
  box.sendMessage(CB_RESETCONTENT);
  for (const FontFace& face : lists.faces()) box.sendMessage(CB_ADDSTRING, 0, param(face.font.faceName.c_str()));
}

void drawFaceItem(const DrawItem& item, const FontLists& lists) {
  if (std::size_t(item.item) >= lists.faces().size()) return;
  const FontFace& face = lists.faces()[item.item];
  drawBitmapAndText(item, iconOf(face), face.font.faceName);
}

void fillSizeBox(Window box, const FontLists& lists) {
  const std::string text = box.getWindowText();
  box.sendMessage(CB_RESETCONTENT);
  for (const int size : lists.offeredSizes()) box.sendMessage(CB_ADDSTRING, 0, param(sizeToText(size).c_str()));
  showInBox(box, text);
}

void normalizeSizeBox(Window box) {
  if (const int size = textToSize(box.getWindowText()); size > 0) box.setWindowText(sizeToText(size));
}

}  // namespace richtext::control
