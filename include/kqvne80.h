/* The Vantile engine: windows that retrieve, show, edit and print database rows. This header can be included from C and C++.

   Compile a definition, create a window for it, and from then on address the Vantile through that window:

     VnVantile* people = vnCompile(definition, error, 0, 0);
     VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL, 0, 0, 600, 400, parent, 1, 0, people);
     vnSetTrans(window, database);
     vnRetrieve(window, 0, 0);

   Unless a function says otherwise:
   - It returns VN_OK or one of the negative codes of VnResult.
   - Strings are encoded in the active code page (see kqvm80.h).
   - Rows and columns are numbered from 1, and coordinates are pixels of the window's client area.
   - A parameter without a name is ignored; pass 0.

   An "item" is the value of one column in one row. The "owner" is the application code that receives the window's notifications. */
#ifndef KQVNE80_H
#define KQVNE80_H

#include "kqvm80.h"
#include "kqvne80_graph.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A compiled definition together with its rows. */
typedef struct VnVantile VnVantile;

/* The handle of a window; 0 means none. */
typedef intptr_t VnWindow;

/* A parameter or the result of a message: a number, a window or an address. */
typedef intptr_t VnParam;

/* What functions and messages return. Some codes have two names because they mean different things to different functions. */
enum VnResult {
  VN_OK = 0,
  VN_DONE = 1,            /* Success, for the functions and messages that say so. */
  VNE_FAILED = -1,        /* The request failed or was refused, or the window was destroyed during the call. */
  VNE_BADROW = -1,        /* There is no such row. */
  VNE_BADCOLUMN = -2,     /* There is no such column. */
  VNE_COLUMNSDIFFER = -2, /* The columns of two Vantiles do not match. */
  VNE_NOFILE = -2,        /* No file was chosen. */
  VNE_NOTEDITABLE = -2,   /* The Vantile has no column that can be edited, or cannot save changes. */
  VNE_NOTRUNNING = -3,    /* There is no database request to cancel. */
  VNE_ROWCHANGED = -3, /* In VNN_DATABASEERROR: another user has changed or deleted the row since it was retrieved. If the text begins with
                          "Key is not unique.", the statement has found several rows instead. */
  VNE_BADTYPE = -4,    /* The column holds values of another type. */
  VNE_ACTIONREFUSED = -4, /* The owner has refused an action that a browser has posted. */
  VNE_BADWINDOW = -5,     /* The window does not hold a Vantile. */
  VNE_BADARGUMENT = -5,   /* An argument is invalid, or the call is not possible at this time. */
  VNE_NULLITEM = -6,      /* The item is null. */
  VNE_CANCELFAILED = -7,  /* The database could not cancel the request. */
  VNE_STORAGE = -8,       /* A file or storage cannot be written, or lacks what is to be read, or is damaged. */
  VNE_CANCELLED = -9,     /* The user has cancelled a dialog, or the dialog could not be shown. */
  VNE_INCOMPLETE = -10    /* In VNN_DATABASEERROR: a nested report has no rows, or a crosstab lacks columns. The other rows are there. */
};

/* The failures of VN_GetChanges and VN_SetChanges. */
enum VnChangesResult {
  VNC_NOTCHANGES = -1,   /* There are no changes to send, or the blob holds no changes or is damaged. */
  VNC_OUTOFSTEP = -2,    /* The Vantile has changes that it has not sent, or the blob is from a third Vantile. */
  VNC_COLUMNSDIFFER = -3 /* The blob has other columns than the Vantile. */
};

/* The successes of VN_SetFullState. */
enum VnFullStateResult {
  VNFS_SAMELAYOUT = 1, /* Columns and presentation style are as before; the current row and the scroll position were kept. */
  VNFS_OTHERLAYOUT = 2,
  VNFS_NEWVANTILE = 3 /* The window held no Vantile, or has become a composite report. */
};

/* The type of a column or of a retrieval argument. */
enum VnType {
  VNT_CHAR = 1,
  VNT_NUMBER = 2,
  VNT_DATETIME = 3,
  VNT_DATE = 4,
  VNT_TIME = 5,
  VNT_TIMESTAMP = 6,
  VNT_BLOB = 7,
  VNT_DECIMAL = 10,
  VNT_REAL = 11,
  VNT_LONG = 12,
  VNT_ULONG = 13
};

/* Every row of a Vantile is in one of three buffers. */
enum VnBuffer {
  VNB_PRIMARY = 0, /* The rows that are displayed. */
  VNB_DELETED = 1, /* Deleted rows, which the next update deletes from the database. */
  VNB_FILTERED = 2 /* The rows that the filter hides. */
};

/* ---- Creating a Vantile ---- */

enum { VN_ERROR_SIZE = 256 };

/* Compiles a definition. Returns null if it is invalid; the reason is then written to `error`, a buffer of VN_ERROR_SIZE bytes, or shown
   in a message box if `error` is null. `host` is a VmHost or null. */
VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam);

/* Frees a Vantile that was never given to a window. Returns 1, or 0 if `vantile` is null. */
int vnFree(VnVantile* vantile);

/* Window styles, combined with |. A scroll bar appears only while there is something to scroll. */
enum VnWindowStyle {
  VNS_CHILD = 0x40000000,
  VNS_VISIBLE = 0x10000000,
  VNS_BORDER = 0x800000,
  VNS_VSCROLL = 0x200000,
  VNS_HSCROLL = 0x100000,
  VNS_SPLITSCROLL = 0x1,      /* The window can be split into two panes that scroll horizontally on their own. */
  VNS_LIVESCROLL = 0x2,       /* The rows follow the scroll bar's thumb while it is dragged. */
  VNS_SELECTCURRENTROW = 0x4, /* The current row is always the selected one. */
  VNS_DROPDOWNCHILD = 0x10,   /* The window is the drop-down list of another Vantile. */
  VNS_STAYOPEN = 0x20,        /* As a drop-down list, the window stays open when a row has been chosen. */
  VNS_NOACTIVATE = 0x40,      /* A click does not activate the window. */
  VNS_LOADBYNAME = 0x80,      /* The window's text names the definition to load. */
  VNS_NOPRINTMARGINS = 0x100, /* Pages are printed without margins. */
  VNS_NOAUTOHSCROLL = 0x200,  /* Moving the current cell does not scroll horizontally. */
  VNS_SILENT = 0x400,         /* The window handles only VnMessage requests and shows no message boxes. */
  VNS_RIGHTTOLEFT = 0x800     /* The window is scrolled to the right edge whenever its rows or its size change. */
};

/* Creates a window that displays `vantile` and takes ownership of it. `id` identifies the window in the notifications that its parent
   receives. Returns 0 on failure; the caller then still owns the Vantile. */
VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile);

/* Like vnCreateWindow, with extended window styles. */
VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile);

/* Replaces the window's VnWindowStyle and shows or hides its scroll bars accordingly. */
int vnStyleChange(VnWindow window, uint32_t style);

/* Sets the folders and library files that are searched for the definitions of children, and for a picture which is not found
   under its own path. Call it before the window is created. */
int vnSetLibrary(VnVantile* vantile, const char* const* libraries, int count);

/* Loads the file at a web address. Returns its size and stores the address of its content in `bytes`, or returns -1. The content must
   stay valid until the next call. */
typedef int (*VnWebLoad)(const char* address, const void** bytes);

/* Sets the function that loads pictures named by a web address. With null, which is the default, such pictures are not loaded. */
int vnSetWebLoadCallback(VnWindow window, VnWebLoad load);

/* Paints the window on `dc`, a platform::Dc. `rect` points to the platform::Rect to paint, or is null for the whole invalid area. */
int vnPaintDC(VnWindow window, void* dc, const void* rect);

/* Does nothing. It is exported for hosts that call a library's exit procedure by name. */
void WEP(int);

/* ---- Messages ---- */

/* The requests for vnSendMessage. Pass 0 for a parameter that is not mentioned. */
enum VnMessage {
  /* Recalculates the layout and the scroll bars. */
  VNM_RELAYOUT = 1025,

  /* Discards the text typed into the current cell and shows the item again. */
  VNM_RESTORETEXT = 1302,

  /* Stores the text being typed and prints the rows. A nonzero wParam suppresses the progress dialog and error messages. lParam is 0 for a
     print job of its own, or points to a platform::PrinterDc whose open document receives the pages. Returns VN_OK or VNE_FAILED. */
  VNM_PRINT = 1303,

  /* Sends the changed rows to the database. The caller commits or rolls back, unless the Vantile uses a connection of its own. A nonzero
     wParam leaves out the text being typed. With a nonzero lParam the rows stay marked as changed until vnClearOriginalValues, or until the
     next update to the same table after a commit. Returns VN_OK or VNE_FAILED.

     A failed update leaves nothing of itself in the transaction. Before a message box opens, all of the transaction is rolled back, because
     nobody else must wait for its locks meanwhile. Only changes whose rows already count as unmodified stay. An owner that suppresses the
     box in VNN_DATABASEERROR ends the transaction itself. If a handler destroys the window meanwhile, the result is VNE_FAILED, but what
     has been sent stays in the transaction. */
  VNM_UPDATE = 1304,

  /* Stores the text being typed and writes the rows to the file named by lParam, in the format of the VnSaveType wParam; its negative adds
     column headings. An unknown type means VNSAVE_EXCEL. If the name or the type is missing, the user is asked for both. Returns the number
     of rows in the primary buffer, VNE_NOFILE if no file was chosen, or VNE_FAILED, also if the format cannot hold the rows. An existing
     file survives a failure. */
  VNM_SAVEAS = 1305,

  /* Does what vnRetrieve does. wParam is its `yields`, and lParam points to a VnRetrieveArgs or is 0. */
  VNM_RETRIEVE = 1306,

  /* Moves row lParam, or the current row if lParam is 0, to the delete buffer. A new row is discarded instead, and so is every row of a
     Vantile without an update table. Returns VN_DONE or VNE_BADROW, or 0 for a crosstab, whose rows are computed. */
  VNM_DELETEROW = 1307,

  /* Sorts the rows. Returns VN_DONE, 0 if there is nothing to sort, or VNE_FAILED if the text being typed was rejected. */
  VNM_SORT = 1308,

  /* Sets the sort order for the next VNM_SORT. lParam is a string such as "city A, amount D", or 0 to ask the user. Returns
     VN_DONE, or VNE_FAILED if the string is invalid or the user cancels. */
  VNM_SETSORT = 1309,

  /* Applies the filter. Returns the number of hidden rows, or VNE_FAILED if the text being typed was rejected. */
  VNM_FILTER = 1310,

