#pragma once
// Sends the statements of one update, and keeps account of what the database has stored.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/database/textlimit.h"
#include "vantile/rows/database/updateplan.h"
#include "vantile/rows/database/updatetransaction.h"
#include "vantile/rows/sql/rowsql.h"
#include "vantile/rows/store/rows.h"

namespace vn {

struct RowCounts {
  int inserted = 0;
  int updated = 0;
  int deleted = 0;
};

class UpdateRun {
 public:
  // `target` says what the update writes to; see SentRows.
  UpdateRun(VnInstance& vantile, DatabaseHandle database, std::string target);
  UpdateRun(const UpdateRun&) = delete;

  // Sends all statements, in a transaction of their own if the connection is the Vantile's. Returns false after reporting a failure.
  bool sendChanges();

  // Identities and outputs go into the rows only after all statements have succeeded, so that a failed update leaves the rows unchanged.
  // Timestamps wait until the changes are final, because after a rollback the rows have their old ones again.
  void storeGeneratedValues();

  // Returns what was sent. After a success, the caller accepts the changes at once or when the transaction has been committed.
  std::shared_ptr<SentRows> sentRows() const { return sentRows_; }

  // Returns null if what the previous update has sent is no longer in the database, or has already been accepted.
  std::shared_ptr<SentRows> previousUpdate() const { return previousUpdate_; }

  // Notifies the windows of these values.
  void displayGeneratedValues();

  const RowCounts& counts() const { return counts_; }

 private:
  enum Outcome { succeeded, skippedByOwner, hadNothingToInsert, failed, stoppedByOwner };

  static bool endsUpdate(Outcome outcome) { return outcome == failed || outcome == stoppedByOwner; }

  struct GeneratedValue {
    PlannedStatement statement;
    int column;
    DbValue value;
  };

  // ---- The plan ----

  const Row& rowAt(const Rows::Position& position) const;
  std::optional<Rows::Position> locate(const PlannedStatement& planned) const;
  void clearSentFlags();
  bool canReinsertRows();
  bool needsReinsertion(const Row& row);
  Outcome sendPlannedStatements();

  // ---- One row ----

  Outcome sendRow(const PlannedStatement& planned, const Rows::Position& position);
  RowStatement buildStatement(PlannedStatement::Kind kind, const Row& row) const;
  Cell timestampOf(const Row& row) const;
  Outcome leaveNew(const PlannedStatement& planned);
  void confirm(const PlannedStatement& planned, RowId id, Outcome outcome);
  void prepareRow(const PlannedStatement& planned, const Rows::Position& position);
  bool isKeyOrIdentity(int column) const;
  void correctUnsentKeys(const PlannedStatement& planned, const std::vector<int>& storedKeys = {});
  void prepareRowOfOwner(const PlannedStatement& planned);

  // ---- Its statement or procedure call ----

  Outcome sendStatement(const PlannedStatement& planned, const Rows::Position& position);
  Outcome sendToProcedure(const PlannedStatement& planned, const Rows::Position& position, const VnUpdateMethod& method);
  void addGeneratedValue(const PlannedStatement& planned, int column, DbValue value);
  bool isSendable(const std::string& error);
  Outcome previewAndExecute(const PlannedStatement& planned);
  bool execute(bool isGenerated);
  bool checkOneRowWasAffected(bool isGenerated);

  // ---- What the database has chosen, and the documents ----

  bool lacksKey(const Row& row) const;
  bool readGeneratedValues(const PlannedStatement& planned);
  std::optional<std::string> selectTimestamp();
  Outcome writeBlobs(const PlannedStatement& planned);

  VnInstance& vantile_;
  const DatabaseHandle database_;
  const std::shared_ptr<Rows> rows_;
  const RowSqlBuilder builder_;
  std::optional<BlobAccess> blobs_;
  const TextLimit textLimit_;
  const bool hadChanges_;
  UpdateTransaction transaction_;
  const std::shared_ptr<SentRows> sentRows_;
  std::shared_ptr<SentRows> previousUpdate_;

  // The statement that is being sent, or was sent last.
  std::string sql_;
  std::vector<GeneratedValue> generatedValues_;
  RowCounts counts_;

  // Whether rows with new keys are deleted and inserted, once that has been decided.
  std::optional<bool> canReinsertRows_;
};

}  // namespace vn
