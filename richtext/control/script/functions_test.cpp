// The functions and attributes of scripts, called through their exports.
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <vector>

#include "platform/controls/messagebox.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/window/clipboard.h"
#include "richtext/control/operations/attributes.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/panes.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/scriptcalls.h"

namespace richtext::control {
namespace {

class ControlScript : public ControlFixture {
 protected:
  struct Step {
    VmFunction function;
    std::vector<Argument> arguments;
    std::string result;
  };

  void expectSteps(const std::vector<Step>& steps) {
    for (const Step& step : steps) EXPECT_EQ(call(step.function, step.arguments), step.result) << "step " << &step - steps.data() + 1;
  }

  // Returns the band and the places that rtcPosition gives.
  std::string position(std::size_t count) {
    std::string found = call(rtcPosition, std::vector<Argument>(count, -9)) + ":";
    for (const vm::HostValue& place : lastCall.arguments) found += " " + std::to_string(std::get<std::int64_t>(place.value));
    return found;
  }
};

TEST_F(ControlScript, EditsAndUndoes) {
  expectSteps({
      {rtcCanUndo, {}, "false"},
      {rtcReplaceText, {"plane and saw"}, "13"},
      {rtcCut, {}, "0"},
      {rtcSelectText, {1, 11, 1, 13}, "3"},
      {rtcSelectedText, {}, "saw"},
      {rtcClear, {}, "3"},
      {rtcTextLine, {}, "plane and "},
      {rtcCanUndo, {}, "true"},
      {rtcUndo, {}, "1"},
      {rtcTextLine, {}, "plane and saw"},
      {rtcSelectText, {1, 6, 1, 1}, "6"},
      {rtcCut, {}, "6"},
      {rtcSelectText, {1, 5, 0, 0}, "1"},
      {rtcPaste, {}, "6"},
      {rtcTextLine, {}, "and plane saw"},
      {rtcSelectTextLine, {}, "13"},
      {rtcCopy, {}, "13"},
  });
  EXPECT_EQ(platform::getClipboardData(platform::CF_TEXT), "and plane saw");
  platform::setClipboardData({});
  EXPECT_EQ(call(rtcPaste), "-1");
}

TEST_F(ControlScript, SelectsAndReportsPositions) {
  setText("one two\rthree\rfour five");
  expectSteps({
      {rtcLineCount, {}, "3"},
      {rtcSelectText, {0, 1, 1, 1}, "-1"},
      {rtcSelectText, {1, 1, 0, 4}, "-1"},
      {rtcSelectText, {3, 4, 1, 5}, "16"},
      {rtcSelectedText, {}, "two\r\nthree\r\nfour"},
      {rtcSelectedLine, {}, "1"},
      {rtcSelectedColumn, {}, "5"},
      {rtcSelectedStart, {}, "5"},
  });
  EXPECT_EQ(position(4), "0: 3 4 1 5");
  EXPECT_EQ(position(2), "0: 1 5");
  expectSteps({
      {rtcSelectText, {9, 7, 0, 0}, "1"},
      {rtcLineLength, {}, "9"},
      {rtcSelectedPage, {}, "1"},
  });
  EXPECT_EQ(position(4), "0: 3 7 0 0");
  expectSteps({{rtcSelectTextWord, {}, "4"}, {rtcSelectedLength, {}, "4"}, {rtcSelectTextAll, {}, "25"}});

  // Ends that lie beyond the text select up to the end of their line.
  expectSteps({
      {rtcSelectText, {3, 6, 3, 99}, "4"},
      {rtcSelectedText, {}, "five"},
      {rtcSelectText, {1, 5, 2, 99}, "10"},
      {rtcSelectText, {1, 50, 1, 60}, "0"},
      {rtcSelectText, {1, 7, 99, 99}, "19"},
  });
}

TEST_F(ControlScript, Finds) {
  setText("Anna and Hannah\ranna");
  expectSteps({
      {rtcFindNext, {}, "-1"},
      {rtcFind, {"anna", true, false, false, false}, "4"},
      {rtcSelectedColumn, {}, "11"},
      {rtcFind, {"anna", true, true, true, false}, "4"},
      {rtcSelectedText, {}, "Anna"},
      {rtcFindNext, {}, "4"},
      {rtcSelectedLine, {}, "2"},
      {rtcFind, {"A", true, false, false, true}, "0"},
      {rtcFind, {"H*h", false, false, false, false}, "6"},

      // A display-only text has no selection, but its matches have a length.
      {rtc_attrDisplayOnlySet, {true}, "0"},
      {rtcFind, {"H*h", false, false, false, false}, "6"},
      {rtcFind, {"anna", true, true, true, false}, "4"},
      {rtcFindNext, {}, "4"},
      {rtcSelectedLine, {}, "2"},
      {rtcSelectedLength, {}, "0"},
      {rtcFindNext, {}, "0"},
  });
}

TEST_F(ControlScript, SetsAndReadsFormats) {
  setText("text");
  expectSteps({
      {rtcSelectTextAll, {}, "4"},
      {rtcSetTextColor, {0x800010}, "1"},
      {rtcGetTextColor, {}, std::to_string(0x7F0000)},
      {rtcSetTextColor, {0xFF}, "1"},
      {rtcSetTextStyle, {false, true, true, true, false, true}, "1"},
      {rtcGetTextColor, {}, "255"},
      {rtcGetText, {RTC_IS_BOLD}, "false"},
      {rtcGetText, {RTC_IS_ITALIC}, "false"},
      {rtcGetText, {RTC_IS_STRIKEOUT}, "true"},
      {rtcGetText, {RTC_IS_SUBSCRIPT}, "true"},
      {rtcGetText, {RTC_IS_SUPERSCRIPT}, "false"},
      {rtcGetText, {RTC_IS_UNDERLINE}, "true"},
      {rtcGetText, {6}, "false"},
      {rtcSetAlignment, {RTC_ALIGN_CENTER}, "1"},
      {rtcSetAlignment, {4}, "-1"},
      {rtcGetAlignment, {}, "1"},
      {rtcSetSpacing, {RTC_SPACING_DOUBLE}, "1"},
      {rtcSetSpacing, {-1}, "-1"},
      {rtcGetSpacing, {}, "2"},
      {rtcSetParagraphSetting, {RTC_PARAGRAPH_LEFTMARGIN, 500}, "1"},
      {rtcSetParagraphSetting, {RTC_PARAGRAPH_INDENT, 250}, "1"},
      {rtcSetParagraphSetting, {RTC_PARAGRAPH_RIGHTMARGIN, 1000}, "1"},
      {rtcGetParagraphSetting, {RTC_PARAGRAPH_LEFTMARGIN}, "500"},
      {rtcGetParagraphSetting, {RTC_PARAGRAPH_INDENT}, "250"},
      {rtcGetParagraphSetting, {RTC_PARAGRAPH_RIGHTMARGIN}, "1000"},
      {rtcGetParagraphSetting, {3}, "0"},
  });
  EXPECT_EQ(send(engine, msg::alignment), Alignment::centered);
  call(rtcGetSpacing);
  EXPECT_EQ(lastCall.result.type, vm::HostType(RTCT_SPACING));
}

TEST_F(ControlScript, InputFields) {
  expectSteps({
      {rtcInputFieldInsert, {"Name"}, "1"},
      {rtcReplaceText, {" of "}, "4"},
      {rtcInputFieldInsert, {"city"}, "1"},
      {rtcReplaceText, {" is "}, "4"},
      {rtcInputFieldInsert, {"NAME"}, "1"},
      {rtcInputFieldInsert, {""}, "-1"},
      {rtcInputFieldChangeData, {"name", "Ida"}, "1"},
      {rtcInputFieldChangeData, {"name", std::string(16000, 'x')}, "-1"},
      {rtcInputFieldChangeData, {"other", "x"}, "-1"},
      {rtcInputFieldGetData, {"nAme"}, "Ida"},
      {rtcInputFieldGetData, {"other"}, ""},
      {rtcInputFieldLocate, {RTC_FIRST}, "name"},
      {rtcSelectedColumn, {}, "1"},
      {rtcInputFieldLocate, {RTC_NEXT}, "city"},
      {rtcInputFieldLocate, {RTC_LAST, "name"}, "name"},
      {rtcInputFieldLocate, {RTC_PRIOR}, "city"},
      {rtcInputFieldLocate, {RTC_FIRST, "other"}, ""},
      {rtcInputFieldLocate, {RTC_NEXT}, "name"},
      {rtcInputFieldLocate, {RTC_NEXT}, "city"},
      {rtcInputFieldDeleteCurrent, {}, "1"},
      {rtcInputFieldCurrentName, {}, ""},
      {rtcInputFieldDeleteCurrent, {}, "-1"},
  });
  EXPECT_EQ(text(), "Ida of  is Ida");
  EXPECT_EQ(call(rtcInputFieldChangeData, {"name", std::string(15999, 'x')}), "1");
}

// While the user types into a field, a program must find and change the same as after the user has left the field.
TEST_F(ControlScript, WhileTheUserTypesIntoAFieldAllFunctionsWorkOnWhatIsThere) {
  const auto typeIntoField = [this] {
    open();
    setText("Dear ");
    send(engine, msg::goToEnd);
    call(rtcInputFieldInsert, {"name"});
    call(rtcInputFieldInsert, {"town"});
    call(rtcReplaceText, {", hello"});
    call(rtcInputFieldChangeData, {"town", "Bath"});
    call(rtcInputFieldLocate, {RTC_FIRST, "name"});
    person.type("Ida");
    ASSERT_TRUE(send(engine, msg::isEditingField));
  };
  const struct {
    VmFunction function;
    std::vector<Argument> arguments{};
    bool endsEdit = false;
  } calls[] = {
      {rtcInputFieldGetData, {"name"}},
      {rtcInputFieldGetData, {"town"}},
      {rtcInputFieldCurrentName},
      {rtcInputFieldChangeData, {"town", "York"}},
      {rtcInputFieldChangeData, {"name", "Max"}, true},
      {rtcInputFieldLocate, {RTC_NEXT, "town"}, true},
      {rtcInputFieldInsert, {"new"}, true},
      {rtcInputFieldDeleteCurrent, {}, true},
      {rtcCopyRTF, {false}},
      {rtcTextLine},
      {rtcLineCount},
      {rtcLineLength},
      {rtcSelectedText},
      {rtcSelectedColumn},
      {rtcSelectedLine},
      {rtcPageCount},
      {rtcGetAlignment},
      {rtcGetText, {RTC_IS_BOLD}},
      {rtcGetTextColor},
      {rtcGetParagraphSetting, {RTC_PARAGRAPH_RIGHTMARGIN}},
      {rtcSetAlignment, {RTC_ALIGN_RIGHT}},
      {rtcSetTextColor, {255}},
      {rtcFind, {"hello", true, false, false, false}, true},
      {rtcSelectText, {1, 1, 1, 4}, true},
      {rtcSelectTextAll, {}, true},
      {rtcSelectTextLine, {}, true},
      {rtcReplaceText, {"both "}, true},
      {rtcPasteRTF, {"{\\rtf1 both }"}, true},
      {rtcPreview, {true}, true},
  };
  const auto withoutTime = [](std::string rtf) { return rtf.substr(rtf.find("\\paperw") == rtf.npos ? 0 : rtf.find("\\paperw")); };
  int number = 0;
  for (const auto& [function, arguments, endsEdit] : calls) {
    number++;
    typeIntoField();
    send(engine, msg::endFieldEdit, true);
    const std::string expected = withoutTime(call(function, arguments));
    const std::string expectedDocument = withoutTime(call(rtcCopyRTF, {false}));

    typeIntoField();
    EXPECT_EQ(withoutTime(call(function, arguments)), expected) << number;
    EXPECT_EQ(send(engine, msg::isEditingField), !endsEdit) << number;
    EXPECT_EQ(withoutTime(call(rtcCopyRTF, {false})), expectedDocument) << number;
    if (endsEdit) continue;

    person.type(" May");
    EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "Ida May") << number;
  }

