// Random keys and mouse events, while the parent now and then refuses a field's text, replaces the document, changes an option or
// destroys the window.
#include <gtest/gtest.h>

#include <algorithm>

#include "mbcs/mbcs.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using namespace platform;

class RandomInput : public EngineFixture {
 protected:
  void act(RandomSource& random) {
    constexpr int keys[] = {VK_LEFT,   VK_RIGHT,  VK_UP,   VK_DOWN, VK_PRIOR,  VK_NEXT,   VK_HOME,  VK_END,
                            VK_INSERT, VK_DELETE, VK_BACK, VK_TAB,  VK_RETURN, VK_ESCAPE, VK_SPACE, 'N'};
    constexpr int modifiers[] = {0, 0, MK_SHIFT, MK_CONTROL, MK_SHIFT | MK_CONTROL, MK_ALT};
    constexpr const char* patterns[] = {"e ?", "*n*", "l*e", "?1", "*"};
    const int modifier = random.pick(modifiers);
    const Point point{random.between(-20, 220), random.between(-20, 120)};
    const int searchOptions = random.between(0, 63);

    switch (random.below(14)) {
      case 0:
        return person.moveTo(window, point);
      case 1:
        return person.mouseButton(getKeyState(VK_LBUTTON) >= 0);
      case 2:
        return person.wait(120);
      case 3:
        return person.doubleClick(window, {std::clamp(point.x, 0, 150), std::clamp(point.y, 0, 60)});
      case 4:
        return void(send(window, msg::find, searchOptions, random.pick(patterns)));
      case 5:
        return interfere(random);
      case 6:
        return typeAtNextField(random);
      case 7:
        return typeKatakana();
      default:
        return person.press(random.pick(keys), modifier);
    }
  }

  // The second byte of this character is that of "A".
  void typeKatakana() {
    for (const int byte : {0x83, 0x41}) getFocus().postMessage(WM_CHAR, byte);
    person.wait(0);
  }

  void typeAtNextField(RandomSource& random) {
    constexpr int otherFlags[] = {visible, visible | multiLine, visible | multiLine | fixedWidth, visible | fixedWidth, hidesLine};
    const NewField field{random.between(10, 12), editable | random.pick(otherFlags), "Name"};
    const FieldIds ids{field.id};
    if (random.oneIn(2)) send(window, msg::insertField, &field);
    if (random.oneIn(4)) send(window, msg::assignFlagsOf, field.flags, &ids);
    person.press(VK_TAB, MK_CONTROL);
    person.type(" x");
  }

  void interfere(RandomSource& random) {
    constexpr Switch switches[] = {msg::wraps, msg::readOnly, msg::caretWhileReadOnly, msg::scrollsWithoutCaret, msg::lineEditable};
    const bool isOn = random.oneIn(3);
    const Bitmap bitmap(30, random.between(5, 150), blackColor);

    switch (random.below(11)) {
      case 0:
        return send(window, msg::pushView);
      case 1:
        return send(window, msg::popView);
      case 2:
        return void(send(window, msg::selectWord));
      case 3:
        return void(send(window, msg::insertBitmap, &bitmap));
      case 4:
        return void(window.sendMessage(WM_VSCROLL, random.between(SB_LINEUP, SB_PAGEDOWN)));
      case 5:
        return send(window, msg::goToPage, random.between(0, 3));
      case 6:
        return send(window, msg::continuePagination);
      case 7:
        return void(send(window, isOn ? msg::togglePreview : msg::togglePageBreak));
      case 8:
        return void(send(window, msg::split, isOn));
      default:
        return send(window, random.pick(switches).set, isOn);
    }
  }
};

TEST_F(RandomInput, KeepsTheSelectionInTheText) {
  const ScopedCodePage japanese(932);
  setClipboardUtf8("", {});  // Each run is determined by its seed, whatever earlier tests have copied.
  forEachSeed(40, [&](RandomSource& random) {
    onNotification = nullptr;
    person.mouseButton(/*down=*/false);
    open(defaultStyle, {200, 100});
    setText(numberedLines(20));
    onNotification = [&](Notification notification) {
      if (random.oneIn(100)) interfere(random);
      if (random.oneIn(500)) send(window, msg::newDocument);
      if (random.oneIn(500)) window.destroyWindow();
      return notification == Notification::wantsFieldText && random.oneIn(4);
    };

    for (int step = 0; step < 200 && window.isWindow(); step++) {
      const Editor& editor = engine().editor;
      const Range range = editor.selection().range();
      ASSERT_EQ(range, (Range{editor.text().normalize(range.from), editor.text().normalize(range.to)}));
      for (const Position end : {range.from, range.to})
        ASSERT_EQ(int(mbcs::charStart(editor.text()[end.paragraph].bytes, end.offset)), end.offset);
      ASSERT_GE(engine().view.top, 0);
      act(random);
    }
  });
}

}  // namespace
}  // namespace richtext