  /* Sets the condition for the next VNM_FILTER. lParam is a string such as "amount > 5", or 0 to ask the user. Returns
     VN_OK, or VNE_FAILED if the string is invalid or the user cancels. */
  VNM_SETFILTER = 1311,

  /* Inserts a new row before row lParam, or at the end if lParam is 0. Returns its number, VNE_FAILED, or 0 for a crosstab. */
  VNM_INSERTROW = 1312,

  /* Returns the current row, or 0. */
  VNM_GETROW = 1313,

  /* Returns the number of the current column, or 0. With a nonzero wParam it returns the column's name; free it with vnStgFree. */
  VNM_GETCOLUMN = 1314,

  /* These move the current cell and scroll it into view. Each returns the first visible row. All but VNM_SCROLLTOROW can skip
     rows in which nothing can be edited. */
  VNM_SCROLLTOROW = 1315, /* lParam is the row, which becomes the current one also if nothing in it can be edited. */
  VNM_SCROLLNEXTROW = 1316,
  VNM_SCROLLPRIORROW = 1317,
  VNM_SCROLLNEXTPAGE = 1318,
  VNM_SCROLLPRIORPAGE = 1319,
  VNM_SCROLLFIRSTROW = 1324,
  VNM_SCROLLFIRSTCOLUMN = 1325,
  VNM_SCROLLLASTROW = 1326,
  VNM_SCROLLLASTCOLUMN = 1327,
  VNM_SCROLLTOCOLUMN = 1348, /* wParam is the column. */

  /* These return the number of rows in the primary, delete and filter buffer, and the number of modified rows that are not deleted. */
  VNM_ROWCOUNT = 1320,
  VNM_DELETEDCOUNT = 1321,
  VNM_FILTEREDCOUNT = 1322,
  VNM_MODIFIEDCOUNT = 1323,

  /* Appends the rows that the VnImportRequest lParam names, as new and modified rows. With 0 the user is asked for a file. Returns the
     number of rows, 0 if no file was chosen, or a VnImportError. The rows that were read before an error stay. */
  VNM_IMPORT = 1328,

  /* Empties all three buffers without changing the database. Returns VN_DONE, or VNE_FAILED during an update. */
  VNM_RESET = 1329,

  /* Gives column wParam the tab sequence lParam; 0 removes it from the tab order. Returns the previous sequence, or VNE_BADCOLUMN. */
  VNM_SETTABORDER = 1330,

  /* Selects row lParam if wParam is nonzero and deselects it otherwise; row 0 means all rows. Returns VN_DONE or VNE_BADROW. */
  VNM_SELECTROW = 1333,

  /* Returns the first selected row after row lParam, or 0. */
  VNM_GETSELECTEDROW = 1334,

  /* During a mouse notification these return the column and the row under the pointer, or 0. At other times the row is -1. */
  VNM_GETCLICKEDCOLUMN = 1335,
  VNM_GETCLICKEDROW = 1336,

  /* Returns 1 if row lParam is selected, 0 if it is not, or VNE_BADROW. */
  VNM_ISSELECTED = 1337,

  /* Validates the text being typed and stores it in the item. Returns VN_DONE, or VNE_FAILED if it was rejected. The keyboard stays where
     it is; vmFocusWindow takes the user back to the rejected text from another window. */
  VNM_ACCEPTTEXT = 1338,

  /* Stores a copy of the SELECT statement in the char* that lParam points to; free it with vnStgFree. Returns VN_OK, or stores null and
     returns VNE_FAILED. */
  VNM_GETSQLSELECT = 1339,

  /* Is no longer supported, and always returns VNE_FAILED. */
  VNM_OBSOLETESQL = 1340,

  /* Replaces the SELECT statement with the string lParam, which must return matching columns. A statement that uses retrieval arguments
     cannot be replaced. If the Vantile has an update table, the database checks the new statement, and its table takes the place of the old
     one; after a statement with several tables there is none. Without an update table, the next retrieve fails if the statement is wrong.
     Returns VN_DONE or VNE_FAILED. */
  VNM_SETSQLSELECT = 1341,

  /* Reads the updatable and timestamp columns of row lParam from the database again. A changed key gets its original value back. Returns
     VN_DONE, or VNE_FAILED, also for a row that the database does not have yet. */
  VNM_RESELECTROW = 1342,

  /* Returns the VnBorderStyle of column wParam, or VNE_BADCOLUMN. */
  VNM_GETBORDERSTYLE = 1343,

  /* Gives column lParam the VnBorderStyle wParam. Returns VN_DONE, VNE_BADCOLUMN, or VNE_FAILED for an unknown style. */
  VNM_SETBORDERSTYLE = 1344,

  /* Sets the VnRowIndicator wParam. For VNI_PICTURE, lParam points to a platform::Bitmap. A Vantile with nested reports shows none.
     Returns VN_DONE or VNE_FAILED. */
  VNM_SETROWINDICATOR = 1345,

  /* Closes the drop-down list of the current cell. */
  VNM_CLOSEDROPDOWN = 1346,

  /* During VNN_SYSCHAR returns the character that was typed with Alt; otherwise 0. */
  VNM_GETSYSCHAR = 1347,

  /* Activates the column or button whose accelerator is the character wParam. Returns 0 if there is none; otherwise 1, and the Vantile
     has the keyboard. If another window should have it, perform the button's command without this message. */
  VNM_ACCELERATOR = 1349,

  /* Does what vnResetTrans does, but only if the Vantile uses the VmTransaction that lParam points to. */
  VNM_RESETTRANS = 1350,

  /* Cancels the running print job. Returns VNE_FAILED if there is none. */
  VNM_PRINTCANCEL = 1351,

  /* Returns the edit control of the current cell, or its drop-down Vantile if it has one, or 0. */
  VNM_GETEDITWINDOW = 1353,

  /* l: the name of a graph object. Returns its BgrGraph, or 0 unless the object has been painted since the rows last changed. */
  VNM_GRAPH = 1354,

  /* Returns the window of the drop-down Vantile of the column object named lParam, or 0. It can be used like any other Vantile's window
     until the column is destroyed or gets another "ddvn.name".

     For a report object it returns the window of the nested report, which holds the rows of the parent's current row, and lasts until the
     object is destroyed or gets another "dataobject". That window refuses to print, and to be the primary of vnShareData. */
  VNM_GETCHILD = 1355,

  /* Returns 1 if this Vantile, or one that encloses it, was loaded as a child under the name lParam; otherwise 0. */
  VNM_FINDCHILDNAME = 1356,

  /* Returns the number of columns in the tab order. */
  VNM_TABSTOPCOUNT = 1357,

  /* Returns the number of rows that have been loaded into nested reports, at any depth, since the Vantile got its own rows. */
  VNM_NESTEDROWCOUNT = 1358,

  /* Adds rows from an array of values that a host runtime supplies. lParam points to its description (vantile/rows/hostrows.h). */
  VNM_LOADROWS = 1359,

  /* Does what vnOleDeactivate does, without another attempt, and then sends WM_CLOSE to the window lParam. The window posts this to itself
     when the server of an OLE object has been busy. */
  VNM_OLEDEACTIVATE = 1360,

  /* Takes the character size for edit controls and lists from the font lParam. */
  VNM_SETCHARSIZE = 1361,

  /* Answers the VnAutomationRequest wParam of a test tool, and writes the answer to the file that [Output] Filename names in hvqavni.ini.
     Returns VN_OK; VNE_BADARGUMENT if the request is incomplete; VNE_FAILED if a file is not named or cannot be written; or the error of
     reading the item or saving the rows. */
  VNM_AUTOMATION = 1362,

  /* Makes the VnCallback lParam receive the notifications instead of the parent window; 0 undoes this. */
  VNM_CALLBACK = 1363,

  /* Copies the name of the button being clicked to the buffer lParam of wParam bytes. Returns the button's row, or 0. */
  VNM_GETCLICKEDBUTTON = 1364,

  /* Returns 1 if the window has the style VNS_DROPDOWNCHILD, otherwise 0. */
  VNM_ISDROPDOWNCHILD = 1365,

  /* Shows the Print dialog and then does what VNM_PRINT does. Returns VN_OK, also if the user cancels the dialog, or VNE_FAILED if the
     dialog cannot be shown or the job fails. */
  VNM_PRINTDIALOG = 1366
};

/* The details of each request are read from hvqavni.ini in the user's settings folder. Any other request has an empty answer. */
enum VnAutomationRequest {
  VNA_DESCRIBE = 1, /* [Describe] Command */
  VNA_ITEM = 2,     /* [Item] Row and Column */
  VNA_SAVE = 3      /* [Save] Filename, Type (a VnSaveType less 1) and Headings */
};

enum VnSaveType {
  /* These hold the rows of the primary buffer as a table, without timestamp and blob columns. */
  VNSAVE_EXCEL = 1,
  VNSAVE_TEXT = 2, /* The items are separated by tabs. */
  VNSAVE_CSV = 3,
  VNSAVE_SYLK = 4,
  VNSAVE_WKS = 5,
  VNSAVE_WK1 = 6,
  VNSAVE_DIF = 7,
  VNSAVE_DBASE2 = 8,
  VNSAVE_DBASE3 = 9,
  VNSAVE_SQL = 10,       /* INSERT statements. The headings are a CREATE TABLE. */
  VNSAVE_CLIPBOARD = 11, /* The text of VNSAVE_TEXT. No file is needed. */
  VNSAVE_EXCEL5 = 15,    /* The same workbook as VNSAVE_EXCEL. */

  /* A report: one file with the definition, its rows, and the definitions and rows of its nested reports and drop-down Vantiles. It is read
     with vnLoadFile and vnLoadData, and needs no database. */
  VNSAVE_REPORT = 12,

  /* The picture of vnMetaFile, as a placeable metafile. */
  VNSAVE_METAFILE = 13,

  /* A web page in the active code page. The table holds all rows as they are displayed. The page has the HTML and BODY elements too, and
     whatever the statement "htmlgen(" gives it, such as input fields. */
  VNSAVE_HTMLTABLE = 14,
  VNSAVE_HTMLPAGE = 16
};

enum VnImportKind {
  VNIMPORT_CLIPBOARD = 1,
  VNIMPORT_STRING = 2,
  VNIMPORT_FILE = 3 /* The name ends with .txt for text, or with .dbf for dBase II or III. */
};

/* In a text, tabs separate the items and line breaks the rows. An item may be enclosed in double quotes, with those inside it doubled. An
   empty item leaves the column's initial value, and a text of the column's code table stands for its value. */
typedef struct VnImportRequest {
  const char* source; /* The text, which must not change before the call returns, or the name of the file. */
  int kind;           /* A VnImportKind */

  /* The part of the source to import. 0 means from the beginning, or up to the end. */
  int firstRow;
  int lastRow;
  int firstColumn;
  int lastColumn;

  /* The column that receives the first item; 0 means 1. Blob columns are skipped. */
  int toColumn;
} VnImportRequest;

