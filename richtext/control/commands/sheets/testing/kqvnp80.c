/* Stands in for the design library. The context is a StandInDesign. */
#include <stdarg.h>
#include <stdio.h>
#include <string.h>

#include "richtext/control/commands/sheets/testing/standins.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

enum { WM_INITDIALOG = 0x110 };

static StandInDesign* designOf(VnParam context) { return (StandInDesign*)context; }

static void record(VnParam context, const char* format, ...) {
  char* const log = designOf(context)->log;
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(log + strlen(log), sizeof designOf(context)->log - strlen(log), format, arguments);
  va_end(arguments);
}

void KVN_RTE_SetNeedSave(VnParam context) { record(context, "save;"); }
void KVN_RTE_RedoView(VnParam context) { record(context, "view;"); }

void KVN_RTE_GeneralInit(VnParam context, int* wordWrap, int* popMenu, int* headerFooter, int* names, int* fields, int* tabs, int* frame,
                         int* spaces, int* returns, int* ruler, int* tabBar, int* toolBar, int* displayOnly, int* unit, uint32_t* fieldColor,
                         uint32_t* backColor) {
  *popMenu = *fields = *frame = *ruler = 1;
  *unit = RTC_UNIT_CENTIMETER;
  *fieldColor = 0x123456;
  *backColor = 0xFF;
}

void KVN_RTE_GeneralUpdate(VnParam context, int wordWrap, int popMenu, int headerFooter, int names, int fields, int tabs, int frame,
                           int spaces, int returns, int ruler, int tabBar, int toolBar, int displayOnly, int unit, uint32_t fieldColor,
                           uint32_t backColor) {
  record(context, "general %d%d%d%d%d%d%d%d%d%d%d%d%d %d %X %X;", wordWrap, popMenu, headerFooter, names, fields, tabs, frame, spaces,
         returns, ruler, tabBar, toolBar, displayOnly, unit, fieldColor, backColor);
}

void KVN_RTE_PrintSpecInit(VnParam context, char* name, int* left, int* right, int* top, int* bottom, int* orientation, int* size,
                           int* source, int* prompt) {
  strcpy(name, "Memo");
  *left = 1;
  *right = 2;
  *top = 3;
  *bottom = 4;
  *orientation = 3;
  *size = 300;
}

void KVN_RTE_PrintSpecUpdate(VnParam context, const char* name, int left, int right, int top, int bottom, int orientation, int size,
                             int source, int prompt) {
  record(context, "print %s %d %d %d %d %d %d %d %d;", name, left, right, top, bottom, orientation, size, source, prompt);
}

const char* KVN_RTE_PtrGet(VnParam context) { return NULL; }
void KVN_RTE_PtrUpdate(VnParam context, const char* name) { record(context, "pointer %s;", name); }
void KVN_RTE_BackColorUpdate(VnParam context, uint32_t color) { record(context, "back %X;", color); }
void KVN_RTE_IFBackColorUpdate(VnParam context, uint32_t color) { record(context, "fieldback %X;", color); }

int KVN_RTE_GetColumnAttributes(VnParam context, const char* name) { return RTC_FIELD_FIXEDWIDTH | RTC_FIELD_LINEREMOVE; }
int KVN_RTE_GetColumnWidth(VnParam context, const char* name) { return 1500; }
void KVN_RTE_ModifyColumn(VnParam context, const char* name, int flags, int width) { record(context, "column %s %X %d;", name, flags, width); }

const char* KVN_RTE_GetComputeExpression(VnParam context, const char* name) {
  return strcmp(name, designOf(context)->computeName) ? NULL : designOf(context)->expression;
}

int KVN_RTE_GetComputeAttributes(VnParam context, const char* name) { return RTC_FIELD_VISIBLE; }
int KVN_RTE_GetComputeWidth(VnParam context, const char* name) { return 700; }

void KVN_RTE_AddCompute(VnParam context, const char* name, const char* expression, int flags, int width, int type) {
  StandInDesign* const design = designOf(context);
  snprintf(design->computeName, sizeof design->computeName, "%s", name);
  snprintf(design->expression, sizeof design->expression, "%s", expression);
  record(context, "add %s %s %X %d %d;", name, expression, flags, width, type);
}

void KVN_RTE_ModifyCompute(VnParam context, const char* name, const char* expression, int flags, int width, int type) {
  record(context, "modify %s %s %X %d %d;", name, expression, flags, width, type);
}

void KVN_RTE_DeleteCompute(VnParam context, const char* name) { record(context, "delete %s;", name); }
int KVN_RTE_VerifyComputeName(VnParam context, const char* name) { return strcmp(name, "name") && strcmp(name, designOf(context)->computeName); }

int KVN_RTE_VerifyExpr(VnParam context, VnWindow page, int onRequest) {
  if (onRequest) record(context, "verify;");
  return designOf(context)->expressionType;
}

const char* KVN_RTE_ModifyExpr(VnParam context, VnWindow sheet, const char* expression, const char* name) { return "2*3"; }

static VnParam validationProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) {
  if (message == WM_INITDIALOG) record(lParam, "validation;");
  return 0;
}

static VnParam formatProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) { return message == WM_INITDIALOG; }

void KVN_RTE_ValidationPropSheet(VnParam context, const char* name, RtcSheetPage* page) {
  *page = (RtcSheetPage){"dialog \"Validation\"\n  edit 10 \"Rule:\"", validationProc, designOf(context)};
}

void KVN_RTE_FormatPropSheet(VnParam context, const char* name, RtcSheetPage* page, int isColumn) {
  *page = (RtcSheetPage){"dialog \"Format\"\n  edit 10 \"Format:\"", formatProc, &designOf(context)->format};
}
