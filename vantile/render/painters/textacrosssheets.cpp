#include "vantile/render/painters/textacrosssheets.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/constants.h"
#include "platform/draw/textlines.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/readablepart.h"

namespace vn {

using namespace platform;
using vm::TextSpace;

namespace {

bool isAtEndOfLine(std::string_view rest) { return rest.empty() || endOfLineBreak(rest, 0) > 0; }

class TextAcrossSheets {
 public:
  // `extent` is where the text would stand on the painted sheet if none of them divided a word.
  TextAcrossSheets(const PaintContext& context, Span extent, const TextSpace& field, const TextColors& colors)
      : context_(context),
        paintedSheet_(context.strip.index),
        lefts_(context.strip.page->lefts),
        sheet_{context.strip.deviceLeft, context.strip.deviceLeft + context.strip.page->width},
        extent_(extent),
        field_(field.area),
        colors_(colors),
        space_(cutBetween(sheet_, field)),
        lineCount_(field.flags & DT_SINGLELINE ? 1 : vm::readableLinesIn(field.font, field.area.height())) {
    space_.flags = (space_.flags & ~(DT_RIGHT | DT_CENTER)) | DT_NOPREFIX;
    if (!(space_.flags & DT_SINGLELINE)) space_.flags |= DT_WORDBREAK;
  }

  TextOnSheet partOnPaintedSheet(std::string_view text) {
    std::string part;
    for (int line = 0; line + 1 < lineCount_; line++) part += partOfLine(text, line, /*isLastLine=*/false) + '\n';

    // If there are still more lines, they follow on the last one.
    const DrawnText joined(text, DT_SINGLELINE | DT_NOPREFIX);
    std::string_view rest = joined.text;
    part += partOfLine(rest, lineCount_ - 1, /*isLastLine=*/true);
    space_.area.left = placeOn(paintedSheet_).left;
    return {std::move(part), space_};
  }

 private:
  // All sheets are as wide, and have their left edges at the same place on the device.
  Rect fieldOn(int sheet) const { return field_.offsetRect(lefts_[std::size_t(paintedSheet_)] - lefts_[std::size_t(sheet)], 0); }

  // Where the text would stand on a sheet if none of them divided a word.
  Span extentOn(int sheet) const {
    const int shift = fieldOn(sheet).left - field_.left;
    return {extent_.left + shift, extent_.right + shift};
  }

  std::vector<PaintedArea> paintedAreasOn(int sheet) const {
    return context_.paintedAreas({sheet_.left, field_.top, sheet_.right, field_.bottom}, sheet);
  }

  // Returns where the lines stand on a sheet: where the definition lets them begin, and then where there is most room for them.
  Span placeOn(int sheet) {
    const int begin = extentOn(sheet).left;
    if (begin >= sheet_.left && sheet <= firstSheet_.value_or(sheet)) return {begin, sheet_.right};

    const auto [place, isNew] = placeOfSheet_.try_emplace(sheet);
    if (isNew) place->second = roomiestReadablePart(space_, lineCount_, fieldOn(sheet), colors_, paintedAreasOn(sheet));
    return place->second;
  }

  // Returns where a line has to end that may leave the field only if its text would fit there.
  int edgeOn(int sheet, bool mayLeaveField) const { return mayLeaveField ? sheet_.right : std::min(fieldOn(sheet).right, sheet_.right); }

  // Returns the last sheet that has room for a short word of the line with dots.
  int findLastSheet(bool mayLeaveField) {
    const int leastWidth = space_.font.getTextExtent("0000...").cx;
    int last = firstSheet_.value_or(0);
    for (int sheet = last; sheet < std::ssize(lefts_); sheet++) {
      const Span place = placeOn(sheet);
      if (std::min(place.right, edgeOn(sheet, mayLeaveField)) - place.left >= leastWidth) last = sheet;

      if (sheet_.right >= std::max(extentOn(sheet).right, fieldOn(sheet).right)) break;
    }
    return last;
  }

  int widthOfLine(std::string_view rest) const { return space_.font.getTextExtent(rest.substr(0, rest.find_first_of("\r\n"))).cx; }