enum VnImportError {
  VNIE_NOROW = -1,        /* The source does not have the first row that is wanted. */
  VNIE_EMPTY = -2,        /* The text file is empty, or there is no text on the clipboard. */
  VNIE_BADCOLUMNS = -3,   /* The first column is after the last, or the Vantile has no column `toColumn`. */
  VNIE_BADKIND = -4,      /* The kind is no VnImportKind. */
  VNIE_CANNOTOPEN = -5,   /* The file cannot be read. */
  VNIE_DAMAGED = -7,      /* The source is damaged or in UTF-16, or has a letter that the active code page lacks. */
  VNIE_BADEXTENSION = -8, /* The extension of the file names no format that can be imported. */
  VNIE_REFUSED = -9,      /* An item was rejected and the user has not chosen to continue, or its row was removed meanwhile. */
  VNIE_BADVERSION = -10   /* The file is not one of dBase II or III. */
};

/* A file that is read item by item, without a Vantile. Set the first two members and call txt_import_begin or dbf_import_begin. */
typedef struct VnImportSource {
  const char* source; /* The name of the file. */
  int firstRow;
  const char* item; /* The item that was read last. It is valid until the next call. */
  void* state;      /* This belongs to the library. */
} VnImportSource;

/* These open the file and move to the row `firstRow`. They return VN_OK or a VnImportError. */
int txt_import_begin(VnImportSource* source);
int dbf_import_begin(VnImportSource* source);

/* These return VN_OK, VNIE_NOROW after the last row, or VNIE_DAMAGED. */
int txt_import_next_row(VnImportSource* source);
int dbf_import_next_row(VnImportSource* source);

/* These set `item` to the next item of the row and return VN_OK. After its last item, the first sets null and returns VNIE_EMPTY, while
   the second goes on with empty items. */
int txt_import_get_item(VnImportSource* source);
int dbf_import_get_item(VnImportSource* source);

/* These close a file that was opened successfully, and return VN_OK. */
int txt_import_end(VnImportSource* source);
int dbf_import_end(VnImportSource* source);

enum VnBorderStyle {
  VNBS_NONE = 0,
  VNBS_SHADOWBOX = 1,
  VNBS_BOX = 2,
  VNBS_RESIZE = 3,
  VNBS_UNDERLINE = 4,
  VNBS_LOWERED = 5,
  VNBS_RAISED = 6
};

/* How the window marks the current row. */
enum VnRowIndicator { VNI_NONE = 0, VNI_FOCUSRECT = 1, VNI_PICTURE = 2 };

/* Sends a VnMessage or any other window message and returns its result, or VNE_FAILED if the window was destroyed meanwhile.
   Returns 0 if there is no such window. */
VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* ---- Notifications ---- */

/* A Vantile reports events to its VnCallback if it has one. Otherwise it sends WM_COMMAND to its parent, with the VnNotice in the high word
   of wParam, its id in the low word, and its window in lParam. The owner reads the event's arguments with vnGetEventArg and vnGetEventText,
   and replies with vnSetRC. It may call any function meanwhile, and may even destroy the window. */
typedef void (*VnCallback)(VnWindow window, int notice);

/* The notifications. The parentheses list the arguments, from index 0. The reply is 0 unless the owner sets another. */
enum VnNotice {
  /* (row, column, text) The typed text is valid and about to be stored. The reply is a VnItemChangedReply. */
  VNN_ITEMCHANGED = 0x100,

  /* (row, column, text) The typed text was rejected. The reply is a VnItemErrorReply. */
  VNN_ITEMERROR = 0x200,

  /* A retrieve is about to start. The reply is a VnRetrieveStartReply. */
  VNN_RETRIEVESTART = 0x300,

  /* (number of rows, including those that the filter hides) The retrieve has ended. */
  VNN_RETRIEVEEND = 0x301,

  /* (number of rows so far) A row has arrived. A nonzero reply ends the retrieve. */
  VNN_RETRIEVEROW = 0x302,

  /* An update is about to start. A nonzero reply cancels it. */
  VNN_UPDATESTART = 0x400,

  /* (rows inserted, rows updated, rows deleted) The update has ended. Its rows count as unmodified by now. An owner that may still roll
     back, for example because of these numbers, sends VNM_UPDATE with a nonzero lParam and decides after it. A row whose statement was left
     out with VNR_SQL_SKIP is counted too, because the owner has usually sent its own. */
  VNN_UPDATEEND = 0x401,

  /* (x, y, row, object) The user has used the mouse. Here x and y are in the units of the definition, not in pixels. A nonzero reply to
     VNN_CLICKED keeps the current cell where it is, and one to VNN_DOUBLECLICKED keeps a document from being opened. */
  VNN_DOUBLECLICKED = 0x500,
  VNN_CLICKED = 0x501,
  VNN_RIGHTDOUBLECLICKED = 0x502,
  VNN_MOUSEMOVE = 0x907,
  VNN_RIGHTBUTTONDOWN = 0x90A,
  VNN_RIGHTBUTTONUP = 0x90B,

  /* (row, object) The user has released the left mouse button. A nonzero reply cancels a drag. */
  VNN_LEFTBUTTONUP = 0x909,

  /* (error code, error text, statement, VnBuffer, row) The database has reported an error, or the rows are incomplete. A nonzero reply
     suppresses the message box. After a failed update, the transaction is rolled back before that box opens; see VNM_UPDATE. */
  VNN_DATABASEERROR = 0x600,

  /* (row, column) Another cell has become the current one. */
  VNN_ITEMFOCUSCHANGED = 0x700,

  /* (row) Another row has become the current one. */
  VNN_ROWFOCUSCHANGED = 0x800,

  /* The user has chosen a row in a window that serves as a drop-down list. */
  VNN_ROWCHOSEN = 0x801,

  /* (current row, new row) Another row is about to become the current one. A nonzero reply prevents this. */
  VNN_ROWFOCUSCHANGING = 0x802,

  /* The user has pressed Tab in the last cell, Shift+Tab in the first cell, Up in the first row, Down in the last row, or Enter. A nonzero
     reply to VNN_ENTER consumes the key. */
  VNN_TABOUT = 0x900,
  VNN_BACKTABOUT = 0x901,
  VNN_UPOUT = 0x902,
  VNN_DOWNOUT = 0x903,
  VNN_ENTER = 0x904,

  /* The window has lost or gained the keyboard focus. */
  VNN_KILLFOCUS = 0x905,
  VNN_SETFOCUS = 0x906,

  /* (row, column, text) The user has changed the text in the current cell. */
  VNN_EDITCHANGED = 0x90C,

  /* (position, pane 1 or 2) The window has scrolled horizontally. */
  VNN_HSCROLL = 0x90D,

  /* (position) The window has scrolled vertically. */
  VNN_VSCROLL = 0x90E,

  /* (VnSqlRequest, VnSqlKind, statement, VnBuffer, row) A statement is about to be sent. The reply is a VnSqlPreviewReply. */
  VNN_SQLPREVIEW = 0x90F,

  /* (wParam of WM_SIZE, width, height) The window has been resized. */
  VNN_RESIZED = 0x910,

  /* The window has been moved. */
  VNN_MOVED = 0x911,

  /* The user has typed a character with Alt that is no accelerator; see VNM_GETSYSCHAR. A nonzero reply consumes the character. */
  VNN_SYSCHAR = 0x912,

  /* (number of pages) A print job is about to start. */
  VNN_PRINTSTART = 0x913,

  /* (page, copy) A page is about to be printed. A nonzero reply skips it. */
  VNN_PRINTPAGE = 0x914,

  /* (number of sheets) The print job has ended. */
  VNN_PRINTEND = 0x915,

  /* (virtual key code, VnKeyModifier bits) The user has pressed a key. A nonzero reply consumes it, unless it only edits the text of the
     cell. */
  VNN_KEYDOWN = 0x916,

  /* A drop-down list is about to open. A nonzero reply keeps it closed. */
  VNN_DROPDOWN = 0x917,

  /* The data of a graph has been computed. */
  VNN_GRAPHCREATED = 0x918,

  /* The user has moved a margin in the print preview. */
  VNN_PRINTMARGINCHANGED = 0x919,

  /* The window has received WM_NCHITTEST, WM_NCRBUTTONDOWN, WM_NCLBUTTONDOWN or WM_NCLBUTTONDBLCLK. A nonzero reply becomes the result of
     that message and replaces its default handling. */
  VNN_NCHITTEST = 0x920,
  VNN_NCRBUTTONDOWN = 0x921,
  VNN_NCLBUTTONDOWN = 0x923,
  VNN_NCLBUTTONDBLCLK = 0x924,

  /* (text) The Vantile has a text for the application's status line. */
  VNN_STATUSTEXT = 0x922,

  /* The Vantile needs a database connection and has none. The owner may call vnSetTrans now. */
  VNN_NOTRANSACTION = 0x925,

  /* (VnOleControlInfo) These concern the OLE object that is being edited; see vnOleGetControlInfo. The user has double-clicked the object,
     and its server is about to be asked to edit it. */
  VNN_OLEOPENING = 0x930,

  /* The server has begun to edit the object inside the window, and has removed its menus and tool bars at the end. */
  VNN_OLEACTIVATED = 0x926,
  VNN_OLEUIDEACTIVATED = 0x927,

  /* The server asks for a value, which the owner stores in `answer`, or gives the owner the value in `argument`. */
  VNN_OLEASK = 0x928,
  VNN_OLETELL = 0x929,

  /* While an object is being edited, the window has received WM_ACTIVATE for the end or the start of its activation. */
  VNN_OLEFRAMELEFT = 0x931,
  VNN_OLEFRAMEENTERED = 0x932,

  /* (row, button) A button is about to perform its action. A nonzero reply prevents this. */
  VNN_BUTTONCLICKING = 0x933,

  /* (row, result of the action, button) A button has performed its action. */
  VNN_BUTTONCLICKED = 0x934,

  /* The user has moved or resized an object, or resized a column of a grid. */
  VNN_OBJECTPLACED = 0x935,
  VNN_GRIDCOLUMNRESIZED = 0x936,

  /* (action) An action posted by a browser is about to be performed. The reply 1 prevents this. */
  VNN_HTMLACTION = 0xC00
};

enum VnItemChangedReply {
  VNR_CHANGE_ACCEPT = 0,  /* The value is stored. */
  VNR_CHANGE_REJECT = 1,  /* The value is rejected, and VNN_ITEMERROR follows. */
  VNR_CHANGE_DISCARD = 2, /* The item keeps its value, and the focus may leave the cell. */
  VNR_CHANGE_FORCE = 3    /* This has the same effect as VNR_CHANGE_ACCEPT. */
};

