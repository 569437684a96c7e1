#include "vantile/host/methods.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <variant>
#include <vector>

#include "hostapi/text.h"
#include "platform/window/messages.h"
#include "vantile/host/methodbinding.h"
#include "vantile/host/withvantile.h"
#include "vantile/props/props.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

using platform::param;

// Many methods reduce the result of a function or message to success or failure.
int successOrFailure(VnParam result) { return result < 0 ? VNE_FAILED : VN_DONE; }

std::string stringOrEmpty(const char* text) { return text ? text : ""; }

// Copies a string that the library has allocated, and frees it.
std::string takeString(const ScriptCall& call, char* text) {
  std::string copy = stringOrEmpty(text);
  vnStgFree(call.window, text);
  return copy;
}

long send(const ScriptCall& call, VnMessage message, VnParam wParam = 0, VnParam lParam = 0) {
  return vnSendMessage(call.window, message, wParam, lParam);
}

// ---- Methods that just send a message and return its result ----

template <VnMessage message>
constexpr auto plainMessage = [](const ScriptCall& call) { return send(call, message); };

template <VnMessage message>
constexpr auto messageWithRow = [](const ScriptCall& call, long row) { return send(call, message, 0, row); };

template <VnMessage message>
constexpr auto messageWithOptionalText =
    [](const ScriptCall& call, std::optional<std::string> text) { return send(call, message, 0, text ? param(text->c_str()) : 0); };

// ---- VN_Retrieve ----

// One argument of the script in the form that a VnArgument points to. It must not be moved after `assign`, because it may point to itself.
struct ScriptArgument {
  int type = VNT_NUMBER;
  double number = 0;
  const void* address = nullptr;

  // A null leaves the type and the address as they are.
  void assign(const HostValue& argument) {
    if (const auto* text = std::get_if<std::string>(&argument.value)) {
      type = VNT_CHAR;
      address = text->c_str();
    } else if (const auto* dateTime = std::get_if<VnDateTime>(&argument.value)) {
      type = argument.type == HostType::date ? VNT_DATE : argument.type == HostType::time ? VNT_TIME : VNT_DATETIME;
      address = dateTime;
    } else if (const Cell cell = cellOf(argument.value); !cell.isNull()) {
      type = VNT_NUMBER;
      number = cell.number();
      address = &number;
    }
  }
};

constexpr auto retrieveMethod = [](const ScriptCall& call) -> long {
  VnInstance* const vantile = instanceOf(Window(call.window));
  if (!vantile) return VNE_BADWINDOW;
  const VnInstance& primary = primaryVantile(*vantile);

  std::vector<ScriptArgument> values(call.arguments.size());
  std::vector<VnArgument> arguments;
  for (std::size_t i = 0; i < values.size(); i++) {
    // A script's null has no type of its own, so it takes the declared one.
    if (primary.table && i < primary.table->arguments.size()) values[i].type = int(primary.table->arguments[i].type);
    values[i].assign(call.arguments[i]);
    arguments.push_back({values[i].type, VN_SINGLE_VALUE, &values[i].address});
  }

  // Yielding is slow, so it happens only for an owner that wants to hear of each row.
  const bool yields = isNotificationEnabled(primary, retrieveRow.mask);
  const VnRetrieveArgs list{int(arguments.size()), arguments.data()};
  return vnRetrieve(call.window, yields, &list);
};

// ---- Other methods that take more than one step ----

// Returns the error message, which is empty on success.
constexpr auto modifyMethod = [](const ScriptCall& call, std::string statements) {
  std::string error;
  withVantile(call.window, [&](VnInstance& vantile) { error = modify(vantile, statements).message; });
  return error;
};

constexpr auto getSqlSelectMethod = [](const ScriptCall& call) {
  char* sql = nullptr;
  send(call, VNM_GETSQLSELECT, 0, param(&sql));
  return takeString(call, sql);
};

constexpr auto getColumnNameMethod = [](const ScriptCall& call) {
  constexpr bool wantsName = true;
  const long address = send(call, VNM_GETCOLUMN, wantsName);
  return takeString(call, address > 0 ? reinterpret_cast<char*>(address) : nullptr);
};

constexpr auto getUpdateStatusMethod = [](const ScriptCall& call, HostValue* row, HostValue* buffer) -> int {
  const int rowNumber = vnUpdateSQLGetRow(call.window);
  if (rowNumber < 0) return VNE_FAILED;
  *row = toHostValue(rowNumber);
  *buffer = toHostValue(vnUpdateSQLGetQ(call.window));
  return VN_DONE;
};

