// Seeded random tests of the control: messages, script calls and input in any order, and an owner that interferes in the events.
#include <array>
#include <functional>
#include <limits>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/testing/seededruns.h"
#include "richtext/control/commands/commands.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/scriptcalls.h"

namespace richtext::control {
namespace {

using namespace platform;

class RandomControl : public ControlFixture {
 protected:
  static int randomNumber(RandomSource& random) {
    constexpr int extremes[] = {-1, 255, 1000, 65535, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
    return random.oneIn(6) ? random.pick(extremes) : random.between(0, 4);
  }

  // The addresses are valid or null; everything else is arbitrary.
  void sendRandomMessage(RandomSource& random) {
    constexpr unsigned standard[] = {WM_GETTEXT, WM_SETFOCUS, WM_PASTE, WM_CLEAR, EM_GETSEL, EM_SETSEL, EM_REPLACESEL, EM_GETLINE, EM_UNDO};
    constexpr const char* texts[] = {"name", "", "{\\rtf1 a\\par {\\b b}}", "{\\rtf1 {{", nullptr};
    const unsigned message = random.oneIn(8) ? random.pick(standard) : unsigned(random.between(RTCM_INSERTFILE, RTCM_REPLACE));
    Param wParam = randomNumber(random);
    Param lParam = randomNumber(random);

    std::array<int, 4> places{};
    const RtcPositionRequest position{&places[0], &places[1], &places[2], &places[3], int(lParam)};
    const RtcBuffer sized{buffer_.data(), int(lParam % 100)};
    const LogFont font{.height = int(lParam), .faceName = "Arial"};
    const RtcEntryInfo entry{"name", "1", nullptr, 0, 0, nullptr};
    RtcCharFormat format{};
    format.size = sizeof format;
    const auto pointTo = [&](const void* address) { lParam = random.oneIn(10) ? 0 : param(address); };

    switch (message) {
      case WM_GETTEXT:
      case RTCM_GETLINE:
        wParam %= 100;
        [[fallthrough]];
      case EM_GETLINE:
      case RTCM_GETRTF:
        pointTo(buffer_.data());
        break;
      case EM_REPLACESEL:
      case RTCM_INSERTFILE:
      case RTCM_INSERTPICTURE:
      case RTCM_PASTERTF:
      case RTCM_SETFIELDTEXT:
      case RTCM_INSERTFIELD:
      case RTCM_DELETEFIELDS:
      case RTCM_STOREFIELD:
      case RTCM_SETPOINTER:
        pointTo(random.pick(texts));
        break;
      case RTCM_SAVERTF:
        pointTo("/missing/folder/file.rtf");
        break;
      case RTCM_POSITION:
        pointTo(&position);
        break;
      case RTCM_GETSELECTEDRTF:
        pointTo(&sized);
        break;
      case RTCM_SETFONT:
        pointTo(&font);
        break;
      case RTCM_GETCHARFORMAT:
        pointTo(&format);
        break;
      case RTCM_ADDCOMPUTE:
        pointTo(&entry);
        break;
      case RTCM_SETATTRIBUTE:
      case RTCM_GETATTRIBUTE:
        wParam = random.between(RTCA_WORDWRAP, RTCA_DISPLAYONLY);
        break;
      case RTCM_PRINT:
        // Printing has tests of its own, which provide a folder for the output.
        return;
    }
    window.sendMessage(message, wParam, lParam);
  }

  void callRandomFunction(RandomSource& random) {
    const SampleCall& sample = random.pick(sampleCalls());
    if (sample.function == rtcPrint) return;

    std::vector<Argument> arguments = sample.arguments;
    for (Argument& argument : arguments) {
      if (!std::holds_alternative<std::string>(argument.value) && random.oneIn(2)) argument = randomNumber(random);
    }
    call(sample.function, arguments);
  }

  void setRandomAttribute(RandomSource& random) {
    const VmFunction set = random.pick(attributeAccessors()).set;
    call(set, {randomNumber(random)});
  }

  void actAsUser(RandomSource& random) {
    constexpr int keys[] = {'A', 'B', 'C', 'E', 'V', 'X', 'Z', '2', VK_F2, VK_TAB, VK_END};
    constexpr int rowsOfBarsAndText[] = {10, 40, 56, 70};
    const int x = random.between(0, 290);
    const Point point{x, random.pick(rowsOfBarsAndText)};
    const std::function<void()> actions[] = {
        [&] { person.type("ab c\r"); },
        [&] { person.press(random.pick(keys), MK_CONTROL); },
        [&] { person.click(window, point, random.oneIn(2) ? VK_LBUTTON : VK_RBUTTON); },
        [&] { person.doubleClick(window, point); },
        [&] {
          person.drag(window, point, {point.x / 2, point.x / 4});
        },
        [&] { window.moveWindow(0, 0, 3 * point.x, point.x); },
        [&] { window.sendMessage(WM_COMMAND, random.between(deleteCommand, replaceCommand)); },
    };
    random.pick(actions)();
  }

  void takeRandomStep(RandomSource& random) {
    using Step = void (RandomControl::*)(RandomSource&);
    constexpr Step steps[] = {&RandomControl::sendRandomMessage,  &RandomControl::sendRandomMessage,  &RandomControl::sendRandomMessage,
                              &RandomControl::callRandomFunction, &RandomControl::callRandomFunction, &RandomControl::setRandomAttribute,
                              &RandomControl::actAsUser};
    (this->*random.pick(steps))(random);
  }

  void reopen(RandomSource& random) {
    RtcCreateParams params = defaultParams();
    params.headerFooter = !random.oneIn(4);
    params.toolBar = params.rulerBar = params.tabBar = params.popMenu = random.oneIn(2);
    params.body = "{\\rtf1 one two\\par three}";
    open(params, {300, 150});
    if (random.oneIn(2)) showEmptyRows(3);
  }

 private:
  std::vector<char> buffer_ = std::vector<char>(1 << 20);
};

TEST_F(RandomControl, SurvivesAnyOrderOfCallsAndAnInterferingOwner) {
  forEachSeed(8, [&](RandomSource& random) {
    reopen(random);
    bool isInterfering = false;
    for (int step = 0; step < 250; step++) {
      onEvent = [&](RtcEventCode) -> Param {
        if (!random.oneIn(6) || std::exchange(isInterfering, true)) return 0;
        random.oneIn(10) ? window.destroyWindow() : callRandomFunction(random);
        isInterfering = false;
        return random.oneIn(4);
      };
      takeRandomStep(random);
      onEvent = nullptr;
      takeEvents();
      if (!window.isWindow()) reopen(random);
    }

    // Whatever has happened, the control still works.
    person.press(VK_ESCAPE);
    call(rtcPreview, {false});
    send(engine, msg::endFieldEdit, true);
    window.sendMessage(RTCM_NEWDOCUMENT);
    call(rtc_attrDisplayOnlySet, {false});
    EXPECT_EQ(call(rtcReplaceText, {"x"}), "1");
    EXPECT_EQ(text(), "x");
  });
}

}  // namespace
}  // namespace richtext::control
