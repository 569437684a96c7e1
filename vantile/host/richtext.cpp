// The services that the rich text control calls when it is the window of a Vantile or shares one's rows. kqrtc80.h describes them.
#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/text.h"
#include "include/kqrtc80.h"
#include "platform/support/cstring.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/units.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/typedtext.h"
#include "vantile/window/embedded/controllink.h"
#include "vantile/window/embedded/documentwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowowner.h"

using namespace vn;

namespace {

using NotificationSlots = std::array<NotificationArg, RTC_EVENT_ARGUMENTS>;

struct ControlServices {
  NotificationSlots slots{};

  // The strings that were returned last.
  std::string columnFormat{};
  std::string computeFormat{};
  std::string computedText{};
  std::string itemText{};
  FormattedText::Kind returnedKind{};
  platform::Printer printer{};
};

ControlServices& servicesOf(VnInstance& vantile) { return vantile.state.get<ControlServices>(); }

// Calls `function` with the window's Vantile. The result is 0 or null if there is none, or if it is destroyed during the call.
template <class Function>
auto serveControl(VnWindow window, Function function) {
  using Result = std::invoke_result_t<Function, VnInstance&>;
  if constexpr (std::is_void_v<Result>) {
    enterVantile(Window(window), function);
  } else {
    Result result{};
    enterVantile(Window(window), [&](VnInstance& vantile) { result = function(vantile); });
    return result;
  }
}

// ---- Entries

// An entry is passed without its window, so it has to know where it belongs.
struct EntryLink {
  const VnInstance* vantile = nullptr;
  Tracked<VnObject> next{};
};

VnObject* objectOfEntry(VnEntry* entry) { return reinterpret_cast<VnObject*>(entry); }
VnEntry* entryOfObject(VnObject* object) { return reinterpret_cast<VnEntry*>(object); }

VnEntry* linkEntries(const VnInstance& vantile, const std::vector<std::unique_ptr<VnObject>>& objects) {
  VnObject* next = nullptr;
  for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
    (*object)->state.get<EntryLink>() = {&vantile, Tracked(next)};
    next = object->get();
  }
  return entryOfObject(next);
}

VnEntry* entryAfter(VnEntry* entry) { return entry ? entryOfObject(objectOfEntry(entry)->state.get<EntryLink>().next.get()) : nullptr; }

VnColumnObject* entryOfColumn(VnEntry* firstColumn, int column) {
  for (VnEntry* entry = firstColumn; entry; entry = entryAfter(entry)) {
    VnColumnObject* const object = cast<VnColumnObject>(objectOfEntry(entry));
    if (object && object->column.value == column) return object;
  }
  return nullptr;
}

const VnColumn* tableColumnAt(const VnInstance& vantile, int column) {
  const bool exists = vantile.table && column >= 1 && column <= std::ssize(vantile.table->columns);
  return exists ? &vantile.table->columns[std::size_t(column) - 1] : nullptr;
}

// The written syntax leaves out the names of column entries.
const char* nameOfEntry(VnColumnObject& entry) {
  const VnInstance* const vantile = entry.state.get<EntryLink>().vantile;
  const VnColumn* const column = entry.name.empty() && vantile ? tableColumnAt(*vantile, entry.column.value) : nullptr;
  return column ? column->name.c_str() : entry.name.c_str();
}

// The attributes are evaluated for the current row.
template <class Entry>
RtcEntryInfo describeEntry(VnInstance& vantile, Entry& entry, std::string& format) {
  Evaluation evaluation(vantile, viewOf(vantile), layoutInfoOf(vantile).currentRow());
  RtcEntryInfo info{};
  if (evalBool(entry.visible, evaluation, /*missing=*/true)) info.flags |= RTC_FIELD_VISIBLE;
  if (evalInt(entry.alignment, evaluation) != 0) info.flags |= RTC_FIELD_ALIGNRIGHT;
  if (entry.lineRemove) info.flags |= RTC_FIELD_LINEREMOVE;
  if (entry.multiLine) info.flags |= RTC_FIELD_MULTILINE;
  if (!entry.widthAutosize) info.flags |= RTC_FIELD_FIXEDWIDTH;
  info.width = richTextScale(vantile.units).toPixelsX(evalInt(entry.width, evaluation));

  format = evalText(entry.format, evaluation);
  info.format = entry.format ? format.c_str() : nullptr;
  info.name = entry.name.c_str();
  info.entry = entryOfObject(&entry);
  return info;
}

