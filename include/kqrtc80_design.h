/* What a design environment provides for a rich text control in design mode, which is one that was created with an RtcDesign. This header
   can be included from C and C++.

   The control loads the environment's libraries kqvnp80 and kqsys80 by name, and calls the functions below in them. If a library or a
   function is missing, it calls none of them, and its property sheets edit the control itself. `context` is that of the RtcDesign. A
   returned string belongs to the library, and must be valid until the next call. */
#ifndef KQRTC80_DESIGN_H
#define KQRTC80_DESIGN_H

#include "kqrtc80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- The design window, which is the parent of the control's parent ---- */

enum {
  /* This message says what is selected, as a text for the status line in lParam. */
  RTC_DESIGN_STATUS = 5555,

  /* After a click the window receives WM_COMMAND with this code in the high word of wParam, this id in the low word, and the control in
     lParam. */
  RTC_DESIGN_CLICKED = 24,
  RTC_DESIGN_CLICKID = 1
};

/* From the first click on, this property of the control's window holds the address of an RtcClickInfo. */
#define RTC_CLICK_PROPERTY "RTC_CLICK"

/* What was at the caret after the last click. */
typedef struct RtcClickInfo {
  VnWindow window;
  int column;
  int line;
  int pointSize;
  int style; /* RtcStyleFlag bits */
  char faceName[32];
  uint32_t backColor;
  int textColorIndex; /* An index into the document's 16 colors */
  int alignment;      /* As for RTCM_SETALIGNMENT */
  int isInField;
} RtcClickInfo;

/* ---- Pages that kqvnp80 adds to a property sheet ---- */

/* A page without a template is left out. */
typedef struct RtcSheetPage {
  const char* dialogTemplate; /* In the notation of platform/controls/dialog.h; its caption is the title of the page. */

  /* Returns the result of the message, or 0 if it does not handle it. */
  VnParam (*proc)(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam);

  void* data; /* Arrives as lParam of WM_INITDIALOG. */
} RtcSheetPage;

/* How the data of a computed field's Format page begins. The control fills in the named members whenever the Compute page is left. */
typedef struct RtcFormatPageData {
  char reserved[48];
  const char* name;
  const char* expression;
  char reservedToo[74];
  int16_t expressionType;
} RtcFormatPageData;

/* ---- kqsys80 ---- */

void KQ_HelpForDialogEx(VnParam helpContext, int helpId);

/* ---- kqvnp80 ---- */

/* These say that the design has changed, and that its view must be made anew. */
void KVN_RTE_SetNeedSave(VnParam context);
void KVN_RTE_RedoView(VnParam context);

/* These read and write the General page. */
void KVN_RTE_GeneralInit(VnParam context, int* wordWrap, int* popMenu, int* headerFooter, int* inputFieldNamesVisible,
                         int* inputFieldsVisible, int* tabsVisible, int* pictureFrame, int* spacesVisible, int* returnsVisible,
                         int* rulerBar, int* tabBar, int* toolBar, int* displayOnly, int* unitsPerInch, uint32_t* inputFieldBackColor,
                         uint32_t* backColor);
void KVN_RTE_GeneralUpdate(VnParam context, int wordWrap, int popMenu, int headerFooter, int inputFieldNamesVisible, int inputFieldsVisible,
                           int tabsVisible, int pictureFrame, int spacesVisible, int returnsVisible, int rulerBar, int tabBar, int toolBar,
                           int displayOnly, int unitsPerInch, uint32_t inputFieldBackColor, uint32_t backColor);

/* The size of the buffer for a document's name, with its terminator. */
enum { RTC_DOCUMENTNAME_SIZE = 32 };

/* These read and write the Print Specifications page. The orientation is 0 for the default, 1 for landscape or 2 for portrait. */
void KVN_RTE_PrintSpecInit(VnParam context, char* documentName, int* left, int* right, int* top, int* bottom, int* orientation,
                           int* paperSize, int* paperSource, int* prompt);
void KVN_RTE_PrintSpecUpdate(VnParam context, const char* documentName, int left, int right, int top, int bottom, int orientation,
                             int paperSize, int paperSource, int prompt);

/* These read and write the name of the pointer. The first may return null. */
const char* KVN_RTE_PtrGet(VnParam context);
void KVN_RTE_PtrUpdate(VnParam context, const char* name);

/* These set the color behind the text, and that behind input fields. */
void KVN_RTE_BackColorUpdate(VnParam context, uint32_t color);
void KVN_RTE_IFBackColorUpdate(VnParam context, uint32_t color);

/* These read and write the RtcFieldFlag bits and the width of a column. */
int KVN_RTE_GetColumnAttributes(VnParam context, const char* name);
int KVN_RTE_GetColumnWidth(VnParam context, const char* name);
void KVN_RTE_ModifyColumn(VnParam context, const char* name, int flags, int width);

/* These do the same for a computed field. The expression is null if there is no computed field of that name. */
const char* KVN_RTE_GetComputeExpression(VnParam context, const char* name);
int KVN_RTE_GetComputeAttributes(VnParam context, const char* name);
int KVN_RTE_GetComputeWidth(VnParam context, const char* name);
void KVN_RTE_AddCompute(VnParam context, const char* name, const char* expression, int flags, int width, int type);
void KVN_RTE_ModifyCompute(VnParam context, const char* name, const char* expression, int flags, int width, int type);

/* Is told the name of every field that the user deletes from the text. */
void KVN_RTE_DeleteCompute(VnParam context, const char* name);

/* Returns 0 if a new computed field cannot have this name. */
int KVN_RTE_VerifyComputeName(VnParam context, const char* name);

/* The id of the edit that holds the expression on the Compute page. */
enum { RTC_EXPRESSION_EDIT = 2022 };

/* Returns the type of the expression on the Compute page, or reports the error and returns 0. `onRequest` is 1 for the Verify button. */
int KVN_RTE_VerifyExpr(VnParam context, VnWindow page, int onRequest);

/* Lets the user edit an expression in a dialog. Returns the new text, or null for none. */
const char* KVN_RTE_ModifyExpr(VnParam context, VnWindow sheet, const char* expression, const char* name);

/* These describe the Validation and the Format page of a field. The name is null for a new computed field. */
void KVN_RTE_ValidationPropSheet(VnParam context, const char* name, RtcSheetPage* page);
void KVN_RTE_FormatPropSheet(VnParam context, const char* name, RtcSheetPage* page, int isColumn);

#ifdef __cplusplus
}
#endif
#endif
