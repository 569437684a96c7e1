// What a user changes by key, button or dialog in a selection with different formats. Everything else must stay.
#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/window/input.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/panes.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/dialogsteps.h"
#include "richtext/control/tools/fontboxes.h"
#include "richtext/control/tools/tools.h"

namespace richtext::control {
namespace {

using namespace platform;

// The names and values of the formats at one place, such as "size" and "40". A tab stop is named by its position, and has its kind as
// value.
using Formats = std::map<std::string, std::string>;

constexpr int fontPageSizeId = 102;
constexpr int fontPageItalicId = 104;

class UserFormats : public ControlFixture {
 public:
  UserFormats() {
    RtcCreateParams params = defaultParams();
    params.toolBar = params.tabBar = 1;
    open(params, {640, 240});
  }

  // A red, bold heading, a quantity with a superscript and a price at its tab stops, and an indented paragraph in italics.
  void writeOffer() {
    setText("");
    call(rtcPasteRTF, {R"({\rtf1\ansi{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}{\colortbl;\red255\green0\blue0;}
\pard\qc\f1\fs40\b\cf1 Offer\par
\pard\plain\f0\fs20\tx2160\tqdec\tx4320 10{\super 3} litres\tab 12\tab 98.50\par
\pard\plain\f0\fs24\i\li1440\fi-720\sl480\slmult1\tx2160\tx2880 Thanks})"});
  }

  Formats formatsAt(int column, int line) const {
    send(engine, msg::goTo, column, line);
    send(engine, msg::select, 1, 0);
    FontDescription font;
    send(engine, msg::printerFont, indexAtCaret, &font);
    Formats formats{{"face", font.font.faceName},
                    {"size", std::to_string(font.size)},
                    {"color", std::to_string(font.color)},
                    {"alignment", std::to_string(int(send(engine, msg::alignment)))},
                    {"spacing", std::to_string(int(send(engine, msg::spacing)))},
                    {"default tab", std::to_string(send(engine, msg::defaultTab))}};
    constexpr const char* styleNames[] = {"bold", "underline", "italic", "strikeOut", "subscript", "superscript"};
    for (int bit = 0; const char* const name : styleNames) formats[name] = send(engine, msg::style) >> bit++ & 1 ? "yes" : "no";

    TabList stops;
    send(engine, msg::tabs, &stops);
    int left = 0;
    for (const TabStop& stop : stops) {
      if (stop.kind == TabStop::leftIndent) left = stop.position;
    }
    for (const TabStop& stop : stops) {
      if (stop.kind == TabStop::leftIndent) formats["left indent"] = std::to_string(stop.position);
      if (stop.kind == TabStop::rightIndent) formats["right indent"] = std::to_string(send(engine, msg::textArea).x - stop.position);
      if (stop.kind == TabStop::firstIndent) formats["first line"] = std::to_string(stop.position - left);
      if (stop.kind <= TabStop::centered) formats["stop at " + std::to_string(stop.position)] = std::to_string(stop.kind);
    }
    return formats;
  }

  std::vector<Formats> formats() const { return {formatsAt(0, 0), formatsAt(0, 1), formatsAt(2, 1), formatsAt(12, 1), formatsAt(0, 2)}; }

  // Returns the left indent and the stops of the first lines, such as "0: 1500 3000d / 500: 2000".
  std::string indentsAndStops(int lines) const {
    constexpr const char* kindSuffixes[] = {"", "r", "d", "c"};
    std::string text;
    for (int line = 0; line < lines; line++) {
      TabList stops;
      send(engine, msg::goTo, 0, line);
      send(engine, msg::tabs, &stops);
      text += (line > 0 ? " / " : "") + std::to_string(std::ranges::find(stops, TabStop::leftIndent, &TabStop::kind)->position) + ":";
      for (const TabStop& stop : stops) {
        if (stop.kind <= TabStop::centered) text += " " + std::to_string(stop.position) + kindSuffixes[stop.kind];
      }
    }
    return text;
  }

  struct Case {
    const char* action;
    std::function<void()> run;

    // What all of the selection has afterwards. An empty value means that it has no such tab stop.
    Formats changes{};
  };

  void expectOnlyTheseChanges(const std::vector<Case>& cases) {
    for (const Case& sample : cases) {
      SCOPED_TRACE(sample.action);
      writeOffer();
      std::vector<Formats> expected = formats();
      for (Formats& place : expected) {
        for (const auto& [name, value] : sample.changes) value.empty() ? void(place.erase(name)) : void(place[name] = value);
      }
      person.press('A', MK_CONTROL);
      send(engine, msg::modified.set, false);
      sample.run();
      EXPECT_EQ(send(engine, msg::modified.isOn), !sample.changes.empty());
      EXPECT_EQ(formats(), expected);
    }
  }

  std::function<void()> key(int code, int modifiers = MK_CONTROL) {
    return [=, this] { person.press(code, modifiers); };
  }

