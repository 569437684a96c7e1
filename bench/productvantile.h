#pragma once
// A Vantile that retrieves the rows of ProductDatabase.

#include <memory>
#include <string>

#include "vantile/rows/testing/fixtures.h"

namespace vm {
class Transaction;
}

// `where` is the end of the SELECT, and may be empty.
std::unique_ptr<vn::VnInstance> makeProductVantile(vm::Transaction& connection, const std::string& where = {});
