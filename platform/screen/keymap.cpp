#include "platform/screen/keymap.h"

#include <cstddef>

#include "platform/text/foreigntext.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

struct KeyMapping {
  SDL_Keycode sdlKey;
  int virtualKey;
};

constexpr KeyMapping namedKeys[] = {
    {SDLK_BACKSPACE, VK_BACK},
    {SDLK_TAB, VK_TAB},
    {SDLK_RETURN, VK_RETURN},
    {SDLK_KP_ENTER, VK_RETURN},
    {SDLK_ESCAPE, VK_ESCAPE},
    {SDLK_SPACE, VK_SPACE},
    {SDLK_PAGEUP, VK_PRIOR},
    {SDLK_PAGEDOWN, VK_NEXT},
    {SDLK_END, VK_END},
    {SDLK_HOME, VK_HOME},
    {SDLK_LEFT, VK_LEFT},
    {SDLK_UP, VK_UP},
    {SDLK_RIGHT, VK_RIGHT},
    {SDLK_DOWN, VK_DOWN},
    {SDLK_INSERT, VK_INSERT},
    {SDLK_DELETE, VK_DELETE},
    {SDLK_LSHIFT, VK_SHIFT},
    {SDLK_RSHIFT, VK_SHIFT},
    {SDLK_LCTRL, VK_CONTROL},
    {SDLK_RCTRL, VK_CONTROL},
    {SDLK_LALT, VK_MENU},
    {SDLK_RALT, 0},
    {SDLK_MODE, 0},
    {SDLK_PLUS, VK_OEM_PLUS},
    {SDLK_EQUALS, VK_OEM_PLUS},
    {SDLK_NUMLOCKCLEAR, VK_NUMLOCK},
    {SDLK_KP_PERIOD, VK_DECIMAL},
    {SDLK_KP_COMMA, VK_DECIMAL},
};

// These take precedence while Num Lock is off.
constexpr KeyMapping keypadNavigationKeys[] = {
    {SDLK_KP_0, VK_INSERT}, {SDLK_KP_1, VK_END},  {SDLK_KP_2, VK_DOWN}, {SDLK_KP_3, VK_NEXT},  {SDLK_KP_4, VK_LEFT},
    {SDLK_KP_6, VK_RIGHT},  {SDLK_KP_7, VK_HOME}, {SDLK_KP_8, VK_UP},   {SDLK_KP_9, VK_PRIOR}, {SDLK_KP_PERIOD, VK_DELETE},
};

bool isUtf8Continuation(char byte) { return (byte & 0xC0) == 0x80; }

}  // namespace

int virtualKeyFor(const SDL_Keysym& keysym) {
  const SDL_Keycode key = keysym.sym;
  if (key >= SDLK_a && key <= SDLK_z) return key - SDLK_a + 'A';

  // A letter of another script counts as the Latin one at its place. Ctrl+C would do nothing on a Greek or Cyrillic keyboard.
  constexpr SDL_Keycode firstGreekLetter = 0x370;
  const SDL_Scancode place = keysym.scancode;
  if (key >= firstGreekLetter && place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z) return place - SDL_SCANCODE_A + 'A';

  if (key >= SDLK_0 && key <= SDLK_9) return key - SDLK_0 + '0';
  if (key >= SDLK_F1 && key <= SDLK_F12) return key - SDLK_F1 + VK_F1;

  if (!(keysym.mod & KMOD_NUM)) {
    for (const KeyMapping& mapping : keypadNavigationKeys) {
      if (mapping.sdlKey == key) return mapping.virtualKey;
    }
  }
  for (const KeyMapping& mapping : namedKeys) {
    if (mapping.sdlKey == key) return mapping.virtualKey;
  }
  return VK_PACKET;
}

std::string encodeTypedText(std::string_view utf8) {
  std::string encodedText;
  while (!utf8.empty()) {
    std::size_t length = 1;
    while (length < utf8.size() && isUtf8Continuation(utf8[length])) length++;
    const std::string_view character = utf8.substr(0, length);
    utf8.remove_prefix(length);

    std::string encoded;
    if (appendForeignText(encoded, character)) {
      encodedText += encoded;
    } else {
      messageBeep();
    }
  }
  return encodedText;
}

}  // namespace platform
