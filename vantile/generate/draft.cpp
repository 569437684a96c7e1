#include "vantile/generate/draft.h"

#include <algorithm>

#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "platform/draw/device.h"
#include "platform/draw/lengthunits.h"

namespace vn::generator {
namespace {

using platform::LogFont;

constexpr int cellPaddingPixels = 3;
constexpr int unknownLength = 8;

// A font without a face is the system font, in whatever it does not give itself.
LogFont completed(LogFont font) {
  if (!font.faceName.empty()) return font;

  constexpr std::uint8_t variableSwiss = 0x22;
  font.faceName = "System";
  if (font.height == 0) font.height = platform::Font().getTextMetrics().height;
  if (font.weight == 0) font.weight = platform::FW_NORMAL;
  if (font.pitchAndFamily == 0) font.pitchAndFamily = variableSwiss;
  return font;
}

MeasuredFont measuredFont(const LogFont& description, const Style& style) {
  LogFont inPixels = description;
  inPixels.width = style.scale().toPixelsX(description.width);
  const platform::Font font(inPixels);
  const platform::TextMetrics& metrics = font.getTextMetrics();
  return {
      .description = description,
      .font = font,
      .lineHeight = metrics.height + metrics.externalLeading,
      .averageWidth = metrics.aveCharWidth,
      .points = platform::mulDiv(metrics.height - metrics.internalLeading, platform::pointsPerInch, platform::screenDevice().logPixelsY)};
}

const std::optional<LogFont>& storedTextFont(const Style& style, const Fields& fields) {
  const bool hasLabels =
      style.presentation == Presentation::form || style.presentation == Presentation::label || style.presentation == Presentation::nested;
  return hasLabels ? fields.labelFont : fields.headingFont;
}

void writeLabelSettings(Draft& draft, const LabelSettings& label) {
  draft << " label.columns=" << (label.columns ? label.columns : 1) << " label.columns.spacing=" << label.columnSpacing;
  draft << " label.ellipse_height=" << label.ellipseHeight << " label.ellipse_width=" << label.ellipseWidth
        << " label.height=" << label.height;
  draft << " label.rows=" << (label.rows ? label.rows : 1) << " label.rows.spacing=" << label.rowSpacing << " label.shape=" << label.shape;
  draft << " label.sheet=" << YesNo{label.sheet} << " label.topdown=" << YesNo{label.topDown} << " label.width=" << label.width;
  draft << " label.name=" << Quoted{label.name.value_or(" ")};
}

void writeRichTextSettings(Draft& draft, const RichTextSettings& settings) {
  const struct {
    std::string_view keyword;
    bool value;
  } flags[] = {
      {"headerfooter", settings.headerFooter},
      {"wordwrap", settings.wordWrap},
      {"popmenu", settings.popMenu},
      {"displayonly", settings.displayOnly},
      {"rulerbar", settings.rulerBar},
      {"tabbar", settings.tabBar},
      {"toolbar", settings.toolBar},
      {"pictureframe", settings.pictureFrame},
      {"inputfieldnamesvisible", settings.inputFieldNamesVisible},
      {"inputfieldsvisible", settings.inputFieldsVisible},
      {"tabsvisible", settings.tabsVisible},
      {"returnsvisible", settings.returnsVisible},
      {"spacesvisible", settings.spacesVisible},
  };
  for (const auto& [keyword, value] : flags) draft << " richtext." << keyword << "=" << YesNo{value};
  draft << " richtext.inputfieldbackcolor=" << settings.inputFieldBackColor << " richtext.backcolor=" << settings.backColor;
  draft << " richtext.initialfile=" << Quoted{settings.initialFile};
}

}  // namespace

Draft::Draft(const Style& chosenStyle, const Description& givenDescription, const Fields& fields)
    : style(chosenStyle),
      description(givenDescription),
      columnFont(measuredFont(fields.dataFont.value_or(completed(style.columns.font)), style)),
      textFont(measuredFont(storedTextFont(style, fields).value_or(completed(style.texts.font)), style)),
      areFieldsDescribed_(fields.areDescribed) {}

Draft& Draft::operator<<(std::string_view text) {
  text_ += text;
  return *this;
}

Draft& Draft::operator<<(long number) { return *this << std::to_string(number); }

Draft& Draft::operator<<(Quoted quoted) {
  constexpr std::string_view special = "\"~\n\r";
  constexpr std::string_view escapes = "\"~nr";

  text_ += '"';
  std::size_t copied = 0;
  for (std::size_t next; (next = mbcs::findFirstOf(quoted.text, special, copied)) != mbcs::npos; copied = next + 1) {
    text_.append(quoted.text, copied, next - copied);
    text_ += {'~', escapes[special.find(quoted.text[next])]};
  }
  text_.append(quoted.text, copied);
  text_ += '"';
  return *this;
}

Draft& Draft::operator<<(Name name) {
  vm::Tokenizer tokens(name.text);
  const bool isWord = tokens.peek().kind == vm::TokenKind::word && tokens.peek().text == name.text;
  return isWord ? *this << name.text : *this << Quoted{name.text};
}

Draft& Draft::operator<<(const Place& place) {
  return *this << "x=\"" << place.x << "\" y=\"" << place.y << "\" height=\"" << place.height << "\" width=\"" << place.width << "\" ";
}

platform::Size Draft::sizeOf(std::string_view text, const MeasuredFont& font) const {
  long widest = 0;
  long lines = 0;
  for (std::size_t start = 0; start <= text.size(); lines++) {
    const std::size_t end = std::min(text.find('\r', start), text.size());
    std::string line(text.substr(start, end - start));
    std::erase(line, '\n');
    widest = std::max<long>(widest, font.font.getTextExtent(line).cx);
    start = end + 1;
  }

  // A heading whose lines end with LF alone is shown in as many lines.
  lines = std::max(lines, 1 + std::ranges::count(text, '\n'));
  return {style.unitsX(widest), style.unitsY(lines * font.lineHeight)};
}

int Draft::rowHeight() const { return style.unitsY(columnFont.lineHeight + cellPaddingPixels); }

int Draft::widthOf(const Field& field) const {
  const long characters = field.characters > 0 ? field.characters : unknownLength;
  const int natural = std::min(style.unitsX(std::min<long>(columnFont.averageWidth * characters, Scale::maxPixels)), style.maxColumnWidth);
  if (!areFieldsDescribed_) return field.width > 0 ? std::min(field.width, style.maxColumnWidth) : natural;

  // A criterion needs at least an inch.
  return std::max(field.width > 0 ? field.width : natural, style.isQuery ? style.unitsX(platform::screenDevice().logPixelsX) : 0);
}

std::string Draft::claimName(const std::string& name, NameOf what) { return names_.claim(name) ? name : names_.claimNumbered(name, what); }

void Draft::writeName(const Field& field, NameOf what, int pass) {
  const std::string name = generatedName(field.origin, what, style.rowsPerDetail == 1 ? 0 : pass + 1);
  if (names_.claim(name)) {
    *this << " name=" << name << " ";
  } else if (what == NameOf::heading && style.presentation != Presentation::crosstab) {
    *this << " name=" << names_.claimNumbered(name, what) << " ";
  }
}

void writeOpening(Draft& draft) {
  const Style& style = draft.style;
  draft << "release 8;\r\nvantile(units=" << style.units << " timer_interval=" << style.timerInterval << " color=" << style.color;
  draft << " processing=" << style.processing << " print.margin.bottom=" << style.printMarginBottom
        << " print.margin.left=" << style.printMarginLeft;
  draft << " print.margin.right=" << style.printMarginRight << " print.margin.top=" << style.printMarginTop;
  draft << " print.preview.buttons=" << YesNo{style.previewButtons} << " ";
  if (style.messageTitle) draft << " message.title=" << Quoted{*style.messageTitle};
  if (style.rowResize > 0) draft << " row.resize=" << style.rowResize << " ";
  if (style.presentation == Presentation::graph || style.presentation == Presentation::ole) draft << " print.orientation=1 ";

  if (style.processing == labelStyle) {
    writeLabelSettings(draft, style.label);
  } else if (style.processing == crosstabStyle && style.crosstab.dynamic) {
    draft << " crosstab.dynamic= yes";
  } else if (style.rowsPerDetail != 1) {
    draft << " rows_per_detail=" << style.rowsPerDetail;
  } else if (style.processing == richTextStyle) {
    writeRichTextSettings(draft, style.richText);
  }
  draft << ")";
}

void writeClosing(Draft& draft) {
  const Style& style = draft.style;
  draft << "\r\nhtmltable(border=\"" << style.htmlBorder << "\" cellpadding=\"" << style.cellPadding << "\" cellspacing=\""
        << style.cellSpacing;
  draft << "\" generatecss=\"" << YesNo{style.generatesCss} << "\" nowrap=\"" << YesNo{style.noWrap} << "\")";
}

}  // namespace vn::generator
