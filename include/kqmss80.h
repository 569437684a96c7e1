/* The database driver for SQL Server. This header can be included from C and C++.

   Programs normally do not call these functions: vmConnect loads the driver and sends it the requests. They are for hosts that use the
   driver protocol directly. */
#ifndef KQMSS80_H
#define KQMSS80_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The request block. It is a C++ type, declared in hostapi/database/dbblock.h. */
struct DbTransaction;

/* Carries out the operation that is stored in the block and leaves the outcome there. Always returns 0. */
int KQ_DB_Rout(struct DbTransaction* block);

/* These add the driver to the runtime's list of drivers under the name "MSS", and remove it again. Both return 0 on success. */
int DllRegisterServer(void);
int DllUnregisterServer(void);

/* The ids of the templates of the administration dialogs among the driver's resources. */
enum MssAdminDialog {
  MSS_DIALOG_TABLESECURITY = 1102,
  MSS_DIALOG_DATABASE = 1103,
  MSS_DIALOG_LOGIN = 1104,
  MSS_DIALOG_LOGINS = 1105,
  MSS_DIALOG_NEWLOGIN = 1106,
  MSS_DIALOG_NEWGROUP = 1107,
  MSS_DIALOG_GROUPS = 1108,
  MSS_DIALOG_USERS = 1109,
  MSS_DIALOG_NEWUSER = 1110,
  MSS_DIALOG_COLUMNSECURITY = 1112,
  MSS_DIALOG_CHANGEPASSWORD = 1113,
  MSS_DIALOG_CHANGEGROUP = 1114,
  MSS_DIALOG_COMMANDSECURITY = 1115
};

/* The dialog procedures of Maintain Logins, Maintain Groups, Maintain Users, Table Security and Commands Security. A host runs one with
   its template, and passes a connected block as the dialog's parameter. The changes are part of the block's transaction, if one is open. */
intptr_t MSS_LoginBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_GroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_UserBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_SecurityBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_CommandBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);

/* The dialog procedures of the dialogs that those five open. Their parameters are private to the driver. */
intptr_t MSS_NewLoginBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_ChangePasswordBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_NewGroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_NewUserBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_ChangeGroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_ColumnBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);

/* The dialog procedures of Login and Change Database, which the driver opens itself when it is asked to connect interactively. Their
   parameter is the block of that request. */
intptr_t MSS_LoginProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
intptr_t MSS_DatabaseProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);

/* Tells a design environment about the property pages of a database profile. The record and the requests are C++ types, declared in
   hostapi/database/dbprofile.h. Returns -1 for an unknown request, page or control. */
struct ProfileRequest;
int ProfileControlInfo(int request, struct ProfileRequest* record);

/* The key function for a host's hash table of the tables that refer to another. Such an entry begins with its key, so this returns `entry`.
 */
const char* MSS_FKListHashString(const char* entry);

/* Old hosts call this function before they unload a library. It does nothing. */
void WEP(int reason);

/* The callbacks through which the driver receives the messages of the server and the errors of its client library. The driver installs
   them itself. `connection` is the client library's handle, or null while a login is in progress. */

/* Always returns 0. */
int _dbwinMessageHandler(void* connection, int number, int state, int severity, const char* text);

/* Returns 1 after a timeout, which asks the client library to keep waiting, and otherwise 2, which makes it fail the current call. */
int _dbwinErrorHandler(void* connection, int severity, int number, int systemNumber, const char* text, const char* systemText);

#ifdef __cplusplus
}
#endif
#endif
