/* The Vantile engine: windows that show, edit and print rows. Readable from C and C++.

   A Vantile is compiled from a definition, gets a window, and is then known by that window:

     VnVantile* people = vnCompile(definition, error, 0, 0);
     VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL, 0, 0, 600, 400, parent, 1, 0, people);
     vnSetTrans(window, database);
     vnRetrieve(window, 0, 0);

   Texts are bytes of the active code page, rows and columns count from 1, and places are pixels of the window. Where nothing else is said
   a function answers 0, or
     -1  there is no such row
     -2  there is no such column
     -4  the column holds values of another type
     -5  the window shows no Vantile
     -6  the value is null */
#ifndef KQVNE80_H
#define KQVNE80_H

#include "kqvm80.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VnVantile VnVantile; /* a compiled definition with its rows */
typedef intptr_t VnWindow;          /* 0: none */
typedef intptr_t VnParam;           /* parameter or answer of a message: a number, a window, an address */

/* ---- From a definition to a window ---- */

/* Compiles a definition. Null: it is wrong; what is wrong stands in `error`, which has room for 256 bytes, or in a message box when that is
   null. `host` is a vm::HostContext or null. Parameters without a name are not read, here and below: pass 0. */
VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam);

/* Lets a Vantile go that never got a window. 0: it was null, else 1. */
int vnFree(VnVantile* vantile);

/* Styles of a window, joined with |. Bars come when there is something to scroll. */
enum VnWindowStyle {
  VNS_CHILD = 0x40000000,
  VNS_VISIBLE = 0x10000000,
  VNS_BORDER = 0x800000,
  VNS_VSCROLL = 0x200000,
  VNS_HSCROLL = 0x100000,
  VNS_LIVESCROLL = 2 /* rows follow the thumb while it is dragged */
};

/* Shows a Vantile in a new window of this place and size in its parent; `id` tells the parent which of its windows reports something.
   The window owns the Vantile from now on. 0: there is none, and the Vantile stays the caller's. */
VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile);

/* The same with extended styles of windows. */
VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile);

/* Gives the window another VnWindowStyle: its bars come and go. */
int vnStyleChange(VnWindow window, uint32_t style);

/* The folders and files in which this Vantile looks for pictures that do not stand where their name says. */
int vnSetLibrary(VnVantile* vantile, const char* const* libraries, int count);

/* How this Vantile gets pictures with a web address: the function answers the size of the file and where its bytes are, which must stay
   until its next call, or -1. Null: not at all. */
typedef int (*VnWebLoad)(const char* address, const void** bytes);
int vnSetWebLoadCallback(VnWindow window, VnWebLoad load);

/* Paints the window on a device: a platform::Dc, and a platform::Rect or null for all that is due. */
int vnPaintDC(VnWindow window, void* dc, const void* rect);

/* ---- Messages ---- */

/* What vnSendMessage can ask for, with the parameters w and l that count and the answer; the other parameters are 0. */
enum VnMessage {
  VNM_PRINT = 1303,         /* w 1: without any dialog, l: a platform::PrinterDc whose open document takes the pages, or 0 -> 0, -1 */
  VNM_UPDATE = 1304,        /* sends changed rows to the database; w 1: what is being typed stays out, l 1: they stay marked -> 0, -1 */
  VNM_DELETEROW = 1307,     /* l row, or 0 for the current one -> 1, -1 */
  VNM_SORT = 1308,          /* -> 1, 0: no sort is set */
  VNM_SETSORT = 1309,       /* l text, "city A, amount D", for the next VNM_SORT -> 1, -1: wrong */
  VNM_FILTER = 1310,        /* -> how many rows it hides */
  VNM_SETFILTER = 1311,     /* l text, "amount > 5", for the next VNM_FILTER -> 0, -1: wrong */
  VNM_INSERTROW = 1312,     /* l row to stand before, or 0 for the end -> its number */
  VNM_GETROW = 1313,        /* -> the current row, 0: none */
  VNM_SCROLLTOROW = 1315,   /* l row -> the first one that shows */
  VNM_ROWCOUNT = 1320,      /* -> rows */
  VNM_DELETEDCOUNT = 1321,  /* -> rows */
  VNM_FILTEREDCOUNT = 1322, /* -> rows that the filter hides */
  VNM_MODIFIEDCOUNT = 1323, /* -> rows */
  VNM_RESET = 1329,         /* all rows go; the database keeps them */
  VNM_SELECTROW = 1333,     /* w 1 or 0, l row, or 0 for all -> 1, -1 */
  VNM_ISSELECTED = 1337,    /* l row -> 1, 0, -1 */
  VNM_ACCEPTTEXT = 1338,    /* takes what is being typed -> 1, -1: refused */
  VNM_CALLBACK = 1363       /* l void (*)(VnWindow, int code): is told what happens, in place of the parent window */
};

