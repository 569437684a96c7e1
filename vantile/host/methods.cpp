#include "vantile/host/methods.h"

#include "hostapi/text.h"
#include "platform/window/messages.h"
#include "vantile/host/methodbinding.h"
#include "vantile/props/props.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

constexpr bool restricted = true;

int signOf(VnParam answer) { return answer < 0 ? -1 : 1; }
Param textParam(const std::string& text) { return param(text.c_str()); }
std::string copyOf(const char* text) { return text ? text : ""; }

template <unsigned message>
constexpr auto answerOf = [](const ScriptCall& script) -> long { return vnSendMessage(script.window, message, 0, 0); };
template <unsigned message>
constexpr auto answerForRow = [](const ScriptCall& script, long row) -> long { return vnSendMessage(script.window, message, 0, row); };
template <unsigned message>
constexpr auto answerForText =
    [](const ScriptCall& script, std::string text) -> long { return vnSendMessage(script.window, message, 0, textParam(text)); };

// One argument of VN_Retrieve. `address` points to the member or the script's value that `type` calls for, and is null for a null value.
struct ScriptArgument {
  int type = VNT_NUMBER;
  double number = 0;
  const void* address = nullptr;

  void assign(const HostValue& given) {
    if (const auto* text = std::get_if<std::string>(&given.value)) {
      type = VNT_CHAR;
      address = text->c_str();
    } else if (const auto* dateTime = std::get_if<VnDateTime>(&given.value)) {
      type = given.type == HostType::date ? VNT_DATE : given.type == HostType::time ? VNT_TIME : VNT_DATETIME;
      address = dateTime;
    } else if (const Cell cell = cellOf(given.value); !cell.isNull()) {
      number = cell.number();
      address = &number;
    }
  }
};

long retrieve(const ScriptCall& script) {
  VnInstance* const vantile = instanceOf(Window(script.window));
  if (!vantile) return VNE_BADWINDOW;
  const auto& table = primaryVantile(*vantile).table;

  std::vector<ScriptArgument> values(script.arguments.size());
  std::vector<VnArgument> arguments;
  for (std::size_t i = 0; i < values.size(); i++) {
    // A script's null has no type of its own, so it takes the declared one.
    if (table && i < table->arguments.size() && std::holds_alternative<std::monostate>(script.arguments[i].value))
      values[i].type = int(table->arguments[i].type);
    values[i].assign(script.arguments[i]);
    arguments.push_back({values[i].type, VN_SINGLE_VALUE, &values[i].address});
  }

  const VnRetrieveArgs all{int(arguments.size()), arguments.data()};
  constexpr bool yields = true;
  return vnSendMessage(script.window, VNM_RETRIEVE, yields, param(&all));
}

std::string answerOfModify(const ScriptCall& script, const std::string& statements) {
  std::string complaint;
  enterVantile(Window(script.window), [&](VnInstance& vantile) { complaint = modify(vantile, statements).message; });
  return complaint;
}

std::string described(const ScriptCall& script, const std::string& requests) {
  char* const answer = vnDescribe(script.window, requests.c_str());
  const std::string text = copyOf(answer);
  vnStgFree(script.window, answer);
  return text;
}

std::string sqlSelect(const ScriptCall& script) {
  char* sql = nullptr;
  vnSendMessage(script.window, 1339, 0, param(&sql));
  const std::string text = copyOf(sql);
  vnStgFree(script.window, sql);
  return text;
}

int updateStatus(const ScriptCall& script, HostValue* row, HostValue* buffer) {
  const int number = vnUpdateSQLGetRow(script.window);
  if (number < 0) return -1;
  *row = toHostValue(number);
  *buffer = toHostValue(vnUpdateSQLGetQ(script.window));
  return 1;
}

long rowId(const ScriptCall& script, long row, std::optional<long> buffer) {
  return enterVantile(Window(script.window), [&](VnInstance& vantile) -> Param {
    const Rows& rows = *viewOf(vantile).rows;
    if (buffer.value_or(0) < 0 || buffer.value_or(0) > Rows::filtered) return -5;
    const auto from = Rows::Buffer(buffer.value_or(0));
    return row >= 1 && row <= rows.count(from) ? Param(rows.row(row - 1, from).id()) : -1;
  });
}

