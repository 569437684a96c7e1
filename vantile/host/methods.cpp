// The methods that a script can call on a Vantile, such as VN_Retrieve, VN_InsertRow and VN_Modify. Each is a thin wrapper around an
// exported function or a message. A new method needs a row in the table, its name in the list below, and its declaration in kqvne80.h.
#include <iterator>
#include <optional>
#include <span>
#include <string>

#include "hostapi/scripting/methodbinding.h"
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "platform/window/messages.h"
#include "vantile/host/fullstate.h"
#include "vantile/host/graph/scriptcall.h"
#include "vantile/host/scriptarguments.h"
#include "vantile/host/withvantile.h"
#include "vantile/html/actions.h"
#include "vantile/props/props.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/changes.h"

namespace vn {

namespace {

using platform::param;
using platform::textOrEmpty;
using vm::HostMethod;
using vm::ScriptCall;

// Many methods reduce the result of a function or message to success or failure.
int successOrFailure(VnParam result) { return result < 0 ? VNE_FAILED : VN_DONE; }

// Copies a string that the library has allocated, and frees it.
std::string takeString(const ScriptCall& call, char* text) {
  std::string copy = textOrEmpty(text);
  vnStgFree(call.window, text);
  return copy;
}

// A window without a Vantile returns 0 for every request, which most methods would take for success.
VnParam sendForAddress(const ScriptCall& call, VnMessage message, VnParam wParam, VnParam lParam) {
  return instanceOf(Window(call.window)) ? vnSendMessage(call.window, message, wParam, lParam) : VnParam(VNE_BADWINDOW);
}

int send(const ScriptCall& call, VnMessage message, VnParam wParam = 0, VnParam lParam = 0) {
  return int(sendForAddress(call, message, wParam, lParam));
}

// ---- Methods that just send a message and return its result ----

template <VnMessage message>
constexpr auto plainMessage = [](const ScriptCall& call) { return send(call, message); };

template <VnMessage message>
constexpr auto messageWithRow = [](const ScriptCall& call, int row) { return send(call, message, 0, row); };

template <VnMessage message>
constexpr auto messageWithNullableText = [](const ScriptCall& call, vm::Nullable<std::string> text) {
  return send(call, message, 0, text.value ? param(text.value->c_str()) : 0);
};

// ---- Methods that take more than one step ----

constexpr auto retrieveMethod = [](const ScriptCall& call, vm::RemainingArguments values) -> int {
  VnInstance* const vantile = instanceOf(Window(call.window));
  if (!vantile) return VNE_BADWINDOW;

  const VnInstance& primary = primaryVantile(*vantile);
  const ScriptArguments arguments(values, primary.table ? primary.table->arguments : std::span<const VnRetrieveArgument>());
  const VnRetrieveArgs list = arguments.get();

  // Yielding is slow, so it happens only for an owner that wants to hear of each row.
  const bool yields = isNotificationEnabled(primary, retrieveRow.mask);
  return int(vnRetrieve(call.window, yields, &list));
};

// Returns the error message, which is empty on success.
constexpr auto modifyMethod = [](const ScriptCall& call, std::string statements) {
  std::string error = "The window does not hold a Vantile.";
  withVantile(call.window, [&](VnInstance& vantile) { error = modify(vantile, statements).message; });
  return error;
};

// The message takes a picture by its address, for which a number from a script must never be taken.
constexpr auto setRowFocusIndicatorMethod = [](const ScriptCall& call, int kind, std::optional<int>) {
  return send(call, VNM_SETROWINDICATOR, kind);
};

constexpr auto getSqlSelectMethod = [](const ScriptCall& call) {
  char* sql = nullptr;
  send(call, VNM_GETSQLSELECT, 0, param(&sql));
  return takeString(call, sql);
};

constexpr auto getColumnNameMethod = [](const ScriptCall& call) {
  constexpr bool wantsName = true;
  const VnParam address = sendForAddress(call, VNM_GETCOLUMN, wantsName, 0);
  return takeString(call, address > 0 ? reinterpret_cast<char*>(address) : nullptr);
};

constexpr auto getUpdateStatusMethod = [](const ScriptCall& call, vm::Reference<int> row, vm::Reference<int> buffer) -> int {
  const int rowNumber = vnUpdateSQLGetRow(call.window);
  if (rowNumber < 0) return VNE_FAILED;
  row.store(rowNumber);
  buffer.store(vnUpdateSQLGetQ(call.window));
  return VN_DONE;
};

constexpr auto getRowIdMethod = [](const ScriptCall& call, int row, std::optional<int> bufferCode) {
  return withVantile(call.window, [&](VnInstance& vantile) -> long {
    const auto buffer = toRowBuffer(bufferCode.value_or(VNB_PRIMARY));
    if (!buffer || !vantile.table) return VNE_BADARGUMENT;
    const Rows& rows = *viewOf(vantile).rows;
    if (row < 1 || row > rows.count(*buffer)) return VNE_BADROW;
    return rows.row(row - 1, *buffer).id();
  });
};

// Returns 0 if the id is valid but its row is not in the buffer.
constexpr auto getRowFromIdMethod = [](const ScriptCall& call, int id, std::optional<int> bufferCode) {
  return withVantile(call.window, [&](VnInstance& vantile) -> long {
    const auto buffer = toRowBuffer(bufferCode.value_or(VNB_PRIMARY));
    if (!buffer || !vantile.table) return VNE_BADARGUMENT;
    const Rows& rows = *viewOf(vantile).rows;
    if (id < 1 || id > long(rows.lastId())) return VNE_BADROW;
    const auto index = rows.find(RowId(id), *buffer);
    return index ? *index + 1 : 0;
  });
};

constexpr auto dbErrorCodeMethod = [](const ScriptCall& call) {
  int code = 0;
  const int result = vnGetDBError(call.window, &code, nullptr);
  return result == VN_OK ? code : result;
};

constexpr auto dbErrorMessageMethod = [](const ScriptCall& call) {
  const char* text = nullptr;
  vnGetDBError(call.window, nullptr, &text);
  return textOrEmpty(text);
};

// Scripts count the entries of a code table from 1.
constexpr auto setValueMethod = [](const ScriptCall& call, int column, int entry, std::string display,
                                   std::optional<std::string> value) -> int {
  if (entry < 1) return VNE_FAILED;

  const int result = vnSetColumnValue(call.window, column, entry - 1, display.c_str(), /*isValue=*/false);
  if (result < 0 || !value) return successOrFailure(result);
  return successOrFailure(vnSetColumnValue(call.window, column, entry - 1, value->c_str(), /*isValue=*/true));
};

// There is no print dialog. A script that asks for one gets a failure, because the user must be able to refuse the job.
constexpr auto printMethod = [](const ScriptCall& call, std::optional<bool> isQuiet, std::optional<bool> wantsDialog) -> int {
  return successOrFailure(send(call, wantsDialog.value_or(false) ? VNM_PRINTDIALOG : VNM_PRINT, isQuiet.value_or(false)));
};

// Returns the definition, or an empty text if `error` receives a message.
constexpr auto syntaxFromSqlMethod = [](const ScriptCall&, VmTransaction* transaction, std::string select, std::string style,
                                        vm::Reference<std::string> error) {
  char reason[VN_ERROR_SIZE] = "";
  char* const generated = vnSyntaxFromSQL(0, 0, transaction, select.c_str(), nullptr, style.c_str(), reason);
  std::string syntax = textOrEmpty(generated);
  vnSyntaxFree(0, generated);
  error.store(reason);
  return syntax;
};

// `make` fills the blob and returns its size or an error code. The script's variable changes only if there is a blob.
template <long (*make)(VnInstance&, std::string&)>
constexpr auto blobMethod = [](const ScriptCall& call, vm::Reference<vm::Blob> variable) {
  std::string bytes;
  const int result = withVantile(call.window, [&](VnInstance& vantile) { return make(vantile, bytes); });
  if (result > 0) variable.store({std::move(bytes)});
  return result;
};

long makeFullState(VnInstance& vantile, std::string& blob) {
  blob = getFullState(vantile).value_or("");
  return blob.empty() ? long{VNE_FAILED} : long(blob.size());
}

long makeStateStatus(VnInstance& vantile, std::string& blob) {
  blob = getStateStatus(vantile);
  return long(blob.size());
}

constexpr auto setChangesMethod = [](const ScriptCall& call, vm::Blob blob, std::optional<int>) {
  return withVantile(call.window, [&](VnInstance& vantile) { return setChanges(vantile, blob.bytes); });
};

// A restricted script may turn the pages, but it must not reach the database in this way either.
constexpr auto setHtmlActionMethod = [](const ScriptCall& call, std::string action, std::string context) -> int {
  if (call.isRestricted && html::usesDatabase(action)) return VNE_ACTIONREFUSED;
  return vnSetHTMLAction(call.window, action.c_str(), context.c_str());
};

using OptionalInt = std::optional<int>;

template <VnImportKind kind>
int sendImport(const ScriptCall& call, const char* source, OptionalInt firstRow, OptionalInt lastRow, OptionalInt firstColumn,
               OptionalInt lastColumn, OptionalInt toColumn) {
  const VnImportRequest request{
      source, kind, firstRow.value_or(0), lastRow.value_or(0), firstColumn.value_or(0), lastColumn.value_or(0), toColumn.value_or(0)};
  return send(call, VNM_IMPORT, 0, param(&request));
}

constexpr auto importStringMethod = [](const ScriptCall& call, std::string text, OptionalInt firstRow, OptionalInt lastRow,
                                       OptionalInt firstColumn, OptionalInt lastColumn, OptionalInt toColumn) {
  return sendImport<VNIMPORT_STRING>(call, text.c_str(), firstRow, lastRow, firstColumn, lastColumn, toColumn);
};

constexpr auto importFileMethod = [](const ScriptCall& call, vm::Nullable<std::string> file, OptionalInt firstRow, OptionalInt lastRow,
                                     OptionalInt firstColumn, OptionalInt lastColumn, OptionalInt toColumn) {
  if (!file.value) return send(call, VNM_IMPORT);
  return sendImport<VNIMPORT_FILE>(call, file.value->c_str(), firstRow, lastRow, firstColumn, lastColumn, toColumn);
};

constexpr auto importClipboardMethod = [](const ScriptCall& call, OptionalInt firstRow, OptionalInt lastRow, OptionalInt firstColumn,
                                          OptionalInt lastColumn, OptionalInt toColumn) {
  return sendImport<VNIMPORT_CLIPBOARD>(call, nullptr, firstRow, lastRow, firstColumn, lastColumn, toColumn);
};

// Scripts count the types from 0. A call without arguments names no type at all.
constexpr auto saveAsMethod = [](const ScriptCall& call, std::optional<std::string> file, OptionalInt type,
                                 std::optional<bool> hasHeadings) {
  if (!file) return send(call, VNM_SAVEAS);
  const VnParam saveType = VnParam(type.value_or(0)) + 1;
  return send(call, VNM_SAVEAS, hasHeadings.value_or(false) ? -saveType : saveType, param(file->c_str()));
};

constexpr auto generateHtmlFormMethod = [](const ScriptCall& call, vm::Reference<std::string> form, vm::Reference<std::string> style,
                                           std::string action, int firstRow, int lastRow, int firstColumn, int lastColumn) -> int {
  char* formText = nullptr;
  char* styleText = nullptr;
  const int result = vnGenerateHTMLForm(call.window, &formText, &styleText, action.c_str(), firstRow, lastRow, firstColumn, lastColumn, 0);
  form.store(takeString(call, formText));
  style.store(takeString(call, styleText));
  return successOrFailure(result);
};

constexpr HostMethod hostMethods[] = {
    // ---- The database ----
    {"VN_Retrieve", "arguments", retrieveMethod, HostMethod::unrestrictedOnly},
    {"VN_Update", "acceptText resetFlags",
     [](const ScriptCall& call, std::optional<bool> acceptsText, std::optional<bool> resetsFlags) {
       return successOrFailure(send(call, VNM_UPDATE, !acceptsText.value_or(true), !resetsFlags.value_or(true)));
     },
     HostMethod::unrestrictedOnly},
    {"VN_ResetUpdate", "", [](const ScriptCall& call) { return successOrFailure(vnClearOriginalValues(call.window)); }},
    {"VN_ReselectRow", "row", [](const ScriptCall& call, int row) { return successOrFailure(send(call, VNM_RESELECTROW, 0, row)); },
     HostMethod::unrestrictedOnly},
    {"VN_SetTrans", "transaction",
     [](const ScriptCall& call, VmTransaction* transaction) { return successOrFailure(vnSetTrans(call.window, transaction)); }},
    {"VN_ResetTrans", "", [](const ScriptCall& call) { return successOrFailure(vnResetTrans(call.window)); }},
    {"VN_DBCancel", "", [](const ScriptCall& call) { return vnDBCancel(call.window); }},
    {"VN_DBErrorCode", "", dbErrorCodeMethod},
    {"VN_DBErrorMessage", "", dbErrorMessageMethod},
    {"VN_GetSQLSelect", "", getSqlSelectMethod},
    {"VN_SetSQLSelect", "statement",
     [](const ScriptCall& call, std::string sql) { return successOrFailure(send(call, VNM_SETSQLSELECT, 0, param(sql.c_str()))); },
     HostMethod::unrestrictedOnly},
    {"VN_GetSQLPreview", "", [](const ScriptCall& call) { return textOrEmpty(vnSQLGetSyntax(call.window)); }},
    {"VN_SetSQLPreview", "statement",
     [](const ScriptCall& call, std::string sql) { return successOrFailure(vnSQLSetSyntax(call.window, sql.c_str())); }},
    {"VN_GetUpdateStatus", "row buffer", getUpdateStatusMethod},

    // ---- Rows ----
    {"VN_Reset", "", plainMessage<VNM_RESET>},
    {"VN_InsertRow", "before", messageWithRow<VNM_INSERTROW>},
    {"VN_DeleteRow", "row", messageWithRow<VNM_DELETEROW>},
    {"VN_RowCount", "", plainMessage<VNM_ROWCOUNT>},
    {"VN_DeletedCount", "", plainMessage<VNM_DELETEDCOUNT>},
    {"VN_FilteredCount", "", plainMessage<VNM_FILTEREDCOUNT>},
    {"VN_ModifiedCount", "", plainMessage<VNM_MODIFIEDCOUNT>},
    {"VN_Sort", "", plainMessage<VNM_SORT>},
    {"VN_Filter", "", plainMessage<VNM_FILTER>},
    {"VN_SetSort", "order", messageWithNullableText<VNM_SETSORT>},
    {"VN_SetFilter", "condition", messageWithNullableText<VNM_SETFILTER>},
    {"VN_GroupCalc", "", [](const ScriptCall& call) { return successOrFailure(vnGroupCalc(call.window)); }},
    {"VN_Find", "condition from to",
     [](const ScriptCall& call, std::string condition, int from, int to) { return vnFind(call.window, condition.c_str(), from, to); }},
    {"VN_GetItemStatus", "row column buffer",
     [](const ScriptCall& call, int row, int column, std::optional<int> buffer) {
       return vnGetItemStatus(call.window, row, column, buffer.value_or(VNB_PRIMARY));
     }},
    {"VN_GetRowId", "row buffer", getRowIdMethod},
    {"VN_GetRowFromId", "id buffer", getRowFromIdMethod},
    {"VN_ShareData", "secondary",
     [](const ScriptCall& call, vm::WindowHandle secondary) { return successOrFailure(vnShareData(call.window, secondary.id)); }},
    {"VN_ShareDataOff", "", [](const ScriptCall& call) { return successOrFailure(vnShareDataOff(call.window)); }},

    // ---- Rows for another Vantile ----
    {"VN_GetFullState", "blob", blobMethod<makeFullState>},
    {"VN_SetFullState", "blob", [](const ScriptCall& call, vm::Blob blob) { return setFullState(Window(call.window), blob.bytes); }},
    {"VN_GetChanges", "blob", blobMethod<getChanges>},
    {"VN_SetChanges", "blob resolution", setChangesMethod},
    {"VN_GetStateStatus", "blob", blobMethod<makeStateStatus>},

    // ---- The window ----
    {"VN_AcceptText", "", [](const ScriptCall& call) { return successOrFailure(send(call, VNM_ACCEPTTEXT)); }},
    {"VN_GetRow", "", plainMessage<VNM_GETROW>},
    {"VN_GetColumn", "", plainMessage<VNM_GETCOLUMN>},
    {"VN_GetColumnName", "", getColumnNameMethod},
    {"VN_GetClickedRow", "", plainMessage<VNM_GETCLICKEDROW>},
    {"VN_GetClickedColumn", "", plainMessage<VNM_GETCLICKEDCOLUMN>},
    {"VN_ScrollToRow", "row", messageWithRow<VNM_SCROLLTOROW>},
    {"VN_ScrollNextRow", "", plainMessage<VNM_SCROLLNEXTROW>},
    {"VN_ScrollPriorRow", "", plainMessage<VNM_SCROLLPRIORROW>},
    {"VN_ScrollNextPage", "", plainMessage<VNM_SCROLLNEXTPAGE>},
    {"VN_ScrollPriorPage", "", plainMessage<VNM_SCROLLPRIORPAGE>},
    {"VN_SelectRow", "row select", [](const ScriptCall& call, int row, bool selects) { return send(call, VNM_SELECTROW, selects, row); }},
    {"VN_GetSelectedRow", "after", messageWithRow<VNM_GETSELECTEDROW>},
    {"VN_IsSelected", "row", [](const ScriptCall& call, int row) { return send(call, VNM_ISSELECTED, 0, row) > 0; }},
    {"VN_SetTabOrder", "column sequence",
     [](const ScriptCall& call, int column, int sequence) { return send(call, VNM_SETTABORDER, column, sequence); }},
    {"VN_GetChild", "name",
     [](const ScriptCall& call, std::string name) {
       return vm::WindowHandle{vnSendMessage(call.window, VNM_GETCHILD, 0, platform::param(name.c_str()))};
     }},
    {"VN_GetBorderStyle", "column", [](const ScriptCall& call, int column) { return send(call, VNM_GETBORDERSTYLE, column); }},
    {"VN_SetBorderStyle", "column style",
     [](const ScriptCall& call, int column, int style) { return send(call, VNM_SETBORDERSTYLE, style, column); }},
    {"VN_SetRowFocusIndicator", "kind value", setRowFocusIndicatorMethod},

    // ---- The definition ----
    {"VN_Describe", "requests",
     [](const ScriptCall& call, std::string requests) { return takeString(call, vnDescribe(call.window, requests.c_str())); }},
    {"VN_Modify", "statements", modifyMethod},
    {"VN_CrosstabDialog", "", [](const ScriptCall& call) { return vnCrosstabDLG(call.window); }},
    {"VN_SetValue", "column entry display value", setValueMethod},
    {"VN_SyntaxFromSQL", "transaction select style error", syntaxFromSqlMethod, HostMethod::unrestrictedOnly},

    // ---- Web pages ----
    {"VN_GenerateHTMLForm", "form style action firstRow lastRow firstColumn lastColumn", generateHtmlFormMethod},
    {"VN_SetHTMLAction", "action context", setHtmlActionMethod},

    // ---- Importing and saving ----
    {"VN_ImportString", "text firstRow lastRow firstColumn lastColumn toColumn", importStringMethod},
    {"VN_ImportFile", "file firstRow lastRow firstColumn lastColumn toColumn", importFileMethod, HostMethod::unrestrictedOnly},
    {"VN_ImportClipboard", "firstRow lastRow firstColumn lastColumn toColumn", importClipboardMethod, HostMethod::unrestrictedOnly},
    {"VN_SaveAs", "file type headings", saveAsMethod, HostMethod::unrestrictedOnly},

    // ---- Printing ----
    {"VN_Print", "quiet dialog", printMethod, HostMethod::unrestrictedOnly},
    {"VN_PrintCancel", "", [](const ScriptCall& call) { return successOrFailure(send(call, VNM_PRINTCANCEL)); }},
};

}  // namespace

}  // namespace vn

