/* The runtime library. A program uses it to start up, to open top-level windows, to connect to a database and to call methods.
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
   only, and a message box writes its text to standard error and closes at once. A program that loses its screen ends by exit(1). */
int vmStart(void);

/* Opens a top-level window with a client area of this size in pixels. Its first child window always fills that area, unless
   vmSetResizeHandler is called. Returns the window, or 0 on failure. */
intptr_t vmFrame(const char* title, int width, int height);

/* Gives a window opened by vmFrame another title and size. */
void vmChangeFrame(intptr_t frame, const char* title, int width, int height);

/* Sets a function that is called when the user wants to close a window opened by vmFrame. The window stays open if it returns 0.
   `context` is passed through. */
void vmSetCloseHandler(intptr_t frame, int (*mayClose)(void* context), void* context);

/* Sets a function that places the child windows of a window opened by vmFrame. It is called at once, and again whenever the client area
   has another size, for example because the user has resized the window. `context` is passed through. */
void vmSetResizeHandler(intptr_t frame, void (*placeChildren)(void* context, int width, int height), void* context);

/* The next three functions take any window, such as that of a Vantile or of a text control. */

/* Moves and resizes a window. The place of a child window is that of its top left corner in the client area around it, in pixels. Where
   children overlap, the one that was created last is in front. */
void vmMoveWindow(intptr_t window, int x, int y, int width, int height);

/* Shows a window, or hides it if `visible` is 0. */
void vmShowWindow(intptr_t window, int visible);

/* Gives a window the keyboard. */
void vmFocusWindow(intptr_t window);

/* Destroys a window and its children without calling its close handler. */
void vmDestroyWindow(intptr_t window);

/* A message box has an OK button, except that VM_BOX_QUESTION has Yes, No and Cancel. */
enum VmBoxKind { VM_BOX_PLAIN, VM_BOX_ERROR, VM_BOX_QUESTION };
enum VmButton { VM_BUTTON_OK = 1, VM_BUTTON_CANCEL = 2, VM_BUTTON_YES = 6, VM_BUTTON_NO = 7 };

/* Shows a message box of a VmBoxKind in front of `owner` and returns the VmButton that closed it. */
int vmMessageBox(intptr_t owner, const char* text, const char* title, int kind);

/* Runs the message loop until the last window opened by vmFrame has been closed, or vmQuit has been called. */
int vmRun(void);

/* Makes vmRun return soon. The windows stay open, but a message box or a dialog is cancelled. If vmRun is not running, its next call
   returns at once. A signal handler may call this, so that the program can close its databases before it ends. */
void vmQuit(void);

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

/* Changes settings of a connection, for example "DateTimeAllowed=Yes". Those that are not named keep their values. Returns 0, or the
   driver's return code if there is no connection. */
int vmSetDBparm(VmTransaction* transaction, const char* settings);

/* Commits the open transaction, closes the connection and frees `transaction`. */
void vmDisconnect(VmTransaction* transaction);

/* The next five functions return 0 on success and the driver's return code otherwise. Changes are not permanent before vmCommit. */

/* Runs SQL statements and discards any rows that they return. */
int vmExecute(VmTransaction* transaction, const char* sql);

/* Runs SQL statements and passes their results to `onLine` as tab-separated text: for each result set first the column names, unless
   no column has one, then one line for each row. As in a file for an import, a text that begins with a quote or holds a tab or a line break
   is in quotes, and each quote in it is doubled. `context` is passed through. `onLine` may use other connections, but not this one. */
int vmQuery(VmTransaction* transaction, const char* sql, void (*onLine)(void* context, const char* text), void* context);

/* Runs a batch that an administrator has written: does the same as vmQuery, then commits, or rolls back if a statement fails or the batch
   has left a transaction open. It also passes on the texts of PRINT and of RAISERROR with a severity of up to 10, which make other calls
   fail. */
int vmRunBatch(VmTransaction* transaction, const char* sql, void (*onLine)(void* context, const char* text), void* context);

/* A commit without a connection fails. */
int vmCommit(VmTransaction* transaction);
int vmRollback(VmTransaction* transaction);

/* Returns why the last call on this connection failed, or an empty string if it succeeded. The text is valid until the next call. */
const char* vmErrorText(VmTransaction* transaction);

/* ---- Calls from scripts ---- */

/* The settings of a script's runtime, and the functions that it lends to expressions. */
typedef struct VmHost VmHost;

/* An object of a script, on which methods are called or which is passed to one. */
typedef struct VmObject VmObject;

/* One call of a method or of a lent function: its object, its arguments and its result. */
typedef struct VmCall VmCall;

/* A method or a lent function. `count` is the number of arguments in the call. It returns a VmCallStatus. */
typedef int (*VmFunction)(VmCall* call, int count);

enum VmCallStatus {
  VM_CALL_DONE = 1,   /* The result is set. It may be null, or say that the operation has failed. */
  VM_CALL_FAILED = -1 /* There was a run-time error, or the object's window was destroyed during the call. The result is null. */
};

/* The type of a VmValue, which says in which member the value is. */
enum VmType {
  /* In `number` */
  VMT_INT16 = 1,
  VMT_INT32 = 2,
  VMT_REAL = 3,
  VMT_NUMBER = 4,
  VMT_BOOLEAN = 7,
  VMT_UINT16 = 9,
  VMT_UINT32 = 10,          /* Also for the handle of a window */
  VMT_ENUMERATION = 0x4000, /* Each enumeration has a type from this number on. */

