#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "hostapi/database/dbcatalog.h"
#include "include/kqmss80.h"
#include "platform/testing/seededruns.h"

namespace {

// Returns each condition as [left|comparison|value] with its star and connector, or "none" if the clause is refused.
std::string parsedClause(const std::string& statement, DbClause clause = dbWhereClause) {
  DbTransaction block;
  block.operation = DbOperation::parseConditions;
  block.argText = statement;
  block.arg5 = clause;
  KQ_DB_Rout(&block);
  EXPECT_EQ(block.returnCode, dbSuccess);

  const auto* conditions = dbResult<std::vector<DbCondition>>(block);
  if (!conditions) return "none";

  std::string text;
  for (const DbCondition& condition : *conditions) {
    EXPECT_FALSE(condition.left.empty() || condition.comparison.empty() || condition.value.empty()) << statement;
    text += "[" + condition.left + "|" + condition.comparison + "|" + condition.value + "]";
    text += std::string(condition.outerJoin, '*') + condition.connector;
  }
  return text;
}

constexpr struct {
  const char* clause;
  const char* expected;
} clauseCases[] = {
    {"where (a > 1 or b like 'x%') and c is not null", "[(a|>|1]or[b|like|'x%']and[c|is not|null]"},
    {"WHERE(a<=1)AND\r\n\tb<>'it''s or )'\r\norder by 1", "[(a|<=|1]and[b|<>|'it''s or )']"},
    {"where a.k*=b.k and c =* d", "[a.k|=|b.k]*and[c|=|d]**"},
    {"where a > ALL (select b from u where c = ')') or b not  in(1, 2)", "[a|> ALL|(select b from u where c = ')')]or[b|not  in|(1, 2)]"},
    {"/* where x */ somewhere where notes = allowed and [unit price] = 2 group by a", "[notes|=|allowed]and[[unit price]|=|2]"},
    {"where ", ""},
    {"", "none"},
    {"group by a having a = 1", "none"},
    {"where not a = 1", "none"},
    {"where exists (select 1)", "none"},
    {"where upper(a) = 'X'", "none"},
    {"where a between 1 and 5", "none"},
    {"where a!=1", "none"},
    {"where (a = 1 or b = 2", "none"},
    {"where a = 1)", "none"},
    {"where a = 'open", "none"},
    {"where a = 1 /* note */ and b = 2", "none"},
};

TEST(Conditions, ClauseIsCutIntoRowsOrRefused) {
  for (const auto& [clause, expected] : clauseCases) EXPECT_EQ(parsedClause("select * from t " + std::string(clause)), expected) << clause;
  EXPECT_EQ(parsedClause("select a from t where b = 2 group by a having a = 1", dbHavingClause), "[a|=|1]");
}

TEST(Conditions, DamagedClausesGiveWholeConditionsOrNone) {
  constexpr const char* fragments[] = {"'", "\"", "[", "]", "(", ")", "*", "=", "/*", "--", " ", "\n", "\x81", " and ", " not ", " all"};
  platform::forEachSeed(20, [&](platform::RandomSource& random) {
    for (int attempt = 0; attempt < 1000; attempt++) {
      std::string text = random.pick(clauseCases).clause;
      for (int damage = random.between(1, 4); damage > 0; damage--) {
        const std::size_t offset = random.below(text.size() + 1);
        const std::size_t removed = random.oneIn(10) ? text.size() : random.below(3);
        text.replace(offset, removed, random.pick(fragments));
      }
      parsedClause(text);
    }
  });
}

}  // namespace
