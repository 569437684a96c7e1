// The property sheets of an input field and of a computed field.
#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/controls/messagebox.h"
#include "platform/support/cstring.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/commands/sheets/sheet.h"
#include "richtext/control/commands/sheets/sheets.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/designer.h"

namespace richtext::control {
namespace {

using namespace platform;

// The items that both pages have. The flags for which there is no item stay as they are.
class FieldPage : public ControlPage {
 protected:
  enum ItemId {
    fixedSizeId = 2003,
    widthId,
    widthLabelId,
    alignmentId,
    alignmentLabelId,
    multiLineId = 2009,
    nameId,
    valueId,
    expressionId = RTC_EXPRESSION_EDIT,
    moreId,
    verifyId = 2025,
  };

  FieldPage(PropertySheetRun& run, Ids ids, FieldSettings settings) : ControlPage(run, ids), field(std::move(settings)) {}

  void fill() override {
    dialog.setDlgItemText(nameId, field.name);
    if (!designerOf(control)) dialog.setDlgItemText(valueId, Fields(control.engine).value(field.name));
    dialog.checkDlgButton(multiLineId, (field.flags & multiLine) != 0);
    dialog.checkDlgButton(fixedSizeId, (field.flags & fixedWidth) != 0);

    showLength(widthId, field.width);
    addChoice(alignmentId, loadText(rightChoice));
    addChoice(alignmentId, loadText(leftChoice));
    select(alignmentId, field.flags & alignsRight ? rightIndex : leftIndex);
    showFixedSizeItems();
  }

  bool read() override {
    setFlag(multiLine, isChecked(multiLineId));
    setFlag(fixedWidth, isChecked(fixedSizeId));
    setFlag(alignsRight, selection(alignmentId) == rightIndex);
    field.width = std::clamp<int>(lengthIn(widthId), 0, std::numeric_limits<std::int16_t>::max());
    return true;
  }

  void command(int id, int) override {
    if (id == fixedSizeId) showFixedSizeItems();
  }

  FieldSettings field;

 private:
  enum AlignmentIndex { rightIndex, leftIndex };

  void setFlag(FieldFlag flag, bool isSet) { field.flags = isSet ? field.flags | flag : field.flags & ~flag; }

  void showFixedSizeItems() const {
    for (const ItemId id : {widthId, widthLabelId, alignmentId, alignmentLabelId}) showItem(id, isChecked(fixedSizeId));
  }
};

class InputFieldPage : public FieldPage {
 public:
  InputFieldPage(PropertySheetRun& run, FieldSettings settings) : FieldPage(run, {.dialog = 1003, .help = 249}, std::move(settings)) {}

  // The edit shows the value in its display format, so storing an untouched text could change the column.
  void update() override {
    store.setField(field);
    if (designerOf(control)) Fields(control.engine).setValue(field.name, "??");
    if (std::exchange(shownValue_, value_) != value_) storeValue();
  }

 private:
  void fill() override {
    FieldPage::fill();
    item(valueId).enableWindow(field.flags & editable && !control.isDisplayOnly && !designerOf(control));
    shownValue_ = value_ = dialog.getDlgItemText(valueId);
  }

  bool read() override {
    value_ = dialog.getDlgItemText(valueId);
    return FieldPage::read();
  }

  // In a Vantile the field then shows what the row holds, which is the old value if the text did not convert.
  void storeValue() {
    const Fields fields(control.engine);
    fields.setValue(field.name, value_);
    const std::optional<int> id = fields.find(field.name);
    if (!id || !control.inVantile) return;

    control.window.sendMessage(RTCM_STOREFIELD, *id, pack(value_.c_str()));
    if (const std::shared_ptr<BoundRows> rows = control.rows; rows && rows->columnOf(field.name)) rows->showCurrentRow();
  }

  std::string value_;
  std::string shownValue_;
};

class ComputePage : public FieldPage {
 public:
  // `format` may be null.
  ComputePage(PropertySheetRun& run, FieldSettings settings, RtcFormatPageData* format)
      : FieldPage(run, {.dialog = 1004, .help = 248}, std::move(settings)), format_(format), isNew_(field.name.empty()) {}

  // Once a new field has been added, applying again changes it.
  void update() override {
    store.setField(field);
    isNew_ = false;
    item(nameId).enableWindow(false);
  }

