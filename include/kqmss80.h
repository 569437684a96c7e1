/* The driver for SQL Server. Readable from C and C++. */
#ifndef KQMSS80_H
#define KQMSS80_H

#ifdef __cplusplus
extern "C" {
#endif

struct DbTransaction; /* declared in hostapi/dbblock.h */

int KQ_DB_Rout(struct DbTransaction* block); /* does what the block's operation says; always 0, the answer stands in the block */
int DllRegisterServer(void);                 /* makes the driver known as MSS; 0 done */
int DllUnregisterServer(void);
void WEP(int reason); /* called by old hosts before they unload a library; there is nothing to do */

/* Hear what the server and its client library say. `connection` is null while a login is in progress. */
int _dbwinMessageHandler(void* connection, int number, int state, int severity, const char* text);
int _dbwinErrorHandler(void* connection, int severity, int number, int systemNumber, const char* text, const char* systemText);

#ifdef __cplusplus
}
#endif
#endif