enum VnItemErrorReply {
  VNR_ERROR_SHOWMESSAGE = 0, /* A message box appears, and the focus stays in the cell. */
  VNR_ERROR_NOMESSAGE = 1,   /* The focus stays in the cell without a message box. */
  VNR_ERROR_ACCEPT = 2,      /* The value is stored nevertheless. After VNR_CHANGE_REJECT it is not, and the focus stays in the cell. */
  VNR_ERROR_DISCARD = 3      /* The item keeps its value, and the focus may leave the cell. */
};

enum VnRetrieveStartReply {
  VNR_RETRIEVE_REPLACE = 0, /* The new rows replace the existing ones. */
  VNR_RETRIEVE_CANCEL = 1,
  VNR_RETRIEVE_APPEND = 2 /* The new rows are added after the existing ones. */
};

enum VnSqlPreviewReply {
  VNR_SQL_SEND = 0,
  VNR_SQL_STOP = 1, /* Neither this statement nor any later one is sent. */
  VNR_SQL_SKIP = 2  /* Only this statement is left out. */
};

/* The operation that a previewed statement belongs to, and the kind of that statement. */
enum VnSqlRequest { VNQ_RETRIEVE = 1, VNQ_RESELECT = 2, VNQ_UPDATE = 3 };
enum VnSqlKind { VNK_SELECT = 1, VNK_INSERT = 2, VNK_DELETE = 3, VNK_UPDATE = 4 };

enum VnKeyModifier { VN_KEY_SHIFT = 1, VN_KEY_CONTROL = 2 };

/* Identifies a column or another object of a Vantile. */
typedef struct VnObjectRef {
  VnWindow window;
  const char* name; /* Empty if the object has no name */
  int column;       /* The column that the object displays, or 0 */
} VnObjectRef;

/* Returns an argument of the current notification: a number, the address of a string, or for a column, button or other object the address
   of a VnObjectRef. An address is valid until the owner returns from the notification. */
VnParam vnGetEventArg(VnWindow window, int index);

/* Returns a string argument of the current notification, or the name of an object argument; null for any other argument. The string is
   valid until the owner returns from the notification. */
const char* vnGetEventText(VnWindow window, int index);

/* Sets the reply to the current notification. */
int vnSetRC(VnWindow window, int reply);

/* The bits of the first mask of vnSetEventFlags. Each enables the notification of the same name. */
#define VNF1_RETRIEVESTART 0x1u
#define VNF1_RETRIEVEROW 0x2u
#define VNF1_RETRIEVEEND 0x4u
#define VNF1_RESIZED 0x8u
#define VNF1_RIGHTBUTTONUP 0x10u
#define VNF1_RIGHTBUTTONDOWN 0x20u
#define VNF1_RIGHTDOUBLECLICKED 0x40u
#define VNF1_ENTER 0x80u
#define VNF1_PRINTSTART 0x100u
#define VNF1_PRINTPAGE 0x200u
#define VNF1_PRINTMARGINCHANGED 0x400u
#define VNF1_PRINTEND 0x800u
#define VNF1_MOUSEMOVE 0x1000u
#define VNF1_STATUSTEXT 0x2000u
#define VNF1_LEFTBUTTONUP 0x4000u
#define VNF1_DOUBLECLICKED 0x8000u
#define VNF1_CLICKED 0x10000u
#define VNF1_KILLFOCUS 0x20000u
#define VNF1_KEYDOWN 0x40000u
#define VNF1_DROPDOWN 0x80000u
#define VNF1_ITEMFOCUSCHANGED 0x100000u
#define VNF1_ROWFOCUSCHANGED 0x200000u
#define VNF1_HSCROLL 0x400000u
#define VNF1_GRAPHCREATED 0x800000u
#define VNF1_ITEMERROR 0x8000000u
#define VNF1_ITEMCHANGED 0x10000000u
#define VNF1_DATABASEERROR 0x20000000u
#define VNF1_EDITCHANGED 0x40000000u
#define VNF1_BACKTABOUT 0x80000000u

/* The bits of the second mask. */
#define VNF2_HTMLACTION 0x200000u
#define VNF2_ROWFOCUSCHANGING 0x400000u
#define VNF2_VSCROLL 0x800000u
#define VNF2_UPDATESTART 0x1000000u
#define VNF2_UPDATEEND 0x2000000u
#define VNF2_UPOUT 0x4000000u
#define VNF2_TABOUT 0x8000000u
#define VNF2_DOWNOUT 0x10000000u
#define VNF2_SQLPREVIEW 0x20000000u
#define VNF2_SETFOCUS 0x40000000u

/* Chooses the notifications that the owner receives. Initially all bits are set. A notification without a bit is always sent. */
int vnSetEventFlags(VnWindow window, uint32_t firstMask, uint32_t secondMask);

/* Returns the text of VNN_STATUSTEXT during that notification, an empty string at other times, and null for an invalid window. */
const char* vnGetMessageText(VnWindow window);

/* ---- Properties ---- */

/* Returns the values of the properties in a list such as "emp_name.color vantile.table.sort", one on each line. A property without a value
   gives "?". An invalid request gives "!" and ends the list. Free the result with vnStgFree. Returns null for an invalid window or an
   empty list. */
char* vnDescribe(VnWindow window, const char* requests);

/* Changes properties and objects with statements such as "emp_name.color=255 create text(...) destroy emp_name". Returns 0, or the
   position in `statements`, counted from 1, at which a statement failed. The statements before it have been applied, the others not. */
int vnModify(VnWindow window, const char* statements);

/* Frees memory that another function of this library has returned. `window` is ignored, and `block` may be null. */
int vnStgFree(VnWindow window, void* block);

/* Does the same, but returns VNE_BADWINDOW, and frees nothing, unless the window holds a Vantile. */
int vnFreeBlob(VnWindow window, void* block);

/* ---- Items ---- */

/* In the functions that read items, `buffer` is a VnBuffer. With a nonzero `original` they read the value that was last retrieved or saved
   instead of the current one. In the primary buffer, computed fields can be read like columns. vnGetColumnNumber gives their numbers,
   which are at least: */
enum { VN_FIRST_COMPUTED_FIELD = 1001 };

/* Copies an item of any type but blob as a string of at most `size` - 1 bytes. A null item gives an empty string and VNE_NULLITEM. Numbers
   have the user's decimal separator, as in vnSetItemText, so read those that you calculate with by vnGetItemDouble. */
int vnGetItemString(VnWindow window, int row, int column, char* text, int size, int buffer, int original);

/* Returns the length of that string in bytes; 0 if the item is null or does not exist. */
int vnGetItemLength(VnWindow window, int row, int column, int buffer, int original);

/* These are other names for the two functions above. */
int vnGetItemStringLong(VnWindow window, int row, int column, char* text, int size, int buffer, int original);
int vnGetItemLengthLong(VnWindow window, int row, int column, int buffer, int original);

/* Reads an item of any numeric type. Returns VN_OK, or VNE_NULLITEM for a null. */
int vnGetItemDouble(VnWindow window, int row, int column, double* number, int buffer, int original);

/* Reads an item of type datetime, date or time. */
int vnGetItemDateTime(VnWindow window, int row, int column, VnDateTime* value, int buffer, int original);

enum VnItemStatus { VNST_NOTMODIFIED = 0, VNST_MODIFIED = 1, VNST_NEW = 2, VNST_NEWMODIFIED = 3 };

/* Returns the VnItemStatus of an item, or of the whole row if `column` is 0. Only rows can be new. */
int vnGetItemStatus(VnWindow window, int row, int column, int buffer);

/* Each of these sets an item in the primary buffer and returns VN_DONE. The column must have the type in the function's name, otherwise
   the result is VNE_BADTYPE, as it is for an invalid date, time or decimal. A null pointer sets the item to null. No validation runs, and
   the owner is not notified. */
int vnSetItemString(VnWindow window, int row, int column, const char* text);            /* Cut to the column's length unless that is 0 */
int vnSetItemDouble(VnWindow window, int row, int column, const double* value);         /* For columns of type number */
int vnSetItemDateTime(VnWindow window, int row, int column, const VnDateTime* value);   /* Also for dates and times */
int vnSetItemDecimal(VnWindow window, int row, int column, const unsigned char* value); /* A 16-byte decimal, see below */
int vnSetItemReal(VnWindow window, int row, int column, const float* value);
int vnSetItemLong(VnWindow window, int row, int column, const int32_t* value);
int vnSetItemULong(VnWindow window, int row, int column, const uint32_t* value);

/* A 16-byte decimal consists of little-endian numbers: 2 bytes for the sign (1 if negative, else 0), 2 for the number of places, and 8
   for the digits as a whole number. The last 4 bytes are zero. An item takes it rounded to the places of its column. */

/* Sets an item of any type but blob from a text: a value, or what the column's list displays for it. A number is written as the user's
   settings say, and a date as 2025-03-05 08:15:30, whatever the cells show. Anything else is read as if it had been typed into an empty
   cell. The text must fit the column's type, length and validation rule. A null pointer stores null, whatever that rule says. What the
   edit style demands of the user, such as "required" and "nilisnull", does not bind the program: an empty text is a value in text columns
   and wrong in others. A wrong text causes VNN_ITEMERROR and a message box, but a valid one no VNN_ITEMCHANGED. Returns VN_DONE, or
   VNE_BADTYPE if the text was rejected. */
int vnSetItemText(VnWindow window, int row, int column, const char* text);

/* ---- Columns and objects ---- */

/* Returns the number of the column or computed field with this name, or of the column that the object with this name displays; 0 if there
   is none. */
int vnGetColumnNumber(VnWindow window, const char* name);

/* Both return the VnType of a column or computed field. */
int vnGetColumnType(VnWindow window, int column);
int vnGetItemType(VnWindow window, int column);

/* Changes entry `index`, counted from 0, of the column's code table: its stored value if `isValue` is nonzero, otherwise its displayed
   text. Returns VNE_FAILED if the column has no code table. */
int vnSetColumnValue(VnWindow window, int column, int index, const char* text, int isValue);

/* Opens the document in a cell of a blob column, as a double click does. An empty cell first gets a new document, made from the template of
   the tableblob object. A document that exists can be edited only if the application has supplied a server for it. Returns VN_OK,
   VNE_BADROW, VNE_BADCOLUMN, or VNE_BADTYPE if no tableblob object displays the column. */
int vnOleActivateItem(VnWindow window, int row, int column);

/* Makes a column just wide enough for its heading and its longest value. Returns the new width in the units of the definition. */
int vnFitColumn(VnWindow window, int column);