// The margins and the fields of a letter stay as wide as they are, except those whose width is computed.
void changeUnits(VnInstance& vantile, VnUnits units) {
  const int dpi = richTextUnitsPerInch(units);
  const Scale scale{.units = std::exchange(vantile.units, units), .deviceDpiX = dpi, .deviceDpiY = dpi, .printing = true};
  VnPrint& print = vantile.print;
  for (int* const margin : {&print.marginLeft, &print.marginRight}) *margin = scale.toPixelsX(*margin);
  for (int* const margin : {&print.marginTop, &print.marginBottom}) *margin = scale.toPixelsY(*margin);

  AttributePool pool;
  forEachObject(vantile, [&](VnObject& entry) {
    if (entry.width && !entry.width->expression)
      entry.width = HorizontalAttr(pool.intern(AttrKind::horizontal, std::to_string(scale.toPixelsX(entry.width.integer()))));
  });
}

// ---- Rows

bool hasItemAt(VnInstance& vantile, long row, int column) { return tableColumnAt(vantile, column) && viewOf(vantile).cells(row); }

// Returns null if the document has no entry for the column.
const VnColumnObject* entryShowing(const VnInstance& vantile, int column) {
  for (const auto& entry : vantile.richTextColumns) {
    const auto* const object = cast<VnColumnObject>(entry.get());
    if (object && object->column.value == column) return object;
  }
  return nullptr;
}

// A column as its field shows it: with the list, the codes or the format of its entry. An edit mask has no part in that.
class ShownColumn {
 public:
  ShownColumn(const VnInstance& vantile, int column) : entry_(entryShowing(vantile, column)) {
    withoutMask_.column.value = column;
    if (!entry_) return;

    withoutMask_.format = entry_->format;
    if (showsCodes(entry_->style)) withoutMask_.style = entry_->style;
    if (auto* const mask = std::get_if<VnEditMask>(&withoutMask_.style)) mask->mask = {};
  }

  const VnColumnObject& object() const { return entry_ && !showsMask(*entry_) ? *entry_ : withoutMask_; }

 private:
  const VnColumnObject* entry_;
  VnColumnObject withoutMask_;
};

const char* formatItem(VnInstance& vantile, const char* format, int column, long row, std::uint32_t* color) {
  if (!hasItemAt(vantile, row, column) || tableColumnAt(vantile, column)->type.type == VnValueType::blob) return nullptr;

  const ShownColumn shown(vantile, column);
  Evaluation evaluation(vantile, viewOf(vantile), row);
  const FormattedText formatted = displayTextWithFormat(shown.object(), platform::textOrEmpty(format), evaluation);
  if (color) *color = formatted.color;
  servicesOf(vantile).returnedKind = formatted.kind;

  // The user types behind a short text, and not behind the blanks with which its format fills it up.
  const bool isText = formatted.kind == FormattedText::Kind::text;
  return (servicesOf(vantile).itemText = isText ? vm::trimTrailingBlanks(formatted.text) : formatted.text).c_str();
}

// The text is that of a list or a code, or is read by the format with which the field shows its value.
std::optional<DbValue> readTypedText(VnInstance& vantile, const std::string& text, long row, int column) {
  const VnColumnType type = tableColumnAt(vantile, column)->type;
  if (type.type == VnValueType::blob) return std::nullopt;

  const ShownColumn shown(vantile, column);
  const VnColumnObject& object = shown.object();
  const Lookup* const lookup = lookupOf(object);
  const CodeTable* const codes = showsCodes(object.style) ? displayedCodesOf(vantile, column) : nullptr;

  Evaluation evaluation(vantile, viewOf(vantile), row);
  const std::optional<std::string> known = lookup ? textToFind(object, *lookup, text, evaluation) : std::nullopt;
  const std::optional<std::string> listed = known ? lookup->valueFor(*known) : codes ? codes->valueFor(text) : std::nullopt;
  if (listed) return isNullValueText(*listed) ? DbValue() : parseValue(vm::UserText(*listed), type, NumberParsing::strict);
  return parseEditedText(text, shownItem(object, evaluation), toDbValue(viewOf(vantile).cells(row)[column], type.type), type);
}

// The results of vnrte_update_inputfield.
enum InputResult { inputHandled, inputRefused };

struct TypedInput {
  long row;
  int column;
  std::string text;
  bool emptyIsNull;