  std::function<void()> button(IconBarChild group, int column, int columns, int row = 0, int rows = 1) {
    return [=, this] {
      const Window buttons = window.getDlgItem(iconBarId).getDlgItem(group);
      const Rect area = buttons.getClientRect();
      person.click(buttons, {area.right * (2 * column + 1) / (2 * columns), area.bottom * (2 * row + 1) / (2 * rows)});
    };
  }

  // Opens a dialog with a key, takes the steps in it, and presses OK.
  std::function<void()> dialog(int code, int modifiers, const std::function<void(Window)>& steps) {
    return [=, this] {
      person.onNextModal([=, this](Window opened) {
        steps(opened);
        clickItem(person, opened, IDOK);
      });
      person.press(code, modifiers);
    };
  }

  std::function<void()> fontDialog(const std::function<void(Window)>& steps) { return dialog('D', MK_CONTROL, steps); }
  std::function<void()> paragraphDialog(const std::function<void(Window)>& steps) { return dialog('S', MK_CONTROL | MK_SHIFT, steps); }
};

TEST_F(UserFormats, AStyleIsSwitchedWithoutTheOthers) {
  const auto sheet = [&] {
    person.onNextModal([&](Window opened) {
      person.press(VK_TAB, MK_CONTROL);
      for (const Window page : opened.children().front().children()) {
        if (page.isWindowVisible()) clickItem(person, page, fontPageItalicId);
      }
      clickItem(person, opened, IDOK);
    });
    window.sendMessage(RTCM_OBJECTSHEET);
  };
  expectOnlyTheseChanges({
      {"bold key", key('B'), {{"bold", "no"}}},
      {"underline key", key('U'), {{"underline", "yes"}}},
      {"italic key", key('I'), {{"italic", "yes"}}},
      {"strike out key", key('K'), {{"strikeOut", "yes"}}},
      {"subscript key", key(VK_OEM_PLUS), {{"subscript", "yes"}, {"superscript", "no"}}},
      {"superscript key", key(VK_OEM_PLUS, MK_CONTROL | MK_SHIFT), {{"superscript", "yes"}}},
      {"italic button", button(styleGroupId, 1, 4), {{"italic", "yes"}}},
      {"subscript button", button(baselineGroupId, 0, 1, 1, 2), {{"subscript", "yes"}, {"superscript", "no"}}},
      {"property sheet", sheet, {{"italic", "yes"}}},
  });
}

TEST_F(UserFormats, TheFontDialogChangesWhatTheUserHasChosen) {
  expectOnlyTheseChanges({
      {"only OK", fontDialog([](Window) {})},
      {"size", fontDialog([&](Window opened) { typeInto(person, opened, 606, "12"); }), {{"size", "48"}}},
      {"the size of the heading", fontDialog([&](Window opened) { typeInto(person, opened, 606, "20"); }), {{"size", "80"}}},
      {"the face of the heading", fontDialog([&](Window opened) { typeInto(person, opened, 603, "Arial"); }), {{"face", "Arial"}}},
      {"bold, which the heading is already",
       fontDialog([&](Window opened) {
         for (int click = 0; click < 2; click++) clickItem(person, opened, 601);
       }),
       {{"bold", "yes"}}},
      {"face", fontDialog([&](Window opened) { chooseItem(person, opened, 603, "Courier New"); }), {{"face", "Courier New"}}},
      {"underline", fontDialog([&](Window opened) { clickItem(person, opened, 608); }), {{"underline", "yes"}}},
      {"color",
       fontDialog([&](Window opened) { person.click(opened.getDlgItem(602), colorCell(opened.getDlgItem(602), 9)); }),
       {{"color", std::to_string(makeColor(0, 0, 0x7F))}}},
  });
}

TEST_F(UserFormats, TheFontDialogKeepsAFaceThatIsNotInstalled) {
  call(rtcPasteRTF, {R"({\rtf1\ansi{\fonttbl{\f0 Missing Sans;}{\f1 Arial;}}\f0\fs20 one\par\f1 two})"});
  person.press('A', MK_CONTROL);
  fontDialog([&](Window opened) { typeInto(person, opened, 606, "12"); })();
  for (int line = 0; const char* const face : {"Missing Sans", "Arial"}) {
    const Formats formats = formatsAt(0, line++);
    EXPECT_EQ(formats.at("face") + " " + formats.at("size"), std::string(face) + " 48");
  }
}

TEST_F(UserFormats, TheParagraphDialogChangesWhatTheUserHasChosen) {
  const auto click = [&](int id) { return [=, this](Window opened) { clickItem(person, opened, id); }; };
  expectOnlyTheseChanges({
      {"only OK", paragraphDialog([](Window) {})},
      {"one and a half lines", paragraphDialog(click(1818)), {{"spacing", "1"}}},
      {"justified", paragraphDialog(click(1807)), {{"alignment", "3"}}},
      {"centered, which the heading is already", paragraphDialog(click(1806)), {{"alignment", "2"}}},
      {"default tab", paragraphDialog([&](Window opened) { typeInto(person, opened, 1815, "0.8"); }), {{"default tab", "800"}}},
  });
}

TEST_F(UserFormats, AChangedTabStopGivesAllParagraphsTheListOfTheCaret) {
  call(rtcPasteRTF, {R"({\rtf1\ansi\pard\tx1440 Title\par\pard\li720\tx2160 Price})"});
  person.press('A', MK_CONTROL);
  paragraphDialog([&](Window opened) {
    typeInto(person, opened, 1816, "4");
    clickItem(person, opened, 1809);
  })();
  EXPECT_EQ(indentsAndStops(2), "0: 1000 4000 / 0: 1000 4000");
}

TEST_F(UserFormats, ThePropertySheetAppliesWhatTheUserHasTyped) {
  const auto typeSize = [&](const char* size) {
    return [=, this] {
      person.onNextModal([=, this](Window opened) {
        person.press(VK_TAB, MK_CONTROL);
        for (const Window page : opened.children().front().children()) {
          if (page.isWindowVisible()) typeInto(person, page, fontPageSizeId, size);
        }
        clickItem(person, opened, IDOK);
      });
      window.sendMessage(RTCM_OBJECTSHEET);
    };
  };
  expectOnlyTheseChanges({
      {"another size", typeSize("12"), {{"size", "48"}}},
      {"the size of the heading", typeSize("20"), {{"size", "80"}}},
      {"no size", typeSize("x")},
  });
}

TEST_F(UserFormats, AWordIsFormattedAsItLooksHoweverItWasSelected) {
  const auto keys = [&](int column, int key, int modifiers, int count = 1) {
    return [=, this] {
      send(engine, msg::goTo, column, 0);
      for (int press = 0; press < count; press++) person.press(key, modifiers);
    };
  };

  const struct {
    const char* name;
    const char* text;
    std::function<void()> select;
    LinePosition word{};
  } cases[] = {
      {"from the left", "Pay WORD please", keys(4, VK_RIGHT, MK_CONTROL | MK_SHIFT), {5, 0}},
      {"from the right", "Pay WORD please", keys(8, VK_LEFT, MK_SHIFT, 4), {5, 0}},
      {"by double click",
       "Pay WORD please",
       [&] {
         person.doubleClick(engine, {textMargin + 50, 12});
       },
       {5, 0}},
      {"with the end of its line", R"(WORD\par please)", keys(0, VK_DOWN, MK_SHIFT), {1, 0}},
      {"with the end of the line before", R"(Pay\par WORD)", keys(3, VK_RIGHT, MK_SHIFT, 5), {1, 1}},
      {"back to the end of the line before",
       R"(Pay\par WORD)",
       [&] {
         person.press(VK_END, MK_CONTROL);
         for (int press = 0; press < 5; press++) person.press(VK_LEFT, MK_SHIFT);
       },
       {1, 1}},
  };
  for (const auto& [name, text, select, place] : cases) {
    SCOPED_TRACE(name);
    std::string rtf = R"({\rtf1\ansi{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}\f0\fs24 )" + std::string(text) + "}";
    setText("");
    call(rtcPasteRTF, {rtf.replace(rtf.find("WORD"), 4, R"({\f1\fs30\b soon})")});
    select();
    EXPECT_EQ(itemText(window.getDlgItem(iconBarId), sizeBoxId), "15");
    key('B')();
    fontDialog([&](Window opened) { typeInto(person, opened, 606, "12"); })();
    const Formats word = formatsAt(place.column, place.line);
    EXPECT_EQ(word.at("bold") + " " + word.at("size") + " " + word.at("face"), "no 48 Arial");
  }
}

TEST_F(UserFormats, AnIndentInTheHeaderCountsFromItsOwnEdge) {
  const std::string path = *createTemporaryFile("letter");
  FileWriter file(path);
  file.write(R"({\rtf1\ansi\paperw11906\paperh16838\margl1134\margr1134{\header \pard Moser\par}\pard Text\par})");
  ASSERT_TRUE(file.commit());
  ASSERT_TRUE(send(engine, msg::openRtf, path.c_str()));
  std::filesystem::remove(path);
  showHeaderAndFooter(control(), true);
  const Window header = panesOf(control()).header;
  person.click(header, {40, 8});
  ASSERT_NE(send(header, msg::textArea).x, send(engine, msg::textArea).x);
  paragraphDialog([&](Window opened) {
    EXPECT_EQ(itemText(opened, 1802), "0.000");
    typeInto(person, opened, 1802, "2");
  })();

  TabList stops;
  send(engine, msg::tabs, &stops);
  EXPECT_EQ(std::ranges::find(stops, TabStop::rightIndent, &TabStop::kind)->position, send(header, msg::textArea).x - 2000);
  EXPECT_EQ(call(rtcGetParagraphSetting, {RTC_PARAGRAPH_RIGHTMARGIN}), "2000");
}

}  // namespace
}  // namespace richtext::control