#define VN_METHOD_NAMES(EACH, ...)           \
  EACH(VN_Retrieve, __VA_ARGS__)             \
  EACH(VN_Update, __VA_ARGS__)               \
  EACH(VN_ResetUpdate, __VA_ARGS__)          \
  EACH(VN_ReselectRow, __VA_ARGS__)          \
  EACH(VN_SetTrans, __VA_ARGS__)             \
  EACH(VN_ResetTrans, __VA_ARGS__)           \
  EACH(VN_DBCancel, __VA_ARGS__)             \
  EACH(VN_DBErrorCode, __VA_ARGS__)          \
  EACH(VN_DBErrorMessage, __VA_ARGS__)       \
  EACH(VN_GetSQLSelect, __VA_ARGS__)         \
  EACH(VN_SetSQLSelect, __VA_ARGS__)         \
  EACH(VN_GetSQLPreview, __VA_ARGS__)        \
  EACH(VN_SetSQLPreview, __VA_ARGS__)        \
  EACH(VN_GetUpdateStatus, __VA_ARGS__)      \
  EACH(VN_Reset, __VA_ARGS__)                \
  EACH(VN_InsertRow, __VA_ARGS__)            \
  EACH(VN_DeleteRow, __VA_ARGS__)            \
  EACH(VN_RowCount, __VA_ARGS__)             \
  EACH(VN_DeletedCount, __VA_ARGS__)         \
  EACH(VN_FilteredCount, __VA_ARGS__)        \
  EACH(VN_ModifiedCount, __VA_ARGS__)        \
  EACH(VN_Sort, __VA_ARGS__)                 \
  EACH(VN_Filter, __VA_ARGS__)               \
  EACH(VN_SetSort, __VA_ARGS__)              \
  EACH(VN_SetFilter, __VA_ARGS__)            \
  EACH(VN_GroupCalc, __VA_ARGS__)            \
  EACH(VN_Find, __VA_ARGS__)                 \
  EACH(VN_GetItemStatus, __VA_ARGS__)        \
  EACH(VN_GetRowId, __VA_ARGS__)             \
  EACH(VN_GetRowFromId, __VA_ARGS__)         \
  EACH(VN_ShareData, __VA_ARGS__)            \
  EACH(VN_ShareDataOff, __VA_ARGS__)         \
  EACH(VN_GetFullState, __VA_ARGS__)         \
  EACH(VN_SetFullState, __VA_ARGS__)         \
  EACH(VN_GetChanges, __VA_ARGS__)           \
  EACH(VN_SetChanges, __VA_ARGS__)           \
  EACH(VN_GetStateStatus, __VA_ARGS__)       \
  EACH(VN_AcceptText, __VA_ARGS__)           \
  EACH(VN_GetRow, __VA_ARGS__)               \
  EACH(VN_GetColumn, __VA_ARGS__)            \
  EACH(VN_GetColumnName, __VA_ARGS__)        \
  EACH(VN_GetClickedRow, __VA_ARGS__)        \
  EACH(VN_GetClickedColumn, __VA_ARGS__)     \
  EACH(VN_ScrollToRow, __VA_ARGS__)          \
  EACH(VN_ScrollNextRow, __VA_ARGS__)        \
  EACH(VN_ScrollPriorRow, __VA_ARGS__)       \
  EACH(VN_ScrollNextPage, __VA_ARGS__)       \
  EACH(VN_ScrollPriorPage, __VA_ARGS__)      \
  EACH(VN_SelectRow, __VA_ARGS__)            \
  EACH(VN_GetSelectedRow, __VA_ARGS__)       \
  EACH(VN_IsSelected, __VA_ARGS__)           \
  EACH(VN_SetTabOrder, __VA_ARGS__)          \
  EACH(VN_GetChild, __VA_ARGS__)             \
  EACH(VN_GetBorderStyle, __VA_ARGS__)       \
  EACH(VN_SetBorderStyle, __VA_ARGS__)       \
  EACH(VN_SetRowFocusIndicator, __VA_ARGS__) \
  EACH(VN_Describe, __VA_ARGS__)             \
  EACH(VN_Modify, __VA_ARGS__)               \
  EACH(VN_CrosstabDialog, __VA_ARGS__)       \
  EACH(VN_SetValue, __VA_ARGS__)             \
  EACH(VN_SyntaxFromSQL, __VA_ARGS__)        \
  EACH(VN_GenerateHTMLForm, __VA_ARGS__)     \
  EACH(VN_SetHTMLAction, __VA_ARGS__)        \
  EACH(VN_ImportString, __VA_ARGS__)         \
  EACH(VN_ImportFile, __VA_ARGS__)           \
  EACH(VN_ImportClipboard, __VA_ARGS__)      \
  EACH(VN_SaveAs, __VA_ARGS__)               \
  EACH(VN_Print, __VA_ARGS__)                \
  EACH(VN_PrintCancel, __VA_ARGS__)

VM_EXPORT_METHODS(VN_METHOD_NAMES, vn::hostMethods, "VN_", methodDescriptions)

const VmMethod* vnGetMethod(int index) {
  constexpr int methodCount = std::size(methodDescriptions);
  if (index >= methodCount) return vn::graph::graphFunctionAt(index - methodCount);
  return index >= 0 ? &methodDescriptions[index] : nullptr;
}
