#include "hostapi/tokenizer.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <string_view>

#include "platform/text/codepage.h"

using namespace vm;

// Returns the kind and text of each token, such as "word:a symbol:= integer:1".
static std::string listTokens(std::string_view source) {
  static const char* const kinds[] = {"word",  "symbol", "integer",      "decimal", "string", "period",   "open",
                                      "close", "end",    "columnNumber", "date",    "time",   "dateTime", "bad"};
  std::string all;
  Tokenizer tokenizer(source);
  while (tokenizer.peek().kind != TokenKind::end) {
    const Token token = tokenizer.next();
    all += all.empty() ? "" : " ";
    all += kinds[static_cast<int>(token.kind)];
    all += ":" + std::string(token.text);
  }
  return all;
}

TEST(Tokenizer, RecognisesEachKindOfToken) {
  const struct {
    const char* source;
    const char* expected;
  } cases[] = {
      {"checkbox.3d=yes", "word:checkbox.3d symbol:= word:yes"},
      {"font.height=-10", "word:font.height symbol:= symbol:- integer:10"},
      {"header[2](height=(20))", "word:header symbol:[ integer:2 symbol:] open:( word:height symbol:= open:( integer:20 close:) close:)"},
      {"#3.original[-1]", "columnNumber:3 period:. word:original symbol:[ symbol:- integer:1 symbol:]"},
      {"#3.5", "columnNumber:3 period:. integer:5"},
      {"# 3", "symbol:# integer:3"},
      {"2024-02-28", "date:2024-02-28"},
      {"2024-99-99", "date:2024-99-99"},
      {"2024 - 02 - 28", "integer:2024 symbol:- integer:02 symbol:- integer:28"},
      {"2024-2-28", "integer:2024 symbol:- integer:2 symbol:- integer:28"},
      {"2024-02-281", "integer:2024 symbol:- integer:02 symbol:- integer:281"},
      {"2024-02-28 10:30:00:250000", "dateTime:2024-02-28 10:30:00:250000"},
      {"2024-02-28  10:30:00:250000", "date:2024-02-28 time:10:30:00:250000"},
      {"2024-02-28 - 1", "date:2024-02-28 symbol:- integer:1"},
      {"9:05 10:3 1:234", "time:9:05 integer:10 symbol:: integer:3 integer:1 symbol:: integer:234"},
      {"1-3,5,8-10", "integer:1 symbol:- integer:3 symbol:, integer:5 symbol:, integer:8 symbol:- integer:10"},
      {"1.5e+3", "decimal:1.5e+3"},
      {"2else", "integer:2 word:else"},
      {"3d", "integer:3 word:d"},
      {"5.", "integer:5 period:."},
      {".5", "decimal:.5"},
      {"emp.sal. a$b", "word:emp.sal period:. word:a$b"},
      {"x<=-1", "word:x symbol:<= symbol:- integer:1"},
      {"x< =1", "word:x symbol:< symbol:= integer:1"},
      {R"("say ~"hi~"~r~n~~")", "string:say \"hi\"\r\n~"},
      {R"("~065~999~9" 'a~'b')", "string:A9999 string:a'b"},
      {"'it''s'", "string:it string:s"},
      {"\"10\tx + 1\"", "string:10\tx + 1"},
      {R"("C:\new")", R"(string:C:\new)"},
      {"(htmlvn 0)(42 ((1 0 '7')))",
       "open:( word:htmlvn integer:0 close:) open:( integer:42 open:( open:( integer:1 integer:0 string:7 close:) close:) close:)"},
      {"id=emp_id|mode=1", "word:id symbol:= word:emp_id symbol:| word:mode symbol:= integer:1"},
      {"\"abc", "bad:\"abc"},
      {"x 'abc~'", "word:x bad:'abc~'"},
      {"'~", "bad:'~"},
  };
  for (const auto& [source, expected] : cases) EXPECT_EQ(listTokens(source), expected) << source;
}

TEST(Tokenizer, AskingForAnotherKindConsumesNothing) {
  Tokenizer address("12 Main St");
  EXPECT_FALSE(address.take(TokenKind::word));
  EXPECT_FALSE(address.take(TokenKind::symbol));
  EXPECT_EQ(address.rest(), "12 Main St");

  Tokenizer list("-5, -x +2.5 2.5 ) ASC");
  EXPECT_EQ(list.takeSignedInteger(), -5);
  EXPECT_TRUE(list.take(TokenKind::symbol, ","));
  EXPECT_EQ(list.takeSignedInteger(), std::nullopt);
  EXPECT_TRUE(list.take(TokenKind::symbol, "-"));  // the sign has not been consumed
  const Token x = list.next();
  EXPECT_EQ(list.takeSignedInteger(), std::nullopt);
  list.next();
  list.rewindTo(x);
  EXPECT_EQ(list.rest(), "x +2.5 2.5 ) ASC");
  EXPECT_TRUE(list.take(TokenKind::word, "X"));
  while (list.peek().kind != TokenKind::closeParen) list.next();
  list.next();
  EXPECT_TRUE(list.take(TokenKind::word, "asc"));
  EXPECT_EQ(list.position(), list.slice(0, 99).size());
}

TEST(Tokenizer, LineAndColumnFollowTheLastConsumedToken) {
  Tokenizer tokenizer("a\r\n  bc d");
  EXPECT_EQ(tokenizer.line(), 1);
  EXPECT_EQ(tokenizer.column(), 1);
  tokenizer.next();
  tokenizer.next();
  tokenizer.peek();
  EXPECT_EQ(tokenizer.line(), 2);
  EXPECT_EQ(tokenizer.column(), 5);
}

TEST(Tokenizer, TrailByteIsNeverASymbol) {
  platform::CodePage::setActive(932);
  EXPECT_EQ(listTokens("\"\x95\x5C\x95\x7E\" \x95\x7C="), "string:\x95\x5C\x95\x7E word:\x95\x7C symbol:=");
  EXPECT_EQ(listTokens("'~\x95\x7En'"), "string:\x95\x7En");
  platform::CodePage::setActive(1252);
}
