/* The runtime library: what a program calls to start, to show windows and to reach a database. Readable from C and C++. */
#ifndef KQVM80_H
#define KQVM80_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A date, a time or both; also on disk. */
typedef struct VnDateTime {
  uint32_t microseconds;
  int16_t year;                      /* year - 1900; -32767: no date part */
  uint8_t month;                     /* from 0 */
  uint8_t day, hour, minute, second; /* hour 255: no time part */
  uint8_t pad;
} VnDateTime;

/* Texts are bytes of the active code page, but for the last two functions. Windows are ids. */

int vmStart(void); /* first of all; 0 without a screen: windows stay in memory, message boxes are written to the error output and closed */
intptr_t vmFrame(const char* title, int width, int height); /* a top-level window that its first child fills; 0: none */
int vmRun(void);                                            /* handles messages until the last frame is closed */
intptr_t vmSend(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);
int vmSavePicture(intptr_t window, const char* file); /* of the window as it looks, as PNG; 0: not written */

typedef struct VmTransaction VmTransaction; /* for vnSetTrans too */

/* Without a login the user's own right counts. Never null: ask vmErrorText. */
VmTransaction* vmConnect(const char* server, const char* database, const char* login, const char* password);
void vmDisconnect(VmTransaction* transaction); /* commits what is open */

/* These answer 0, or the code of what went wrong. Nothing is kept before vmCommit. */
int vmExecute(VmTransaction* transaction, const char* sql); /* rows of a result are dropped */
int vmQuery(VmTransaction* transaction, const char* sql, void (*line)(void* receiver, const char* text),
            void* receiver); /* for each result a line with the names of its columns, then one a row; tabs between the values */
int vmCommit(VmTransaction* transaction);
int vmRollback(VmTransaction* transaction);
const char* vmErrorText(VmTransaction* transaction); /* empty when the last call went well */

char* vmFromUtf8(const char* text); /* freed with free() */
char* vmToUtf8(const char* text);   /* freed with free() */

#ifdef __cplusplus
}
#endif
#endif
