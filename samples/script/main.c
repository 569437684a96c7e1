/* Drives a Vantile as a script's runtime does: it lends a function to expressions, and retrieves, changes and updates rows by methods.
   Build it with: cc main.c $(pkg-config --cflags --libs kqvne80) */
#include <kqvne80.h>
#include <stdio.h>

static const char definition[] =
    "release 8; vantile(units=1) header(height=24 color='15919325') detail(height=20)"
    "table(column=(type=char(20) name=tool dbname='tool' key=yes update=yes) column=(type=number name=price dbname='price' update=yes)"
    "  retrieve='select tool, price from tools where price > :least order by tool' arguments=(('least', number)) update='tools')"
    "text(band=header text='Tool' x='6' y='4' height='16' width='120' background.mode='1')"
    "text(band=header text='Price' x='130' y='4' height='16' width='70' alignment='1' background.mode='1')"
    "text(band=header text='Discount' x='210' y='4' height='16' width='80' alignment='1' background.mode='1')"
    "column(id=1 x='6' y='2' height='16' width='120') column(id=2 x='130' y='2' height='16' width='70' alignment='1' format='0.00')"
    "compute(band=detail name=saved expression='discount(price)' x='210' y='2' height='16' width='80' alignment='1' format='0.00')";

static const char sampleRows[] =
    "create table tools (tool varchar(20) primary key, price float) insert tools values ('Claw hammer', 18.90)"
    " insert tools values ('Nails', 5.60) insert tools values ('Saw', 24.50) insert tools values ('Workbench', 229)";

static VmHost* host;
static VmObject* tools;

/* discount(price) is a tenth of a price above 20. Setting no result makes it null. */
static int discount(VmCall* call, int count) {
  const VmValue* const price = vmCallValue(call, 1);
  if (count != 1 || price->isNull) return VM_CALL_DONE;

  const VmValue result = {.type = VMT_NUMBER, .number = price->number > 20 ? price->number / 10 : 0};
  vmCallSetResult(call, &result);
  return VM_CALL_DONE;
}

/* Calls a method with one argument or none, and prints the result. */
static void run(const char* label, VmFunction method, const VmValue* argument) {
  const int count = argument ? 1 : 0;
  VmCall* const call = vmCallNew(host, tools, argument, count);
  method(call, count);

  const VmValue* const result = vmCallValue(call, VM_RESULT);
  if (result->isNull) {
    printf("%s: null\n", label);
  } else if (result->type == VMT_TEXT) {
    printf("%s: %s\n", label, result->bytes);
  } else {
    printf("%s: %g\n", label, result->number);
  }
  vmCallFree(call);
}

int main(void) {
  const int hasScreen = vmStart();
  host = vmHostNew(0);
  vmHostLend(host, "discount", VMT_NUMBER, discount);

  VmTransaction* const database = vmConnect(NULL, NULL, NULL, NULL);
  if (*vmErrorText(database) || vmExecute(database, sampleRows) != 0) {
    fprintf(stderr, "%s\n", vmErrorText(database));
    return 1;
  }
  VnVantile* const vantile = vnCompile(definition, NULL, host, 0);
  if (!vantile) return 1;

  const intptr_t frame = vmFrame("Discounts", 300, 110);
  const VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, 300, 110, frame, 1, 0, vantile);
  VmObject* const transaction = vmObjectNew(VMO_TRANSACTION, 0, database);
  tools = vmObjectNew(VMO_VANTILE, window, NULL);

  run("connected", VN_SetTrans, &(VmValue){.object = transaction});
  run("retrieved", VN_Retrieve, &(VmValue){.type = VMT_DECIMAL, .bytes = "9.90"});
  run("deleted", VN_DeleteRow, &(VmValue){.type = VMT_INT32, .number = 2});
  run("updated", VN_Update, NULL);
  run("retrieved", VN_Retrieve, &(VmValue){.type = VMT_INT32, .number = 0});
  run("discounts", VN_Describe, &(VmValue){.type = VMT_TEXT, .bytes = "evaluate('sum(saved for all)', 1)"});

  /* An application would commit after each successful update. The sample leaves no table behind instead. */
  vmRollback(database);
  if (hasScreen) vmRun();

  vmDestroyWindow(frame);
  vmObjectFree(tools);
  vmObjectFree(transaction);
  vmDisconnect(database);
  vmHostFree(host);
  return 0;
}