/* Stores the row and column of the item at a point, or 0 in both if there is none. */
int vnGetRowColUnderPoint(VnWindow window, int x, int y, int* row, int* column);

/* Returns VN_OK if the object with this name is at the point, otherwise VNE_FAILED. */
int vnClientToObject(VnWindow window, const char* object, int x, int y);

/* Returns the object at a point, for use in drag and drop, or null if there is none. Free the result with vnStgFree. */
VnObjectRef* vnDragObjectCreate(VnWindow window, int x, int y);

/* ---- The database ---- */

/* The `count` of a VnArgument that is not a list. */
enum { VN_SINGLE_VALUE = -1 };

/* The value of one retrieval argument. */
typedef struct VnArgument {
  int type;                  /* A VnType from VNT_CHAR to VNT_TIME, or VNT_DECIMAL for a number that must arrive exactly */
  int count;                 /* The length of a list, or VN_SINGLE_VALUE */
  const void* const* values; /* Each points to a string, a double, a VnDateTime or a 16-byte decimal, or is null for a null value. */
} VnArgument;

/* The retrieval arguments, in the order in which the definition declares them. */
typedef struct VnRetrieveArgs {
  int count;
  const VnArgument* arguments;
} VnRetrieveArgs;

/* Runs the definition's SELECT. Returns the number of rows, or VNE_FAILED. `arguments` may be null if the definition declares none. Each
   argument must have exactly its declared type, and a number must be finite. With a nonzero `yields`, VNN_RETRIEVEROW is sent and window
   messages are dispatched after each row, so that the application stays responsive and can call vnDBCancel. The later batches of a retrieve
   as needed then send VNN_RETRIEVEROW too, but dispatch no messages. If the definition has arguments and none are given, the user is asked
   for them after VNN_RETRIEVESTART; cancelling that leaves the rows as they are, sends VNN_RETRIEVEEND and returns VNE_FAILED. */
VnParam vnRetrieve(VnWindow window, int yields, const VnRetrieveArgs* arguments);

/* Returns the names of the columns with changes that an update does not save, because they have no update=yes or have been destroyed. They
   are separated by commas. During VNN_UPDATESTART the text that the user was typing counts too. Free the result with vnStgFree. Returns
   null for an invalid window. */
char* vnUnsavedColumns(VnWindow window);

/* Cancels the running retrieve or update, or a retrieve as needed that has more rows to fetch. The rows already fetched stay. A
   cancelled update sends no further statement and returns VNE_FAILED. Returns VN_DONE, VNE_NOTRUNNING or VNE_CANCELFAILED. */
int vnDBCancel(VnWindow window);

/* Sets the connection for retrieves and updates. The caller still owns it, and must keep it open while the Vantile uses it. */
int vnSetTrans(VnWindow window, VmTransaction* transaction);

/* Makes the Vantile stop using that connection. */
int vnResetTrans(VnWindow window);

/* A Vantile without a connection from vnSetTrans opens its own with these settings, provided that a driver such as "MSS" is named. */
int vnSetDBvendor(VnWindow window, const char* driverName);
int vnSetDBserver(VnWindow window, const char* serverName);
int vnSetDBdatabase(VnWindow window, const char* databaseName);
int vnSetDBlogid(VnWindow window, const char* serverLogin);
int vnSetDBlogpass(VnWindow window, const char* serverPassword);
int vnSetDBuserid(VnWindow window, const char* databaseUser);
int vnSetDBdbpass(VnWindow window, const char* databasePassword);
int vnSetDBparm(VnWindow window, const char* options); /* For example "secure=1" */

/* These return a setting, or null if it is not set. The string is valid until the setting changes. Passwords cannot be read. */
const char* vnGetDBvendor(VnWindow window);
const char* vnGetDBserver(VnWindow window);
const char* vnGetDBdatabase(VnWindow window);
const char* vnGetDBlogid(VnWindow window);
const char* vnGetDBuserid(VnWindow window);
const char* vnGetDBparm(VnWindow window);

/* During VNN_DATABASEERROR stores the error's code and text; at other times 0 and null. */
int vnGetDBError(VnWindow window, int* code, const char** text);

/* Returns the statement that is about to be sent during VNN_SQLPREVIEW, the one that has failed during VNN_DATABASEERROR, and null at
   other times. */
const char* vnSQLGetSyntax(VnWindow window);

/* During VNN_SQLPREVIEW replaces that statement. Returns VNE_BADARGUMENT whenever vnSQLGetSyntax returns null. */
int vnSQLSetSyntax(VnWindow window, const char* sql);

/* While an update sends a row, and in the preview of VNM_RESELECTROW, these return the row and its VnBuffer; otherwise VNE_BADARGUMENT. */
int vnUpdateSQLGetRow(VnWindow window);
int vnUpdateSQLGetQ(VnWindow window);

/* ---- Rows ---- */

/* Returns the first row from `from` to `to` that meets a condition such as "amount > 5", or 0. It searches backwards if `to` is less than
   `from`. A number outside the buffer means its first or last row; if necessary, the last one is fetched. Returns VNE_BADARGUMENT for an
   invalid condition. */
int vnFind(VnWindow window, const char* condition, int from, int to);

/* Searches from *row and *column onwards for a null item in a column that requires a value. Stores its position there, or 0 in both if
   there is none. Unless `name` is null it receives the column's name; free that with vnStgFree. In query mode it searches for a column
   whose criteria do not satisfy "criteria.required". */
int vnFindRequired(VnWindow window, int buffer, int* row, int* column, char** name, VnParam);

/* Returns 1 if query mode can be entered now, otherwise 0. That takes a SELECT without a union or a subquery, rows that are not shared from
   another Vantile, and no running retrieve. */
int vnCanChangeQryMode(VnWindow window);

enum VnRowsMoveMode { VN_ROWS_MOVE = 1, VN_ROWS_COPY = 2 };

/* Moves or copies the rows `first` to `last` in front of row `before`, or to the end if it is 0; `mode` is a VnRowsMoveMode. Copies and
   rows from another Vantile are new and modified. A row that is moved to another Vantile stays in the database of the first: copy it, and
   delete it there with VNM_DELETEROW, if it has to go. Decimals get the places of their new columns. Returns VN_DONE, VNE_BADROW,
   VNE_COLUMNSDIFFER or, for crosstabs, VNE_BADARGUMENT. */
int vnRowsMove(VnWindow from, int first, int last, int fromBuffer, VnWindow to, int before, int toBuffer, int mode);

/* Recalculates the groups and their totals, and sorts the groups that have a sort order. Call it after changing rows. */
int vnGroupCalc(VnWindow window);

/* Stores the current row and column; 0 means that there is none. */
int vnGetCurrentRowCol(VnWindow window, int* row, int* column);

/* Makes a cell the current one. Returns VNE_FAILED, and does not move, if the text being typed is rejected, the owner refuses, or the cell
   is not editable. This does not scroll, unless the window shows only one record; VNM_SCROLLTOROW brings the row into view. */
int vnSetCurrentRowCol(VnWindow window, int row, int column);

/* Sets the height of the rows `first` to `last`, in the units of the definition. A height of 0 hides them. */
int vnSetDetailHeight(VnWindow window, int first, int last, int height);

/* Makes `secondary` display the rows of `primary`, so that every change appears in both. Returns VNE_COLUMNSDIFFER if they have different
   numbers of columns, and VNE_BADARGUMENT if the types differ. */
int vnShareData(VnWindow primary, VnWindow secondary);

/* Ends the sharing of rows: for a primary Vantile with all its secondaries, for a secondary only its own. */
int vnShareDataOff(VnWindow window);

/* Marks all rows as unmodified and empties the delete buffer, as a successful update does. After VNM_UPDATE with a nonzero lParam, what has
   changed since the rows were sent stays modified, because the database has not received it. A retrieve after the commit ends this. Returns
   VNE_FAILED while an update is sending the rows. */
int vnClearOriginalValues(VnWindow window);

/* ---- Generating definitions ----
   These functions write the text of a definition. `style` says how it is to look, for example "style(type=form) text(font.weight=700)"; the
   manual lists its clauses. It may be null. A returned text is freed with vnSyntaxFree. After a failure the result is null, and `error`,
   which may be null or else has room for VN_ERROR_SIZE bytes, holds the reason. */

/* The type of a retrieval argument. Add VNSA_LIST for an argument that takes a list of values. */
enum VnSynArgType { VNSA_NUMBER = 1, VNSA_STRING = 3, VNSA_DATETIME = 5, VNSA_DATE = 7, VNSA_TIME = 9, VNSA_LIST = 1 };

typedef struct VnSynArg {
  const char* name;
  int type;
} VnSynArg;

typedef struct VnSynArgList {
  int count;
  const VnSynArg* arguments;
} VnSynArgList;

/* Generates a definition for a SELECT, a KQSELECT or a procedure call, whose references such as ":city" are declared in `arguments`, which
   may be null. A SELECT is only described, but a procedure is run. The definition can update if the SELECT reads plain columns of one
   table, including its key. */
char* vnSyntaxFromSQL(VnParam, VnParam, VmTransaction* transaction, const char* select, const VnSynArgList* arguments, const char* style,
                      char* error);

/* The texts of a font's attributes. A null text stands for 0 or for no face. */
typedef struct VnSynFont {
  const char *height, *width, *weight, *italic, *underline, *charset, *pitch, *family, *face;
} VnSynFont;

/* Attributes for all headings or for all columns, which override those of the style. Any member may be null or 0. */
typedef struct VnSynAppearance {
  const VnSynFont* font;
  const char *backgroundMode, *backgroundColor, *color, *border;
  int height;
} VnSynAppearance;

typedef struct VnSynHeader {
  /* If this is not null, it supplies the units, the color and the heights of the bands. */
  const VnVantile* source;
  VnSynAppearance texts;
  VnSynAppearance columns;
} VnSynHeader;

typedef struct VnSynColumn {
  const char* name;       /* Used as it is, so it must be a valid name, such as vnGenTableName makes */
  int type;               /* A VnType */
  int length;             /* In characters */
  int scale;              /* The places of a decimal */
  int width;              /* In the units of the definition; 0 to follow from the length */
  const char* heading;    /* Null to make one from the name */
  const char* expression; /* If this is not null, the column is a computed field. */
  const void* look;       /* Null, or a column or computed field from vnInfoGetFirstObject whose appearance is copied */
} VnSynColumn;

typedef struct VnSynDesc {
  const VnSynHeader* header; /* May be null */
  int count;
  const VnSynColumn* columns;
} VnSynDesc;

/* Generates a definition for the given columns without asking a database. `select` may be null; it is only stored. */
char* vnSyntaxFromDesc(VnParam, VnParam, const VnSynDesc* description, const char* select, const VnSynArgList* arguments, const char* style,
                       char* error);