long rowOfId(const ScriptCall& script, long id, std::optional<long> buffer) {
  return enterVantile(Window(script.window), [&](VnInstance& vantile) -> Param {
    if (buffer.value_or(0) < 0 || buffer.value_or(0) > Rows::filtered) return -5;
    if (id < 1) return -1;
    return viewOf(vantile).rows->find(RowId(id), Rows::Buffer(buffer.value_or(0))).value_or(-1) + 1;
  });
}

int errorCode(const ScriptCall& script) {
  int code = 0;
  vnGetDBError(script.window, &code, nullptr);
  return code;
}
std::string errorMessage(const ScriptCall& script) {
  const char* text = nullptr;
  vnGetDBError(script.window, nullptr, &text);
  return copyOf(text);
}

constexpr HostMethod methods[] = {
    // rows and the database
    {"VN_Retrieve", [](const ScriptCall& script) { return retrieve(script); }, restricted},
    {"VN_Update",
     [](const ScriptCall& script, std::optional<bool> accept, std::optional<bool> reset) {
       return signOf(vnSendMessage(script.window, 1304, !accept.value_or(true), !reset.value_or(true)));
     },
     restricted},
    {"VN_ResetUpdate", [](const ScriptCall& script) { return signOf(vnClearOriginalValues(script.window)); }},
    {"VN_Reset", answerOf<1329>},
    {"VN_InsertRow", answerForRow<1312>},
    {"VN_DeleteRow", answerForRow<1307>},
    {"VN_RowCount", answerOf<1320>},
    {"VN_DeletedCount", answerOf<1321>},
    {"VN_FilteredCount", answerOf<1322>},
    {"VN_ModifiedCount", answerOf<1323>},
    {"VN_Sort", answerOf<1308>},
    {"VN_Filter", answerOf<1310>},
    {"VN_SetSort", answerForText<1309>},
    {"VN_SetFilter", answerForText<1311>},
    {"VN_GroupCalc", [](const ScriptCall& script) { return signOf(vnGroupCalc(script.window)); }},
    {"VN_Find", [](const ScriptCall& script, std::string condition, long from,
                   long to) { return vnFind(script.window, condition.c_str(), int(from), int(to)); }},
    {"VN_GetItemStatus",
     [](const ScriptCall& script, long row, long column, std::optional<long> buffer) {
       return vnGetItemStatus(script.window, int(row), int(column), int(buffer.value_or(0)));
     }},
    {"VN_GetRowId", [](const ScriptCall& script, long row, std::optional<long> buffer) { return rowId(script, row, buffer); }},
    {"VN_GetRowFromId", [](const ScriptCall& script, long id, std::optional<long> buffer) { return rowOfId(script, id, buffer); }},
    {"VN_ReselectRow", answerForRow<1342>, restricted},
    {"VN_ShareData", [](const ScriptCall& script, long other) { return signOf(vnShareData(script.window, other)); }},
    {"VN_ShareDataOff", [](const ScriptCall& script) { return signOf(vnShareDataOff(script.window)); }},
    {"VN_SetTrans", [](const ScriptCall& script,
                       long transaction) { return signOf(vnSetTrans(script.window, reinterpret_cast<VmTransaction*>(transaction))); }},
    {"VN_ResetTrans", [](const ScriptCall& script) { return signOf(vnResetTrans(script.window)); }},
    {"VN_DBCancel", [](const ScriptCall& script) { return vnDBCancel(script.window); }},
    {"VN_DBErrorCode", [](const ScriptCall& script) { return errorCode(script); }},
    {"VN_DBErrorMessage", [](const ScriptCall& script) { return errorMessage(script); }},
    {"VN_GetSQLSelect", [](const ScriptCall& script) { return sqlSelect(script); }},
    {"VN_SetSQLSelect", answerForText<1341>, restricted},
    {"VN_GetSQLPreview", [](const ScriptCall& script) { return copyOf(vnSQLGetSyntax(script.window)); }},
    {"VN_SetSQLPreview", [](const ScriptCall& script, std::string sql) { return signOf(vnSQLSetSyntax(script.window, sql.c_str())); }},
    {"VN_GetUpdateStatus", [](const ScriptCall& script, HostValue* row, HostValue* buffer) { return updateStatus(script, row, buffer); }},

    // the window
    {"VN_AcceptText", answerOf<1338>},
    {"VN_GetRow", answerOf<1313>},
    {"VN_GetColumn", answerOf<1314>},
    {"VN_GetColumnName",
     [](const ScriptCall& script) {
       char* const name = reinterpret_cast<char*>(vnSendMessage(script.window, VNM_GETCOLUMN, 1, 0));
       const std::string text = copyOf(name);
       vnStgFree(script.window, name);
       return text;
     }},
    {"VN_GetClickedRow", answerOf<1336>},
    {"VN_GetClickedColumn", answerOf<1335>},
    {"VN_ScrollToRow", answerForRow<1315>},
    {"VN_ScrollNextRow", answerOf<1316>},
    {"VN_ScrollPriorRow", answerOf<1317>},
    {"VN_ScrollNextPage", answerOf<1318>},
    {"VN_ScrollPriorPage", answerOf<1319>},
    {"VN_SelectRow", [](const ScriptCall& script, long row, bool on) -> long { return vnSendMessage(script.window, 1333, on, row); }},
    {"VN_GetSelectedRow", answerForRow<1334>},
    {"VN_IsSelected", [](const ScriptCall& script, long row) { return vnSendMessage(script.window, 1337, 0, row) > 0; }},
    {"VN_SetTabOrder",
     [](const ScriptCall& script, long column, long sequence) -> long { return vnSendMessage(script.window, 1330, column, sequence); }},
    {"VN_GetBorderStyle", [](const ScriptCall& script, long column) -> long { return vnSendMessage(script.window, 1343, column, 0); }},
    {"VN_SetBorderStyle",
     [](const ScriptCall& script, long column, long border) -> long { return vnSendMessage(script.window, 1344, border, column); }},
    {"VN_SetRowFocusIndicator",
     [](const ScriptCall& script, long kind, std::optional<long> picture) -> long {
       return vnSendMessage(script.window, 1345, kind, picture.value_or(0));
     }},

    // the definition
    {"VN_Describe", [](const ScriptCall& script, std::string requests) { return described(script, requests); }},
    {"VN_Modify", [](const ScriptCall& script, std::string statements) { return answerOfModify(script, statements); }},
    {"VN_SetValue",
     [](const ScriptCall& script, long column, long index, std::string display, std::optional<std::string> value) {
       const int answer = vnSetColumnValue(script.window, int(column), int(index) - 1, display.c_str(), 0);
       return signOf(answer < 0 || !value ? answer : vnSetColumnValue(script.window, int(column), int(index) - 1, value->c_str(), 1));
     }},

    // paper
    {"VN_Print",
     [](const ScriptCall& script, std::optional<bool> quiet) {
       return signOf(vnSendMessage(script.window, 1303, quiet.value_or(false), 0));
     },
     restricted},
    {"VN_PrintCancel", [](const ScriptCall& script) { return signOf(vnSendMessage(script.window, 1351, 0, 0)); }},
};

}  // namespace

