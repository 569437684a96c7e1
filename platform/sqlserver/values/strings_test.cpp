#include "platform/sqlserver/values/strings.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// Most texts are compared by a shortcut that does not convert them. It must give the order of the code page all the same.
TEST(SqlCollation, AgreesWithTheCodePage) {
  const std::string words[] = {"",      "a",    "A b",   "ab",    "a-b",   "a'b",     "a-c",      "ab-",   "-ab",       "ac",
                               "co-op", "coop", "Coop",  "co op", "co_op", "c\366op", "\351tude", "etude", "etudf",     "a1",
                               "a10",   "a~",   "\304b", "z",     "~",     "1",       "a\tb",     "a\200", "stra\337e", "strasse"};
  const CodePage& page = CodePage::active();
  const auto lower = [&](std::string text) {
    for (char& c : text) c = char(page.charLower(static_cast<unsigned char>(c)));
    return text;
  };

  for (const std::string& a : words) {
    for (const std::string& b : words) {
      EXPECT_EQ(compareTexts(page.toUtf8(a), page.toUtf8(b) + "  "), page.compare(lower(a), lower(b))) << a << " and " << b;
    }
  }
}

}  // namespace
}  // namespace platform::sqlserver