void vnSyntaxFree(VnParam, char* text);

/* Returns a copy of `sql` with a literal in place of each reference to an argument, so that a database can describe it; free it with
   vnDefaultArgsFree. `firstUnused` receives the index of the first argument that is not referred to, or -1. If the statement refers to an
   argument that is not declared, the result is null and the index -2. */
char* vnDefaultArgs(VnParam, const char* sql, VmTransaction* transaction, const VnSynArgList* arguments, int* firstUnused);
void vnDefaultArgsFree(VnParam, char* text);

/* Returns the name that a generated definition gives to a column or, with `heading`, to its heading; free it with vnSyntaxFree. The name
   begins with `table` if the statement reads several `tables`, unless `noPrefix` is set. If `count` rows stand side by side, it ends with
   `index` + 1. A `computed` column, and one without a name, is named after its `number`. */
char* vnGenTableName(VnParam, VnParam, int heading, int index, int count, const char* name, const char* table, int computed, int tables,
                     int noPrefix, int number);

/* ---- Storages ---- */

/* A storage holds named streams of bytes and further storages, as a folder holds files and folders. A storage file is either a compound
   file or has this library's single-file form. It is read completely when it is opened, and is written only by KQStgCommit. Names are
   compared with regard to case. */
typedef struct VnStorage VnStorage;

/* The results of the KQStg functions. */
#define KQSTG_OK 0
#define KQSTG_FAILED ((int32_t)0x80004005)
#define KQSTG_NOTFOUND ((int32_t)0x80030002)
#define KQSTG_BADARGUMENT ((int32_t)0x80030057)

/* Makes an empty storage for a file of the single-file form. With a null name the file is a temporary one, which is removed when the
   storage is released. On failure this and the next two functions store null. */
int32_t KQStgCreateDocfile(const char* file, VnParam, VnParam, VnStorage** made);

/* Opens a storage file of either form. Returns KQSTG_FAILED if it is missing or damaged. */
int32_t KQStgOpenStorage(const char* file, VnParam, VnParam, VnParam, VnParam, VnStorage** opened);

/* Opens a storage inside another. With a nonzero `create` an empty one replaces whatever had that name. */
int32_t KQStgPart(VnStorage* storage, const char* name, int create, VnStorage** part);

/* Writes a whole stream, which replaces whatever had that name. */
int32_t KQStgWrite(VnStorage* storage, const char* stream, const void* bytes, uint32_t size);

/* Stores the address and size of a stream's bytes. They are valid until the stream is replaced or the storage is released. */
int32_t KQStgRead(VnStorage* storage, const char* stream, const void** bytes, uint32_t* size);

/* Copies all streams and storages, which replace those of the same names. Fails if `to` is `from` or is inside it. */
int32_t KQStgCopyTo(VnStorage* from, VnStorage* to);

/* Replaces the file by the present contents of its storage. It fails, and leaves the file as it was, for a storage from KQStgPart, if the
   file cannot be written, and if somebody else has changed the file since it was opened. */
int32_t KQStgCommit(VnStorage* root);

/* Frees a storage without committing it. Storages can be released in any order, and `storage` may be null. */
void KQStgRelease(VnStorage* storage);

/* ---- Saving and loading rows ---- */

/* Saves the rows of all three buffers, their original values, the retrieval arguments and the rows of all children into an existing storage
   file, where they replace those of an earlier save. The status of the rows is not saved. With window 0 it writes the empty data set.
   Returns VN_OK, VNE_BADARGUMENT or VNE_STORAGE; after a failure the file is as it was. */
int vnSaveData(const char* file, VnWindow window);

/* Does the same for the primary buffer only, without original values. The caller commits the storage. */
int vnSaveDataStorage(VnStorage* storage, VnWindow window);

/* Replaces the Vantile's rows by the saved ones, which count as unmodified. It sorts them, and filters them if the filter reads nothing but
   a row's own columns; otherwise rows that were saved as hidden stay hidden. If the file does not exist, this changes nothing and returns
   VN_OK. It returns VNE_STORAGE if the file holds no rows or an update is running, which changes nothing either; and if the rows are
   damaged, have other columns or are the empty data set, which leaves the rows that were read until then. */
int vnLoadData(const char* file, VnWindow window);

/* Does the same for a storage. `withState` must be nonzero exactly if the rows were saved with their ids and status. */
int vnLoadDataStorage(VnStorage* storage, VnWindow window, int withState);

/* Replaces the rows in the existing storage file `target` by the primary rows in `source`. If those cannot be read, `target` gets the empty
   data set. Returns VN_OK, VNE_BADARGUMENT or VNE_STORAGE. */
int vnSaveDataCopy(const char* target, const char* source, VnParam, VnParam);

/* Does the same between storages, and also copies the nested definitions and the contents of OLE objects. The caller commits `target`. */
int vnSaveDataCopyStorage(VnStorage* target, VnStorage* source, VnParam, VnParam);

/* ---- Saving and loading definitions ---- */

/* An image is the binary form of a definition. A library is a folder whose files are its entries. The functions that load return null if
   the definition is missing or damaged, and otherwise a Vantile like that of vnCompile. `host` is as for vnCompile. */

/* Loads an image of `size` bytes. The Vantile has no host, so its expressions can call only the built-in functions. */
VnVantile* vnLoadMemory(const void* image, uint32_t size);

/* Loads an entry from the first of the libraries that has it. The entry is an image, or a definition text in UTF-8; a name without an
   extension gets ".vno", or else ".vn". An entry of the same name with the extension ".bin" supplies the contents of an image's OLE
   objects. The Vantile searches the same libraries for its pictures and children, as after vnSetLibrary. The function does not say why it
   has failed; for a definition text that exists, vnCompile names the mistake if it is given the text as converted by vmFromUtf8. */
VnVantile* vnLoadLibrary(const char* const* libraries, int count, const char* entry, void* host);

/* These load the definition of a storage or a storage file, with the contents of its OLE objects. If the image is damaged, the text that
   was saved with it is compiled. The storage or file is not needed afterwards. */
VnVantile* vnLoadStorage(VnStorage* storage, void* host);
VnVantile* vnLoadFile(const char* file, void* host);

/* Loads the definition of a nested report or drop-down Vantile that was saved in the storage from which `parent` came. */
VnVantile* vnLoadVN(VnVantile* parent, const char* name);

/* Writes the image into a library under exactly the name `entry`. Returns 1, or 0 on failure, which leaves an old entry as it was. */
int vnSaveLibrary(VnVantile* vantile, const char* library, const char* entry);

/* Does the same for the Vantile in a window, with all modifications but without its rows. */
int vnSaveWindow(VnWindow window, const char* library, const char* entry);

/* These write the image and `syntax`, the text of the definition. vnSaveFile creates or replaces a compound file; vnSaveStorage leaves it
   to the caller to commit the storage. They return 1, or 0 on failure. */
int vnSaveFile(const char* file, const char* syntax, VnVantile* vantile, VnParam, VnParam);
int vnSaveStorage(VnStorage* storage, const char* syntax, VnVantile* vantile, VnParam, VnParam);

/* These add to a file that vnSaveFile has written: the definitions of the window's nested reports and drop-down Vantiles, and the contents
   of its OLE objects. They return VN_OK, VNE_BADARGUMENT, or VNE_STORAGE, which leaves the file as it was. */
int vnSaveObjects(const char* file, VnWindow window);
int vnSaveOle(const char* file, VnWindow window);

/* Gives the OLE objects of `vantile` the contents that the file holds for them, if any. */
void vnLoadDataOle(const char* file, VnVantile* vantile);

/* ---- Dialogs ---- */

/* Lets the user edit the expression *text, which may be null, in a dialog over the window `owner`. The dialog offers the Vantile's columns
   and accepts only a valid expression, or a blank one if `mayBeEmpty` is nonzero. Returns VN_OK and stores a new string in *text, or null
   for a blank one; free it with vnStgFree. The old string is not freed. Otherwise returns VNE_CANCELLED or VNE_BADARGUMENT. */
int vnExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty);

/* Does the same for a validation rule, which must be a boolean expression. */
int vnValidationExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty);

/* Shows the dialog "Specify Retrieval Criteria". Returns null if the user cancels or the dialog cannot be shown; free any other result with
   vnStgFree. The Vantile remembers the criteria for the next time.

   If `names` is null, the dialog offers the columns with "criteria.dialog", and the result is `statement` with the criteria added. A null
   statement stands for the Vantile's SELECT.

   A design tool passes the names that a criterion ":name" may use, followed by a null pointer. The dialog then offers every column and
   starts with `criteria` unless that is null. The result is the criteria themselves, as tab-separated text with one line for each row. */
char* vnQryDialog(VnWindow window, const char* statement, const char* const* names, const char* criteria, VnParam);

enum VnCriteriaPageFlag { VN_CRITERIA_UPDATED = 0x80 };

/* The parameter of a property page whose procedure is VN_CriteriaDlgProc. It must live as long as the page. */
typedef struct VnCriteriaPage {
  VnWindow window;

  /* These are used as by vnQryDialog. `criteria` is null or comes from malloc, and the caller frees it with vnStgFree in the end. */
  const char* const* names;
  char* criteria;

  int flags;

  /* The sheet's Help button passes this to KQ_HelpForDialogEx in the library kqsys80 of a design environment. */
  VnParam helpContext;
} VnCriteriaPage;

/* The dialog procedure that shows the grid of that dialog as a page of a property sheet; use it with the library's template 16. The page
   calls vnInvokeCriteriaUpdate when the sheet is applied. */
VnParam VN_CriteriaDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);

/* Replaces page->criteria by the criteria that the Vantile remembers, or by null if there are none, and sets VN_CRITERIA_UPDATED. Returns
   the flags. */
int vnInvokeCriteriaUpdate(VnCriteriaPage* page);

/* ---- Crosstabs ----

   These functions generate and compute crosstabs; docs/crosstabs.md explains them. A Vantile that is passed as `source` or `rows` has the
   columns and rows of a statement. It is usually in a window, which has retrieved them. */

/* These generate a crosstab from the crosstab statement of `source`. The first needs rows, and makes a fixed column for each header that
   they have. The second makes a design whose columns follow the data. They return a hidden window that owns the new Vantile, and store that
   Vantile in *result unless `result` is null. They return 0 if a list is missing or invalid. */
VnWindow vnCrosstabDef(VnVantile* source, VnVantile** result);
VnWindow vnCrosstabDefDynamic(VnVantile* source, VnVantile** result);

/* New lists for a crosstab. The crosstab owns the record, which is valid until the next one is made for it. */
typedef struct VnCrosstabChange VnCrosstabChange;