  typeIntoField();
  platform::setClipboardData({{platform::CF_TEXT, " and Max"}});
  EXPECT_EQ(call(rtcPaste), "8");
  EXPECT_STREQ(reinterpret_cast<const char*>(window.sendMessage(RTCM_GETFIELDTEXT)), "Ida and Max");
  EXPECT_EQ(text(), "Dear Ida and MaxBath, hello");
}

TEST_F(ControlScript, RtfReachesEachBand) {
  EXPECT_EQ(call(rtcCopyRTF, {false}), "");
  setText("body");
  expectSteps({
      {rtcPasteRTF, {"{\\rtf1 {\\b top}}", RTC_HEADER}, "3"},
      {rtcPasteRTF, {"no RTF", RTC_FOOTER}, "-1"},
      {rtcPasteRTF, {"{\\rtf1 x}", 3}, "-1"},
      {rtcTextLine, {}, "body"},
      {rtcSelectTextAll, {RTC_HEADER}, "3"},
  });
  EXPECT_EQ(position(2).substr(0, 2), "1:");

  const std::string header = call(rtcCopyRTF);
  EXPECT_NE(call(rtcCopyRTF, {false, RTC_BODY}).find("body"), std::string::npos);
  expectSteps({{rtcPasteRTF, {header}, "3"},
               {rtcTextLine, {}, "topbody"},
               {rtcSelectText, {1, 1, 1, 2}, "2"},
               {rtcGetText, {RTC_IS_BOLD}, "true"}});
}

TEST_F(ControlScript, RtfWithoutPlainTextIsCopiedAndPasted) {
  const platform::Bitmap logo(20, 20, 0xFF);
  send(engine, msg::insertBitmap, &logo);
  const std::string pictureOnly = call(rtcCopyRTF, {false});
  EXPECT_NE(pictureOnly.find("\\pict"), std::string::npos);
  EXPECT_EQ(call(rtcPasteRTF, {pictureOnly, RTC_HEADER}), "0");

  open();
  expectSteps({{rtcInputFieldInsert, {"name"}, "1"}, {rtcInputFieldChangeData, {"name", ""}, "1"}, {rtcInputFieldLocate, {0}, "name"}});
  EXPECT_NE(call(rtcCopyRTF, {false}).find("NAME"), std::string::npos);
  window.sendMessage(RTCM_DELETEFIELDS, 0, platform::param("name"));
  EXPECT_EQ(call(rtcCopyRTF, {false}), "");
}

TEST_F(ControlScript, PastedTextsFollowEachOther) {
  call(rtcPasteRTF, {"{\\rtf1 end}", RTC_FOOTER});
  EXPECT_EQ(takeEvents(), "7");
  expectSteps({{rtcPasteRTF, {"{\\rtf1 one}"}, "3"},
               {rtcPasteRTF, {"{\\rtf1 top}", RTC_HEADER}, "3"},
               {rtcPasteRTF, {"{\\rtf1 two}"}, "3"},
               {rtcTextLine, {}, "onetwo"}});
}

TEST_F(ControlScript, AHiddenBandTakesNeitherTheUsersInputNorTheAttributes) {
  call(rtcReplaceText, {"body"});
  call(rtcCopyRTF, {false, RTC_FOOTER});
  expectSteps({{rtc_attrModifiedSet, {false}, "0"}, {rtc_attrModifiedGet, {}, "false"}, {rtc_attrPointerSet, {"cross!"}, "0"}});
  person.type("!");
  EXPECT_EQ(text(), "body!");
  for (const Window pane : {engine, panesOf(control()).header})
    EXPECT_EQ(*send(pane, msg::setCursor, nullptr), platform::Cursor(platform::IDC_CROSS));

  // Pasting leaves the route at the body, which is the hidden band now.
  expectSteps({{rtcShowHeadFoot, {true}, "1"}, {rtcPasteRTF, {"{\\rtf1 top}", RTC_HEADER}, "3"}});
  person.press('R', platform::MK_CONTROL);
  EXPECT_EQ(send(panesOf(control()).header, msg::alignment), Alignment::right);
}

TEST_F(ControlScript, TextFollowsTheWindowWithoutLosingTheSelectionOrBecomingModified) {
  const std::function<void(bool)> suspensions[] = {
      [](bool) {},
      [&](bool isOn) { call(rtcPreview, {isOn}); },
      [&](bool isOn) { call(rtc_attrWordWrapSet, {!isOn}); },
  };
  for (const auto& suspend : suspensions) {
    open();
    setText("one\rtwo");
    suspend(true);
    window.moveWindow(0, 0, 300, 200);
    suspend(false);
    EXPECT_LT(send(engine, msg::textArea).x, 300 * 1000 / 96);
    EXPECT_EQ(call(rtc_attrModifiedGet), "false");
    EXPECT_EQ((" " + takeEvents()).find(" 7"), std::string::npos);
  }

  call(rtcSelectText, {2, 2, 2, 3});
  window.moveWindow(0, 0, 400, 200);
  EXPECT_EQ(call(rtcSelectedText), "wo");
}

TEST_F(ControlScript, TextFollowsTheWindowWhileTheUserTypesIntoAField) {
  call(rtcInputFieldInsert, {"name"});
  call(rtcInputFieldLocate, {RTC_FIRST});
  person.type("Ida");
  window.moveWindow(0, 0, 300, 200);
  EXPECT_LT(send(engine, msg::textWidth), 300 * 1000 / 96);
  person.type(" May\r");
  EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "Ida May");
}

