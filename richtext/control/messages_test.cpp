#include "platform/controls/controls.h"
#include "richtext/control/testing/controlfixture.h"

namespace richtext::control {
namespace {

using ControlMessages = ControlFixture;

TEST_F(ControlMessages, TypingReachesTheText) {
  person.type("ab");
  EXPECT_EQ(text(), "ab");
  EXPECT_EQ(takeEvents(), "15(65) 7 15(66)");
}

}  // namespace
}  // namespace richtext::control
