#include "vantile/host/testing/readitems.h"

#include <string.h>

#include "include/kqvne80.h"

typedef int (*ImportFunction)(VnImportSource* source);

static int readItems(VnImportSource source, ImportFunction begin, ImportFunction nextRow, ImportFunction getItem, ImportFunction end,
                     char* text) {
  enum { itemsPerRow = 3 };
  int status = begin(&source);
  if (status != VN_OK) return status;

  for (; status == VN_OK; status = nextRow(&source)) {
    for (int item = 1; item <= itemsPerRow; item++) {
      strcat(text, getItem(&source) == VN_OK ? source.item : "!");
      strcat(text, item < itemsPerRow ? "," : ";");
    }
  }
  end(&source);
  return status;
}

int readTextItems(const char* file, int firstRow, char* text) {
  const VnImportSource source = {.source = file, .firstRow = firstRow};
  return readItems(source, txt_import_begin, txt_import_next_row, txt_import_get_item, txt_import_end, text);
}

int readDbaseItems(const char* file, int firstRow, char* text) {
  const VnImportSource source = {.source = file, .firstRow = firstRow};
  return readItems(source, dbf_import_begin, dbf_import_next_row, dbf_import_get_item, dbf_import_end, text);
}