  /* In `bytes`, ended by a zero */
  VMT_DECIMAL = 5, /* Such as "-12.50": at most 18 digits, or a whole number of 64 bits */
  VMT_TEXT = 6,
  VMT_CHARACTER = 18,

  /* In `bytes` and `size` */
  VMT_BLOB = 11,

  /* In `moment` */
  VMT_DATE = 12,
  VMT_TIME = 13,
  VMT_DATETIME = 14
};

/* An argument or a result. Set the members that are not used to 0. */
typedef struct VmValue {
  int type; /* A VmType; it does not matter for an object or a list. */
  int isNull;
  double number;
  const char* bytes;
  size_t size;
  VnDateTime moment;
  VmObject* object;           /* Unless this is null, the value is that object. */
  const struct VmValue* list; /* Unless this is null, the value is a list of `size` values. */
} VmValue;

enum VmHostFlag {
  VMH_RESTRICTED = 1, /* Methods that reach the database, files, the printer or the clipboard raise VM_ERROR_RESTRICTED. */
  VMH_NOPROMPTS = 2,  /* The host's Vantiles do not prompt the user. In vnCompile, a "vantile" statement decides instead. */
  VMH_NOMESSAGES = 4  /* The host's Vantiles show neither message boxes nor dialogs. */
};

/* Creates a host from VmHostFlag bits, for vmCallNew and vnCompile. Free it only after the calls and Vantiles that use it. */
VmHost* vmHostNew(unsigned flags);
void vmHostFree(VmHost* host);

/* Sets the name of the application. Vantiles whose windows are created afterwards use it as the title of their message boxes. */
void vmHostSetTitle(VmHost* host, const char* title);

/* Lets the expressions of the host's Vantiles call `function` by this name, in any case and with any arguments. Lend it before they are
   compiled. `resultType` is the VmType of its results. If the function sets no result or does not return VM_CALL_DONE, its value is null.
 */
void vmHostLend(VmHost* host, const char* name, int resultType, VmFunction function);

enum VmObjectKind { VMO_VANTILE, VMO_GRAPH, VMO_GRAPHDATA, VMO_RICHTEXT, VMO_TRANSACTION };

/* Creates an object of a VmObjectKind, or returns null for another number. `window` is its window or 0, and `held` is its graph, its
   VmTransaction or null. The object owns neither. Free it only after the calls that use it. */
VmObject* vmObjectNew(int kind, intptr_t window, void* held);
void vmObjectFree(VmObject* object);

/* Prepares a call on `object` with copies of the arguments. `host` may be null. */
VmCall* vmCallNew(VmHost* host, VmObject* object, const VmValue* arguments, int count);
void vmCallFree(VmCall* call);

enum { VM_RESULT = 0 };

/* Returns the result for the place VM_RESULT, the arguments as they are now for the places from 1, and null for any other place. The
   value belongs to the call, and is valid until the call is freed, is passed to a method or gets another result. */
const VmValue* vmCallValue(VmCall* call, int place);

/* In a lent function, sets the result to a copy of `result`. */
void vmCallSetResult(VmCall* call, const VmValue* result);

enum VmRunTimeError { VM_ERROR_RESTRICTED = 0x5059 };

/* Returns the call's VmRunTimeError, or 0. Unless `function` is null it receives the name of the method without its prefix, or null. */
int vmCallError(VmCall* call, const char** function);

/* What a parameter of a method takes. */
enum VmParameterKind {
  VMP_LONG, /* A number of any type that fits into 32 bits; its fraction is cut off. */
  VMP_DOUBLE,
  VMP_BOOLEAN,
  VMP_TEXT,
  VMP_BLOB,
  VMP_DATETIME,
  VMP_ENUMERATION,
  VMP_WINDOW, /* The handle of a window, or an object that has one */
  VMP_OBJECT,
  VMP_TRANSACTION, /* An object of the kind VMO_TRANSACTION */
  VMP_ANY,
  VMP_REMAINING /* All remaining arguments, of any kind */
};

enum VmParameterFlag {
  VMP_OPTIONAL = 1,
  VMP_NULLABLE = 2,
  VMP_BYREFERENCE = 4 /* The method stores a value in the argument, whose type stays. */
};

typedef struct VmParameter {
  int kind;       /* A VmParameterKind */
  unsigned flags; /* VmParameterFlag bits */
} VmParameter;

/* Describes a method to a host that finds methods by their names. */
typedef struct VmMethod {
  const char* name; /* The exported name */
  VmFunction function;
  int parameterCount;
  const VmParameter* parameters;
  const char* parameterNames; /* One word for each parameter, separated by blanks */
} VmMethod;

/* ---- Text encoding ---- */

/* Converts UTF-8 to the active code page; a character that the code page lacks becomes "?". Release the result with free(). */
char* vmFromUtf8(const char* text);

/* Converts a text that another program may have written in UTF-8 with a letter and its accent as two characters, or with other kinds of
   hyphens and blanks. Returns null if the code page has nothing for one of its characters. Release the result with free(). */
char* vmFromForeignText(const char* text);

/* Converts text in the active code page to UTF-8. Release the result with free(). */
char* vmToUtf8(const char* text);

#ifdef __cplusplus
}
#endif
#endif
