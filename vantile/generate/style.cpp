#include "vantile/generate/style.h"

#include <algorithm>
#include <climits>
#include <variant>

#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "platform/draw/device.h"
#include "platform/draw/lengthunits.h"
#include "vantile/syntax/wordchoices.h"

namespace vn::generator {
namespace {

using platform::LogFont;
using vm::TokenKind;

constexpr int pitchBits = 0x03;
constexpr int familyShift = 4;
constexpr int lastFamily = 5;

// These limits keep the generated text small and its coordinates within 32 bits.
constexpr int maxRepetitions = 100;
constexpr int maxDistance = 100000;
constexpr int maxFontHeight = 2000;
constexpr std::size_t maxFaceLength = 31;

struct InvalidStyle {};

// The variable to which a keyword assigns its value.
struct Keyword {
  std::string_view name;
  std::variant<int*, bool*, Distance*, std::string*, std::optional<std::string>*> variable;
};

int widestColumn(const Style& style) { return style.unitsX(platform::screenDevice().horzRes) * 3 / 4; }

Style firstDefaults(const VnInstance* source) {
  Style style;
  if (source) {
    style.units = source->units;
    style.color = source->color;
  }
  style.leftMargin = style.horizontalSpread = {style.unitsX(1)};
  style.headerTopMargin = style.headerBottomMargin = style.detailTopMargin = style.detailBottomMargin = {style.unitsY(1)};
  style.verticalSpread = {style.unitsY(15)};
  style.maxColumnWidth = widestColumn(style);

  constexpr int variableSwiss = 0x22;
  style.columns.font = style.texts.font = {.height = 13, .pitchAndFamily = variableSwiss, .faceName = "MS Sans Serif"};
  return style;
}

void applyLateDefaults(Style& style) {
  const auto unlessGiven = [](Distance& distance, int value) { distance.value = distance.isGiven ? distance.value : value; };
  const bool hasBorders =
      style.presentation == Presentation::tabular && style.processing == formStyle && (style.columns.border || style.texts.border);
  if (hasBorders || style.presentation == Presentation::group) {
    unlessGiven(style.horizontalSpread, style.unitsX(4));
    unlessGiven(style.leftMargin, style.horizontalSpread);
    for (Distance* margin : {&style.headerTopMargin, &style.headerBottomMargin, &style.detailTopMargin, &style.detailBottomMargin}) {
      unlessGiven(*margin, style.unitsY(4));
    }
  }
  if (style.presentation == Presentation::form) {
    unlessGiven(style.leftMargin, style.unitsX(8));
    unlessGiven(style.horizontalSpread, style.unitsX(8));
  }

  const platform::Device& screen = platform::screenDevice();
  for (int* margin : {&style.printMarginLeft, &style.printMarginRight}) *margin = *margin ? *margin : style.unitsX(screen.logPixelsX / 4);
  for (int* margin : {&style.printMarginTop, &style.printMarginBottom}) *margin = *margin ? *margin : style.unitsY(screen.logPixelsY / 4);
}

// Call this after the units have changed. The distances that were given are in the new units already.
void convertDefaultDistances(Style& style, const Scale& formerScale) {
  for (Distance* distance : {&style.leftMargin, &style.horizontalSpread}) {
    if (!distance->isGiven) distance->value = style.unitsX(formerScale.toPixelsX(distance->value));
  }
  for (Distance* distance :
       {&style.verticalSpread, &style.headerTopMargin, &style.headerBottomMargin, &style.detailTopMargin, &style.detailBottomMargin}) {
    if (!distance->isGiven) distance->value = style.unitsY(formerScale.toPixelsY(distance->value));
  }
}

// ---- The words of TYPE

void prepareGrid(Style& style) {
  style.leftMargin.value = style.horizontalSpread.value = style.unitsX(3);
  for (Distance* margin : {&style.headerTopMargin, &style.headerBottomMargin, &style.detailTopMargin, &style.detailBottomMargin}) {
    margin->value = style.unitsY(2);
  }
}

void prepareQuery(Style& style) {
  prepareGrid(style);
  style.isQuery = true;
}

void prepareOpaqueFields(Style& style) {
  style.textAlignment = rightAligned;
  style.horizontalSpread.value = style.unitsX(6);
  for (Look* look : {&style.texts, &style.columns}) {
    look->backgroundMode = 0;
    look->backgroundColor = defaultBackgroundColor;
  }
}

void prepareForm(Style& style) {
  prepareOpaqueFields(style);
  style.columns.border = 1;
  style.focusRectangle = false;
}

void prepareLabel(Style& style) {
  style.units = inchUnits;
  prepareOpaqueFields(style);
  style.columns.border = 0;
}

struct TypeWord {
  std::string_view word;
  Presentation presentation;
  int processing;
  void (*prepare)(Style&) = nullptr;
};

constexpr TypeWord typeWords[] = {
    {"tabular", Presentation::tabular, formStyle, [](Style& style) { style.focusRectangle = true; }},
    {"spreadsheet", Presentation::tabular, gridStyle, prepareGrid},
    {"grid", Presentation::tabular, gridStyle, prepareGrid},
    {"query", Presentation::tabular, gridStyle, prepareQuery},
    {"richtext", Presentation::richText, richTextStyle},
    {"form", Presentation::form, formStyle, prepareForm},
    {"graph", Presentation::graph, graphStyle},
    {"ole", Presentation::ole, oleStyle},
    {"group", Presentation::group, formStyle},
    {"label", Presentation::label, labelStyle, prepareLabel},
    {"crosstab", Presentation::crosstab, crosstabStyle},
    {"nested", Presentation::nested, compositeStyle},
};

// Every function throws InvalidStyle at the first error.
class StyleParser {
 public:
  StyleParser(std::string_view text, Style& style, const VnInstance* source) : tokens_(text), style_(style), source_(source) {}