  // The owner is asked if this is set.
  const VnColumnObject* entry;
};

// Returns false for a text that was dropped because the owner has chosen to keep the old value.
bool hasEnteredValue(const Cell& item, const EnteredItem& entered, VnColumnType type) {
  if (entered.text && !entered.value) return false;

  const DbValue value = entered.value.value_or(DbValue());
  return cellsEqual(withoutPadding(item, type), withoutPadding(cellOf(value), type), type.type);
}

InputResult storeTypedInput(VnInstance& vantile, const TypedInput& input) {
  if (!hasItemAt(vantile, input.row, input.column)) return inputRefused;

  // Only a text can be empty without being null.
  const VnColumnType type = tableColumnAt(vantile, input.column)->type;
  const VnColumnObject* const shownBy = entryShowing(vantile, input.column);
  const bool emptyIsNull = input.emptyIsNull || isNumericType(type.type) || isDateTimeType(type.type) ||
                           (shownBy && emptyTextMeansNull(shownBy->style, type.type));
  const bool isNull = input.text.empty() && emptyIsNull;
  EnteredItem entered;
  if (!isNull) entered = {input.text, readTypedText(vantile, input.text, input.row, input.column)};

  // The owner may move, delete or replace the rows.
  const TrackedRow row(*viewOf(vantile).displayedRows(), input.row);
  const auto hasItem = [&] { return tableColumnAt(vantile, input.column) && findCells(vantile, row); };

  DbValue value;
  if (input.entry) {
    // The same checks as in a cell, with the same message.
    const ValidatedText validated = validateText(vantile, entered, input.row, input.column, nullptr);
    if (validated.outcome == ValidatedText::rejected || !hasItem()) return inputRefused;
    if (validated.outcome == ValidatedText::unchanged)
      return hasEnteredValue(findCells(vantile, row)[input.column], entered, type) ? inputHandled : inputRefused;

    const int reply = notify(vantile, itemChanged, input.row + 1, objectReference(vantile, input.entry), input.text);
    if (reply != VNR_CHANGE_ACCEPT || !hasItem()) return inputRefused;
    value = validated.value;
  } else if (!isNull) {
    const auto* const text = entered.value ? std::get_if<std::string>(&*entered.value) : nullptr;
    if (!entered.value || (text && exceedsLength(*text, type))) return inputRefused;
    value = *entered.value;
  }

  // The control knows what somebody has typed into it.
  std::optional<ChangeByControl> change;
  if (input.entry) change.emplace(vantile);
  storeItem(vantile, row, input.column, value);
  return inputHandled;
}

bool isNotificationSlot(int slot) { return slot >= 0 && slot < RTC_EVENT_ARGUMENTS; }

}  // namespace

// ---- The window and the owner

int vnrte_terminate_check(VnWindow window, void*) { return !instanceOf(Window(window)); }

// Every service catches the loss of its Vantile itself, so there is nothing to restore.
void vnrte_terminate_save(VnWindow, void*) {}

int vnrte_set_notifyarg(VnWindow window, int slot, VnParam value) {
  return serveControl(window, [&](VnInstance& vantile) {
    if (isNotificationSlot(slot)) servicesOf(vantile).slots[std::size_t(slot)] = Param(value);
    return isNotificationSlot(slot);
  });
}

int vnrte_set_notifyarg_vno(VnWindow window, int slot, VnEntry* firstColumn, int column) {
  return serveControl(window, [&](VnInstance& vantile) {
    const VnColumnObject* const entry = entryOfColumn(firstColumn, column);
    if (entry && isNotificationSlot(slot)) servicesOf(vantile).slots[std::size_t(slot)] = objectReference(vantile, entry);
    return isNotificationSlot(slot);
  });
}

VnParam vnrte_notify(VnWindow window, int code) {
  return serveControl(window, [&](VnInstance& vantile) {
    if (code == VNN_EDITCHANGED)
      discardTypedTextInOtherWindows(vantile, layoutInfoOf(vantile).currentRow(), int(sendToWindow(vantile, VNM_GETCOLUMN)));
    const NotificationSlots arguments = std::exchange(servicesOf(vantile).slots, {});
    return isAskingControl(vantile) ? 0 : notify(vantile, code, {}, arguments);
  });
}

// ---- The definition

VnEntry* vnrte_first_column(VnWindow window) {
  return serveControl(window, [](VnInstance& vantile) { return linkEntries(vantile, vantile.richTextColumns); });
}

