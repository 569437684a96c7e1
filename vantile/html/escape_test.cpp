#include "vantile/html/escape.h"

#include <gtest/gtest.h>

#include "platform/text/testing/scopedcodepage.h"

namespace vn::html {

namespace {

using Escape = void(std::string&, std::string_view);

struct EscapeCase {
  Escape* escape;
  std::string_view text, expected;
};

void expectEscapes(std::initializer_list<EscapeCase> cases) {
  for (const auto& [escape, text, expected] : cases) {
    std::string out = "|";
    escape(out, text);
    EXPECT_EQ(out, "|" + std::string(expected)) << text;
  }
}

}  // namespace

TEST(HtmlEscape, MakesTextSafeForItsPlace) {
  expectEscapes({
      {appendText, "\"x\" & a&amp;b<c>&nbsp;", "&quot;x&quot; &amp; a&amp;b&lt;c&gt;&nbsp;"},
      {appendText, "1\r\n2", "1<BR>2"},

      // What a browser posts back must be the text itself.
      {appendTextAreaContent, "\r\n1\r\n</TEXTAREA>&amp;", "\r\n\n1\n&lt;/TEXTAREA&gt;&amp;amp;"},

      {appendAttribute, "C:\\a \"b\"\r\n<i>", "C:\\a &quot;b&quot;\r\n<i>"},
      {appendAttribute, "p?a=1&b=2&copy=3 & AT&T", "p?a=1&b=2&copy=3 & AT&T"},
      {appendAttribute, "&lt; &copy &#65 &", "&amp;lt; &amp;copy &amp;#65 &"},

      {appendScriptString, "'a'\\\"\r\n</SCRIPT><!--<b>", "'a'\\\\\\\"\\r\\n<\\/SCRIPT><\\!--<b>"},

      {appendUrl, "a b/c+\"&\\~!$'\r\n", "a%20b%2Fc%2B%22%26%5C%7E!$'%0D%0A"},
  });
  EXPECT_EQ(keepBlanks(" a  b"), "&nbsp;a&nbsp;&nbsp;b");
  EXPECT_EQ(scriptName("shop.r\xF6hre_2.n\xB0.2nd"), "shop.r\xF6hre_2.n$176.$2nd");
}

TEST(HtmlEscape, LeavesDoubleByteCharactersWhole) {
  const platform::ScopedCodePage japanese(932);

  // The second byte of this character is a backslash.
  const std::string_view character = "\x83\x5C";
  for (Escape* escape : {appendText, appendTextAreaContent, appendAttribute, appendScriptString, appendUrl}) {
    std::string out;
    escape(out, character);
    EXPECT_EQ(out, character);
  }

  // With the backslash of an escaped quote, half a character would become a whole one, and the quote would end the string.
  expectEscapes({{appendScriptString, "\x83\";alert(1)//\x83", "?\\\";alert(1)//?"}});
}

TEST(HtmlEscape, LabelsLoseTheMarksOfAccessKeys) {
  const struct {
    const char* text;
    const char* label;
  } cases[] = {
      {"&Name", "Name"},        {"Salt && Pe&pper", "Salt &amp; Pepper"},
      {"A&nbsp;B", "A&nbsp;B"}, {"Q&&&&A", "Q&amp;&amp;A"},
      {"&&&File", "&amp;File"}, {"A&&nbsp;B", "A&amp;nbsp;B"},
  };
  for (const auto& [text, label] : cases) EXPECT_EQ(labelText(text), label) << text;

  std::string attribute;
  appendLabelAttribute(attribute, labelText("\"&A&nbsp;&&\""));
  EXPECT_EQ(attribute, "&quot;A&nbsp;&amp;&quot;");
}

}  // namespace vn::html
