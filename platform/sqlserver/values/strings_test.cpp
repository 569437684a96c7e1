#include "platform/sqlserver/values/strings.h"

#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// Most texts are compared without a look at the code page; the order must be that of the code page all the same.
TEST(SqlComparison, TheShortWayOfComparingAgreesWithTheLongOne) {
  const std::string words[] = {"",
                               "a",
                               "A b",
                               "ab",
                               "a-b",
                               "a'b",
                               "a-c",
                               "ab-",
                               "-ab",
                               "ac",
                               "co-op",
                               "coop",
                               "Coop",
                               "co op",
                               "co_op",
                               "c\xf6op",
                               "\xe9tude",
                               "etude",
                               "etudf",
                               "a1",
                               "a10",
                               "a~",
                               "\xc4"
                               "b",
                               "z",
                               "~",
                               "1",
                               "a\tb",
                               "a\x80",
                               "stra\xdf"
                               "e",
                               "strasse"};
  const CodePage& page = CodePage::active();
  const auto small = [&](std::string text) {
    for (char& c : text) c = char(page.charLower(static_cast<unsigned char>(c)));
    return text;
  };
  for (const std::string& a : words) {
    for (const std::string& b : words) {
      EXPECT_EQ(compareTexts(page.toUtf8(a), page.toUtf8(b) + "  "), page.compare(small(a), small(b))) << a << " and " << b;
    }
  }
}

}  // namespace
}  // namespace platform::sqlserver
