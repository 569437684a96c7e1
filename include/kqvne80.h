/* The Vantile engine: windows that show, edit and print rows. Readable from C and C++. */
#ifndef KQVNE80_H
#define KQVNE80_H

#include "kqvm80.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VnVantile VnVantile; /* a compiled definition with its rows */
typedef intptr_t VnWindow;          /* 0: none */
typedef intptr_t VnParam;           /* parameter or answer of a message: a number, a window, an address */

/* Texts are bytes of the active code page, rows and columns count from 1. Where nothing else is said a function answers 0, or
   -1: no such row, -2: no such column, -4: a value of another type, -5: the window shows no Vantile, -6: the value is null. */

/* Compiles a definition. Null: it is wrong; what is wrong stands in `error`, which has room for 256 bytes, or in a message box when that is
   null. `host` is a vm::HostContext or null. */
VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam);
int vnFree(VnVantile* vantile); /* of one that never got a window; 0: null, else 1 */

/* The window owns the Vantile from now on; when there is none, it stays the caller's. Arguments without a name are not read. */
VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile);
VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile);

/* Styles of a window, joined with |. Bars come when there is something to scroll. */
enum VnWindowStyle {
  VNS_CHILD = 0x40000000,
  VNS_VISIBLE = 0x10000000,
  VNS_BORDER = 0x800000,
  VNS_VSCROLL = 0x200000,
  VNS_HSCROLL = 0x100000
};

/* What vnSendMessage can ask for, with the parameters w and l that count and the answer; the other parameters are 0. */
enum VnMessage {
  VNM_PRINT = 1303,         /* w 1: without any dialog -> 0, -1 */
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
  VNM_CALLBACK = 1363       /* l void (*)(VnWindow, int code): told in place of the parent window */
};

VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam); /* -1 also when the window has gone meanwhile */

/* While the window tells its parent what happens, with WM_COMMAND: the code stands in the high word of wParam. */
VnParam vnGetEventArg(VnWindow window, int slot);                      /* a number, or the address of a text; 0 for an object */
const char* vnGetEventText(VnWindow window, int slot);                 /* null: the slot holds none; of an object its name */
int vnSetRC(VnWindow window, int answer);                              /* 0, -5: no Vantile */
int vnSetEventFlags(VnWindow window, uint32_t first, uint32_t second); /* which of them are sent; 0, -5 */

/* Properties. "emp_name.color vantile.table.sort" is answered line by line, "!" for what is not known and "?" for what has no value;
   "emp_name.color=255 emp_name.x='10'" sets them, "create text(...)" and "destroy emp_name" change the objects. */
char* vnDescribe(VnWindow window, const char* requests); /* freed with vnStgFree; null: no Vantile or nothing asked */
int vnModify(VnWindow window, const char* statements);   /* 0, or where the first wrong one fails, from 1; those before it are done */
int vnStgFree(VnWindow window, void* block);             /* what another function has handed out; of any window or none */

/* Values. `buffer`: 0 the rows that show, 1 deleted ones, 2 those that the filter hides; `original`: as the database has them.
   Computed fields have column numbers above 1000. */
int vnGetItemString(VnWindow window, int row, int column, char* text, int size, int buffer,
                    int original); /* of any type; cut to the size */
int vnGetItemStringLong(VnWindow window, int row, int column, char* text, int size, int buffer, int original);
int vnGetItemLength(VnWindow window, int row, int column, int buffer, int original); /* of that text, in bytes; 0: null or nothing there */
int vnGetItemLengthLong(VnWindow window, int row, int column, int buffer, int original);
int vnGetItemDouble(VnWindow window, int row, int column, double* number, int buffer, int original); /* of any type of number */
int vnGetItemDateTime(VnWindow window, int row, int column, VnDateTime* value, int buffer, int original);
int vnGetItemStatus(VnWindow window, int row, int column,
                    int buffer); /* 1: changed; of column 0 that of the row: 1, new 2, new and changed 3 */

/* Each answers 1 and takes only columns of its own type; a null pointer sets null. Nobody is asked and no validation runs. */
int vnSetItemString(VnWindow window, int row, int column, const char* text); /* cut to the length of the column */
int vnSetItemDouble(VnWindow window, int row, int column, const double* value);
int vnSetItemDateTime(VnWindow window, int row, int column, const VnDateTime* value);   /* datetime, date, time */
int vnSetItemDecimal(VnWindow window, int row, int column, const unsigned char* value); /* 16 bytes */
int vnSetItemReal(VnWindow window, int row, int column, const float* value);
int vnSetItemLong(VnWindow window, int row, int column, const int32_t* value);
int vnSetItemULong(VnWindow window, int row, int column, const uint32_t* value);