  // Removes the words of one line from `rest`, and returns those that the painted sheet shows.
  std::string partOfLine(std::string_view& rest, int line, bool isLastLine) {
    // The words that move to the next sheet make the line longer than the undivided one, which can have filled the field. On paper that one
    // can be slightly wider than in the window.
    const int mostExcess = space_.font.getCharWidth()['0'];
    const bool mayLeaveField = widthOfLine(rest) <= field_.width() + mostExcess;
    const int lastSheet = findLastSheet(mayLeaveField);
    std::string painted;
    for (int sheet = firstSheet_.value_or(0); sheet <= lastSheet && !isAtEndOfLine(rest); sheet++) {
      const Rect place = readablePlace(rest, line, sheet, edgeOn(sheet, mayLeaveField));
      if (place.width() <= 0) continue;

      const bool isEnd = sheet == lastSheet && isLastLine;
      const std::string_view words = isEnd ? rest : wordsThatFit(rest, place.width());
      if (sheet == paintedSheet_)
        painted = isEnd ? vm::withDotsWhereCut(words, {space_.font, place, DT_WORDBREAK | DT_NOPREFIX}) : std::string(words);
      if (!firstSheet_ && !words.empty()) firstSheet_ = sheet;
      rest.remove_prefix(words.size());
      rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    }
    rest.remove_prefix(endOfLineBreak(rest, 0));
    return painted;
  }

  // Returns where one line on a sheet can be read if it ends at `edge`.
  Rect readablePlace(std::string_view rest, int line, int sheet, int edge) {
    TextSpace space = space_;
    const Span place = placeOn(sheet);
    const int right = std::min(place.right, edge);
    space.area.left = place.left;
    space.area.right = right;
    if (!(space.flags & DT_SINGLELINE)) {
      const int lineHeight = space.font.getTextMetrics().height;
      space.area.top += line * lineHeight;
      space.area.bottom = space.area.top + lineHeight;
      space.flags = DT_SINGLELINE | DT_NOPREFIX;
    }
    if (space.area.width() <= 0) return space.area;

    const Rect field = fieldOn(sheet);
    const bool leavesField = std::min(right, space.area.left + widthOfLine(rest)) > field.right;
    const std::vector<PaintedArea> areas = paintedAreasOn(sheet);
    const ReadablePart readable =
        readablePartOf(rest, space, field, colors_, areas, leavesField ? OtherTexts::avoided : OtherTexts::crossed);
    space.area.right = std::clamp(readable.right.value_or(right), space.area.left, right);
    return space.area;
  }

  // Only a word that is too wide for a whole sheet is divided.
  std::string_view wordsThatFit(std::string_view rest, int width) const {
    const unsigned flags = width == sheet_.width() ? DT_WORDBREAK | DT_EDITCONTROL : DT_WORDBREAK;
    const std::vector<TextLine> lines = space_.font.linesOf(rest, width, flags | DT_NOPREFIX);
    return !lines.empty() && lines.front().width <= width ? lines.front().text : std::string_view();
  }

  const PaintContext& context_;
  const int paintedSheet_;
  const std::vector<int>& lefts_;
  const Span sheet_;
  const Span extent_;
  const Rect field_;
  const TextColors& colors_;
  TextSpace space_;
  const int lineCount_;

  // The sheet on which the text begins, and where it goes on.
  std::optional<int> firstSheet_;
  std::map<int, Span> placeOfSheet_;
};

}  // namespace

std::optional<TextOnSheet> textOnSheet(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const PageStrips* const page = context.strip.page;
  if (!page || !canContinueOnSheets(object, appearance, context.evaluation)) return std::nullopt;

  const std::optional<Span> extent = contentOnSheets(object, appearance, rect, context.target, context.evaluation, edgesOfReport(context));
  if (!extent || extent->width() <= page->width) return std::nullopt;

  // Asking for what other objects paint discards the value.
  const FormattedText value = displayText(object, context.evaluation);
  const unsigned flags = lineBreakFlags(context.target, object, appearance, rect) | (cast<VnText>(&object) ? 0 : DT_NOPREFIX);
  const DrawnText drawn(value.text, flags);
  const TextSpace field{appearance.font, rect, flags};
  const std::string text = vm::withWholeNumbers(drawn.text, field);
  const TextColors colors = textColorsOf(context, object, appearance, value.color);
  return TextAcrossSheets(context, *extent, field, colors).partOnPaintedSheet(text);
}

TextSpace cutBetween(Span edges, TextSpace space) {
  space.area.left = edges.left;
  space.area.right = edges.right;
  space.flags &= ~DT_NOCLIP;
  if (!(space.flags & DT_SINGLELINE)) return space;

  const int excess = std::max(space.font.getTextMetrics().height - space.area.height(), 0);
  space.area.top -= excess / 2;
  space.area.bottom += excess - excess / 2;
  return space;
}

}  // namespace vn
