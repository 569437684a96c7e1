#include "richtext/formats/rtf/import/importer.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>
#include <variant>

#include "richtext/formats/rtf/import/reader.h"

namespace richtext::rtf {
namespace {

using platform::object;

bool hasRecord(Report report) {
  using enum Report;
  return report == text || report == font || report == color || report == bitmap || report == metafile ||
         (report >= title && report <= comment);
}

std::string stampOf(const DateTime& time) {
  const auto limited = [](int value, int largest) { return std::clamp(value, 0, largest); };
  char stamp[sizeof "1998-03-07-03.05.09"];
  std::snprintf(stamp, sizeof stamp, "%04d-%02d-%02d-%02d.%02d.%02d", limited(time.year, 9999), limited(time.month, 12),
                limited(time.day, 31), limited(time.hour, 23), limited(time.minute, 59), limited(time.second, 59));
  return stamp;
}

}  // namespace

Importer::Importer(Target target)
    : inserts_(target.inserts),
      hasTextBefore_(target.hasTextBefore),
      hasTextBehind_(target.hasTextBehind),
      formatAtCaret_(target.body.text.back().format),
      body_(std::move(target.body), target.typing, target.hasTextBefore),
      fields_(std::move(target.rowFields)) {
  sections_.push_back(&body_);
  if (target.header) sections_.push_back(&header_.emplace(std::move(*target.header), CharFormat{}));
  if (target.footer) sections_.push_back(&footer_.emplace(std::move(*target.footer), CharFormat{}));
}

int Importer::report(const Event& event) {
  const Report report = event.report;
  const Param value = event.value.value_or(0);
  if (report == Report::notRtf) return replyBadRtf;
  if (report == Report::cannotOpen) return replyReadError;

  if (event.endsSection) isFirstSection_ = false;

  // These say nothing about the text, so they do not count as something that follows its last paragraph.
  if (report == Report::progress || report == Report::language || report == Report::fieldDirty) return goOn;
  if (value == 0 && hasRecord(report)) return goOn;

  const int number = static_cast<int>(std::clamp<Param>(value, INT16_MIN, UINT16_MAX));
  if (handleGroup(event) || handleTable(report, value) || handlePage(report, number) || handleInfo(report, value)) return goOn;

  SectionImport* const section = destinations_.back();
  if (!section || ((event.endsSection || event.endsColumn) && section->atLineStart())) return goOn;

  followsParagraphEnd_ = report == Report::paragraphEnd;
  if (!handleField(*section, report, value) && optionalDepth_ == 0 && !handleParagraph(*section, report, number)) {
    if (event.format) section->setFormat(*event.format);
    handleContent(*section, report, value);
  }
  return section->isFontTableFull() ? stopReading : goOn;
}

ReadResult Importer::finish() {
  fields_.convertToText(destinations_.back() ? *destinations_.back() : body_);
  while (!frames_.empty()) closeFrame();
  if (hasOnlyFirstFooter_) footer_->endWithParagraph();
  if (std::ranges::any_of(sections_, &SectionImport::isFontTableFull)) return ReadError::fontTableFull;
  if (!inserts_) endWithParagraph(body_);
  placePanes();

  Reading reading{.body = body_.finish(), .fields = fields_.finish()};
  if (inserts_) keepFormatAtCaret(reading.body.text);
  if (header_) reading.header = header_->finish();
  if (footer_) reading.footer = footer_->finish();
  return reading;
}

void Importer::enterPane(std::optional<SectionImport>& pane) {
  applyPaper();
  const bool isFree = pane && (pane->isEmpty() || (&pane == &footer_ && std::exchange(hasOnlyFirstFooter_, false)));
  const bool isTaken = isFree && destinations_.back() == &body_;
  destinations_.push_back(isTaken ? &*pane : nullptr);
}

void Importer::enterFirstPane(const Event& event) {
  applyPaper();
  const bool isHeader = event.report == Report::firstHeaderBegin;
  const bool isTaken = header_ && footer_ && !inserts_ && event.isOnFirstPage && isFirstSection_ && destinations_.back() == &body_;
  if (isTaken && !isHeader) hasOnlyFirstFooter_ = footer_->isEmpty();
  beginFrame(!isTaken ? nullptr : isHeader ? &body_ : &*footer_);
}

void Importer::beginFrame(SectionImport* owner) {
  if (owner) fields_.convertToText(*owner);
  frames_.push_back({owner ? std::make_unique<SectionImport>(owner->frame()) : nullptr, owner});
  fields_.enterBox();
  destinations_.push_back(frames_.back().text.get());
}

// A report that lacks its counterpart is ignored.
void Importer::endFrame() {
  if (frames_.empty() || destinations_.size() == 1 || destinations_.back() != frames_.back().text.get()) return;

  destinations_.pop_back();
  closeFrame();
}

void Importer::closeFrame() {
  const Frame frame = std::move(frames_.back());
  frames_.pop_back();
  if (frame.owner) {
    fields_.convertToText(*frame.text);
    frame.owner->addFrame(std::move(*frame.text));
    followsParagraphEnd_ = false;
  }
  fields_.leaveBox();
}

// What is inserted into the text of a paragraph, and has no other one, leaves the format of that paragraph alone. So does what ends before
// the text behind the caret.
void Importer::keepFormatAtCaret(Fragment& text) const {
  const bool joinsNothingBehind = text.back().bytes.empty();
  const bool isOneParagraph = text.size() == 1 || (text.size() == 2 && joinsNothingBehind);
  const bool joinsText = hasTextBefore_ || hasTextBehind_;
  if (isOneParagraph && (hasTextBefore_ || (text.size() == 1 && hasTextBehind_))) text.front().format = formatAtCaret_;
  if (joinsText && text.size() > 1 && joinsNothingBehind) text.back().format = formatAtCaret_;
}

// In a whole text, the word \par directly before the end closes the last paragraph and does not begin another one.
void Importer::endWithParagraph(SectionImport& section) {
  if (std::exchange(followsParagraphEnd_, false)) section.endWithParagraph();
}

void Importer::applyPaper() {
  if (std::exchange(isPaperApplied_, true) || !usesPaper()) return;
  for (SectionImport* section : sections_) section->setPaper(paper_);
}

void Importer::placePanes() {
  constexpr int standardDistance = 720;
  if (!usesPaper()) return;

  const auto place = [&](Length PageSetup::*room, const std::optional<SectionImport>& pane, int margin, std::optional<int> distance) {
    const bool hasPane = pane ? !pane->isEmpty() : distance.has_value();
    if (hasPane) body_.useMargin(room, margin - distance.value_or(standardDistance));
  };
  place(&PageSetup::headerRoom, header_, paper_.top, paper_.header);
  place(&PageSetup::footerRoom, footer_, paper_.bottom, paper_.footer);
}

bool Importer::handleGroup(const Event& event) {
  using enum Report;
  const Report report = event.report;
  const bool isOfPane = report >= headerBegin && report <= firstFooterEnd;
  const bool endsPane = isOfPane && (int(report) - int(headerEnd)) % 2 == 0;

  if (report == headerBegin || report == rightHeaderBegin || report == footerBegin || report == rightFooterBegin) {
    enterPane(report <= rightHeaderBegin ? header_ : footer_);
  } else if (report == firstHeaderBegin || report == firstFooterBegin) {
    enterFirstPane(event);
  } else if (report == firstHeaderEnd || report == firstFooterEnd) {
    endFrame();
  } else if (endsPane || report == fontTableEnd || report == colorTableEnd || report == styleSheetEnd || report == infoEnd) {
    if (endsPane && destinations_.back()) endWithParagraph(*destinations_.back());
    if (destinations_.size() > 1) destinations_.pop_back();
  } else if (isOfPane || report == fontTableBegin || report == colorTableBegin || report == styleSheetBegin || report == infoBegin) {
    destinations_.push_back(nullptr);
    handleTable(report, 0);
  } else if (report == optionalBegin || report == optionalEnd) {
    optionalDepth_ = std::max(optionalDepth_ + (report == optionalBegin ? 1 : -1), 0);
  } else if (report == frameBegin) {
    beginFrame(fields_.hasResultOfRow() ? nullptr : destinations_.back());
  } else if (report == frameEnd) {
    endFrame();
  } else if (report == numberTextBegin || report == numberTextEnd) {
    isInNumberText_ = report == numberTextBegin;
    hasNumber_ = false;

    // A second number within a paragraph is that of the next one, whose beginning a tracked change has deleted.
    if (isInNumberText_) {
      SectionImport* const section = destinations_.back();
      destinations_.push_back(section && section->mayBeginParagraph() ? section : nullptr);
    } else if (destinations_.size() > 1) {
      destinations_.pop_back();
    }
  } else {
    return false;
  }
  return true;
}

bool Importer::handleTable(Report report, Param value) {
  for (SectionImport* section : sections_) {
    switch (report) {
      case Report::fontTableBegin:
        section->beginFontTable();
        break;
      case Report::font:
        section->addFont(object<FontName>(value));
        break;
      case Report::defaultFont:
        defaultFont_ = static_cast<int>(value);
        break;
      case Report::colorTableBegin:
        if (!inserts_) section->tables().colors = defaultColors();
        break;
      case Report::color:
        section->addColor(object<ColorEntry>(value));
        break;
      default:
        return false;
    }
  }
  return true;
}

bool Importer::handlePage(Report report, int twips) {
  constexpr int Paper::*lengths[] = {&Paper::width, &Paper::height, &Paper::left, &Paper::right, &Paper::top, &Paper::bottom};
  const bool isDistance = report == Report::headerDistance || report == Report::footerDistance;
  const bool isOfPaper = report >= Report::paperWidth && report <= Report::bottomMargin;
  if ((isDistance || isOfPaper) && isPaperApplied_) return true;

  if (isOfPaper) {
    paper_.*lengths[int(report) - int(Report::paperWidth)] = std::abs(twips);
    paper_.isNamed = true;
    return true;
  }
  if (isDistance) {
    (report == Report::headerDistance ? paper_.header : paper_.footer) = twips;
    return true;
  }
  if (report != Report::defaultTab) return false;

  for (SectionImport* section : sections_) section->setDefaultTab(twips);
  return true;
}

bool Importer::handleInfo(Report report, Param value) {
  DocumentInfo& info = body_.tables().info;
  if (report >= Report::created && report <= Report::printed) {
    info.items[DocumentInfo::created + int(report) - int(Report::created)] = stampOf(object<DateTime>(value));
  } else if (report >= Report::subject && report <= Report::comment) {
    info.items[DocumentInfo::subject + int(report) - int(Report::subject)] = object<std::string_view>(value);
  } else if (report == Report::title) {
    info.items[DocumentInfo::title] = object<std::string_view>(value);
  } else if (report == Report::setVersion || report == Report::setRevision) {
    (report == Report::setVersion ? info.version : info.revision) = static_cast<std::uint32_t>(value);
  } else if (report == Report::programVersion) {
    fields_.noteProgramVersion(static_cast<int>(value));
  } else {
    return false;
  }
  return true;
}

// An instruction is usually marked with \*, so its reports are taken within such groups too.
bool Importer::handleField(SectionImport& section, Report report, Param value) {
  using enum Report;
  if (optionalDepth_ > 0 && !fields_.isOpen()) return false;

  switch (report) {
    case fieldBegin:
      applyPaper();
      fields_.begin(section);
      return true;
    case fieldEnd:
      fields_.end(section);
      return true;
    case instructionBegin:
    case instructionEnd:
    case resultBegin:
    case resultEnd:
    case multiLineField:
    case fieldWidth:
    case fieldLocked:
      fields_.describe(report, static_cast<std::int16_t>(value));
      return true;
    case text:
      if (!fields_.isInInstruction() && optionalDepth_ > 0) return true;
      return fields_.takeRun(section, object<CharState>(value));
    default:
      return false;
  }
}

bool Importer::handleParagraph(SectionImport& section, Report report, int twips) {
  using enum Report;

  // \pard within the number of a list item resets only the characters, for the number stands in the item's paragraph.
  if (isInNumberText_ && (report == lineSpacing || report == alignLeft || report == paragraphDefaults)) return true;

  if (section.isWithinRow() && ((report >= paragraphDefaults && report <= tabStop) || report == firstIndent)) return true;

  switch (report) {
    case inTable:
      section.enterCell();
      return true;
    case paragraphDefaults:
      applyPaper();
      section.resetParagraph();
      return true;
    case alignLeft:
    case alignRight:
    case alignCentered:
    case alignJustified:
      section.setAlignment(Alignment(int(report) - int(alignLeft)));
      return true;
    case lineSpacing:
      section.setSpacing(twips);
      return true;
    case pageBreakBefore:
      section.beginPage();
      return true;
    case leftIndent:
    case rightIndent:
    case firstIndent:
    case frameWidth:
      applyPaper();
      section.setIndent(report, twips);
      return true;
    case rightTab:
    case centeredTab:
    case decimalTab:
      section.setNextTabKind(report == rightTab ? TabStop::right : report == centeredTab ? TabStop::centered : TabStop::decimal);
      return true;
    case tabStop:
      section.addTab(twips);
      return true;
    default:
      return false;
  }
}

// A smaller picture keeps its place in the text, also if that runs over it.
bool Importer::isBehindPage(const PictureData& picture) const {
  const auto fills = [](int side, int sheet) { return side >= sheet - sheet / 10; };
  return picture.cornerBehindText && fills(picture.goal.cx - picture.crop.left - picture.crop.right, paper_.width) &&
         fills(picture.goal.cy - picture.crop.top - picture.crop.bottom, paper_.height);
}

void Importer::handleContent(SectionImport& section, Report report, Param value) {
  using enum Report;
  switch (report) {
    case text:
      hasNumber_ = hasNumber_ || !object<CharState>(value).text.empty();
      section.setFormat(object<CharState>(value));
      section.addText(object<CharState>(value).text);
      break;
    case plainFormat:
      section.setPlainFormat(defaultFont_);
      break;
    case tab:
      if (isInNumberText_ && !hasNumber_) return;
      if (!fields_.takeSeparator(section, "\t")) section.addText("\t");
      break;
    case paragraphEnd:
    case lineBreak:
      if (!fields_.takeSeparator(section, "\r\n")) section.endLine(report == paragraphEnd ? End::paragraph : End::lineBreak);
      break;
    case pageBreak:
      fields_.convertToText(section);
      section.breakPage();
      break;
    case cellEnd:
      fields_.convertToText(section);
      section.endCell();
      break;
    case rowEnd:
      fields_.convertToText(section);
      section.endRow();
      break;
    case bitmap:
    case metafile:
      if (fields_.hasResultOfRow()) return;
      hasNumber_ = true;
      fields_.convertToText(section);
      section.addPicture(object<PictureData>(value), isBehindPage(object<PictureData>(value)));
      break;
    default:
      return;
  }
  applyPaper();
}

ReadResult readRtf(std::string_view bytes, Medium medium, Target target, const ProgressCallback& progress) {
  Importer importer(std::move(target));
  const Ending ending = read(bytes, medium, [&](const Event& event) {
    if (event.report == Report::progress) progress(static_cast<int>(*event.value));
    return importer.report(event);
  });
  if (ending == Ending::notRtf) return ReadError::badRtf;

  ReadResult result = importer.finish();
  if (ending == Ending::stopped && std::holds_alternative<Reading>(result)) return ReadError::unreadable;
  return result;
}

}  // namespace richtext::rtf