  void parseClauses() {
    using Clause = void (StyleParser::*)();
    constexpr WordChoice<Clause> clauses[] = {
        {"style", &StyleParser::parseStyleClause},       {"column", &StyleParser::parseColumnClause},
        {"text", &StyleParser::parseTextClause},         {"vantile", &StyleParser::parseVantileClause},
        {"crosstab", &StyleParser::parseCrosstabClause}, {"group", &StyleParser::parseGroupClause},
        {"title", &StyleParser::parseTitleClause},       {"htmltable", &StyleParser::parseHtmlClause},
    };
    while (hasWord()) {
      Clause clause = nullptr;
      require(parseChoice(tokens_, clauses, clause) && tokens_.take(TokenKind::openParen));
      (this->*clause)();
      require(tokens_.take(TokenKind::closeParen).has_value());
    }
  }

 private:
  static void require(bool holds) {
    if (!holds) throw InvalidStyle{};
  }

  bool hasWord() { return tokens_.peek().kind == TokenKind::word; }

  // Consumes "name=" if the next word is `name`.
  bool takeKeyword(std::string_view name) {
    if (!tokens_.take(TokenKind::word, name)) return false;
    require(tokens_.take(TokenKind::symbol, "="));
    return true;
  }

  std::string takeText(TokenKind kind) {
    const std::optional<vm::Token> token = tokens_.take(kind);
    require(token.has_value());
    return std::string(token->text);
  }

  int takeNumber(int limit = INT_MAX) {
    const bool isEnclosed = tokens_.take(TokenKind::openParen).has_value();
    const std::optional<double> number = tokens_.takeSignedInteger();
    require(number.has_value());
    if (isEnclosed) tokens_.take(TokenKind::closeParen);
    return int(std::clamp<double>(*number, -limit, limit));
  }

