// Rows come from the database and go back.
#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/window/entervantile.h"

using namespace platform;
using namespace vn;

VnParam vnRetrieve(VnWindow window, int yields, const VnRetrieveArgs* arguments) {
  if (!instanceOf(Window(window))) return -5;
  return vnSendMessage(window, VNM_RETRIEVE, yields, param(arguments));
}

int vnSetTrans(VnWindow window, VmTransaction* transaction) {
  return int(enterVantile(
      Window(window), [&](VnInstance& vantile) { connectionOf(vantile).ownerTransaction = reinterpret_cast<Transaction*>(transaction); }));
}

int vnResetTrans(VnWindow window) { return vnSetTrans(window, nullptr); }

namespace {

template <std::string Transaction::Settings::*Member>
int setOwn(VnWindow window, const char* value) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) { connectionOf(vantile).ownSettings.*Member = value ? value : ""; }));
}

template <std::string Transaction::Settings::*Member>
const char* own(VnWindow window) {
  VnInstance* const vantile = instanceOf(Window(window));
  const std::string* const value = vantile ? &(connectionOf(*vantile).ownSettings.*Member) : nullptr;
  return value && !value->empty() ? value->c_str() : nullptr;
}

using Settings = Transaction::Settings;

}  // namespace

int vnSetDBvendor(VnWindow window, const char* value) { return setOwn<&Settings::dbms>(window, value); }
int vnSetDBserver(VnWindow window, const char* value) { return setOwn<&Settings::serverName>(window, value); }
int vnSetDBdatabase(VnWindow window, const char* value) { return setOwn<&Settings::database>(window, value); }
int vnSetDBlogid(VnWindow window, const char* value) { return setOwn<&Settings::logId>(window, value); }
int vnSetDBlogpass(VnWindow window, const char* value) { return setOwn<&Settings::logPass>(window, value); }
int vnSetDBuserid(VnWindow window, const char* value) { return setOwn<&Settings::userId>(window, value); }
int vnSetDBdbpass(VnWindow window, const char* value) { return setOwn<&Settings::dbPass>(window, value); }
int vnSetDBparm(VnWindow window, const char* value) { return setOwn<&Settings::dbParm>(window, value); }
const char* vnGetDBvendor(VnWindow window) { return own<&Settings::dbms>(window); }
const char* vnGetDBserver(VnWindow window) { return own<&Settings::serverName>(window); }
const char* vnGetDBdatabase(VnWindow window) { return own<&Settings::database>(window); }
const char* vnGetDBlogid(VnWindow window) { return own<&Settings::logId>(window); }
const char* vnGetDBuserid(VnWindow window) { return own<&Settings::userId>(window); }
const char* vnGetDBparm(VnWindow window) { return own<&Settings::dbParm>(window); }

int vnGetDBError(VnWindow window, int* code, const char** text) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    const ConnectionState& connection = connectionOf(vantile);
    if (code) *code = connection.errorCode;
    if (text) *text = connection.errorText.empty() ? nullptr : connection.errorText.c_str();
  }));
}

int vnDBCancel(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) -> Param {
    constexpr int nothingRuns = -3;
    Retrieval& retrieval = retrievalOf(vantile);
    if (retrieval.state() == Retrieval::idle) return nothingRuns;
    retrieval.cancel();
    return 1;
  }));
}

const char* vnSQLGetSyntax(VnWindow window) {
  VnInstance* const vantile = instanceOf(Window(window));
  const std::string* const sql = vantile ? &connectionOf(*vantile).sql : nullptr;
  return sql && !sql->empty() ? sql->c_str() : nullptr;
}

int vnSQLSetSyntax(VnWindow window, const char* sql) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    std::string& current = connectionOf(vantile).sql;
    if (current.empty() || !sql) return -5;
    current = sql;
    return 0;
  }));
}

int vnUpdateSQLGetRow(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) -> Param {
    const ConnectionState& connection = connectionOf(vantile);
    return connection.row ? connection.row : -5;
  }));
}

int vnUpdateSQLGetQ(VnWindow window) {
  return int(enterVantile(Window(window), [](VnInstance& vantile) -> Param {
    const ConnectionState& connection = connectionOf(vantile);
    return connection.row ? Param(connection.buffer) : -5;
  }));
}