/* Asks for one of these, or sends any other message. Answers as said there; -1 also when the window has gone meanwhile. */
VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* ---- Notifications ---- */

/* What a Vantile tells: its callback by the code, or its parent with WM_COMMAND, which has the code in the high word of wParam and the
   window in lParam. With what stands in the slots from 0 on, and what answers other than 0 do. */
enum VnNotice {
  VNN_ITEMCHANGED = 0x100,      /* row, column, text; 1: refused, and VNN_ITEMERROR follows, 2: the text is dropped, 3: taken, as 0 */
  VNN_ITEMERROR = 0x200,        /* row, column, text; 0: a message, 1: none, 2: the value is taken all the same, 3: the old one stays */
  VNN_RETRIEVESTART = 0x300,    /* 0: in place of the rows that are there, 1: not at all, 2: behind them */
  VNN_RETRIEVEEND = 0x301,      /* rows */
  VNN_RETRIEVEROW = 0x302,      /* rows so far; 1: no more of them */
  VNN_UPDATESTART = 0x400,      /* 1: nothing is sent */
  VNN_UPDATEEND = 0x401,        /* rows inserted, updated, deleted */
  VNN_DOUBLECLICKED = 0x500,    /* x, y, row, object */
  VNN_CLICKED = 0x501,          /* x, y, row, object; 1: the current cell stays */
  VNN_DATABASEERROR = 0x600,    /* code, text, statement, buffer, row; 1: no message */
  VNN_ITEMFOCUSCHANGED = 0x700, /* row, column */
  VNN_ROWFOCUSCHANGED = 0x800,  /* row */
  VNN_ROWFOCUSCHANGING = 0x802, /* current row, new row; 1: refused */
  VNN_EDITCHANGED = 0x90C,      /* row, column, text: a key was typed */
  VNN_SQLPREVIEW = 0x90F,       /* 1 retrieve, 2 one row again, 3 update; 1 select, 2 insert, 3 delete, 4 update; statement, buffer, row;
                                   1: nothing is sent any more, 2: this one is left out */
  VNN_PRINTSTART = 0x913,       /* pages */
  VNN_PRINTPAGE = 0x914,        /* page, copy; 1: left out */
  VNN_PRINTEND = 0x915,         /* sheets */
  VNN_KEYDOWN = 0x916,          /* key, 1 Shift + 2 Ctrl; 1: it does nothing else */
  VNN_NOTRANSACTION = 0x925,    /* time for vnSetTrans */
  VNN_BUTTONCLICKING = 0x933,   /* row, button; 1: it does nothing */
  VNN_BUTTONCLICKED = 0x934     /* row, result, button */
};

/* What stands in a slot of the notification that runs: a number, or the address of a text; 0 for a column or object. */
VnParam vnGetEventArg(VnWindow window, int slot);

/* The text in a slot, of a column or object its name; good until the notification has been answered. Null: there is no text. */
const char* vnGetEventText(VnWindow window, int slot);

/* Answers the notification that runs. Without it the answer is 0. */
int vnSetRC(VnWindow window, int answer);

/* Chooses what is told: a bit for each notification, all of them set at first. */
int vnSetEventFlags(VnWindow window, uint32_t first, uint32_t second);

/* The text for a status line, while that is told; empty at any other time, null: the window shows no Vantile. */
const char* vnGetMessageText(VnWindow window);

/* ---- Properties ---- */

/* Answers requests line by line: "emp_name.color vantile.table.sort". "!": there is no such thing, and nothing after it is answered; "?":
   it has no value. Freed with vnStgFree. Null: the window shows no Vantile, or nothing was asked. */
char* vnDescribe(VnWindow window, const char* requests);

/* Changes properties and objects: "emp_name.color=255 emp_name.x='10' create text(...) destroy emp_name". 0, or where the first wrong
   statement fails, from 1; those before it are done, those after it are not. */
int vnModify(VnWindow window, const char* statements);

/* Frees what another function has handed out, of any window or none. Null is no mistake. */
int vnStgFree(VnWindow window, void* block);

