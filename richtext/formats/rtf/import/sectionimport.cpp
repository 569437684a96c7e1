#include "richtext/formats/rtf/import/sectionimport.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <string>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"
#include "richtext/formats/rtf/fontstyles.h"
#include "richtext/formats/rtf/import/pictureimport.h"
#include "richtext/formats/rtf/state/fonts.h"
#include "richtext/model/tabedits.h"

namespace richtext::rtf {
namespace {

// Documents store the lengths of their page in 16 bits.
constexpr int maxPageLength = 0xFFFF;

std::uint8_t styleOfRun(const CharState& run) {
  int style = run.raise > 0 ? superscript : run.lower > 0 ? subscript : 0;
  for (const StyleFlag& pair : styleFlags) {
    if (run.flags & pair.flag) style |= pair.style;
  }
  return static_cast<std::uint8_t>(style);
}

}  // namespace

SectionImport::SectionImport(Section start, CharFormat typing, bool continuesParagraph)
    : builder_(std::move(start.tables), start.text.back().format),
      formatAtCaret_(builder_.format()),
      continuesParagraph_(continuesParagraph),
      format_(typing),
      lastFormat_(typing) {
  if (builder_.format().tabs) tabs_ = *builder_.format().tabs;
  setDefaultTab(twipsPerInch / 2);
}

// ---- The tables and the page

void SectionImport::beginFontTable() {
  listedFonts_.emplace();
  fontCache_.clear();
}

void SectionImport::addFont(const FontName& font) {
  constexpr std::uint8_t japaneseCharSet = 128;
  constexpr int japaneseCodePage = 932;
  constexpr std::uint8_t trueTypePrecision = 4;
  constexpr std::uint8_t draftQuality = 1;
  if (!listedFonts_) return;

  // The character set of the active code page is the default one.
  std::string face = faceOf(font);
  const bool isForeignJapanese = font.charSet == japaneseCharSet && platform::CodePage::active().number() != japaneseCodePage;
  const std::uint8_t charSet = isForeignJapanese ? japaneseCharSet : charSetOfFace(face);
  listedFonts_->try_emplace(font.number, platform::LogFont{.charSet = charSet,
                                                           .outPrecision = trueTypePrecision,
                                                           .quality = draftQuality,
                                                           .pitchAndFamily = familyBitsOf(font.family),
                                                           .faceName = std::move(face)});
}

std::optional<int> SectionImport::fontNumber(std::string_view face) const {
  if (!listedFonts_) return std::nullopt;

  const auto hasFace = [&](const auto& font) { return mbcs::compareNoCase(font.second.faceName, face) == 0; };
  const auto found = std::ranges::find_if(*listedFonts_, hasFace);
  return found == listedFonts_->end() ? std::nullopt : std::optional(found->first);
}

const platform::CodePage& SectionImport::codePageOf(int font) const {
  const bool isListed = listedFonts_ && listedFonts_->contains(font);
  return isListed ? codePageOfFace(listedFonts_->at(font).faceName) : platform::CodePage::active();
}

void SectionImport::addColor(const ColorEntry& entry) {
  constexpr int maxColorNumber = 0xFFFF;
  if (entry.index < 0 || entry.index > maxColorNumber) return;

  if (entry.index >= std::ssize(colorIndexes_)) colorIndexes_.resize(entry.index + 1);
  colorIndexes_[entry.index] = nearestColor(tables().colors, entry.color);
}

int SectionImport::unitsOf(int twips) const { return unitsOfTwips(twips, page().unitsPerInch); }

void SectionImport::setDefaultTab(int twips) {
  Length& tab = tables().page.defaultTab;
  tab = page().xFromUnits(std::clamp(unitsOf(twips), 1, maxPageLength));
  tab.device = std::max(tab.device, 1);
}

// The horizontal resolution serves for the heights too. Margins that leave no room for text keep the former text area.
void SectionImport::setPaper(Paper paper) {
  const auto lengthOf = [&](int twips) { return page().xFromUnits(std::clamp(unitsOf(twips), 0, maxPageLength)); };
  if (paper.left + paper.right > paper.width) paper.right = 0;

  PageSetup& setup = tables().page;
  setup.left = lengthOf(paper.left);
  setup.top = lengthOf(paper.top);
  if (const Length width = lengthOf(paper.width - paper.left - paper.right); width.device > 0) setup.setDocumentWidth(width);
  if (const Length height = lengthOf(paper.height - paper.top - paper.bottom); height.device > 0) setup.height = height;
  if (paper.width > 0 && paper.height > 0) setup.paper = {paper.width, paper.height};
}

void SectionImport::useMargin(Length PageSetup::*room, int twips) {
  tables().page.*room = page().yFromUnits(std::clamp(unitsOf(twips), 0, maxPageLength));
}

// ---- The paragraph

void SectionImport::resetParagraph() {
  // What follows a table, or the next row, has a format of its own.
  if (std::exchange(followsRow_, false)) {
    builder_.endParagraphAtLineBreak();
    if (builder_.isAtParagraphStart()) placeFrames();
  }
  isInCell_ = false;

  builder_.format().alignment = Alignment::left;
  builder_.format().spacing = Spacing::single;
  tabs_.clear();
  tabsChanged_ = true;
  beginsPage_ = namesPageBreak_ = false;
}

void SectionImport::beginPage() {
  beginsPage_ = namesPageBreak_ = true;
  if (continuesParagraph_ && isEmpty()) endPageAtCaret();
}

// The export repeats the alignment on each line, so a page break directly before it stands at a wrap.
void SectionImport::setAlignment(Alignment alignment) {
  placePageBreak(End::word);
  builder_.format().alignment = alignment;
}

void SectionImport::setSpacing(int twips) {
  placePageBreak(End::lineBreak);
  const int distance = std::abs(twips);
  builder_.format().spacing = distance < oneAndAHalfLines ? Spacing::single : distance < twoLines ? Spacing::oneAndAHalf : Spacing::twice;
}

void SectionImport::addTab(int twips) {
  tabsChanged_ |= addTabStop(tabs_, std::exchange(nextTabKind_, TabStop::left), page().xFromUnits(unitsOf(twips)));
}

void SectionImport::setIndent(Report report, int twips) {
  // A paragraph without indents needs no list to say so.
  if (twips == 0 && report != Report::frameWidth && std::ranges::none_of(tabs_, isIndent)) return;

  const auto leftIndent = std::ranges::find(tabs_, TabStop::leftIndent, &TabStop::kind);
  const int left = leftIndent == tabs_.end() ? 0 : leftIndent->position;
  const auto move = [&](TabStop::Kind kind, int units) {
    TabList moved = tabs_;
    if (moveIndent(moved, kind, page().xFromUnits(units), page())) tabs_ = std::move(moved);
    tabsChanged_ = true;
  };
  if (report == Report::leftIndent) move(TabStop::leftIndent, unitsOf(twips));
  if (report == Report::rightIndent) {
    const int indent = unitsWrittenAs(std::max(twips, 0), page().unitsPerInch);
    move(TabStop::rightIndent, page().documentWidth().units - indent);
  }
  if (report == Report::firstIndent) move(TabStop::firstIndent, left + unitsOf(twips));
  if (report == Report::frameWidth) move(TabStop::rightIndent, left + unitsOf(twips));
}

// Text to the left of the text area could not be seen, so negative positions become 0. A right indent at the edge of the text area is left
// out, because without it the lines follow that edge when the page or the window changes.
void SectionImport::storeTabs() {
  if (!std::exchange(tabsChanged_, false)) return;

  TabList stored = tabs_;
  const int edge = page().documentWidth().units;
  std::erase_if(stored, [&](const TabStop& stop) { return stop.kind == TabStop::rightIndent && stop.position == edge; });
  for (TabStop& stop : stored) {
    const Length place = page().xFromUnits(std::clamp(stop.position, 0, maxTabPosition));
    if (place.units != stop.position) stop = {place.device, place.units, stop.kind};
  }
  builder_.format().tabs = stored.empty() ? nullptr : std::make_shared<const TabList>(std::move(stored));
}

// ---- Formats

std::uint16_t SectionImport::fontFor(int number, int halfPoints, std::uint8_t style) {
  constexpr int defaultHalfPoints = 20;
  constexpr int maxHalfPoints = 0x3FFF;

  const FontEntry& current = tables().fontOf(format_);
  const bool isListed = listedFonts_ && listedFonts_->contains(number);
  const int defaultSize = listedFonts_ ? 2 * defaultHalfPoints : current.size;
  const int size = halfPoints < 1 ? defaultSize : 2 * std::min(halfPoints, maxHalfPoints);
  const auto [cached, isNew] = fontCache_.try_emplace({isListed, isListed ? number : format_.font, size, style});
  if (isNew) {
    const FontDescription description{.size = size, .font = isListed ? listedFonts_->at(number) : current.printer.logFont()};
    cached->second = builder_.addFont(makeFontEntry(description, style, quarterPoints, page().printer));
  }
  return cached->second;
}

// A number beyond the color table of the text is an index of the document's table.
std::uint8_t SectionImport::colorFor(int number) const {
  if (number >= 0 && number < std::ssize(colorIndexes_)) return colorIndexes_[number];
  return std::in_range<std::uint8_t>(number) ? static_cast<std::uint8_t>(number) : 0;
}

void SectionImport::setFormat(const CharState& run) {
  const std::uint8_t style = styleOfRun(run);
  format_ = {.style = style, .color = colorFor(run.color), .font = fontFor(run.font, run.size, style)};
}

void SectionImport::setPlainFormat(int defaultFont) {
  format_ = {.font = listedFonts_ ? fontFor(defaultFont, plainSize, 0) : std::uint16_t(0)};
}

// ---- The content

void SectionImport::addText(std::string_view text) {
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\r'));
    if (line.empty()) {
      endLine(End::paragraph);
      text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
      continue;
    }
    continueCell();
    placePageBreak(End::lineBreak);
    builder_.add(line, format_);
    lastFormat_ = format_;
    text.remove_prefix(line.size());
  }
}

