#include "platform/sqlserver/execution/system/systemprocedures.h"

#include <algorithm>
#include <iterator>

#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

std::vector<SystemProcedure> allSystemProcedures() {
  const std::vector<std::vector<SystemProcedure>> subjects = {accountProcedures(), catalogProcedures(), renamingProcedures()};

  std::vector<SystemProcedure> all;
  for (const std::vector<SystemProcedure>& subject : subjects) std::ranges::copy(subject, std::back_inserter(all));
  return all;
}

}  // namespace

const SystemProcedure* findSystemProcedure(std::string_view name) {
  static const std::vector<SystemProcedure> procedures = allSystemProcedures();
  const auto found = std::ranges::find(procedures, lowerCase(name), &SystemProcedure::name);
  return found == procedures.end() ? nullptr : &*found;
}

}  // namespace platform::sqlserver
