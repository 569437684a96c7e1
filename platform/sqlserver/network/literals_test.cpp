#include "platform/sqlserver/network/literals.h"

#include <gtest/gtest.h>

namespace platform::sqlserver {
namespace {

TEST(NetworkLiterals, LoseNoCharacterOnAServer) {
  const struct {
    const char* sql;
    const char* sent;
  } cases[] = {
      {"select 'a\\b', \"\\\"", "select 'a\\b', \"\\\""},
      {"insert t values ('a\\\nb')", "insert t values ('a\\\\\n\nb')"},
      {"insert t values ('a\\\r\nb', \"c\\\n\")", "insert t values ('a\\\\\r\n\r\nb', \"c\\\\\n\n\")"},
      {"select 'é' [é], \"é\" -- 'é'\n, 'e'", "select N'é' [é], \"é\" -- 'é'\n, 'e'"},
      {"select 'it''s é' /* 'é */ where a = N'é'", "select N'it''s é' /* 'é */ where a = N'é'"},
      {"select 'é", "select N'é"},
  };
  for (const auto& [sql, sent] : cases) EXPECT_EQ(protectLiterals(sql, /*knowsUnicode=*/true), sent);
  EXPECT_EQ(protectLiterals("select 'é\\\n'", /*knowsUnicode=*/false), "select 'é\\\\\n\n'");
  EXPECT_EQ(textLiteral("it's\\\né", /*knowsUnicode=*/true), "N'it''s\\\\\n\né'");
}

TEST(NetworkLiterals, OldServersGetOrdinaryNamesWithoutBrackets) {
  EXPECT_EQ(quotedName("shop", /*knowsBrackets=*/false), "shop");
  EXPECT_EQ(quotedName("shop", /*knowsBrackets=*/true), "[shop]");
  for (const char* name : {"a delete b", "select", "a]b", "a--", ""}) EXPECT_EQ(quotedName(name, false)[0], '[') << name;
}

}  // namespace
}  // namespace platform::sqlserver
