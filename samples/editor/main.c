/* A word processor in a window: it creates a rich text control, and writes and formats a note with the functions that scripts call.
   Build it with: cc main.c $(pkg-config --cflags --libs kqrtc80) */
#include <kqrtc80.h>
#include <stdio.h>

#define TEXT(text) \
  { .type = VMT_TEXT, .bytes = text }
#define NUMBER(value) \
  { .type = VMT_INT32, .number = value }

/* Calls a function with one or more arguments. */
#define CALL(function, ...) call(#function, function, (VmValue[]){__VA_ARGS__}, sizeof((VmValue[]){__VA_ARGS__}) / sizeof(VmValue))

static VmObject* editor;

/* Calls a function on the editor and prints its result. */
static void call(const char* name, VmFunction function, const VmValue* arguments, int count) {
  VmCall* const frame = vmCallNew(NULL, editor, arguments, count);
  function(frame, count);

  const VmValue* const result = vmCallValue(frame, VM_RESULT);
  if (result->isNull) {
    printf("%s: null\n", name);
  } else if (result->type == VMT_TEXT) {
    printf("%s: %s\n", name, result->bytes);
  } else {
    printf("%s: %g\n", name, result->number);
  }
  vmCallFree(frame);
}

/* Receives the events of the control. A field is selected by a double click, or by Enter. */
static VnParam onEvent(VnWindow control, int event, const VnParam* arguments, void* context) {
  if (event == RTCE_MODIFIED) printf("The text has changed.\n");
  if (event == RTCE_INPUTFIELDSELECTED) printf("You have selected the field %s.\n", (const char*)arguments[0]);
  (void)control, (void)context;
  return 0;
}

int main(void) {
  const int hasScreen = vmStart();
  const RtcCreateParams params = {.backColor = 0xFFFFFF,
                                  .inputFieldBackColor = 0xD0F0FF,
                                  .inputFieldsVisible = 1,
                                  .wordWrap = 1,
                                  .vScrollBar = 1,
                                  .toolBar = 1,
                                  .rulerBar = 1,
                                  .tabBar = 1,
                                  .popMenu = 1,
                                  .undoDepth = 20};
  const intptr_t frame = vmFrame("Note", 760, 400);
  editor = vmObjectNew(VMO_RICHTEXT, 0, NULL);
  const VnWindow window = rtcCreateWindow(&params, editor, VNS_CHILD | VNS_VISIBLE, 0, 0, 760, 400, frame, 1);
  if (!rtcSetEventHandler(window, onEvent, NULL)) return 1;

  CALL(rtcReplaceText, TEXT("Please bring plane and saw, "));
  CALL(rtcInputFieldInsert, TEXT("name"));
  CALL(rtcInputFieldChangeData, TEXT("name"), TEXT("Ida"));
  CALL(rtcSelectText, NUMBER(1), NUMBER(24), NUMBER(1), NUMBER(26));
  call("rtcSelectedText", rtcSelectedText, NULL, 0);
  CALL(rtcSetTextColor, NUMBER(0x0000FF));
  CALL(rtcInputFieldLocate, NUMBER(RTC_FIRST));
  if (hasScreen) vmRun();

  vmDestroyWindow(frame);
  vmObjectFree(editor);
  return 0;
}
