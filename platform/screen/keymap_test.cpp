#include "platform/screen/keymap.h"

#include <gtest/gtest.h>

#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {

TEST(Keymap, ShortcutsWorkOnGreekAndCyrillicKeyboards) {
  const struct {
    SDL_Scancode place;
    SDL_Keycode letter;
    int virtualKey;
  } keys[] = {{SDL_SCANCODE_C, SDLK_c, 'C'},          {SDL_SCANCODE_C, U'ψ', 'C'},   {SDL_SCANCODE_C, U'с', 'C'},
              {SDL_SCANCODE_Y, SDLK_z, 'Z'},          {SDL_SCANCODE_Q, SDLK_a, 'A'}, {SDL_SCANCODE_SEMICOLON, U'ö', VK_PACKET},
              {SDL_SCANCODE_HOME, SDLK_HOME, VK_HOME}};
  for (const auto& [place, letter, virtualKey] : keys) EXPECT_EQ(virtualKeyFor({place, letter, KMOD_NONE, 0}), virtualKey) << letter;
}

}  // namespace platform