  void takeValue(int* variable) { *variable = takeNumber(); }
  void takeValue(bool* variable) { require(parseChoice(tokens_, booleanWords, *variable)); }
  void takeValue(Distance* variable) { *variable = {takeNumber(maxDistance), true}; }
  void takeValue(std::string* variable) { *variable = takeText(TokenKind::string); }
  void takeValue(std::optional<std::string>* variable) { *variable = takeText(TokenKind::string); }

  void parseAssignment(std::initializer_list<Keyword> keywords) {
    const auto keyword = std::ranges::find_if(keywords, [&](const Keyword& candidate) { return takeKeyword(candidate.name); });
    require(keyword != keywords.end());
    std::visit([&](auto* variable) { takeValue(variable); }, keyword->variable);
  }

  void parseType() {
    const auto type =
        std::ranges::find_if(typeWords, [&](const TypeWord& candidate) { return tokens_.take(TokenKind::word, candidate.word); });
    require(type != std::end(typeWords));

    // Naming the type again changes nothing, except among the tabular ones.
    if (type->presentation == style_.presentation && type->presentation != Presentation::tabular) return;
    style_.presentation = type->presentation;
    style_.processing = type->processing;
    if (type->prepare) type->prepare(style_);
  }

  void parseStyleClause() {
    while (hasWord()) {
      if (takeKeyword("type")) {
        parseType();
      } else if (takeKeyword("report")) {
        takeValue(&style_.isReport);
        if (style_.isReport) style_.autoHScroll = false;
      } else {
        parseAssignment({
            {"table_qualify_names", &style_.qualifiesNames},
            {"horizontal_spread", &style_.horizontalSpread},
            {"vertical_spread", &style_.verticalSpread},
            {"vertical_size", &style_.verticalSize},
            {"left_margin", &style_.leftMargin},
            {"header_top_margin", &style_.headerTopMargin},
            {"header_bottom_margin", &style_.headerBottomMargin},
            {"detail_top_margin", &style_.detailTopMargin},
            {"detail_bottom_margin", &style_.detailBottomMargin},
            {"headers", &style_.headerBands},
        });
      }
    }
    require(style_.headerBands <= maxRepetitions);
  }

  // Returns false if the next word is no keyword of a font.
  bool parseFontKeyword(LogFont& font) {
    constexpr WordChoice<std::uint8_t LogFont::*> bytes[] = {{"font.italic", &LogFont::italic},
                                                             {"font.underline", &LogFont::underline},
                                                             {"font.strikethrough", &LogFont::strikeOut},
                                                             {"font.charset", &LogFont::charSet}};
    const auto byte = std::ranges::find_if(bytes, [&](const auto& candidate) { return takeKeyword(candidate.word); });
    if (byte != std::end(bytes)) {
      font.*byte->value = std::uint8_t(takeNumber());
    } else if (takeKeyword("font.height")) {
      const int height = takeNumber(maxFontHeight);
      font.height = height < 0 ? fontHeightOfPoints(-height) : style_.scale().toPixelsY(height);
    } else if (takeKeyword("font.width")) {
      font.width = takeNumber(maxFontHeight);
    } else if (takeKeyword("font.weight")) {
      font.weight = takeNumber();
    } else if (takeKeyword("font.pitch")) {
      setPitch(font, takeNumber());
    } else if (takeKeyword("font.family")) {
      setFamily(font, takeNumber());
    } else if (takeKeyword("font.face")) {
      font.faceName = takeText(TokenKind::string).substr(0, maxFaceLength);
    } else {
      return false;
    }
    return true;
  }

  // The keywords of a font replace the whole font, so that whatever they leave out is 0.
  void parseLook(Look& look, std::initializer_list<Keyword> others) {
    LogFont font{.weight = 0};
    while (hasWord()) {
      if (parseFontKeyword(font)) {
        look.font = font;
      } else {
        parseAssignment(others);
      }
    }
  }

