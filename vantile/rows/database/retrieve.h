#pragma once
// Rows from the database.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/transaction.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"

namespace vn {

struct RetrieveArgument {  // of a retrieve: a value, or a list of them
  RetrieveArgument(DbValue value = {}) : values{std::move(value)} {}
  explicit RetrieveArgument(std::vector<DbValue> list) : values(std::move(list)), isList(true) {}
  std::vector<DbValue> values;
  bool isList = false;
};
struct RetrieveArguments : std::vector<RetrieveArgument> {
  RetrieveArguments() = default;
  RetrieveArguments(std::span<const DbValue> values) : vector(values.begin(), values.end()) {}
  RetrieveArguments(const std::vector<DbValue>& values) : vector(values.begin(), values.end()) {}
};

// Copies the arguments that an application has passed to vnRetrieve.
RetrieveArguments toRetrieveArguments(const VnRetrieveArgs& given);

class Retrieval {
 public:
  enum State { idle, fetching, pending };  // pending: as needed, more can be had
  explicit Retrieval(VnInstance& vantile) : vantile_(vantile) {}
  State state() const { return state_; }
  long start(const RetrieveArguments& arguments, bool yields);  // rows, also of a retrieve that was broken off; -1: refused or failed
  bool fetchMore(bool all = false);                             // false: nothing has come
  void cancel();                                                // from anywhere; the fetch sees it at its next row
  void finish();                                                // what is pending is given up

 private:
  bool open(const RetrieveArguments& arguments);
  bool execute(const std::string& sql);
  bool fetch(long most);
  bool letOthersWork(Rows& rows);
  bool fail(Message text);
  bool give(bool fetched);
  void end();

  VnInstance& vantile_;
  State state_ = idle;
  bool yields_ = false, isCancelled_ = false;
  DatabaseHandle database_;  // as long as there may be more rows
  long nextNews_ = 0;        // with how many rows the watchers hear of them again
  std::vector<ColumnBinding> bindings_;
  std::string sql_;
};
Retrieval& retrievalOf(VnInstance& vantile);

// Nothing: the definition's text cannot be read, or has an argument that nobody declared.
std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database);

// Another SELECT, with the same columns. It decides which table can be updated: that of the statement; none when it has several.
bool replaceSelect(VnInstance& vantile, const std::string& sql);  // false: refused, or wrong, and nothing has changed

}  // namespace vn
