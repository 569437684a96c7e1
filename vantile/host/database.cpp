// The exported functions for the connection to the database, for retrieves, and for what an owner can ask during their notifications.
#include <string>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/children/lists.h"
#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/host/withvantile.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/unsavedcolumns.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

using namespace vn;

namespace {

using Settings = Transaction::Settings;

const char* nullIfEmpty(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

int setConnectionSetting(VnWindow window, std::string Settings::*setting, const char* value) {
  return withVantile(window, [&](VnInstance& vantile) { connectionOf(vantile).ownSettings.*setting = value ? value : ""; });
}

const char* connectionSetting(VnWindow window, std::string Settings::*setting) {
  VnInstance* const vantile = instanceOf(Window(window));
  return vantile ? nullIfEmpty(connectionOf(*vantile).ownSettings.*setting) : nullptr;
}

}  // namespace

// ---- The connection ----

int vnSetTrans(VnWindow window, VmTransaction* transaction) {
  return withVantile(window, [&](VnInstance& vantile) { lendTransaction(vantile, reinterpret_cast<Transaction*>(transaction)); });
}

int vnResetTrans(VnWindow window) { return vnSetTrans(window, nullptr); }

int vnSetDBvendor(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::dbms, value); }
int vnSetDBserver(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::serverName, value); }
int vnSetDBdatabase(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::database, value); }
int vnSetDBlogid(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::logId, value); }
int vnSetDBlogpass(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::logPass, value); }
int vnSetDBuserid(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::userId, value); }
int vnSetDBdbpass(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::dbPass, value); }
int vnSetDBparm(VnWindow window, const char* value) { return setConnectionSetting(window, &Settings::dbParm, value); }

const char* vnGetDBvendor(VnWindow window) { return connectionSetting(window, &Settings::dbms); }
const char* vnGetDBserver(VnWindow window) { return connectionSetting(window, &Settings::serverName); }
const char* vnGetDBdatabase(VnWindow window) { return connectionSetting(window, &Settings::database); }
const char* vnGetDBlogid(VnWindow window) { return connectionSetting(window, &Settings::logId); }
const char* vnGetDBuserid(VnWindow window) { return connectionSetting(window, &Settings::userId); }
const char* vnGetDBparm(VnWindow window) { return connectionSetting(window, &Settings::dbParm); }

// ---- Retrieving and cancelling ----

VnParam vnRetrieve(VnWindow window, int yields, const VnRetrieveArgs* arguments) {
  if (!instanceOf(Window(window))) return VNE_BADWINDOW;
  return vnSendMessage(window, VNM_RETRIEVE, yields, platform::param(arguments));
}

char* vnUnsavedColumns(VnWindow window) {
  std::string names;
  const int result = withVantile(window, [&](VnInstance& vantile) {
    for (const std::string& name : unsavedColumns(primaryVantile(vantile))) names += (names.empty() ? "" : ", ") + name;
  });
  return result == VN_OK ? strdup(names.c_str()) : nullptr;
}

int vnDBCancel(VnWindow window) {
  return withVantile(window, [](VnInstance& vantile) {
    // An update can run while a retrieve is pending, and is then the request that the caller means.
    VnInstance& primary = primaryVantile(vantile);
    Retrieval& retrieval = retrievalOf(primary);
    const bool isRetrieving = retrieval.state() != Retrieval::idle || isLoadingNestedReports(vantile);
    if (connectionOf(primary).isUpdating() || !isRetrieving) return cancelUpdate(primary);

    cancelNestedLoad(vantile);
    retrieval.cancel();
    return VN_DONE;
  });
}

// ---- During notifications ----

int vnGetDBError(VnWindow window, int* code, const char** text) {
  return withVantile(window, [&](VnInstance& vantile) {
    const ConnectionState& connection = connectionOf(vantile);
    if (code) *code = connection.errorCode;
    if (text) *text = nullIfEmpty(connection.errorText);
  });
}

const char* vnSQLGetSyntax(VnWindow window) {
  VnInstance* const vantile = instanceOf(Window(window));
  return vantile ? nullIfEmpty(connectionOf(*vantile).sql) : nullptr;
}

int vnSQLSetSyntax(VnWindow window, const char* sql) {
  return withVantile(window, [&](VnInstance& vantile) {
    std::string& current = connectionOf(vantile).sql;
    if (current.empty() || !sql || isNestedReport(vantile)) return VNE_BADARGUMENT;
    current = sql;
    return VN_OK;
  });
}

int vnUpdateSQLGetRow(VnWindow window) {
  return withVantile(window, [](VnInstance& vantile) -> int {
    const ConnectionState& connection = connectionOf(vantile);
    if (connection.row == 0 || isNestedReport(vantile)) return VNE_BADARGUMENT;
    return int(connection.row);
  });
}

int vnUpdateSQLGetQ(VnWindow window) {
  return withVantile(window, [](VnInstance& vantile) -> int {
    const ConnectionState& connection = connectionOf(vantile);
    if (connection.row == 0 || isNestedReport(vantile)) return VNE_BADARGUMENT;
    return connection.buffer;
  });
}
