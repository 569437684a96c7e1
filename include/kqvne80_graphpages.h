/* The five property pages in which a user edits a graph: Graph, Series Axis, Category Axis, Value Axis and Text. An application either
   shows them as a modal sheet, or gets their descriptions and puts them into a sheet of its own. The pages work on a copy of the graph,
   and only OK and Apply change the graph itself. This header can be included from C and C++. */

#ifndef KQVNE80_GRAPHPAGES_H
#define KQVNE80_GRAPHPAGES_H

#include "kqvne80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The library finds its texts and templates by itself, so calling this is optional. Returns 1. */
int BGR_Init(VnParam);

/* ---- The modal sheet ---- */

typedef struct BgrDialogRequest {
  BgrGraph* graph;
  int axis;       /* A BgrAxisCode, for BGR_GraphAXDlg */
  int textObject; /* A BgrTextObject from BGR_TEXT_TITLE on, for BGR_GraphTextDlg */
} BgrDialogRequest;

/* These show the sheet over `owner`. They return 1 if the user has pressed OK or Apply, and otherwise 0. They return BGR_FAILED if the
   request is invalid or the graph is destroyed before the changes are applied. The first three start with the Graph page. */
int BGR_GraphDefDlg(VnWindow owner, const BgrDialogRequest* request);
int BGR_Graph3DDlg(VnWindow owner, const BgrDialogRequest* request);
int BGR_GraphGalleryDlg(VnWindow owner, const BgrDialogRequest* request);
int BGR_GraphAXDlg(VnWindow owner, const BgrDialogRequest* request);
int BGR_GraphTextDlg(VnWindow owner, const BgrDialogRequest* request);

/* ---- Pages for the application's own sheet ---- */

typedef VnParam (*BgrPageProc)(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);

/* Every page answers the sheet's Help button. */
typedef struct BgrPropertyPage {
  int templateId; /* The number of a dialog template of this library */
  const char* title;
  BgrPageProc proc;
  VnParam parameter; /* For lParam of WM_INITDIALOG */
} BgrPropertyPage;

enum BgrPageSelector { BGR_PAGE_GRAPH = 1, BGR_PAGE_AXIS, BGR_PAGE_TEXT };

typedef struct BgrPageRequest {
  /* The application sets these. `context` is passed on to its help and format libraries. */
  BgrGraph* graph;
  void* context;
  int selector;    /* The BgrPageSelector of the page to start with */
  int subSelector; /* The BgrAxisCode or the BgrTextObject to start with */

  /* BGR_GetPropertyPages sets these. `startPage` is an index into `pages`, or -1 if the selectors name no page. */
  int pageCount;
  int startPage;
  const BgrPropertyPage* pages;
  BgrGraph* workingCopy;
  int applied; /* Each page sets this to 1 when it has changed the graph. */
  void* pageSet;

  /* The application may set this to be called after each page has been applied. */
  void (*onApply)(void* argument);
  void* onApplyArgument;
} BgrPageRequest;

enum BgrPageError { BGR_NO_PAGE_REQUEST = -1, BGR_NO_PAGE_GRAPH = -2 };

/* Makes the working copy, with test data if the graph has no items, and describes the pages. The request must stay in place until
   BGR_FreePropertyPages. Returns BGR_DONE or a BgrPageError. */
int BGR_GetPropertyPages(BgrPageRequest* request);

/* Frees the descriptions and the working copy. Returns BGR_DONE. */
int BGR_FreePropertyPages(BgrPageRequest* request);

/* The Graph page tells its parent which axis pages suit the type of graph. It sends BGR_SHEET_SENDER with its own window in wParam, and
   then one of the others for each axis. Their wParam is 4 plus the BgrAxisCode, and 1 more if the graph allows changes of data types. */
enum BgrSheetMessage { BGR_SHEET_ENABLE_PAGE = 1224, BGR_SHEET_DISABLE_PAGE = 1225, BGR_SHEET_SENDER = 1228 };

/* The dialog procedures of the Graph page, of the three axis pages and of the Text page. */
VnParam KQBGraphDefDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);
VnParam KQBGraphAXDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);
VnParam KQBGraphTextDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);

/* The window procedures of the preview on the Graph page and of the sample on the Text page. They return 0 for any other window. */
VnParam GraphWindowProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);
VnParam BGR_TextSampleWindowProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* Enables or disables a control unless it is a static one. Returns 1. */
int BGR_EnableChildWindowProc(VnWindow control, VnParam enable);

#ifdef __cplusplus
}
#endif

#endif