constexpr auto getRowIdMethod = [](const ScriptCall& call, long row, std::optional<long> bufferCode) -> long {
  return enterVantile(Window(call.window), [&](VnInstance& vantile) -> long {
    const auto buffer = toRowBuffer(bufferCode.value_or(VNB_PRIMARY));
    if (!buffer || !vantile.table) return VNE_BADARGUMENT;
    const Rows& rows = *viewOf(vantile).rows;
    if (row < 1 || row > rows.count(*buffer)) return VNE_BADROW;
    return rows.row(row - 1, *buffer).id();
  });
};

// Returns 0 if the id is valid but its row is not in the buffer.
constexpr auto getRowFromIdMethod = [](const ScriptCall& call, long id, std::optional<long> bufferCode) -> long {
  return enterVantile(Window(call.window), [&](VnInstance& vantile) -> long {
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
  vnGetDBError(call.window, &code, nullptr);
  return code;
};

constexpr auto dbErrorMessageMethod = [](const ScriptCall& call) {
  const char* text = nullptr;
  vnGetDBError(call.window, nullptr, &text);
  return stringOrEmpty(text);
};

// Scripts count the entries of a code table from 1.
constexpr auto setValueMethod = [](const ScriptCall& call, long column, long entry, std::string display, std::optional<std::string> value) {
  const int index = int(entry) - 1;
  const int result = vnSetColumnValue(call.window, int(column), index, display.c_str(), /*isValue=*/false);
  if (result < 0 || !value) return successOrFailure(result);
  return successOrFailure(vnSetColumnValue(call.window, int(column), index, value->c_str(), /*isValue=*/true));
};

constexpr HostMethod hostMethods[] = {
    // ---- The database ----
    {"VN_Retrieve", retrieveMethod, HostMethod::unrestrictedOnly},
    {"VN_Update",
     [](const ScriptCall& call, std::optional<bool> acceptsText, std::optional<bool> resetsFlags) {
       return successOrFailure(send(call, VNM_UPDATE, !acceptsText.value_or(true), !resetsFlags.value_or(true)));
     },
     HostMethod::unrestrictedOnly},
    {"VN_ResetUpdate", [](const ScriptCall& call) { return successOrFailure(vnClearOriginalValues(call.window)); }},
    {"VN_ReselectRow", messageWithRow<VNM_RESELECTROW>, HostMethod::unrestrictedOnly},
    {"VN_SetTrans",
     [](const ScriptCall& call, long transaction) {
       return successOrFailure(vnSetTrans(call.window, reinterpret_cast<VmTransaction*>(transaction)));
     }},
    {"VN_ResetTrans", [](const ScriptCall& call) { return successOrFailure(vnResetTrans(call.window)); }},
    {"VN_DBCancel", [](const ScriptCall& call) { return vnDBCancel(call.window); }},
    {"VN_DBErrorCode", dbErrorCodeMethod},
    {"VN_DBErrorMessage", dbErrorMessageMethod},
    {"VN_GetSQLSelect", getSqlSelectMethod},
    {"VN_SetSQLSelect", [](const ScriptCall& call, std::string sql) { return send(call, VNM_SETSQLSELECT, 0, param(sql.c_str())); },
     HostMethod::unrestrictedOnly},
    {"VN_GetSQLPreview", [](const ScriptCall& call) { return stringOrEmpty(vnSQLGetSyntax(call.window)); }},
    {"VN_SetSQLPreview",
     [](const ScriptCall& call, std::string sql) { return successOrFailure(vnSQLSetSyntax(call.window, sql.c_str())); }},
    {"VN_GetUpdateStatus", getUpdateStatusMethod},

    // ---- Rows ----
    {"VN_Reset", plainMessage<VNM_RESET>},
    {"VN_InsertRow", messageWithRow<VNM_INSERTROW>},
    {"VN_DeleteRow", messageWithRow<VNM_DELETEROW>},
    {"VN_RowCount", plainMessage<VNM_ROWCOUNT>},
    {"VN_DeletedCount", plainMessage<VNM_DELETEDCOUNT>},
    {"VN_FilteredCount", plainMessage<VNM_FILTEREDCOUNT>},
    {"VN_ModifiedCount", plainMessage<VNM_MODIFIEDCOUNT>},
    {"VN_Sort", plainMessage<VNM_SORT>},
    {"VN_Filter", plainMessage<VNM_FILTER>},
    {"VN_SetSort", messageWithOptionalText<VNM_SETSORT>},
    {"VN_SetFilter", messageWithOptionalText<VNM_SETFILTER>},
    {"VN_GroupCalc", [](const ScriptCall& call) { return successOrFailure(vnGroupCalc(call.window)); }},
    {"VN_Find", [](const ScriptCall& call, std::string condition, long from,
                   long to) { return vnFind(call.window, condition.c_str(), int(from), int(to)); }},
    {"VN_GetItemStatus",
     [](const ScriptCall& call, long row, long column, std::optional<long> buffer) {
       return vnGetItemStatus(call.window, int(row), int(column), int(buffer.value_or(VNB_PRIMARY)));
     }},
    {"VN_GetRowId", getRowIdMethod},
    {"VN_GetRowFromId", getRowFromIdMethod},
    {"VN_ShareData", [](const ScriptCall& call, long secondary) { return successOrFailure(vnShareData(call.window, secondary)); }},
    {"VN_ShareDataOff", [](const ScriptCall& call) { return successOrFailure(vnShareDataOff(call.window)); }},

    // ---- The window ----
    {"VN_AcceptText", plainMessage<VNM_ACCEPTTEXT>},
    {"VN_GetRow", plainMessage<VNM_GETROW>},
    {"VN_GetColumn", plainMessage<VNM_GETCOLUMN>},
    {"VN_GetColumnName", getColumnNameMethod},
    {"VN_GetClickedRow", plainMessage<VNM_GETCLICKEDROW>},
    {"VN_GetClickedColumn", plainMessage<VNM_GETCLICKEDCOLUMN>},
    {"VN_ScrollToRow", messageWithRow<VNM_SCROLLTOROW>},
    {"VN_ScrollNextRow", plainMessage<VNM_SCROLLNEXTROW>},
    {"VN_ScrollPriorRow", plainMessage<VNM_SCROLLPRIORROW>},
    {"VN_ScrollNextPage", plainMessage<VNM_SCROLLNEXTPAGE>},
    {"VN_ScrollPriorPage", plainMessage<VNM_SCROLLPRIORPAGE>},
    {"VN_SelectRow", [](const ScriptCall& call, long row, bool selects) { return send(call, VNM_SELECTROW, selects, row); }},
    {"VN_GetSelectedRow", messageWithRow<VNM_GETSELECTEDROW>},
    {"VN_IsSelected", [](const ScriptCall& call, long row) { return send(call, VNM_ISSELECTED, 0, row) > 0; }},
    {"VN_SetTabOrder", [](const ScriptCall& call, long column, long sequence) { return send(call, VNM_SETTABORDER, column, sequence); }},
    {"VN_GetBorderStyle", [](const ScriptCall& call, long column) { return send(call, VNM_GETBORDERSTYLE, column); }},
    {"VN_SetBorderStyle", [](const ScriptCall& call, long column, long style) { return send(call, VNM_SETBORDERSTYLE, style, column); }},
    {"VN_SetRowFocusIndicator", [](const ScriptCall& call, long kind,
                                   std::optional<long> picture) { return send(call, VNM_SETROWINDICATOR, kind, picture.value_or(0)); }},

    // ---- The definition ----
    {"VN_Describe",
     [](const ScriptCall& call, std::string requests) { return takeString(call, vnDescribe(call.window, requests.c_str())); }},
    {"VN_Modify", modifyMethod},
    {"VN_SetValue", setValueMethod},

    // ---- Printing ----
    {"VN_Print",
     [](const ScriptCall& call, std::optional<bool> isQuiet) { return successOrFailure(send(call, VNM_PRINT, isQuiet.value_or(false))); },
     HostMethod::unrestrictedOnly},
    {"VN_PrintCancel", [](const ScriptCall& call) { return successOrFailure(send(call, VNM_PRINTCANCEL)); }},
};

}  // namespace

MethodResult callMethod(const vm::HostContext& host, VnWindow window, std::string_view name, std::span<HostValue> arguments) {
  const auto method =
      std::ranges::find_if(hostMethods, [&](const HostMethod& entry) { return vm::equalsIgnoringAsciiCase(entry.name, name); });
  if (method == std::end(hostMethods)) return {.status = MethodResult::failed};

  if (host.restricted && method->access == HostMethod::unrestrictedOnly) {
    constexpr std::string_view prefix = "VN_";
    return {.status = MethodResult::failed, .error = restrictedMethodError, .errorDetail = std::string(method->name.substr(prefix.size()))};
  }
  if (!window) return {};
  return {.result = method->invoke({window, arguments})};
}

}  // namespace vn