  void parseColumnClause() {
    Look& look = style_.columns;
    parseLook(look, {
                        {"border", &look.border},
                        {"color", &look.color},
                        {"background.color", &look.backgroundColor},
                        {"background.mode", &look.backgroundMode},
                        {"edit.autoselect", &style_.autoSelect},
                        {"edit.autohscroll", &style_.autoHScroll},
                        {"edit.autovscroll", &style_.autoVScroll},
                        {"edit.focusrectangle", &style_.focusRectangle},
                        {"edit.nilisnull", &style_.nilIsNull},
                    });
  }

  void parseTextClause() {
    Look& look = style_.texts;
    parseLook(look, {
                        {"border", &look.border},
                        {"color", &look.color},
                        {"background.color", &look.backgroundColor},
                        {"background.mode", &look.backgroundMode},
                        {"alignment", &style_.textAlignment},
                    });
  }

  // An unknown shape changes nothing.
  void parseLabelShape() {
    constexpr WordChoice<std::string_view> shapes[] = {
        {"oval", "oval"}, {"ellipse", "oval"}, {"rectangle", "rectangle"}, {"roundrectangle", "roundrectangle"}};
    std::string_view shape;
    if (parseChoice(tokens_, shapes, shape)) {
      style_.label.shape = shape;
    } else {
      takeText(TokenKind::word);
    }
  }

  void parseVantileKeyword(RichTextSettings& richText) {
    if (takeKeyword("label.shape")) return parseLabelShape();

    LabelSettings& label = style_.label;
    parseAssignment({
        {"units", &style_.units},
        {"color", &style_.color},
        {"processing", &style_.processing},
        {"rows_per_detail", &style_.rowsPerDetail},
        {"row.resize", &style_.rowResize},
        {"timer_interval", &style_.timerInterval},
        {"message.title", &style_.messageTitle},
        {"crosstab.dynamic", &style_.crosstab.dynamic},
        {"print.margin.left", &style_.printMarginLeft},
        {"print.margin.right", &style_.printMarginRight},
        {"print.margin.top", &style_.printMarginTop},
        {"print.margin.bottom", &style_.printMarginBottom},
        {"print.preview.buttons", &style_.previewButtons},
        {"label.name", &label.name},
        {"label.width", &label.width},
        {"label.height", &label.height},
        {"label.columns", &label.columns},
        {"label.columns.spacing", &label.columnSpacing},
        {"label.rows", &label.rows},
        {"label.rows.spacing", &label.rowSpacing},
        {"label.topdown", &label.topDown},
        {"label.sheet", &label.sheet},
        {"label.ellipse_height", &label.ellipseHeight},
        {"label.ellipse_width", &label.ellipseWidth},
        {"richtext.headerfooter", &richText.headerFooter},
        {"richtext.backcolor", &richText.backColor},
        {"richtext.initialfile", &richText.initialFile},
        {"richtext.inputfieldbackcolor", &richText.inputFieldBackColor},
        {"richtext.inputfieldsvisible", &richText.inputFieldsVisible},
        {"richtext.inputfieldnamesvisible", &richText.inputFieldNamesVisible},
        {"richtext.wordwrap", &richText.wordWrap},
        {"richtext.popmenu", &richText.popMenu},
        {"richtext.pictureframe", &richText.pictureFrame},
        {"richtext.readonly", &richText.displayOnly},
        {"richtext.displayonly", &richText.displayOnly},
        {"richtext.returnsvisible", &richText.returnsVisible},
        {"richtext.rulerbar", &richText.rulerBar},
        {"richtext.spacesvisible", &richText.spacesVisible},
        {"richtext.tabbar", &richText.tabBar},
        {"richtext.tabsvisible", &richText.tabsVisible},
        {"richtext.toolbar", &richText.toolBar},
    });
  }

