#include "vantile/record/messages.h"

#include <gtest/gtest.h>

namespace vn {

TEST(Messages, FillPlaceholdersInOrder) {
  EXPECT_EQ(message(Message::incorrectSyntax, {3, 17}), "Line 3  Column 17: incorrect syntax.");

  // A placeholder inside a value stays as it is.
  EXPECT_EQ(message(Message::assignedTwice, {"a", "%s", "c"}), "a cannot be assigned to both %s and c.");
  EXPECT_EQ(message(Message::noChangesMade, {"first", "second"}), "first\r\n\r\nNo changes made to database.\r\n\r\nsecond");

  // %d shows 16 bits of a number, %ld shows 32.
  EXPECT_EQ(message(Message::wrongArgumentType, {65535}), "Retrieve argument -1 does not match expected type.");
  EXPECT_EQ(message(Message::preparingPage, {65535, 70000}), "Preparing page 65535 of 70000.");
  EXPECT_EQ(message(Message(6)), "Message 6 not in resource file.");
}

}  // namespace vn