/* ---- Values ---- */

/* To all that read: `buffer` is 0 for the rows that show, 1 for deleted ones, 2 for those that the filter hides. `original` 1: the value
   that the database has. Computed fields have column numbers above 1000. */

/* Writes a value of any type as text, cut to `size` - 1 bytes; of a null empty, and the answer is -6. */
int vnGetItemString(VnWindow window, int row, int column, char* text, int size, int buffer, int original);
int vnGetItemStringLong(VnWindow window, int row, int column, char* text, int size, int buffer, int original); /* the same */

/* Answers the length of that text in bytes; 0: it is null, or nothing is there. */
int vnGetItemLength(VnWindow window, int row, int column, int buffer, int original);
int vnGetItemLengthLong(VnWindow window, int row, int column, int buffer, int original); /* the same */

/* Writes a number of any type. */
int vnGetItemDouble(VnWindow window, int row, int column, double* number, int buffer, int original);

/* Writes a datetime, date or time. */
int vnGetItemDateTime(VnWindow window, int row, int column, VnDateTime* value, int buffer, int original);

/* Answers 1 for a changed value and 0 for others; with column 0 for the whole row: 0, 1 changed, 2 new, 3 new and changed. */
int vnGetItemStatus(VnWindow window, int row, int column, int buffer);

/* Each sets a value in a row that shows, and answers 1. It takes only columns of its own type; a null pointer sets null. Nobody is asked
   and no validation runs. */
int vnSetItemString(VnWindow window, int row, int column, const char* text);            /* char, cut to the length of the column */
int vnSetItemDouble(VnWindow window, int row, int column, const double* value);         /* number */
int vnSetItemDateTime(VnWindow window, int row, int column, const VnDateTime* value);   /* datetime, date, time */
int vnSetItemDecimal(VnWindow window, int row, int column, const unsigned char* value); /* decimal, in the 16 bytes of the runtime */
int vnSetItemReal(VnWindow window, int row, int column, const float* value);            /* real */
int vnSetItemLong(VnWindow window, int row, int column, const int32_t* value);          /* long */
int vnSetItemULong(VnWindow window, int row, int column, const uint32_t* value);        /* ulong */

/* Sets a value of any type as a person would type it, and with the same checks. 1, -4: it does not fit, which the owner and the person are
   told. */
int vnSetItemText(VnWindow window, int row, int column, const char* text);

/* ---- Columns and objects ---- */

/* Answers the number of the column, or of the column or computed field that an object with this name shows; 0: none. */
int vnGetColumnNumber(VnWindow window, const char* name);

/* Answers 1 char, 2 number, 3 datetime, 4 date, 5 time, 6 timestamp, 7 blob, 10 decimal, 11 real, 12 long, 13 ulong. */
int vnGetColumnType(VnWindow window, int column);
int vnGetItemType(VnWindow window, int column); /* the same */

/* Sets an entry of the column's code table, counted from 0: with `isValue` 0 what people see, with 1 the value behind it. -1: the column
   has no code table. */
int vnSetColumnValue(VnWindow window, int column, int index, const char* text, int isValue);

/* Makes a column as wide as its heading and its longest value, and answers that width in units of the definition. */
int vnFitColumn(VnWindow window, int column);

/* Writes which value lies at this point; row and column 0: none. */
int vnGetRowColUnderPoint(VnWindow window, int x, int y, int* row, int* column);

/* 0: the object with this name lies at this point, -1: it does not. */
int vnClientToObject(VnWindow window, const char* object, int x, int y);

/* Answers what lies at this point, for somebody who drags it; freed with vnStgFree. Null: nothing. */
typedef struct VnObjectRef {
  VnWindow window;
  const char* name; /* empty: it has none */
  int column;       /* that it shows; 0: none */
} VnObjectRef;
VnObjectRef* vnDragObjectCreate(VnWindow window, int x, int y);

/* ---- The database ---- */

typedef struct VnArgument {  /* of a retrieve */
  int type;                  /* 1 text, 2 number, 3 datetime, 4 date, 5 time */
  int count;                 /* of the values of a list; -1: a single value */
  const void* const* values; /* the address of each: a text, a double, a VnDateTime; null: a null value */
} VnArgument;
typedef struct VnRetrieveArgs {
  int count;
  const VnArgument* arguments;
} VnRetrieveArgs;

