#include "hostapi/pattern.h"

#include <gtest/gtest.h>

#include <string>

using namespace vm;

TEST(MatchPattern, MatchesAnywhereInTheText) {
  const struct {
    const char* pattern;
    const char* text;
    bool matches;
  } cases[] = {
      {"^Ab", "Abc", true},      {"^Ab", "xAb", false},          {"Ab", "xAbc", true},
      {"ab", "xAbc", false},     {"^[0-9]+$", "2001", true},     {"^[0-9]+$", "20 01", false},
      {"^[0-9]+$", "", false},   {"^A?[^ ]*\\.$", "end.", true}, {"^A?[^ ]*\\.$", "the end.", false},
      {"a.c", "abc", true},      {"a.c", "ac", false},           {"^a*$", "", true},
      {"^a+b+$", "aabbb", true}, {"^a+b+$", "aaba", false},      {"^[\\]a-]+$", "a]-", true},
      {"a$b^", "xa$b^", true},   {"", "anything", true},         {"b?c$", "abcx", false},
  };
  for (const auto& [pattern, text, matches] : cases)
    EXPECT_EQ(MatchPattern::compile(pattern)->matches(text), matches) << pattern << " on " << text;
  for (const char* pattern : {"[a-", "[a", "[]", "[z-a]", "*a", "^*", "a**", "a\\"})
    EXPECT_FALSE(MatchPattern::compile(pattern)) << pattern;
}

TEST(MatchPattern, DoesNotBacktrack) {
  std::string pattern = "^";
  for (int i = 0; i < 50; i++) pattern += "a*";
  EXPECT_FALSE(MatchPattern::compile(pattern + "b$")->matches(std::string(5000, 'a')));
}
