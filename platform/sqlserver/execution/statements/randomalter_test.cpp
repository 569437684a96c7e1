// Changes the constraints and names of two tables at random, between changes of their rows. Whatever the order, a failed statement must
// change nothing, and the rows must satisfy every constraint that the catalog lists.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/sqlserver/errorcode.h"
#include "platform/sqlserver/testing/testclient.h"
#include "platform/testing/seededruns.h"

namespace platform::sqlserver {
namespace {

// The query finds the rows that violate the constraint.
struct ConstraintRule {
  std::string name;
  std::string violations;
};

const ConstraintRule constraintRules[] = {
    {"pk", "select {key} from {parent} group by {key} having count(*) > 1"},
    {"fk", "select r from c where r is not null and r not in (select {key} from {parent})"},
    {"ck", "select {key} from {parent} where {key} > 2"},
};

const std::string alterPatterns[] = {
    "insert {parent} values ({number})",
    "insert c values ({number})",
    "insert c default values",
    "delete {parent} where {key} = {number}",
    "delete c",
    "update {parent} set {key} = {number} where {key} = {number}",
    "alter table {parent} add constraint pk primary key ({key})",
    "alter table {parent} add constraint ck check ({key} <= 2)",
    "alter table c add constraint fk foreign key (r) references {parent}",
    "alter table c add constraint df default {number} for r",
    "alter table {parent} drop constraint {constraint}",
    "alter table c drop constraint {constraint}, {constraint}",
    "alter table c drop constraint {constraint}",
    "sp_rename {parent}, {name}",
    "sp_rename '{parent}.{key}', {name}",
};

TEST(SqlRandom, ConstraintsHoldThroughAlterAndRename) {
  constexpr int stepsPerRun = 80;
  TestClient client;
  const auto valuesOf = [&](const std::string& placeholder) -> std::vector<std::string> {
    if (placeholder == "number") return {"1", "2", "3"};
    if (placeholder == "name") return {"p", "P", "q", "c"};
    if (placeholder == "constraint") return {"pk", "ck", "fk", "df"};
    const std::string parent = "from sysobjects where type = 'U' and name <> 'c'";
    return {client.run(placeholder == "parent" ? "select name " + parent : "select col_name(id, 1) " + parent)};
  };

  forEachSeed(/*defaultRuns=*/5, [&](RandomSource& random) {
    const auto expand = [&](const std::string& pattern) { return random.expandPlaceholders(pattern, valuesOf); };
    const auto state = [&] {
      return client.run(expand("select * from {parent} select * from c select id, name from sysobjects select name from sysindexes"));
    };

    client.run("begin tran create table p(k int not null) create table c(r int null)");
    for (int step = 0; step < stepsPerRun && !HasFailure(); step++) {
      const std::string statement = expand(random.pick(alterPatterns));
      const std::string before = state();
      const std::string outcome = client.run(statement);
      SCOPED_TRACE(statement + ": " + outcome + " " + TestClient::lastMessage());

      EXPECT_NE(outcome, "!" + std::to_string(int(ErrorCode::engineFailure)));
      EXPECT_TRUE(!outcome.starts_with('!') || state() == before);
      for (const ConstraintRule& rule : constraintRules) {
        const bool exists = client.run("select object_id('" + rule.name + "')") != "null";
        EXPECT_EQ(exists ? client.run(expand("select 0 where exists (" + rule.violations + ")")) : "", "") << rule.name;
      }
    }
    client.run("rollback tran");
  });
}

}  // namespace
}  // namespace platform::sqlserver