TEST_F(ControlScript, Files) {
  const std::string folder = std::string(std::getenv("VANTILE_DATA")) + "/";
  const auto contentOf = [&](const char* name) {
    std::ifstream file(folder + name);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  setText("saved");
  expectSteps({
      {rtcSaveDocument, {folder + "a.TXT"}, "1"},
      {rtcSaveDocument, {folder + "b.text"}, "1"},
      {rtcSaveDocument, {""}, "-1"},
      {rtcInsertDocument, {folder + "b.text", false}, "1"},
      {rtcInsertDocument, {folder + "missing.rtf", false}, "-1"},
      {rtcInsertPicture, {folder + "missing.bmp"}, "-1"},
  });
  EXPECT_TRUE(contentOf("a.TXT").starts_with("saved"));
  EXPECT_TRUE(contentOf("b.text").starts_with("{\\rtf"));
  EXPECT_EQ(text(), "savedsaved");
  EXPECT_NE(takeEvents().find("18(5)"), std::string::npos);

  // Neither the owner's refusal nor a full disk costs the old file.
  onEvent = [](RtcEventCode event) { return event == RTCE_FILEEXISTS; };
  EXPECT_EQ(call(rtcSaveDocument, {folder + "a.TXT"}), "-1");
  EXPECT_EQ(takeEvents(), "4(" + folder + "a.TXT)");
  onEvent = nullptr;
  {
    const platform::ScopedFullDisk fullDisk(8);
    EXPECT_EQ(call(rtcSaveDocument, {folder + "a.TXT", RTC_TYPE_RTF}), "-1");
  }

  expectSteps({
      {rtc_attrWordWrapSet, {false}, "0"},
      {rtc_attrUndoDepthSet, {20}, "0"},
      {rtcInsertDocument, {folder + "a.TXT", true}, "1"},
      {rtcTextLine, {}, "saved"},
      {rtc_attrWordWrapGet, {}, "false"},
      {rtc_attrUndoDepthGet, {}, "20"},
  });
  window.sendMessage(RTCM_NEWDOCUMENT);
  expectSteps({
      {rtc_attrWordWrapGet, {}, "false"},
      {rtcInputFieldInsert, {"name"}, "1"},
      {rtcInputFieldLocate, {RTC_FIRST}, "name"},
  });
  for (const bool replaces : {false, true}) {
    person.answer(platform::IDOK);
    EXPECT_EQ(call(rtcInsertDocument, {folder + "a.TXT", replaces}), "-1");
    EXPECT_EQ(person.modals.back().text, "Cannot insert a document into an input field");
  }
}

TEST_F(ControlScript, ScrollsAndCountsPagesWithoutRows) {
  std::string lines;
  for (int number = 0; number < 100; number++) lines += "line\r";
  setText(lines);
  expectSteps({
      {rtcScroll, {5}, "1"},
      {rtcScroll, {-2}, "1"},
      {rtcSelectedLine, {}, "4"},
      {rtcScrollNextRow, {}, "-1"},
      {rtcScrollPriorRow, {}, "-1"},
      {rtcScrollToRow, {1}, "-1"},
      {rtcScrollNextPage, {}, "1"},
      {rtcScrollPriorPage, {}, "1"},
      {rtcSelectedLine, {}, "4"},
      {rtcPageCount, {}, "2"},
      {rtcSelectText, {100, 1, 0, 0}, "1"},
      {rtcSelectedPage, {}, "2"},
  });
}

TEST_F(ControlScript, PreviewUsesThePaperMarginsAndPutsTheViewBack) {
  setText("text");
  const int width = send(engine, msg::textArea).x;
  call(rtc_attrMarginLeftSet, {1500});

  const std::function<void()> waysToClose[] = {
      [&] { call(rtcPreview, {false}); },
      [&] { person.press(platform::VK_F2, platform::MK_CONTROL); },
      [&] { call(rtcShowHeadFoot, {true}); },
  };
  int left = 1500;
  for (const auto& close : waysToClose) {
    expectSteps({{rtcPreview, {true}, "1"}, {rtcPreview, {true}, "1"}, {rtcIsPreview, {}, "true"}});
    EXPECT_EQ(engineMargins(control()).left, left);
    person.wait(0);
    EXPECT_NE(takeEvents().find("5(1,1) 6(1,1)"), std::string::npos);

    send(engine, msg::setLeftMargin, left += 100);
    close();
    expectSteps({{rtcIsPreview, {}, "false"}, {rtc_attrMarginLeftGet, {}, std::to_string(left)}});
    EXPECT_EQ(send(engine, msg::textArea).x, width);
  }
  EXPECT_TRUE(window.sendMessage(RTCM_ISHEADFOOTSHOWN));
}

TEST_F(ControlScript, PrintPassesItsSettingsOn) {
  // This procedure spells the settings as the digits of its result.
  window.setWindowProc([](Window control, unsigned message, Param wParam, Param lParam) -> Param {
    if (message != RTCM_PRINT) return RTC_WndProc(control.id(), message, wParam, lParam);

    const auto& info = platform::object<RtcPrintInfo>(lParam);
    return info.copies * 1000 + (info.pageRange ? std::atoi(info.pageRange) : 0) * 100 + info.collate * 10 + info.quiet;
  });
  expectSteps({{rtcPrint, {2, "3", false, false}, "2301"}, {rtcPrint, {1, nullptr, nullptr, nullptr}, "1010"}});
}

TEST_F(ControlScript, FunctionsWithoutWindowWithNullsAndInARestrictedHost) {
  setText("text");
  for (const SampleCall& sample : sampleCalls()) {
    SCOPED_TRACE(sample.name);
    if (!sample.arguments.empty() && sample.function != rtcPosition) {
      std::vector<Argument> withNull = sample.arguments;
      withNull.front() = nullptr;
      EXPECT_EQ(call(sample.function, withNull), "null");
    }

    vm::CallFrame withoutObject{.arguments = {sample.arguments.begin(), sample.arguments.end()}};
    EXPECT_EQ(sample.function(reinterpret_cast<VmCall*>(&withoutObject), int(sample.arguments.size())), VM_CALL_DONE);
    EXPECT_TRUE(withoutObject.result.isNull());

    object.window = 0;
    EXPECT_EQ(call(sample.function, sample.arguments), sample.resultWithoutWindow);
    host.restricted = true;
    const bool touchesFiles =
        sample.function == rtcInsertDocument || sample.function == rtcSaveDocument || sample.function == rtcInsertPicture;
    EXPECT_EQ(call(sample.function, sample.arguments), touchesFiles ? "failed" : sample.resultWithoutWindow);
    EXPECT_EQ("rtc" + lastCall.error.function, touchesFiles ? sample.name : "rtc");
    host.restricted = false;
    object.window = window.id();
  }
  EXPECT_EQ(text(), "text");
  EXPECT_EQ(takeEvents(), "");

  object.window = frame.id();
  expectSteps({{rtcCut, {}, "false"}, {rtcTextLine, {}, "null"}, {rtcGetSpacing, {}, "0"}, {rtc_attrWordWrapSet, {true}, "-1"}});
  EXPECT_EQ(position(2), "0: 0 0");
}

TEST_F(ControlScript, AttributesAreStoredUntilThereIsAWindowAndCanThenBeChanged) {
  const auto valuesFor = [](const Attribute& attribute) -> std::vector<Step> {
    if (attribute.type == vm::HostType::text) return {{nullptr, {"CROSS!"}, "CROSS!"}, {nullptr, {"NO!"}, "NO!"}};
    if (attribute.type == vm::HostType::boolean) return {{nullptr, {true}, "true"}, {nullptr, {false}, "false"}};
    return {{nullptr, {attribute.slot}, std::to_string(attribute.slot)}, {nullptr, {2540}, "2540"}};
  };
  ASSERT_EQ(attributeAccessors().size(), attributes().size());

  for (const auto& [name, get, set] : attributeAccessors()) {
    SCOPED_TRACE(name);
    const Attribute& attribute = attributeNamed(name);
    const std::vector<Step> values = valuesFor(attribute);

    object = {VMO_RICHTEXT};
    EXPECT_EQ(call(set, values[0].arguments), name == "Unit" ? "-1" : "null");
    EXPECT_EQ(call(get), attribute.type == vm::HostType::text ? "null" : attribute.type == vm::HostType::boolean ? "false" : "0");
    RtcCreateParams zeros{};
    zeros.unitsPerInch = RTC_UNIT_INCH;
    open(zeros);
    EXPECT_EQ(call(set, {nullptr}), "null");
    EXPECT_EQ(call(get), name == "Unit" ? "1000" : values[0].result);
    EXPECT_EQ(call(set, values[1].arguments), "0");
    EXPECT_EQ(call(get), values[name == "HeaderFooter" ? 0 : 1].result);
    if (!attribute.id || attribute.type != vm::HostType::boolean) continue;

    window.sendMessage(RTCM_SETATTRIBUTE, attribute.id, 1);
    EXPECT_EQ(call(get), "true");
    EXPECT_EQ(window.sendMessage(RTCM_GETATTRIBUTE, attribute.id), 1);
  }
}

TEST_F(ControlScript, AttributesChangeWhatTheUserSees) {
  const int width = engine.getClientRect().width();
  expectSteps({
      {rtc_attrPointerSet, {"hourglass!"}, "0"},
      {rtc_attrPointerGet, {}, "HOURGLASS!"},
      {rtc_attrUnitSet, {5}, "-1"},
      {rtc_attrUnitGet, {}, "1000"},
      {rtc_attrUndoDepthSet, {0}, "0"},
      {rtc_attrUndoDepthGet, {}, "1"},
      {rtc_attrDocumentNameSet, {std::string(300, 'n')}, "0"},
      {rtc_attrDocumentNameGet, {}, std::string(255, 'n')},
      {rtc_attrBackColorSet, {0x00FFFF}, "0"},
      {rtc_attrDisplayOnlySet, {true}, "0"},
      {rtc_attrVScrollBarSet, {false}, "0"},
  });
  person.type("x");
  EXPECT_EQ(text(), "");
  EXPECT_EQ(picture(window, "yellow control").getPixel({300, 200}), 0x00FFFFu);
  EXPECT_EQ(*send(engine, msg::setCursor, nullptr), platform::Cursor(platform::IDC_WAIT));
  EXPECT_GT(engine.getClientRect().width(), width);

  const int height = engine.getClientRect().height();
  call(rtc_attrHScrollBarSet, {true});
  EXPECT_LT(engine.getClientRect().height(), height);
}

}  // namespace
}  // namespace richtext::control