VnEntry* vnrte_first_compute(VnWindow window) {
  return serveControl(window, [](VnInstance& vantile) { return linkEntries(vantile, vantile.richTextComputes); });
}

VnEntry* vnrte_next_column(VnEntry* column) { return entryAfter(column); }
VnEntry* vnrte_next_compute(VnEntry* compute) { return entryAfter(compute); }

int vnrte_column(VnWindow window, VnEntry* column, RtcEntryInfo* info) {
  return serveControl(window, [&](VnInstance& vantile) {
    VnColumnObject* const entry = cast<VnColumnObject>(objectOfEntry(column));
    if (!entry || !info) return false;

    *info = describeEntry(vantile, *entry, servicesOf(vantile).columnFormat);
    info->name = nameOfEntry(*entry);
    if (vnrte_check_gobcol_update(column)) info->flags |= RTC_FIELD_EDITABLE;
    return true;
  });
}

int vnrte_compute(VnWindow window, VnEntry* compute, RtcEntryInfo* info) {
  return serveControl(window, [&](VnInstance& vantile) {
    VnCompute* const entry = cast<VnCompute>(objectOfEntry(compute));
    if (!entry || !info) return false;

    *info = describeEntry(vantile, *entry, servicesOf(vantile).computeFormat);
    info->expression = entry->expression ? entry->expression->source.c_str() : "";
    return true;
  });
}

const char* vnrte_column_name(VnEntry* firstColumn, int column) {
  VnColumnObject* const entry = entryOfColumn(firstColumn, column);
  return entry ? nameOfEntry(*entry) : nullptr;
}

int vnrte_column_updateable(VnEntry* firstColumn, int column) {
  return vnrte_check_gobcol_update(entryOfObject(entryOfColumn(firstColumn, column)));
}

int vnrte_check_gobcol_update(VnEntry* column) {
  VnColumnObject* const entry = cast<VnColumnObject>(objectOfEntry(column));

  // Whoever changed the text of a password would change its asterisks.
  if (!entry || entry->tabSequence == 0 || isPassword(entry->style)) return false;

  const VnInstance* const vantile = entry->state.get<EntryLink>().vantile;
  return !vantile || !isReadOnly(*vantile);
}

int vnrte_check_tblcol_compute(VnWindow window, int column) {
  return serveControl(window, [&](VnInstance& vantile) {
    const VnColumn* const found = tableColumnAt(vantile, column);
    return found && found->compute;
  });
}

const char* vnrte_get_initial_value(VnWindow window, int column) {
  return serveControl(window, [&](VnInstance& vantile) {
    const VnColumn* const found = tableColumnAt(vantile, column);
    return found && !found->initial.empty() ? found->initial.c_str() : nullptr;
  });
}

void vnrte_set_units(VnWindow window, int unitsPerInch) {
  serveControl(window, [&](VnInstance& vantile) { changeUnits(vantile, unitsPerInch == RTC_UNIT_INCH ? inchUnits : centimetreUnits); });
}

// ---- Rows

const char* vnrte_expr_compute(VnWindow window, VnEntry* compute, int row) {
  return serveControl(window, [&](VnInstance& vantile) -> const char* {
    const VnCompute* const entry = cast<VnCompute>(objectOfEntry(compute));
    if (!entry) return nullptr;

    Evaluation evaluation(vantile, viewOf(vantile), std::min<long>(row, viewOf(vantile).rowCount() - 1));
    const FormattedText formatted = displayText(*entry, evaluation);
    servicesOf(vantile).returnedKind = formatted.kind;
    return (servicesOf(vantile).computedText = formatted.text).c_str();
  });
}

const char* vnrte_format_column(VnWindow window, const char* format, int column, int row, uint32_t* color) {
  if (color) *color = 0;
  return serveControl(window, [&](VnInstance& vantile) { return formatItem(vantile, format, column, row, color); });
}

int vnrte_returned_number(VnWindow window) {
  return serveControl(window, [](VnInstance& vantile) { return servicesOf(vantile).returnedKind != FormattedText::Kind::text; });
}

int vnrte_update_inputfield(VnWindow window, int row, int column, const char* text, VnEntry* firstColumn, int notifies, int emptyIsNull) {
  return serveControl(window, [&](VnInstance& vantile) {
    return storeTypedInput(vantile, {.row = row - 1L,
                                     .column = column,
                                     .text = std::string(platform::textOrEmpty(text)),
                                     .emptyIsNull = emptyIsNull != 0,
                                     .entry = notifies ? entryOfColumn(firstColumn, column) : nullptr});
  });
}

