#include "vantile/record/messages.h"

namespace vn {

TEST(Messages, FillTheirPlaceholdersInOrder) {
  EXPECT_EQ(message(Message::incorrectSyntax, {3, 17}), "Line 3  Column 17: incorrect syntax.");
  EXPECT_EQ(message(Message::assignedTwice, {"a", "%s", "c"}), "a cannot be assigned to both %s and c.");  // a value is never read again
  EXPECT_EQ(message(Message::noChangesMade, {"first", "second"}), "first\r\n\r\nNo changes made to database.\r\n\r\nsecond");
  EXPECT_EQ(message(Message::wrongArgumentType, {65535}), "Retrieve argument -1 does not match expected type.");  // 16 bits
  EXPECT_EQ(message(Message::preparingPage, {65535, 70000}), "Preparing page 65535 of 70000.");
  EXPECT_EQ(message(Message(6)), "Message 6 not in resource file.");
}

}  // namespace vn