void SectionImport::addObject(Object object, int runType) {
  continueCell();
  placePageBreak(End::lineBreak);
  builder_.add(Run{1, runType, format_, std::make_shared<const Object>(std::move(object))});
  lastFormat_ = format_;
}

void SectionImport::addPicture(const PictureData& data, bool isBehindPage) {
  std::optional<Picture> picture = isBehindPage ? pictureBehindText(data) : pictureOf(data);
  if (!picture) return;

  // Behind a text, the picture continues its format, because some files name none for pictures.
  if (data.format && builder_.atLineStart()) setFormat(*data.format);
  addObject(std::move(*picture), pictureRun);
}

void SectionImport::endLine(End how) {
  continueCell();
  if (how == End::paragraph && isInCell_) {
    endsCellParagraph_ = true;
  } else {
    finishLine(how);
  }
}

// The end of a line has a format of its own only if the line is empty.
void SectionImport::finishLine(End how) {
  followsRow_ = false;
  storeTabs();
  if (how == End::paragraph) {
    placeBreakBeforeParagraph();
    namesPageBreak_ = false;
  }
  builder_.endLine(how, builder_.atLineStart() ? format_ : lastFormat_, {.pageBreak = std::exchange(hasPendingPageBreak_, false)});
  if (how == End::paragraph) placeFrames();
}

