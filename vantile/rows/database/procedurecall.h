#pragma once
// The arguments of a stored procedure that inserts, updates or deletes a row in place of a generated statement, and the values that it
// returns for that row.

#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// Returns the procedure that the definition names for this kind of statement, or null if a generated statement does the work.
const VnUpdateMethod* procedureFor(const VnTable& table, VnSqlKind kind);

class ProcedureUpdate {
 public:
  struct Output {
    int column;
    DbValue value;
  };

  // Takes the arguments from the row at `position`. Their expressions may call the host, so this may throw VantileGone.
  ProcedureUpdate(VnInstance& vantile, VnUpdateMethod method, const Rows::Position& position);

  // The text that stands for the call in previews and error messages.
  std::string previewText() const { return "execute " + name_ + " "; }

  // If this is not empty, the procedure must not be called. The text is a message for the user.
  const std::string& error() const { return error_; }

  // Returns false if the call fails; the transaction then has the reason.
  bool call(Transaction& database);

  // After a call, returns the values of the OUT and INOUT arguments in the form that their columns hold.
  std::vector<Output> outputs() const;

 private:
  struct OutputColumn {
    std::size_t argumentIndex;
    int column;
    VnColumnType type;
  };

  std::string name_;
  std::vector<DbProcArg> arguments_;
  std::vector<OutputColumn> outputColumns_;
  std::string error_;
};

}  // namespace vn