 private:
  void fill() override {
    FieldPage::fill();
    dialog.setDlgItemText(expressionId, *field.expression);

    const bool isDesigning = designerOf(control) != nullptr;
    item(nameId).enableWindow(isDesigning && isNew_);
    for (const ItemId id : {expressionId, moreId, verifyId}) item(id).enableWindow(isDesigning);
  }

  void command(int id, int code) override {
    FieldPage::command(id, code);
    const Designer* const designer = designerOf(control);
    if (designer && id == verifyId) dialog.setResult(designer->verifyExpression(dialog.id(), /*onRequest=*/1));
    if (designer && id == moreId) editExpression(*designer);
  }

  void editExpression(const Designer& designer) {
    const std::string expression = dialog.getDlgItemText(expressionId);
    const char* const edited = designer.editExpression(sheetWindow().id(), expression.c_str(), field.name.c_str());
    dialog.setDlgItemText(expressionId, textOrEmpty(edited));
    if (edited) markChanged();
  }

  bool read() override {
    FieldPage::read();
    const Designer* const designer = designerOf(control);
    if (!designer) return true;
    if ((isNew_ && !readName(*designer)) || !readExpression(*designer)) return false;

    markDesignChanged(control);
    return true;
  }

  bool readName(const Designer& designer) {
    const std::string name = mbcs::lower(dialog.getDlgItemText(nameId));
    if (name.find_first_not_of(" \t\n") == std::string::npos) return refuse(missingNameMessage);
    if (!designer.verifyComputeName(name.c_str())) return refuse(unusableNameMessage);

    field.name = name;

    // The Format page must not keep the address of the previous name, even if the expression is refused.
    if (format_) format_->name = field.name.c_str();
    return true;
  }

  // The design library reports an invalid expression itself.
  bool readExpression(const Designer& designer) {
    const int type = designer.verifyExpression(dialog.id(), /*onRequest=*/0);
    if (!type) return false;

    field.expressionType = type;
    field.expression = dialog.getDlgItemText(expressionId);
    if (!format_) return true;

    format_->name = field.name.c_str();
    format_->expression = field.expression->c_str();
    format_->expressionType = std::int16_t(type);
    return true;
  }

  bool refuse(SheetText message) const {
    if (control.exists()) messageBox(sheetWindow(), loadText(message), textOrEmpty(control.design->title), MB_ICONEXCLAMATION);
    return false;
  }

  RtcFormatPageData* format_;
  bool isNew_;
};

RtcSheetPage formatPageOf(Control& control, const FieldSettings& field) {
  RtcSheetPage page{};
  if (const Designer* const designer = designerOf(control))
    designer->formatPage(field.name.empty() ? nullptr : field.name.c_str(), &page, /*isColumn=*/!field.expression);
  return page;
}

RtcSheetPage validationPageOf(Control& control, const FieldSettings& field) {
  RtcSheetPage page{};
  if (const Designer* const designer = designerOf(control); designer && !control.design->omitsValidation)
    designer->validationPage(field.name.c_str(), &page);
  return page;
}

bool showInputFieldSheet(PropertySheetRun& run, const FieldSettings& field) {
  InputFieldPage fieldPage(run, field);
  vm::FontPage fontPage = run.makeFontPage(Backdrop::fields);
  run.add(fieldPage);
  run.addHostPage(fontPage, fontTitle);
  run.addDesignPage(validationPageOf(run.control, field));
  run.addDesignPage(formatPageOf(run.control, field));

  const bool wasApplied = run.show(inputFieldCaption);
  if (wasApplied) markDesignChanged(run.control);
  return wasApplied;
}

bool showComputeSheet(PropertySheetRun& run, const FieldSettings& field) {
  const RtcSheetPage formatPage = formatPageOf(run.control, field);
  ComputePage computePage(run, field, static_cast<RtcFormatPageData*>(formatPage.data));
  vm::FontPage fontPage = run.makeFontPage(Backdrop::fields);
  run.add(computePage);
  run.addHostPage(fontPage, fontTitle);
  run.addDesignPage(formatPage);
  return run.show(computeCaption);
}

}  // namespace

bool showFieldSheet(Control& control, const std::string& name) {
  PropertySheetRun run(control, PropertySheetRun::Subject::content);
  const FieldSettings field = run.store->field(name);
  return field.expression ? showComputeSheet(run, field) : showInputFieldSheet(run, field);
}

bool showNewComputeSheet(Control& control) {
  PropertySheetRun run(control, PropertySheetRun::Subject::content);
  return showComputeSheet(run, {.flags = visible | editable, .expression = ""});
}

}  // namespace richtext::control
