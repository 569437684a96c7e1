// The Text page: the font, colors, alignment, rotation, expression and display format of one text of the graph at a time, with a sample.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "hostapi/lists/stylelists.h"
#include "mbcs/mbcs.h"
#include "platform/draw/lengthunits.h"
#include "vantile/dialogs/expression.h"
#include "vantile/expr/expression.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/scene/text.h"
#include "vantile/host/graph/anchor.h"
#include "vantile/host/graph/pages/formatlibrary.h"
#include "vantile/host/graph/pages/names.h"
#include "vantile/host/graph/pages/page.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/entervantile.h"

namespace vn::graph {

using namespace platform;

namespace {

constexpr int textPageHelpId = 312;

constexpr Message automaticAlignmentName{1005};
constexpr Message expressionDialogTitle{1013};
constexpr Message missingLibraryMessage{1014};
constexpr Message invalidExpressionMessage{1207};

enum TextPageControl {
  formatsButton = 1902,
  textColorList = 1910,
  backgroundColorList = 1911,
  alignmentList = 1912,
  rotationList = 1913,
  autoSizeCheck = 1914,
  formatList = 1915,
  sampleControl = 1916,
  expressionEdit = 1919,
  moreButton = 1920,
  textObjectList = 1921,
  faceList = 1923,
  fontStyleList = 1924,
  heightList = 1925,
  heightLabel = 1928,
  underlineCheck = 1929,
};

std::string defaultFormatOf(int dataType) { return std::string(dataType == BGR_DATA_TIME ? timeFormat : generalFormat); }

class TextPage : public Page {
 public:
  TextPage(Dialog dialog, const PageParameter& parameter) : Page(dialog, parameter, textPageHelpId), textObject_(parameter.subject) {}

 private:
  void start() override;
  void refresh() override;
  void onCommand(int id, int code) override;
  bool onMessage(unsigned message, Param wParam, Param lParam) override;

  // The expression is stored as it is typed, and checked only when the user is done with the text object.
  bool storeEdit(int) override { return true; }
  std::optional<int> storeAll() override;
  void applyTo(Graph& target) const override { target.texts = graph().texts; }
  void paintPreview(Dc& dc, const Rect& area) override;

  // Only titles can be aligned; the graph places all other texts itself.
  bool isTitle() const { return textObject_ <= BGR_TEXT_VALUE_TITLE; }

  const TextFormat& text() const { return graph().texts[textObject_]; }
  TextFormat& changeText() const { return change().texts[textObject_]; }

  void showFont() const;
  void showHeight() const;
  void showPlacement() const;
  void showFormats() const;
  std::optional<int> updateSample();

  void onTextObjectChosen();
  void onItemChosen(int id);
  void onAutoSizeClicked();
  void storeHeight();
  void storeFormat();
  void storeExpression(const std::string& expression);
  bool expressionCompiles() const;
  bool acceptExpression();
  void runExpressionDialog();
  void runFormatDialog();

  int textObject_;

  // The expression and the format as they were when the user last finished editing them.
  std::string acceptedExpression_;
  std::string acceptedFormat_;

