#include "hostapi/template.h"

#include <gtest/gtest.h>

using namespace vm;

namespace {

class TestArguments : public TemplateArguments {
 public:
  bool flag(std::string_view name) const override { return name == "ON"; }
  std::string argument(char letter) const override { return letter == 'A' ? "$B#if" : letter == '1' ? "-1" : ""; }
};

std::string expandSection(std::string_view body) {
  const Template source("A comment with #s Inner no#es\r\n#s Wanted" + std::string(body) + "#es // Wanted\r\n#s Last last#es");
  std::string out = "> ";
  EXPECT_TRUE(source.expand("Wanted", TestArguments(), out));
  return out.substr(2);
}

}  // namespace

TEST(Template, ExpandsSections) {
  const struct {
    const char* body;
    const char* expected;
  } cases[] = {
      {" x", "x"},
      {"  x ", " x "},  // Only the blank behind the name is removed.
      {"\r\nx\r\n\r\ny\r\n", "x\r\n\r\ny\r\n"},
      {" ", ""},
      {" $1$A|$Z|$$1 $#if ON#e $", "-1$B#if||$1 #if ON#e "},  // Arguments are not expanded again.
      {" a#if ON  b$1#eif c#if OFF  d$1#eif e", "a b-1 c e"},
      {" a#if OFF b", "a"},
      {"\r\na\r\n#ifdef ON\r\nb\r\n#endif // ON\r\n#ifdef OFF\r\nc\r\n#endif // OFF\r\nd\r\n", "a\r\nb\r\nd\r\n"},
      {"\r\n#ifdef OFF\r\n#endif\r\nd #ifdef ON\r\n", "d #ifdef ON\r\n"},
  };
  for (const auto& [body, expected] : cases) EXPECT_EQ(expandSection(body), expected) << body;
}

TEST(Template, AppendsNothingForAnUnknownSection) {
  const Template source("#s One a#es\n  #s Indented b#es\n");
  std::string out = "x";
  EXPECT_FALSE(source.expand("Indented", TestArguments(), out));
  EXPECT_FALSE(source.expand("", TestArguments(), out));
  EXPECT_EQ(out, "x");
}
