/* The runtime library. A program uses it to start up, to open top-level windows and to connect to a database.
   This header can be included from C and C++.

   Strings are encoded in the active code page (Windows-1252 unless a setting names another); vmFromUtf8 and vmToUtf8 convert.
   Windows are identified by integer handles, and 0 is never a valid handle. */
#ifndef KQVM80_H
#define KQVM80_H

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Dates and times ---- */

/* Special values of the members of VnDateTime. */
enum VnDateTimeConstant {
  VN_BASE_YEAR = 1900, /* `year` counts from here. */
  VN_NO_YEAR = -32767, /* In `year`: the value has no date part. */
  VN_NO_HOUR = 255     /* In `hour`: the value has no time part. */
};

/* A date, a time of day, or both. A value with neither part is null. Files store these 12 bytes in the same order. */
typedef struct VnDateTime {
  uint32_t microseconds;
  int16_t year;  /* Years since VN_BASE_YEAR */
  uint8_t month; /* 0 to 11 */
  uint8_t day;   /* 1 to 31 */
  uint8_t hour;
  uint8_t minute;
  uint8_t second;
  uint8_t pad; /* Always 0 */
} VnDateTime;

/* ---- Windows ---- */

/* Starts the runtime; call it before anything else. Returns 1 if there is a screen. Otherwise it returns 0: windows then exist in memory
   only, and a message box writes its text to standard error and closes at once. */
int vmStart(void);

/* Opens a top-level window with a client area of this size in pixels. Its first child window always fills that area.
   Returns the window, or 0 on failure. */
intptr_t vmFrame(const char* title, int width, int height);

/* Gives a window opened by vmFrame another title and size. */
void vmChangeFrame(intptr_t frame, const char* title, int width, int height);

/* Sets a function that is called when the user wants to close a window opened by vmFrame. The window stays open if it returns 0.
   `context` is passed through. */
void vmSetCloseHandler(intptr_t frame, int (*mayClose)(void* context), void* context);

/* Destroys a window and its children without calling its close handler. */
void vmDestroyWindow(intptr_t window);

/* A message box has an OK button, except that VM_BOX_QUESTION has Yes, No and Cancel. */
enum VmBoxKind { VM_BOX_PLAIN, VM_BOX_ERROR, VM_BOX_QUESTION };
enum VmButton { VM_BUTTON_OK = 1, VM_BUTTON_CANCEL = 2, VM_BUTTON_YES = 6, VM_BUTTON_NO = 7 };

/* Shows a message box of a VmBoxKind in front of `owner` and returns the VmButton that closed it. */
int vmMessageBox(intptr_t owner, const char* text, const char* title, int kind);

/* Runs the message loop until the last window opened by vmFrame has been closed. */
int vmRun(void);

/* Sends a message to a window and returns the window's result. */
intptr_t vmSend(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam);

/* ---- Files ---- */

/* Writes a file. Returns 1, or 0 on failure. An existing file keeps its permissions and is replaced only when the new content is
   complete. A symbolic link is followed; a folder, pipe or device is refused. */
int vmWriteFile(const char* file, const void* bytes, size_t size);

/* Writes the current appearance of a window to a PNG file, in the way of vmWriteFile. */
int vmSavePicture(intptr_t window, const char* file);

/* Returns the PDF file that received the last print job, or an empty string if that job went to a printer. The string is valid until the
   next job ends. */
const char* vmLastPrintedFile(void);

/* ---- Databases ---- */

/* A database connection with its open transaction. Pass it to vnSetTrans to let a Vantile use it. */
typedef struct VmTransaction VmTransaction;

/* Connects to a database. With a null `login` the operating system's user is logged in. The result is never null and must be released
   with vmDisconnect; if the connection failed, vmErrorText returns the reason. */
VmTransaction* vmConnect(const char* server, const char* database, const char* login, const char* password);

/* Commits the open transaction, closes the connection and frees `transaction`. */
void vmDisconnect(VmTransaction* transaction);

/* The next four functions return 0 on success and the driver's return code otherwise. Changes are not permanent before vmCommit. */

/* Runs SQL statements and discards any rows that they return. */
int vmExecute(VmTransaction* transaction, const char* sql);

/* Runs SQL statements and passes their results to `onLine` as tab-separated text: for each result set first the column names, unless
   no column has one, then one line for each row. `context` is passed through. */
int vmQuery(VmTransaction* transaction, const char* sql, void (*onLine)(void* context, const char* text), void* context);

int vmCommit(VmTransaction* transaction);
int vmRollback(VmTransaction* transaction);

/* Returns why the last call on this connection failed, or an empty string if it succeeded. The text is valid until the next call. */
const char* vmErrorText(VmTransaction* transaction);

/* ---- Text encoding ---- */

/* Converts UTF-8 to the active code page; a character that the code page lacks becomes "?". Release the result with free(). */
char* vmFromUtf8(const char* text);

/* Converts text in the active code page to UTF-8. Release the result with free(). */
char* vmToUtf8(const char* text);

#ifdef __cplusplus
}
#endif
#endif
