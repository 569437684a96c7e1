#include "richtext/control/testing/scriptcalls.h"

namespace richtext::control {

const std::vector<SampleCall>& sampleCalls() {
#define NAMED(function) #function, function
  static const std::vector<SampleCall> calls = {
      {NAMED(rtcCanUndo), "false"},
      {NAMED(rtcClear), "-1"},
      {NAMED(rtcCopy), "-1"},
      {NAMED(rtcCopyRTF), "", {false, 1}},
      {NAMED(rtcCut), "-1"},
      {NAMED(rtcFind), "-1", {"e", true, true, false, true}},
      {NAMED(rtcFindNext), "-1"},
      {NAMED(rtcGetAlignment), "-1"},
      {NAMED(rtcGetParagraphSetting), "-1", {1}},
      {NAMED(rtcGetSpacing), "-1"},
      {NAMED(rtcGetText), "false", {1}},
      {NAMED(rtcGetTextColor), "-1"},
      {NAMED(rtcInputFieldChangeData), "-1", {"name", "Ida"}},
      {NAMED(rtcInputFieldCurrentName), "null"},
      {NAMED(rtcInputFieldDeleteCurrent), "-1"},
      {NAMED(rtcInputFieldGetData), "null", {"name"}},
      {NAMED(rtcInputFieldInsert), "-1", {"name"}},
      {NAMED(rtcInputFieldLocate), "null", {2, "name"}},
      {NAMED(rtcInsertDocument), "-1", {"missing.rtf", false}},
      {NAMED(rtcInsertPicture), "-1", {"missing.bmp"}},
      {NAMED(rtcIsPreview), "false"},
      {NAMED(rtcLineCount), "-1"},
      {NAMED(rtcLineLength), "-1"},
      {NAMED(rtcPageCount), "-1"},
      {NAMED(rtcPaste), "-1"},
      {NAMED(rtcPasteRTF), "-1", {"{\\rtf1 one\\par {\\i two}}", 2}},
      {NAMED(rtcPosition), "0", {0, 0, 0, 0}},
      {NAMED(rtcPreview), "-1", {true}},
      {NAMED(rtcPrint), "-1", {1, "1", true, false}},
      {NAMED(rtcReplaceText), "-1", {"some words\rand more"}},
      {NAMED(rtcSaveDocument), "-1", {"/missing/folder/file.rtf"}},
      {NAMED(rtcScroll), "-1", {3}},
      {NAMED(rtcScrollNextPage), "-1"},
      {NAMED(rtcScrollNextRow), "-1"},
      {NAMED(rtcScrollPriorPage), "-1"},
      {NAMED(rtcScrollPriorRow), "-1"},
      {NAMED(rtcScrollToRow), "-1", {2}},
      {NAMED(rtcSelectedColumn), "-1"},
      {NAMED(rtcSelectedLength), "-1"},
      {NAMED(rtcSelectedLine), "-1"},
      {NAMED(rtcSelectedPage), "-1"},
      {NAMED(rtcSelectedStart), "-1"},
      {NAMED(rtcSelectedText), "null"},
      {NAMED(rtcSelectText), "-1", {1, 1, 1, 2, 0}},
      {NAMED(rtcSelectTextAll), "-1", {0}},
      {NAMED(rtcSelectTextLine), "-1"},
      {NAMED(rtcSelectTextWord), "-1"},
      {NAMED(rtcSetAlignment), "-1", {1}},
      {NAMED(rtcSetParagraphSetting), "-1", {1, 500}},
      {NAMED(rtcSetSpacing), "-1", {1}},
      {NAMED(rtcSetTextColor), "-1", {255}},
      {NAMED(rtcSetTextStyle), "-1", {true, false, false, false, true, false}},
      {NAMED(rtcShowHeadFoot), "-1", {true}},
      {NAMED(rtcTextLine), ""},
      {NAMED(rtcUndo), "-1"},
  };
#undef NAMED
  return calls;
}

const std::vector<AttributeAccessors>& attributeAccessors() {
#define ACCESSORS(name) {#name, rtc_attr##name##Get, rtc_attr##name##Set},
  static const std::vector<AttributeAccessors> accessors = {RTC_ATTRIBUTES(ACCESSORS)};
#undef ACCESSORS
  return accessors;
}

}  // namespace richtext::control
