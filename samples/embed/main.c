/* Shows a Vantile, adds a row, sorts the rows and prints their total. Build it with: cc main.c $(pkg-config --cflags --libs kqvne80) */
#include <kqvne80.h>
#include <stdio.h>

static const char definition[] =
    "release 8; vantile(units=1) detail(height=20) summary(height=20)"
    "table(column=(type=char(20) name=tool dbname='tool') column=(type=number name=price dbname='price'))"
    "column(id=1 x='4' y='2' height='16' width='120') column(id=2 x='130' y='2' height='16' width='60' alignment='1' format='0.00')"
    "compute(band=summary name=total expression='sum(price for all)' x='130' y='2' height='16' width='60' alignment='1' format='0.00')"
    "data('Claw hammer', 18.90, 'Saw', 24.50)";

int main(void) {
  const int hasScreen = vmStart();
  char error[VN_ERROR_SIZE];
  VnVantile* const vantile = vnCompile(definition, error, NULL, 0);
  if (!vantile) {
    fprintf(stderr, "%s\n", error);
    return 1;
  }
  const VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, 240, 120, vmFrame("Tools", 240, 120), 1, 0, vantile);

  const double price = 5.60;
  const int row = (int)vnSendMessage(window, VNM_INSERTROW, 0, 0);
  vnSetItemString(window, row, 1, "Nails");
  vnSetItemDouble(window, row, 2, &price);
  vnModify(window, "total.color=255 vantile.table.sort='price A'");
  vnSendMessage(window, VNM_SORT, 0, 0);

  char* const values = vnDescribe(window, "vantile.data evaluate('total', 1)");
  puts(values);
  vnStgFree(window, values);
  return hasScreen ? vmRun() : 0;
}