int vnrte_insert_row(VnWindow window, int row) {
  return serveControl(window, [&](VnInstance& vantile) {
    const ChangeByControl change(vantile);
    const long index = insertRow(vantile, row - 1L);
    return index < 0 ? int(VNE_FAILED) : int(index + 1);
  });
}

int vnrte_delete_row(VnWindow window, int row) {
  return serveControl(window, [&](VnInstance& vantile) {
    if (row < 1 || row > viewOf(vantile).rowCount()) return VNE_BADROW;

    const ChangeByControl change(vantile);
    removeRow(vantile, row - 1L);
    return VN_DONE;
  });
}

int vnrte_retrieve_as_required(VnWindow window) {
  return serveControl(window, [](VnInstance& vantile) {
    const VnInstance& primary = primaryVantile(vantile);
    return primary.table && primary.table->retrieveAsNeeded;
  });
}

int vnrte_retrieve_pending(VnWindow window) {
  return serveControl(window, [](VnInstance& vantile) {
    const ChangeByControl change(vantile);
    return fetchMoreRows(vantile);
  });
}

// ---- Printing

void vnrte_print_info(VnWindow window, RtcPrintInfo* info) {
  serveControl(window, [&](VnInstance& vantile) {
    if (!info) return;

    const VnPrint& print = vantile.print;
    const Scale scale = richTextScale(vantile.units);
    const platform::Printer& printer = servicesOf(vantile).printer = printerOf(vantile).value_or(platform::Printer{});
    *info = {.pageRange = print.pageRange.c_str(),
             .documentName = print.documentName.c_str(),
             .device = printer.device.c_str(),
             .port = printer.port.c_str(),
             .marginLeft = scale.toPixelsX(print.marginLeft),
             .marginRight = scale.toPixelsX(print.marginRight),
             .marginTop = scale.toPixelsY(print.marginTop),
             .marginBottom = scale.toPixelsY(print.marginBottom),
             .copies = print.copies,
             .parity = print.pageRangeInclude,
             .paperSize = print.paperSize,
             .paperSource = print.paperSource,
             .orientation = print.orientation,
             .collate = print.collate,
             .intoOpenJob = vantile.state.get<DocumentPrint>().isIntoOpenJob,
             .quiet = info->quiet,
             .prompt = print.prompt,
             .vantileIsQuiet = !mayShowMessageBox(vantile)};
  });
}

void vnrte_print_info_set(VnWindow window, const RtcPrintInfo* info) {
  serveControl(window, [&](VnInstance& vantile) {
    if (!info) return;

    VnPrint& print = vantile.print;
    print.orientation = info->orientation;
    print.paperSource = info->paperSource;
    print.paperSize = info->paperSize;
    print.prompt = info->prompt != 0;
    print.documentName = std::string(platform::textOrEmpty(info->documentName));
  });
}

void vnrte_print_info_set_margins(VnWindow window, int left, int right, int top, int bottom) {
  serveControl(window, [&](VnInstance& vantile) {
    const Scale scale = richTextScale(vantile.units);
    VnPrint& print = vantile.print;
    vantile.isSyntaxModified = true;

    // A margin that stays is not rounded.
    if (left != scale.toPixelsX(print.marginLeft)) print.marginLeft = scale.toUnitsX(left);
    if (right != scale.toPixelsX(print.marginRight)) print.marginRight = scale.toUnitsX(right);
    if (top != scale.toPixelsY(print.marginTop)) print.marginTop = scale.toUnitsY(top);
    if (bottom != scale.toPixelsY(print.marginBottom)) print.marginBottom = scale.toUnitsY(bottom);
  });
}

void vnrte_print_preview_set(VnWindow window, int isPreview) {
  serveControl(window, [&](VnInstance& vantile) { vantile.print.preview = isPreview != 0; });
}

void vnrte_printingmore_off(VnWindow window) {
  serveControl(window, [](VnInstance& vantile) { vantile.state.get<DocumentPrint>().isIntoOpenJob = false; });
}

void vnrte_print_cleanup(VnWindow window) {
  serveControl(window, [](VnInstance& vantile) { vantile.state.get<DocumentPrint>() = {}; });
}