  // The clause starts from its own defaults, so it resets the units and some other settings that it does not give.
  void parseVantileClause() {
    const Scale formerScale = style_.scale();
    style_.units = hostUnits;
    style_.color = source_ ? source_->color : defaultBackgroundColor;
    style_.timerInterval = 0;
    style_.rowResize = 0;
    RichTextSettings richText{.headerFooter = false, .wordWrap = false, .popMenu = false, .inputFieldsVisible = true};

    while (hasWord()) parseVantileKeyword(richText);
    require(style_.units >= hostUnits && style_.units <= centimetreUnits && style_.rowsPerDetail >= 1 &&
            style_.rowsPerDetail <= maxRepetitions);
    if (style_.units != formerScale.units) convertDefaultDistances(style_, formerScale);
    style_.maxColumnWidth = widestColumn(style_);
    if (style_.processing == richTextStyle) style_.richText = richText;
  }

  void parseComputations() {
    std::vector<std::string>& names = style_.crosstab.computations;
    names.clear();
    for (auto name = tokens_.take(TokenKind::string); name && !name->text.empty(); name = tokens_.take(TokenKind::string))
      names.emplace_back(name->text);
  }

  void parseCrosstabClause() {
    CrosstabSettings& crosstab = style_.crosstab;
    while (hasWord()) {
      if (takeKeyword("computations")) {
        parseComputations();
      } else {
        parseAssignment({
            {"columns", &crosstab.columns},
            {"rows", &crosstab.rows},
            {"values", &crosstab.values},
            {"sourcenames", &crosstab.sourceNames},
            {"crosstabonly", &crosstab.crosstabOnly},
            {"numrows", &crosstab.rowCount},
            {"numcolumns", &crosstab.columnCount},
            {"numvalues", &crosstab.valueCount},
        });
      }
    }
  }

  void parseGroupClause() {
    while (tokens_.peek().kind != TokenKind::closeParen) {
      if (tokens_.take(TokenKind::word, "newpage")) {
        style_.newPage = true;
      } else if (tokens_.take(TokenKind::word, "resetpagecount")) {
        style_.resetPageCount = true;
      } else {
        style_.groupColumns.push_back(takeNumber());
      }
    }
  }

  void parseTitleClause() { takeValue(&style_.title); }

  void parseHtmlClause() {
    while (hasWord()) {
      parseAssignment({
          {"border", &style_.htmlBorder},
          {"cellpadding", &style_.cellPadding},
          {"cellspacing", &style_.cellSpacing},
          {"generatecss", &style_.generatesCss},
          {"nowrap", &style_.noWrap},
      });
    }
  }

  vm::Tokenizer tokens_;
  Style& style_;
  const VnInstance* source_;
};

}  // namespace

Scale Style::scale() const {
  return {.units = units, .screenDpiX = platform::screenDevice().logPixelsX, .screenDpiY = platform::screenDevice().logPixelsY};
}

std::optional<Style> parseStyle(std::string_view text, const VnInstance* source) {
  Style style = firstDefaults(source);
  if (text.empty()) return style;

  try {
    StyleParser(text, style, source).parseClauses();
  } catch (const InvalidStyle&) {
    return std::nullopt;
  }
  if (style.presentation == Presentation::group && style.groupColumns.empty()) style.presentation = Presentation::tabular;
  applyLateDefaults(style);
  return style;
}

int fontHeightOfPoints(int points) { return -platform::mulDiv(points, platform::screenDevice().logPixelsY, platform::pointsPerInch); }

int pixelsOfStoredHeight(int height) { return platform::Font().getTextMetrics().height * height / 64; }

void setPitch(LogFont& font, int pitch) { font.pitchAndFamily = std::uint8_t((font.pitchAndFamily & ~pitchBits) | (pitch & pitchBits)); }

void setFamily(LogFont& font, int family) {
  if (family >= 1 && family <= lastFamily) font.pitchAndFamily = std::uint8_t((font.pitchAndFamily & pitchBits) | family << familyShift);
}

}  // namespace vn::generator
