#pragma once
// A fixture for tests of the catalog and of table design: a block that is connected to a new, empty database named shop.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "hostapi/database/dbcatalog.h"

namespace mss {

class CatalogFixture : public testing::Test {
 protected:
  using Op = DbOperation;
  using Texts = std::vector<std::string>;

  CatalogFixture();

  // Makes a request and returns its return code.
  int request(DbOperation operation, const void* arg2 = nullptr);

  // Makes a request that must succeed. Returns its record or list, or an empty one if its result is 0.
  template <typename Object>
  Object resultOf(DbOperation operation, const void* arg2 = nullptr) {
    EXPECT_EQ(request(operation, arg2), dbSuccess) << block.messageText;
    const Object* object = dbResult<Object>(block);
    return object ? *object : Object();
  }

  // Makes a request with dbKeepStatements and returns all statements that the block then has.
  Texts keep(DbOperation operation, const void* arg2 = nullptr);

  // Runs the kept statements, which must succeed, and removes them from the block.
  void runKept();

  // Runs a batch that must succeed.
  void run(const std::string& sql);

  // Returns the rows of a query, separated by ", ", with "|" between their values.
  std::string rows(const std::string& sql);

  // Returns a table of dbo with its columns, defaults and extended attributes, and names it in the block for the following requests.
  DbTableInfo describe(const std::string& name);

  DbTransaction block;
};

}  // namespace mss