  // The BgrDataType of the latest expression that compiled.
  int dataType_ = BGR_DATA_TEXT;
  vm::FormattedValue sample_{};
};

void TextPage::start() {
  usePreview(sampleControl);
  vm::fillFontList(control(faceList));
  vm::fillFontSizeList(control(heightList));
  vm::fillColorList(control(textColorList), vm::ColorChoices::text);
  vm::fillColorList(control(backgroundColorList), vm::ColorChoices::background);
}

void TextPage::refresh() {
  // The automatic heights are to be those of the real graph, not those of the small preview.
  session->workingCopy->resize(session->graphSize);

  const Choices textObjects = textObjectChoices(graph());
  if (!std::ranges::count(textObjects.codes, textObject_)) textObject_ = BGR_TEXT_TITLE;
  showChoices(control(textObjectList), textObjects, textObject_);
  showFont();
  showPlacement();

  acceptedExpression_ = text().expression;
  acceptedFormat_ = text().displayFormat;
  dialog.setDlgItemText(expressionEdit, text().expression);
  dataType_ = updateSample().value_or(BGR_DATA_TEXT);
  showFormats();
}

void TextPage::showFont() const {
  vm::selectFontFace(control(faceList), text().font.faceName);
  showChoices(control(fontStyleList), fontStyleChoices(), fontStyleOf(text().font));
  dialog.checkDlgButton(underlineCheck, text().font.underline ? BST_CHECKED : BST_UNCHECKED);
  dialog.checkDlgButton(autoSizeCheck, text().autoSize ? BST_CHECKED : BST_UNCHECKED);
  showHeight();
  vm::selectColor(control(textColorList), text().ink.color);
  vm::selectColor(control(backgroundColorList), text().ink.background);
}

void TextPage::showHeight() const {
  const std::string points = std::to_string(std::labs(mulDiv(text().font.height, pointsPerInch, screenDevice().logPixelsY)));
  const Window list = control(heightList);
  list.sendMessage(CB_SETCURSEL, list.sendMessage(CB_FINDSTRINGEXACT, CB_ERR, param(points.c_str())));
  list.setWindowText(points);
  for (const int id : {heightList, heightLabel}) control(id).enableWindow(!text().autoSize);
}

void TextPage::showPlacement() const {
  const Window alignments = control(alignmentList);
  if (isTitle()) {
    showChoices(alignments, alignmentChoices(), text().alignment);
  } else {
    alignments.sendMessage(CB_RESETCONTENT);
    alignments.sendMessage(CB_SETCURSEL, alignments.sendMessage(CB_ADDSTRING, 0, param(message(automaticAlignmentName).c_str())));
  }
  alignments.enableWindow(isTitle());

  showChoices(control(rotationList), rotationChoices(), rotationOfAngle(text().font.escapement));
  control(rotationList).enableWindow(textObject_ != BGR_TEXT_TITLE && textObject_ != BGR_TEXT_LEGEND);
}

void TextPage::showFormats() const {
  const Window list = control(formatList);
  list.sendMessage(CB_RESETCONTENT);
  FormatLibrary(applicationContext()).addFormats(dialog, list, dataType_);
  if (list.sendMessage(CB_GETCOUNT) == 0) list.sendMessage(CB_ADDSTRING, 0, param(defaultFormatOf(dataType_).c_str()));
  list.setWindowText(text().displayFormat);
}

// Evaluates the text for the first item of the first series. Returns the BgrDataType of the expression if it compiles.
std::optional<int> TextPage::updateSample() {
  // The expression may call the application, which can reach the working copy.
  const Graph snapshot = graph();
  Labels labels(snapshot, session->workingCopy->host());
  sample_ = labels.text(textObject_, {.series = 1, .item = 1});
  repaintPreview();
  return labels.dataTypeOf(textObject_);
}

void TextPage::paintPreview(Dc& dc, const Rect& area) {
  constexpr int margin = 5;
  dc.fillRect(area, isTransparent(text().ink.background) ? ltGrayBrush : Brush(paintColor(text().ink.background)));
  dc.frameRect(area, getSysColor(COLOR_BTNSHADOW));

  TextFormat shown = text();
  if (!isTitle()) shown.alignment = BGR_ALIGN_CENTER;
  const TextStyle style(shown);
  const Rect inside = area.inflateRect(-margin, -margin);
  dc.intersectClipRect(inside);
  style.draw(dc, style.anchorIn(inside, sample_.text), sample_);
}

void TextPage::onCommand(int id, int code) {
  const bool isChoice = code == CBN_SELCHANGE;
  switch (id) {
    case expressionEdit:
      return storeExpression(dialog.getDlgItemText(id));
    case moreButton:
      return runExpressionDialog();
    case formatsButton:
      return runFormatDialog();
    case autoSizeCheck:
      return onAutoSizeClicked();
    case underlineCheck:
      changeText().font.underline = dialog.isDlgButtonChecked(id) == BST_CHECKED;
      return;
    case heightList:
      if (isChoice || code == CBN_EDITCHANGE) storeHeight();
      return;
    case formatList:
      if (isChoice || code == CBN_EDITCHANGE) storeFormat();
      return;
    case textObjectList:
      if (code == LBN_SELCHANGE) onTextObjectChosen();
      return;
    default:
      if (isChoice) onItemChosen(id);
  }
}

void TextPage::onTextObjectChosen() {
  const int chosen = chosenCode(control(textObjectList)).value_or(textObject_);
  if (const std::optional<int> refused = storeAll()) {
    showChoices(control(textObjectList), textObjectChoices(graph()), textObject_);
    return refuse(*refused);
  }
  textObject_ = chosen;
  refresh();
}

void TextPage::onItemChosen(int id) {
  const Window list = control(id);
  const std::optional<int> chosen = chosenCode(list);
  if (!chosen) return;

  if (id == faceList) changeText().font.faceName = list.getWindowText();
  if (id == fontStyleList) setFontStyle(changeText().font, *chosen);
  if (id == alignmentList) changeText().alignment = *chosen;
  if (id == rotationList) changeText().font.escapement = angleOfRotation(*chosen);
  if (id == textColorList) changeText().ink.color = vm::selectedColor(list);
  if (id == backgroundColorList) changeText().ink.background = vm::selectedColor(list);
}

// Without the automatic size, the text gets the height that the list shows.
void TextPage::onAutoSizeClicked() {
  changeText().autoSize = dialog.isDlgButtonChecked(autoSizeCheck);
  setAutomaticFontHeights(change(), session->graphSize);
  showHeight();
  storeHeight();
}

void TextPage::storeHeight() {
  const unsigned points = dialog.getDlgItemInt(heightList).value_or(0);
  if (points != 0 && !text().autoSize) changeText().font.height = -mulDiv(int(points), screenDevice().logPixelsY, pointsPerInch);
}

// While the typed format is invalid, the text has the one that it had before.
void TextPage::storeFormat() {
  const std::string typed = dialog.getDlgItemText(formatList);
  changeText().displayFormat = compileDisplayFormat(typed, dataType_) ? typed : acceptedFormat_;
  updateSample();
}

// An expression of another type gets the default format, unless the list offers the present one for that type too.
void TextPage::storeExpression(const std::string& expression) {
  changeText().expression = expression;
  const int dataType = updateSample().value_or(dataType_);
  if (dataType == dataType_) return;

  dataType_ = dataType;
  showFormats();
  if (control(formatList).sendMessage(CB_FINDSTRINGEXACT, CB_ERR, param(text().displayFormat.c_str())) != CB_ERR) return;
  acceptedFormat_ = defaultFormatOf(dataType_);
  dialog.setDlgItemText(formatList, acceptedFormat_);
  storeFormat();
}

// The expression may use only the facts that suit its text object.
bool TextPage::expressionCompiles() const {
  const std::unique_ptr<VnInstance> anchor = compileSyntax(anchorSyntax(graph(), textObject_), session->workingCopy->host()).vantile;
  return anchor && computedFieldExpression(*anchor, mbcs::lower(anchorFieldName(textObject_)));
}

// What is no expression is taken as a literal text, if it can stand between quotes.
bool TextPage::acceptExpression() {
  const std::string typed = text().expression;
  if (typed == acceptedExpression_ || expressionCompiles()) return true;

  const std::string literal = '"' + typed + '"';
  changeText().expression = literal;
  if (!expressionCompiles()) {
    changeText().expression = typed;
    showMessage(message(invalidExpressionMessage, {typed}));
    return false;
  }
  dialog.setDlgItemText(expressionEdit, literal);
  storeExpression(literal);
  return true;
}

std::optional<int> TextPage::storeAll() {
  if (!acceptExpression()) return expressionEdit;

  acceptedExpression_ = text().expression;
  acceptedFormat_ = text().displayFormat;
  dialog.setDlgItemText(formatList, acceptedFormat_);
  showHeight();
  return std::nullopt;
}

void TextPage::runExpressionDialog() {
  const Window anchor = createAnchorWindow(graph(), textObject_, session->workingCopy->host());
  std::optional<std::string> edited;
  enterVantile(anchor, [&](VnInstance& vantile) {
    vantile.messageTitle = message(expressionDialogTitle, {dialog.getWindowText()});
    edited = editExpression(vantile, topLevelOf(dialog), text().expression);
  });
  anchor.destroyWindow();
  if (!edited) return;

  dialog.setDlgItemText(expressionEdit, *edited);
  storeExpression(*edited);
}

void TextPage::runFormatDialog() {
  const FormatLibrary library(applicationContext());
  if (!library.isInstalled()) return showMessage(message(missingLibraryMessage, {FormatLibrary::fileName}), libraryMessageCaption);

  if (const std::optional<std::string> edited = library.editFormat(topLevelOf(dialog), dialog.getDlgItemText(formatList), dataType_)) {
    dialog.setDlgItemText(formatList, *edited);
    storeFormat();
  }
}

bool TextPage::onMessage(unsigned message, Param wParam, Param lParam) {
  if (message != WM_DRAWITEM) return false;
  (wParam == faceList ? vm::drawFontItem : vm::drawColorItem)(object<const DrawItem>(lParam));
  return true;
}

}  // namespace

std::shared_ptr<Page> createTextPage(Dialog dialog, const PageParameter& parameter) {
  return std::make_shared<TextPage>(dialog, parameter);
}

}  // namespace vn::graph