/* Checks the lists against the columns of `source`, or of the crosstab's own source if that is null. `names` takes the place of `source`
   unless it is null. Returns null if a list is empty or invalid. */
VnCrosstabChange* vnCrosstabBuildModel(VnVantile* crosstab, const char* columns, const char* rows, const char* values, VnVantile* source,
                                       VnVantile* names);

/* These work like the first two functions, but with the lists of `change`. Columns whose expression stays keep their look. `crosstab`
   itself does not change. */
VnWindow vnCrosstabModifyStatic(VnVantile* crosstab, VnVantile** result, VnCrosstabChange* change, VnVantile* source);
VnWindow vnCrosstabModifyDynamic(VnVantile* crosstab, VnVantile** result, VnCrosstabChange* change, VnVantile* source);

/* Computes a crosstab from a copy of the rows of `rows`, or from its own source rows again if that is null. Returns VN_OK, VNE_BADARGUMENT
   if it is no crosstab, or VNE_FAILED if its definition does not fit the rows. */
int vnCrosstabCalcData(VnVantile* crosstab, VnVantile* rows);

/* Shows the dialog "Crosstab Definition" and redefines the crosstab as the user says. Returns 1 if it has done so, otherwise 0. */
int vnCrosstabDLG(VnWindow window);

/* ---- OLE objects ----

   An OLE object displays a document that is stored with the definition. To edit documents and to send them rows, an application supplies a
   server; see platform/com/ole.h. The server edits one object at a time, inside the window. */

/* The object that is being edited, and the values that pass between its server and the owner. */
typedef struct VnOleControlInfo {
  VnObjectRef object; /* Its window is 0 if no object is being edited. */
  int frameMode;      /* The owner sets this to nonzero if the server's tool bars belong into the top-level window. */

  /* In that mode, this window is resized to make room for the bars. The owner sets it. */
  VnWindow positionedWindow;

  VnParam answer;   /* To VNN_OLEASK */
  VnParam argument; /* Of VNN_OLETELL */
} VnOleControlInfo;

/* Returns the record of a window, which lasts as long as its Vantile, or null if the window has not displayed an OLE object yet. */
VnOleControlInfo* vnOleGetControlInfo(VnWindow window);

/* Asks the server to stop editing. Returns 1 if it has, or if it does not edit anything although an object is active. Returns 0 if no
   object is active or the server is busy. In the latter case the window tries once more later, unless `isLastAttempt` is nonzero, and then
   sends WM_CLOSE to `windowToClose`, which may be 0. */
int vnOleDeactivate(VnWindow window, int isLastAttempt, VnWindow windowToClose);

/* Tell the server of the edited object that the top-level window has been activated or deactivated, and that the parent of the Vantile's
   window has another size. */
int vnOleIPactivate(VnWindow window, int isActive);
int vnOleIPResize(VnWindow window);

/* Makes all OLE objects send their rows to their servers again at the next paint, or with a nonzero `releases` load their documents
   again. */
int vnOleReset(VnWindow window, int releases);

/* An event that the server of an OLE object reports by its number. C++ servers call the functions of platform::OleSite instead. */
typedef struct VnOleEventRecord {
  int code;
  VnParam value;                /* A value for the window, or the answer to a question */
  int left, top, right, bottom; /* The same if it is a rectangle, or the widths that event 71 asks for */
} VnOleEventRecord;

/* Handles an event of the OLE object that `object` names. Returns 0, or 1 for the events 60 to 63 and if event 71 is refused. The events
   are:

     0, 2 to 4, 6 to 9   the document looks different
     10                  the document has been saved
     18, 19              editing has begun inside the window; the server's bars are gone
     49, 50, 51          asks for the parent of the Vantile's window, for that window itself, and for the one that gets the server's bars
     52, 53              ask for the object's rectangle
     54                  asks for the area that the server may cover
     55                  asks for `frameMode` of the VnOleControlInfo
     57, 58              ask for the client area of the window that gets the server's bars
     71                  asks for room for bars of the given widths
     73, 74              ask the owner for a value, and give it one
     81                  asks for vnOleDeactivate
     82, 84              ask whether the object is only a part of the window: 1, or 0 if it fills the window
     87                  has the answer 1 */
int VN_ole_control_notify(VnOleEventRecord* event, const VnObjectRef* object);

/* ---- Printing ---- */

/* Returns an error message if no printer has the paper size, the bands around a row or a line of labels are higher than the page, or the
   last print of a letter left out what lies beyond the edge of the paper. Otherwise returns null. Free it with vnStgFree. */
char* vnGetExceedPageMessage(VnWindow window);

/* A picture in the clipboard's format for metafiles. The bytes of the metafile follow this struct, and its header holds their number. */
typedef struct VnMetafilePict {
  int32_t mapMode; /* Always 8, which lets the picture be stretched freely. */
  int32_t width;   /* In hundredths of a millimeter. */
  int32_t height;
} VnMetafilePict;

/* Draws all rows on one page, without changing the window. Unless both `width` and `height` are given, in pixels, the picture is as large
   as its contents. With OLE objects it always is, and at least as large as the window. Returns null for a rich text Vantile, which consists
   of pages, and if a side would exceed 32767 pixels. Free the result with vnStgFree. */
VnMetafilePict* vnMetaFile(VnWindow window, VnParam, int width, int height);

/* ---- Web pages ----
   The properties "vantile.data.html" and "vantile.data.htmltable" hold the whole page; the manual describes it. An application has to know:
   - A page is text in the active code page, and so is what a browser posts. Say so in the Content-Type, or convert both.
   - An input form holds the values of all columns of its rows, whether or not they are displayed.
   - If you set "htmlgen.browser" from a request, remove quotes, tildes and tabs first. A tab would start an expression.
   - "htmlgen.objectname" must not be a name that a browser or the page uses, such as name, top, status, form, action, value or list. */

/* Generates a form in which the user can edit the rows and columns from first to last, counted from 1; 0 stands for the first or last of
   all. Columns outside the range are left out, but all texts and computed fields are there. The form is posted to `action`. `form` receives
   the form, and `style` two blanks; free both with vnStgFree. Returns VN_OK. Returns VNE_BADARGUMENT and stores null if the Vantile has
   nothing to edit, such as a graph. */
int vnGenerateHTMLForm(VnWindow window, char** form, char** style, const char* action, int firstRow, int lastRow, int firstColumn,
                       int lastColumn, VnParam);

/* Writes all rows to a text file that is laid out like the Vantile. Each band becomes lines of fields, and each field stands between two
   quotes and is followed by the separator. Any of the last three texts may be null. Returns VN_DONE, or VNE_FAILED if the file cannot be
   written or the Vantile has no such text, like a graph or a letter; an existing file then stays as it was. */
int vnSaveAsAscii(VnWindow window, const char* file, const char* separator, const char* quote, const char* lineEnd);

/* Carries out what a browser has posted: `context` holds the user's changes, which are applied first, and `action` is one of the words
   AppendRow, InsertRow, DeleteRow, PageFirst, PagePrior, PageNext, PageLast, Sort, Retrieve and Update. Generate the page again afterwards,
   since it depends on both. Either text may be null or empty; without an action only the changes are applied.

   Both texts must be in the active code page, as the page was. The posted values pass no validation rule and can reach columns that the
   page does not show, so the application must decide who may post. Nobody is asked anything during the call, and no message box appears.

   Retrieve and Update repeat the last retrieve with its arguments. They and the commit of Update end the transaction that vnSetTrans has
   lent. After a failed Update the transaction is rolled back, and the rows are retrieved again too.

   Returns the number of the new row for AppendRow and InsertRow, the number of rows for Retrieve, VN_DONE for Update and DeleteRow, VN_DONE
   or 0 for Sort, and 0 for the rest. After a failure the action is not performed:
   - VNE_BADARGUMENT: The context is damaged or does not fit the columns, and no change was applied; or the action is unknown, or its sort
     order has anything but the names of up to 20 columns.
   - VNE_BADROW: A changed row, or the one to delete, is gone or cannot be told from others; or another user has saved it since the page was
     made, in a column that "updatewhere" compares. All other changes were applied. Or the page shows unsaved changes that the Vantile has
     lost or replaced since; then nothing was applied.
   - VNE_NOTEDITABLE, or VNE_ACTIONREFUSED if the reply to VNN_HTMLACTION was 1.
   - VNE_FAILED: The database has refused the request. */
int vnSetHTMLAction(VnWindow window, const char* action, const char* context);

/* What a file with the client script of web pages holds. Exactly 1 includes a group of functions. The last three must agree with the
   options "clientevents", "clientscriptable" and "htmlversion" of the pages that refer to the file; javaScript40 is 1 for version 4.0 and
   later. */
typedef struct HtmlJSFileSettings {
  int common;
  int date;
  int number;
  int string;
  int clientEvents;
  int clientScriptable;
  int javaScript40;
} HtmlJSFileSettings;

/* The errors of vnGenJSFile: the file could not be written; `file` is null or empty, or `settings` is null. */
#define VNE_SCRIPTFILE_NOTWRITTEN 0x80000000u
#define VNE_SCRIPTFILE_BADARGUMENT 0x80004005u

/* Creates or replaces a script file. Pages whose definition names it in "commonjsfile", "datejsfile", "numberjsfile" or "stringjsfile"
   refer to the file instead of holding these functions, and a browser then loads them once for all pages. Returns 0 or one of these errors.
 */
uint32_t vnGenJSFile(const char* file, const HtmlJSFileSettings* settings);

/* ---- Methods for scripts ---- */

/* Each method is a VmFunction. It is called on a VmObject that has the Vantile's window; kqvm80.h explains how to make the call. The
   comments list the arguments, with optional ones in brackets and a & before those that receive a value, and say what the result is.

   - The result is null, and nothing is done, if the object has no window, or if an argument is missing, surplus, null, of another kind or
     a number beyond 32 bits. That holds for an optional argument too, once it is passed.
   - If the window holds no Vantile, a result of "1 or -1" is -1, another number is VNE_BADWINDOW, and VN_Modify returns an error message.
   - A method that is marked as restricted raises VM_ERROR_RESTRICTED if the call's host has the flag VMH_RESTRICTED. */

/* Describes the method with this index, counted from 0. Returns null after the last one. */
const VmMethod* vnGetMethod(int index);

/* -- The database -- */

/* (arguments ...) Texts, numbers, dates, times, nulls and lists of them. Returns the number of rows, or -1. Restricted. */
int VN_Retrieve(VmCall* call, int count);

/* ([acceptText = true], [resetFlags = true]) Sends the changes to the database. Returns 1 or -1. Restricted. */
int VN_Update(VmCall* call, int count);