/* Of any type, as a person would type it and with the same checks; 1, -4: it does not fit, which the owner and the person are told. */
int vnSetItemText(VnWindow window, int row, int column, const char* text);

/* Columns. Types: 1 text, 2 number, 3 datetime, 4 date, 5 time, 6 timestamp, 7 blob, 10 decimal, 11 real, 12 long, 13 ulong */
int vnGetColumnNumber(VnWindow window, const char* name); /* of a column, or of what shows it; 0: none */
int vnGetColumnType(VnWindow window, int column);
int vnGetItemType(VnWindow window, int column); /* the same */
int vnSetColumnValue(VnWindow window, int column, int index, const char* text,
                     int isValue); /* of its code table, from 0: what people see, or the value behind it; -1: it has none */
int vnGetRowColUnderPoint(VnWindow window, int x, int y, int* row, int* column); /* in pixels of the window; 0: no item */
int vnClientToObject(VnWindow window, const char* object, int x, int y);         /* -1: it does not lie there */

/* The database */
typedef struct VnArgument {  /* of a retrieve */
  int type;                  /* 1 text, 2 number, 3 datetime, 4 date, 5 time */
  int count;                 /* of the values of a list; -1: a single value */
  const void* const* values; /* the address of each: a text, a double, a VnDateTime; null: a null value */
} VnArgument;
typedef struct VnRetrieveArgs {
  int count;
  const VnArgument* arguments;
} VnRetrieveArgs;
VnParam vnRetrieve(VnWindow window, int yields, const VnRetrieveArgs* arguments); /* rows, or -1; yields: other windows work meanwhile */
int vnSetTrans(VnWindow window, VmTransaction* transaction);                      /* which must outlive its use here */
int vnResetTrans(VnWindow window);
int vnDBCancel(VnWindow window); /* 1: the retrieve ends with the rows that have come; -3: nothing runs */

/* Without a transaction the Vantile connects by itself, with these settings. A getter answers null for what is not set. */
int vnSetDBvendor(VnWindow window, const char* value);
int vnSetDBserver(VnWindow window, const char* value);
int vnSetDBdatabase(VnWindow window, const char* value);
int vnSetDBlogid(VnWindow window, const char* value);
int vnSetDBlogpass(VnWindow window, const char* value);
int vnSetDBuserid(VnWindow window, const char* value);
int vnSetDBdbpass(VnWindow window, const char* value);
int vnSetDBparm(VnWindow window, const char* value);
const char* vnGetDBvendor(VnWindow window);
const char* vnGetDBserver(VnWindow window);
const char* vnGetDBdatabase(VnWindow window);
const char* vnGetDBlogid(VnWindow window);
const char* vnGetDBuserid(VnWindow window);
const char* vnGetDBparm(VnWindow window);

/* While the owner is told of an error (0x600) or a statement (0x90F). A text is good until it answers. */
int vnGetDBError(VnWindow window, int* code, const char** text); /* 0 and null at any other time */
const char* vnSQLGetSyntax(VnWindow window);                     /* the statement; null at any other time */
int vnSQLSetSyntax(VnWindow window, const char* sql);            /* sent in its place */
int vnUpdateSQLGetRow(VnWindow window);                          /* whose changes it sends; -5: it sends none */
int vnUpdateSQLGetQ(VnWindow window);                            /* the buffer of that row */

/* Rows */
int vnFind(VnWindow window, const char* condition, int from, int to); /* the first row, backwards when `to` is less; 0: none, -5: wrong */

/* The first null from this row and column on where a value is required; its row and column, 0: none. `name`: of the column, freed with
   vnStgFree, or null. */
int vnFindRequired(VnWindow window, int buffer, int* row, int* column, char** name, VnParam);

/* Rows go before another row, 0: to the end. Mode 1 moves, 2 copies; in another Vantile they are new. 1, -2: other types of columns */
int vnRowsMove(VnWindow from, int first, int last, int fromBuffer, VnWindow to, int before, int toBuffer, int mode);
int vnGroupCalc(VnWindow window); /* groups and sums as they are now, when the rows have changed without a sort */
int vnGetCurrentRowCol(VnWindow window, int* row, int* column);          /* 0: none */
int vnSetCurrentRowCol(VnWindow window, int row, int column);            /* -1: somebody refused, or there is no such cell */
int vnSetDetailHeight(VnWindow window, int first, int last, int height); /* of these rows, in units of the definition */
int vnShareData(VnWindow owner, VnWindow other); /* it shows the rows of the owner; -2: another number of columns, -5: other types */
int vnShareDataOff(VnWindow window);
int vnClearOriginalValues(VnWindow window); /* all is now as in the database */

int vnPaintDC(VnWindow window, void* dc, const void* rect); /* a platform::Dc and a platform::Rect; without one all that is due */

#ifdef __cplusplus
}
#endif
#endif
