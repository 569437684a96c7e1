/* Scripts of SQL, for programs that run what administrators write. This header can be included from C and C++.

   Both functions return 0 on success and the driver's return code otherwise; vmErrorText then returns the reason. They pass the results to
   `onLine` as vmQuery does, and with them the texts of PRINT and of RAISERROR with a severity of up to 10, which make other calls fail.
   `onLine` may use other connections, but not this one. */
#ifndef KQVM80_SQL_H
#define KQVM80_SQL_H

#include "kqvm80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Runs a script. A line with nothing but the word "go" ends a batch, unless it is inside a quoted text or a comment. Each batch is
   committed if it succeeds. One that fails is rolled back and ends the script, and vmErrorText names its first line.

   A batch that contains BEGIN TRANSACTION or @@trancount is run as on any server: its statements take effect at once, except those of the
   transactions that it begins. Such a transaction lasts until the script ends it, also over several batches. One that is still open at the
   end of the script is rolled back, and the script fails. If a batch begins with COMMIT or ROLLBACK, the lines below are a batch of their
   own.

   SET XACT_ABORT is on during batches with transactions, and off afterwards, unless the script contains this option itself. */
int vmRunScript(VmTransaction* transaction, const char* script, void (*onLine)(void* context, const char* text), void* context);

/* Runs a single batch, in which a line "go" has no meaning. */
int vmRunBatch(VmTransaction* transaction, const char* sql, void (*onLine)(void* context, const char* text), void* context);

#ifdef __cplusplus
}
#endif

#endif