/* () Marks all rows as unmodified. Returns 1 or -1. */
int VN_ResetUpdate(VmCall* call, int count);

/* (row) Reads the row from the database again. Returns 1 or -1. Restricted. */
int VN_ReselectRow(VmCall* call, int count);

/* (transaction object) Sets the connection. Returns 1 or -1. */
int VN_SetTrans(VmCall* call, int count);

/* () Stops using that connection. Returns 1 or -1. */
int VN_ResetTrans(VmCall* call, int count);

/* () Returns what vnDBCancel returns. */
int VN_DBCancel(VmCall* call, int count);

/* () Returns the code of the error during VNN_DATABASEERROR, otherwise 0. */
int VN_DBErrorCode(VmCall* call, int count);

/* () Returns the text of the error during VNN_DATABASEERROR, otherwise an empty text. */
int VN_DBErrorMessage(VmCall* call, int count);

/* () Returns the SELECT statement, or an empty text. */
int VN_GetSQLSelect(VmCall* call, int count);

/* (statement) Replaces the SELECT statement. Returns 1 or -1. Restricted. */
int VN_SetSQLSelect(VmCall* call, int count);

/* () Returns the statement of the current notification, or an empty text. */
int VN_GetSQLPreview(VmCall* call, int count);

/* (statement) Replaces that statement during VNN_SQLPREVIEW. Returns 1 or -1. */
int VN_SetSQLPreview(VmCall* call, int count);

/* (&row, &buffer) Stores which row an update is sending. Returns 1, or -1 outside an update. */
int VN_GetUpdateStatus(VmCall* call, int count);

/* -- Rows -- */

/* () Discards all rows. Returns 1, or -1 during an update. */
int VN_Reset(VmCall* call, int count);

/* (before) Inserts a row, at the end for 0. Returns its number, or -1. */
int VN_InsertRow(VmCall* call, int count);

/* (row) Deletes a row, the current one for 0. Returns 1 or -1. */
int VN_DeleteRow(VmCall* call, int count);

/* () Returns the number of rows in the primary buffer. */
int VN_RowCount(VmCall* call, int count);

/* () Returns the number of rows in the delete buffer. */
int VN_DeletedCount(VmCall* call, int count);

/* () Returns the number of rows that the filter hides. */
int VN_FilteredCount(VmCall* call, int count);

/* () Returns the number of modified rows that are not deleted. */
int VN_ModifiedCount(VmCall* call, int count);

/* () Sorts the rows. Returns 1, 0 if there is nothing to sort, or -1. */
int VN_Sort(VmCall* call, int count);

/* () Applies the filter. Returns the number of hidden rows, or -1. */
int VN_Filter(VmCall* call, int count);

/* (order or null) Does what VNM_SETSORT does; null asks the user. Returns 1 or -1. */
int VN_SetSort(VmCall* call, int count);

/* (condition or null) Does what VNM_SETFILTER does; null asks the user. Returns 0 or -1. */
int VN_SetFilter(VmCall* call, int count);

/* () Recalculates the groups. Returns 1 or -1. */
int VN_GroupCalc(VmCall* call, int count);

/* (condition, from, to) Returns what vnFind returns. */
int VN_Find(VmCall* call, int count);

/* (row, column, [buffer = 0]) Returns the VnItemStatus of an item, or of the row for column 0. */
int VN_GetItemStatus(VmCall* call, int count);

/* (row, [buffer = 0]) Returns an id that stays with the row when it moves, or -1. */
int VN_GetRowId(VmCall* call, int count);

/* (id, [buffer = 0]) Returns the row with this id, 0 if it is not in the buffer, or -1 for an unknown id. */
int VN_GetRowFromId(VmCall* call, int count);

/* (blob, by reference) Stores the definition and all rows with their status. Returns the size of the blob, or -1. */
int VN_GetFullState(VmCall* call, int count);

/* (blob) Replaces the Vantile by the one in the blob, whose partner it becomes. The window keeps its callback, its event flags and its
   connection. Returns a VnFullStateResult, or -1 and changes nothing. The blob holds a definition with its SQL, so take it only from
   where you would take a definition. */
int VN_SetFullState(VmCall* call, int count);

/* (blob, by reference) Stores the rows that are new or modified, and the marks of those that an update has saved since the last call. A row
   that was deleted without being modified is not included. Returns the size of the blob, VNC_NOTCHANGES, VNE_STORAGE if a value does not
   fit the type of its column, or VNE_BADARGUMENT during an update, during VNN_RETRIEVEROW, or if the rows that are still to come cannot be
   fetched. */
int VN_GetChanges(VmCall* call, int count);

/* (blob, [resolution = 0]) Applies the changes that the partner has stored with VN_GetChanges; `resolution` has no effect. Returns 0, or a
   VnChangesResult or, in the same cases as VN_GetChanges, VNE_BADARGUMENT; nothing has changed then. Timestamps do not travel. A row that
   the partner's filter hides is hidden here, too, until VNM_SETFILTER and VNM_FILTER. */
int VN_SetChanges(VmCall* call, int count);

/* (blob, by reference) Stores only the counts of the changes, which then count as sent. Returns the size of the blob. */
int VN_GetStateStatus(VmCall* call, int count);

/* (secondary window) Makes the other Vantile display these rows. Returns 1 or -1. */
int VN_ShareData(VmCall* call, int count);

/* () Ends the sharing of rows. Returns 1 or -1. */
int VN_ShareDataOff(VmCall* call, int count);

/* -- The window -- */

/* () Validates and stores the text being typed. Returns 1 or -1. */
int VN_AcceptText(VmCall* call, int count);

/* () Returns the current row, or 0. */
int VN_GetRow(VmCall* call, int count);

/* () Returns the number of the current column, or 0. */
int VN_GetColumn(VmCall* call, int count);

/* () Returns the name of the current column, or an empty text. */
int VN_GetColumnName(VmCall* call, int count);

/* () Returns the row under the pointer, or 0, during a mouse notification; otherwise -1. */
int VN_GetClickedRow(VmCall* call, int count);

/* () Returns the column under the pointer during a mouse notification, or 0. */
int VN_GetClickedColumn(VmCall* call, int count);

/* (row) Makes the row the current one. Returns the first visible row. */
int VN_ScrollToRow(VmCall* call, int count);

/* () Moves a row down. Returns the first visible row. */
int VN_ScrollNextRow(VmCall* call, int count);

/* () Moves a row up. Returns the first visible row. */
int VN_ScrollPriorRow(VmCall* call, int count);

/* () Moves a page down. Returns the first visible row. */
int VN_ScrollNextPage(VmCall* call, int count);

/* () Moves a page up. Returns the first visible row. */
int VN_ScrollPriorPage(VmCall* call, int count);

/* (row, select) Selects or deselects a row, or all rows for 0. Returns 1 or -1. */
int VN_SelectRow(VmCall* call, int count);

/* (after) Returns the first selected row after this one, or 0. */
int VN_GetSelectedRow(VmCall* call, int count);

/* (row) Returns true or false. */
int VN_IsSelected(VmCall* call, int count);

/* (column, sequence) Returns the previous tab sequence, or VNE_BADCOLUMN. */
int VN_SetTabOrder(VmCall* call, int count);

/* (name) Returns the window of the drop-down Vantile or nested report, or 0; see VNM_GETCHILD. */
int VN_GetChild(VmCall* call, int count);

/* (column) Returns the VnBorderStyle, or VNE_BADCOLUMN. */
int VN_GetBorderStyle(VmCall* call, int count);

/* (column, style) Returns 1, VNE_BADCOLUMN, or -1 for an unknown VnBorderStyle. */
int VN_SetBorderStyle(VmCall* call, int count);

/* (kind, [value = 0]) Sets VNI_NONE or VNI_FOCUSRECT, which ignore the value. Returns 1, or -1 for another kind. */
int VN_SetRowFocusIndicator(VmCall* call, int count);

/* -- The definition -- */

/* (requests) Returns the text of vnDescribe, or an empty text. */
int VN_Describe(VmCall* call, int count);

/* (statements) Does what vnModify does. Returns an empty text, or an error message with line and column. */
int VN_Modify(VmCall* call, int count);

/* () Does what vnCrosstabDLG does. Returns 1 or 0. */
int VN_CrosstabDialog(VmCall* call, int count);

/* (column, entry, display text, [stored value]) Changes an entry, from 1, of the column's code table. Returns 1 or -1. */
int VN_SetValue(VmCall* call, int count);

/* (transaction, SELECT, style, &error) Returns the text of vnSyntaxFromSQL, or an empty text and the reason in `error`. Restricted. */
int VN_SyntaxFromSQL(VmCall* call, int count);

/* -- Web pages -- */

/* (&form, &style, action, firstRow, lastRow, firstColumn, lastColumn) Does what vnGenerateHTMLForm does. Returns 1 or -1. */
int VN_GenerateHTMLForm(VmCall* call, int count);

/* (action, context) Returns what vnSetHTMLAction returns. For a restricted script, Retrieve and Update return VNE_ACTIONREFUSED. */
int VN_SetHTMLAction(VmCall* call, int count);

/* -- Importing and saving -- */

/* (text, [firstRow], [lastRow], [firstColumn], [lastColumn], [toColumn]) Appends rows; see VnImportRequest. Returns their number or a
   VnImportError. */
int VN_ImportString(VmCall* call, int count);

/* (file, ...) Does the same with a file. If `file` is null, the user chooses one, and all of it is imported. Restricted. */
int VN_ImportFile(VmCall* call, int count);

/* ([firstRow], ...) Does the same with the text on the clipboard. Restricted. */
int VN_ImportClipboard(VmCall* call, int count);

/* ([file = ""], [type = 0], [headings = false]) Does what VNM_SAVEAS does. `type` is a VnSaveType minus 1. Restricted. */
int VN_SaveAs(VmCall* call, int count);

/* -- Printing -- */

/* ([quiet = false], [dialog = false]) Prints the rows. With `dialog` the Print dialog comes first. Returns 1 or -1. Restricted. */
int VN_Print(VmCall* call, int count);

/* () Cancels the running print job. Returns 1 or -1. */
int VN_PrintCancel(VmCall* call, int count);

/* ---- The window class ---- */

/* The window procedure of a Vantile. It handles a message like vnSendMessage, but bypasses a procedure that has subclassed the window. */
VnParam vnWinProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* A dialog editor calls these to ask about a custom control. The library offers it nothing: the first three return 0, the last one 1. */
int vnControlInfo(void);
int vnControlStyle(VnParam, VnParam, VnParam, VnParam);
int vnControlFlags(VnParam, VnParam, VnParam);
int vnControlStyleDlgProc(VnWindow, uint32_t, VnParam, VnParam);

#ifdef __cplusplus
}
#endif
#endif