/* Fetches rows with the definition's SELECT and answers how many there are; -1: refused or failed. `arguments` may be null when the
   definition declares none. `yields` 1: other windows work meanwhile. */
VnParam vnRetrieve(VnWindow window, int yields, const VnRetrieveArgs* arguments);

/* Ends a retrieve that runs, or that has more rows to give; those that have come stay. 1, -3: there is none. */
int vnDBCancel(VnWindow window);

/* The connection for retrieves and updates, which stays the caller's and must outlive its use here. */
int vnSetTrans(VnWindow window, VmTransaction* transaction);
int vnResetTrans(VnWindow window); /* without one from now on */

/* Without a transaction the Vantile connects by itself, with these settings. */
int vnSetDBvendor(VnWindow window, const char* value);   /* the kind of database */
int vnSetDBserver(VnWindow window, const char* value);   /* the server's name */
int vnSetDBdatabase(VnWindow window, const char* value); /* the database on it */
int vnSetDBlogid(VnWindow window, const char* value);    /* the login on the server */
int vnSetDBlogpass(VnWindow window, const char* value);  /* its password */
int vnSetDBuserid(VnWindow window, const char* value);   /* the user of the database */
int vnSetDBdbpass(VnWindow window, const char* value);   /* that one's password */
int vnSetDBparm(VnWindow window, const char* value);     /* further settings: "secure=1" */

/* Each answers its setting, good until it is set again; null: it is not set. Passwords are not given out. */
const char* vnGetDBvendor(VnWindow window);
const char* vnGetDBserver(VnWindow window);
const char* vnGetDBdatabase(VnWindow window);
const char* vnGetDBlogid(VnWindow window);
const char* vnGetDBuserid(VnWindow window);
const char* vnGetDBparm(VnWindow window);

/* Writes the error that VNN_DATABASEERROR is about, good until that is answered; 0 and null at any other time. */
int vnGetDBError(VnWindow window, int* code, const char** text);

/* Answers the statement that VNN_SQLPREVIEW is about, good until that is answered; null at any other time. */
const char* vnSQLGetSyntax(VnWindow window);

/* Sends another statement in its place. -5: there is none now. */
int vnSQLSetSyntax(VnWindow window, const char* sql);

/* Answer the row whose changes an update sends just now, and its buffer. -5: it sends none. */
int vnUpdateSQLGetRow(VnWindow window);
int vnUpdateSQLGetQ(VnWindow window);

/* ---- Rows ---- */

/* Answers the first row from `from` to `to` for which the condition holds: "amount > 5". Backwards when `to` is less. 0: none, -5: the
   condition is wrong. */
int vnFind(VnWindow window, const char* condition, int from, int to);

/* Looks from `row` and `column` on for a null where a value is required, and writes where it stands there; 0: there is none. `name` gets
   the name of the column, freed with vnStgFree; it may be null. */
int vnFindRequired(VnWindow window, int buffer, int* row, int* column, char** name, VnParam);

/* Puts the rows `first` to `last` before another row, with 0 to the end, also of another Vantile, where they are new. Mode 1 moves, 2
   copies. 1, -1: there are no such rows, -2: the columns have other types. */
int vnRowsMove(VnWindow from, int first, int last, int fromBuffer, VnWindow to, int before, int toBuffer, int mode);

/* Works out groups and sums anew when the rows have changed without a sort. */
int vnGroupCalc(VnWindow window);

/* Writes the current row and column; 0: none. */
int vnGetCurrentRowCol(VnWindow window, int* row, int* column);

/* Makes a cell the current one. -1: what is being typed was refused, the owner refused, or the cell cannot be typed into. */
int vnSetCurrentRowCol(VnWindow window, int row, int column);

/* Gives these rows a height of their own, in units of the definition; 0 hides them. */
int vnSetDetailHeight(VnWindow window, int first, int last, int height);

/* Lets another Vantile show the rows of this one: each change shows in both. -2: it has another number of columns, -5: other types. */
int vnShareData(VnWindow owner, VnWindow other);

/* Ends it, for all that show the rows of this one, or for this one that shows those of another. */
int vnShareDataOff(VnWindow window);

/* From now on the rows count as unchanged: the database has them as they are. */
int vnClearOriginalValues(VnWindow window);

/* ---- Paper ---- */

/* Answers a message, freed with vnStgFree, when header and footer leave no room for rows on the paper; null: they do. */
char* vnGetExceedPageMessage(VnWindow window);

#ifdef __cplusplus
}
#endif
#endif