void SectionImport::continueCell() {
  followsRow_ = false;
  if (!std::exchange(endsCellParagraph_, false)) return;

  isWithinRow_ = false;
  finishLine(End::paragraph);
}

void SectionImport::endCell() {
  endsCellParagraph_ = false;
  addText(" ");
  isWithinRow_ = true;
}

void SectionImport::endRow() {
  endsCellParagraph_ = false;
  isInCell_ = false;
  isWithinRow_ = false;
  finishLine(End::lineBreak);
  followsRow_ = true;
}

SectionImport SectionImport::frame() {
  SectionImport frame({tables(), Fragment(1)}, format_);
  frame.tables().page = page();
  frame.listedFonts_ = listedFonts_;
  frame.fontCache_ = fontCache_;
  frame.colorIndexes_ = colorIndexes_;
  return frame;
}

void SectionImport::addFrame(SectionImport frame) {
  if (!frame.atLineStart() || !frame.frames_.empty()) frame.finishLine(End::paragraph);
  builder_.fontTableFull |= frame.isFontTableFull();
  fontCache_ = std::move(frame.fontCache_);

  Section section = frame.finish();
  tables() = std::move(section.tables);
  section.text.pop_back();
  if (std::ranges::all_of(section.text, [](const Paragraph& paragraph) { return paragraph.runs.size() == 1; })) return;

  std::ranges::move(section.text, std::back_inserter(frames_));
  const bool isAtCaret = continuesParagraph_ && isEmpty();
  if (builder_.isAtParagraphStart() && !isInCell_ && !isAtCaret) placeFrames();
}

void SectionImport::placeFrames() { builder_.insertParagraphs(std::exchange(frames_, {})); }

void SectionImport::placeBreakBeforeParagraph() {
  if (!beginsPage_) return;

  if (Marks* const marks = builder_.paragraphBefore()) {
    marks->pageBreak = true;
  } else {
    textBeginsPage_ = true;
  }
}

// The paragraph in which the text is inserted keeps its format.
void SectionImport::endPageAtCaret() {
  ParagraphFormat format = std::exchange(builder_.format(), formatAtCaret_);
  builder_.endLine(End::paragraph, format_, {.pageBreak = true});
  builder_.format() = std::move(format);
}

void SectionImport::breakPage() {
  if (!builder_.atLineStart()) {
    hasPendingPageBreak_ = true;
  } else if (Marks* const marks = builder_.lineBefore()) {
    marks->pageBreak = true;
  } else if (continuesParagraph_) {
    endPageAtCaret();
  } else {
    textBeginsPage_ = true;
  }
}

void SectionImport::placePageBreak(End how) {
  if (hasPendingPageBreak_) endLine(how);
}

Section SectionImport::finish() {
  if (!frames_.empty()) {
    finishLine(End::paragraph);
    endWithParagraph();
  }
  storeTabs();
  if (!builder_.atLineStart() || namesPageBreak_) placeBreakBeforeParagraph();
  Section section = builder_.finish();
  section.beginsPage = textBeginsPage_;
  if (hasPendingPageBreak_) section.lastMarks = Marks{.pageBreak = true};
  return section;
}

}  // namespace richtext::rtf