std::optional<long> ScriptValue<long>::read(HostValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value.value)) return long(*whole);
  if (const auto* real = std::get_if<double>(&value.value)) return std::abs(*real) < 9e18 ? std::optional(long(*real)) : std::nullopt;
  if (const auto* exact = std::get_if<Decimal>(&value.value)) return long(exact->toDouble());
  return {};
}
std::optional<std::string> ScriptValue<std::string>::read(HostValue& value) {
  const auto* const text = std::get_if<std::string>(&value.value);
  return text ? std::optional(*text) : std::nullopt;
}
std::optional<bool> ScriptValue<bool>::read(HostValue& value) {
  const auto number = ScriptValue<long>::read(value);
  return number ? std::optional(*number != 0) : std::nullopt;
}

MethodResult callMethod(const HostContext& host, VnWindow window, std::string_view name, std::span<HostValue> arguments) {
  const auto method = std::ranges::find_if(methods, [&](const HostMethod& each) { return equalsIgnoringAsciiCase(each.name, name); });
  if (method == std::end(methods)) return {.status = MethodResult::failed};
  if (host.restricted && method->isRestricted) {
    constexpr int notAllowed = 0x5059;
    return {.status = MethodResult::failed, .error = notAllowed, .errorDetail = std::string(method->name.substr(3))};
  }
  if (!window) return {};
  return {.result = method->call({window, arguments})};
}

}  // namespace vn
