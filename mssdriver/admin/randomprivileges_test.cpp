// After each random change of privileges, what the security dialogs show for a user must be what the server allows that user.
// platform/testing/seededruns.h explains how to repeat a run or ask for more runs.
#include <gtest/gtest.h>

#include <cstddef>
#include <string>
#include <vector>

#include "include/kqmss80.h"
#include "mssdriver/admin/privileges.h"
#include "mssdriver/query.h"
#include "mssdriver/testing/adminfixture.h"
#include "platform/testing/seededruns.h"

namespace mss {
namespace {

std::vector<std::string> privilegeChoices(const std::string& placeholder) {
  if (placeholder == "change") return {"grant {what} to {who}", "revoke {what} from {who}"};
  if (placeholder == "what") return {"{action} on products", "select on products ({column})", "all on products ({column}, {column})"};
  if (placeholder == "action") return {"all", "select", "update", "delete", "insert, select"};
  if (placeholder == "column") return {"id", "name", "price"};
  return {"lena", "clerks", "public", "others", "clerks, others"};
}

class RandomPrivileges : public AdminFixture {
 protected:
  RandomPrivileges() {
    run("exec sp_addlogin lena exec sp_addgroup clerks exec sp_addgroup others exec sp_adduser lena, lena, clerks");
    KQ_DB_Rout(&lena);
    query(lena, "use shop");
  }

  Privileges shownPrivileges() { return readTablePrivileges(block, table, grantees).value(); }
  Mark enforced(const std::string& sql) { return query(lena, sql, OnFailure::ignore) ? Mark::granted : Mark::revoked; }

  void expectEnforced(const Privileges& privileges) {
    EXPECT_EQ(enforced("delete products where 1 = 0"), privileges[deletePrivilege].wanted[0]);
    EXPECT_EQ(enforced("insert products select 1, 'x', 1 where 1 = 0"), privileges[insertPrivilege].wanted[0]);
    for (std::size_t i = 0; i < table.columns.size(); i++) {
      const std::string& column = table.columns[i].name;
      const std::string value = column == "name" ? "'x'" : "1";
      EXPECT_EQ(enforced("select " + column + " from products"), privileges[selectPrivilege].wanted[i]) << column;
      EXPECT_EQ(enforced("update products set " + column + " = " + value + " where 1 = 0"), privileges[updatePrivilege].wanted[i])
          << column;
    }
  }

  DbTransaction lena{.logId = "lena", .operation = DbOperation::connect};
  const DbTableInfo table{.name = "products", .owner = "dbo", .columns = {{.name = "id"}, {.name = "name"}, {.name = "price"}}};
  const std::vector<Grantee> grantees{{"lena", "clerks"}};
};

TEST_F(RandomPrivileges, ServerEnforcesWhatIsShownAndWhatIsChosen) {
  platform::forEachSeed(/*defaultRuns=*/20, [&](platform::RandomSource& random) {
    run("exec sp_dropuser lena exec sp_adduser lena, lena, clerks revoke all on products from public, clerks");
    for (int step = 0; step < 8; step++) {
      const std::string change = random.expandPlaceholders("{change}", privilegeChoices);
      SCOPED_TRACE(change);
      run(change);
      expectEnforced(shownPrivileges());
    }

    Privileges chosen = shownPrivileges();
    for (Privilege& privilege : chosen) {
      for (Mark& mark : privilege.wanted) mark = random.oneIn(2) ? Mark::granted : Mark::revoked;
    }
    EXPECT_TRUE(runGrants(block, tableGrants(table, chosen, grantees)));
    expectEnforced(chosen);
  });
}

}  // namespace
}  // namespace mss
