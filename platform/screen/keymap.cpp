#include "platform/screen/keymap.h"

#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

constexpr int otherKey = 231;  // of characters that stand on no key with a number here

constexpr std::pair<SDL_Keycode, int> keys[] = {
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

// Of the number pad while Num Lock is off.
constexpr std::pair<SDL_Keycode, int> padKeys[] = {
    {SDLK_KP_0, VK_INSERT}, {SDLK_KP_1, VK_END},  {SDLK_KP_2, VK_DOWN}, {SDLK_KP_3, VK_NEXT},  {SDLK_KP_4, VK_LEFT},
    {SDLK_KP_6, VK_RIGHT},  {SDLK_KP_7, VK_HOME}, {SDLK_KP_8, VK_UP},   {SDLK_KP_9, VK_PRIOR}, {SDLK_KP_PERIOD, VK_DELETE},
};

}  // namespace

int keyOf(const SDL_Keysym& pressed) {
  const SDL_Keycode key = pressed.sym;
  if (key >= SDLK_a && key <= SDLK_z) return key - SDLK_a + 'A';
  if (key >= SDLK_0 && key <= SDLK_9) return key;
  if (key >= SDLK_F1 && key <= SDLK_F12) return key - SDLK_F1 + VK_F1;
  if (!(pressed.mod & KMOD_NUM)) {
    for (const auto& [pad, means] : padKeys) {
      if (key == pad) return means;
    }
  }
  for (const auto& [of, means] : keys) {
    if (key == of) return means;
  }
  return otherKey;
}

std::string charactersOf(const char* utf8) {
  std::string characters;
  for (const char* at = utf8; *at;) {
    const char* end = at + 1;
    while ((*end & 0xC0) == 0x80) end++;
    const std::string character = CodePage::active().fromUtf8(std::string_view(at, std::size_t(end - at)));
    if (character == "?" && *at != '?') {
      messageBeep();
    } else {
      characters += character;
    }
    at = end;
  }
  return characters;
}

}  // namespace platform
