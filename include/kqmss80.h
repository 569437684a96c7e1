/* The database driver for SQL Server. This header can be included from C and C++.

   Programs normally do not call these functions: vmConnect loads the driver and sends it the requests. They are for hosts that use the
   driver protocol directly. */
#ifndef KQMSS80_H
#define KQMSS80_H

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
