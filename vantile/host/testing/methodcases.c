#include "vantile/host/testing/methodcases.h"

#define LONG(value) {.type = VMT_INT32, .number = (value)}
#define BOOLEAN(value) {.type = VMT_BOOLEAN, .number = (value)}
#define EMPTY_BLOB {.type = VMT_BLOB, .bytes = ""}
#define TEXT(value) {.type = VMT_TEXT, .bytes = (value)}

void runMethodCases(VmObject* vantile, VmObject* transaction, VnWindow secondary, void (*check)(const MethodCase*, int status, VmCall*)) {
  const MethodCase cases[] = {
      {VN_SetTrans, "1", 1, {{.object = transaction}}},
      {VN_GetSQLSelect, "select id, amount from numbers", 0, {{0}}},
      {VN_SetSQLSelect, "1", 1, {TEXT("select id, amount from numbers where id <= 15")}},
      {VN_Retrieve, "15", 0, {{0}}},
      {VN_RowCount, "15", 0, {{0}}},
      {VN_GetRow, "1", 0, {{0}}},
      {VN_GetColumn, "1", 0, {{0}}},
      {VN_GetColumnName, "id", 0, {{0}}},
      {VN_GetClickedRow, "-1", 0, {{0}}},
      {VN_GetClickedColumn, "0", 0, {{0}}},
      {VN_ScrollToRow, "11", 1, {LONG(12)}},
      {VN_ScrollNextRow, "11", 0, {{0}}},
      {VN_GetRow, "13", 0, {{0}}},
      {VN_ScrollPriorRow, "11", 0, {{0}}},
      {VN_GetRow, "12", 0, {{0}}},
      {VN_ScrollPriorPage, "6", 0, {{0}}},
      {VN_ScrollNextPage, "11", 0, {{0}}},
      {VN_SelectRow, "1", 2, {LONG(3), BOOLEAN(1)}},
      {VN_GetSelectedRow, "3", 1, {LONG(1)}},
      {VN_IsSelected, "true", 1, {LONG(3)}},
      {VN_SetSort, "1", 1, {TEXT("id D")}},
      {VN_Sort, "1", 0, {{0}}},
      {VN_GetRowId, "15", 1, {LONG(1)}},
      {VN_GetRowFromId, "14", 1, {LONG(2)}},
      {VN_Find, "6", 3, {TEXT("amount = 100"), LONG(1), LONG(15)}},
      {VN_SetFilter, "0", 1, {TEXT("id > 4")}},
      {VN_Filter, "4", 0, {{0}}},
      {VN_FilteredCount, "4", 0, {{0}}},
      {VN_GroupCalc, "1", 0, {{0}}},
      {VN_DeleteRow, "1", 1, {LONG(1)}},
      {VN_DeletedCount, "1", 0, {{0}}},
      {VN_GetRowId, "15", 2, {LONG(1), LONG(VNB_DELETED)}},
      {VN_GetRowFromId, "0", 1, {LONG(15)}},
      {VN_GetRowFromId, "-1", 1, {LONG(16)}},
      {VN_InsertRow, "2", 1, {LONG(2)}},
      {VN_GetItemStatus, "2", 2, {LONG(2), LONG(0)}},
      {VN_ModifiedCount, "0", 0, {{0}}},
      {VN_AcceptText, "1", 0, {{0}}},
      {VN_Update, "1", 2, {BOOLEAN(1), BOOLEAN(0)}},
      {VN_DeletedCount, "1", 0, {{0}}},
      {VN_ResetUpdate, "1", 0, {{0}}},
      {VN_DeletedCount, "0", 0, {{0}}},
      {VN_ReselectRow, "1", 1, {LONG(1)}},
      {VN_DBCancel, "-3", 0, {{0}}},
      {VN_GetStateStatus, "64", 1, {EMPTY_BLOB}},
      {VN_SetChanges, "-1", 2, {EMPTY_BLOB, LONG(0)}},
      {VN_SetFullState, "-1", 1, {EMPTY_BLOB}},
      {VN_GetChanges, "141", 1, {EMPTY_BLOB}},
      {VN_GetFullState, "positive", 1, {EMPTY_BLOB}},
      {VN_DBErrorCode, "0", 0, {{0}}},
      {VN_DBErrorMessage, "", 0, {{0}}},
      {VN_GetSQLPreview, "", 0, {{0}}},
      {VN_SetSQLPreview, "-1", 1, {TEXT("select 1")}},
      {VN_GetUpdateStatus, "-1", 2, {LONG(0), LONG(0)}},
      {VN_SetTabOrder, "20", 2, {LONG(2), LONG(5)}},
      {VN_SetBorderStyle, "1", 2, {LONG(2), LONG(VNBS_LOWERED)}},
      {VN_GetBorderStyle, "5", 1, {LONG(2)}},
      {VN_SetRowFocusIndicator, "1", 1, {LONG(VNI_FOCUSRECT)}},
      {VN_SetRowFocusIndicator, "-1", 2, {LONG(VNI_PICTURE), LONG(64)}},
      {VN_Modify, "Line 1  Column 6: incorrect syntax.", 1, {TEXT("id.x=")}},
      {VN_Modify, "", 1, {TEXT("id.x=5")}},
      {VN_Describe, "5", 1, {TEXT("id.x")}},
      {VN_SetValue, "1", 4, {LONG(2), LONG(1), TEXT("Ten"), TEXT("10")}},
      {VN_Describe, "Ten\t10", 1, {TEXT("amount.values")}},
      {VN_SyntaxFromSQL, "", 4, {{.object = transaction}, TEXT("select nothing from nowhere"), TEXT(""), TEXT("")}},
      {VN_ShareData, "1", 1, {{.type = VMT_UINT32, .number = (double)secondary}}},
      {VN_ShareDataOff, "1", 0, {{0}}},
      {VN_Print, "1", 2, {BOOLEAN(1), BOOLEAN(0)}},
      {VN_Print, "-1", 2, {BOOLEAN(1), BOOLEAN(1)}},
      {VN_PrintCancel, "-1", 0, {{0}}},
      {VN_Reset, "1", 0, {{0}}},
      {VN_ResetTrans, "1", 0, {{0}}},
  };

  for (const MethodCase* each = cases; each < cases + sizeof cases / sizeof *cases; each++) {
    VmCall* const call = vmCallNew(NULL, vantile, each->arguments, each->count);
    check(each, each->method(call, each->count), call);
    vmCallFree(call);
  }
}
