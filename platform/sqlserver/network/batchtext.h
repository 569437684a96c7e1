#pragma once
// Finds out from the text of a batch what the client has to know about it: the server reports neither how it changes the transaction nor
// which statement has inserted a row.

#include <string>
#include <string_view>
#include <vector>

namespace platform::sqlserver {

struct TransactionStep {
  enum class Kind { begin, save, commit, rollback };

  Kind kind;

  // The name of the transaction or savepoint, or an empty text.
  std::string name{};
};

struct BatchText {
  // The statements that begin and end transactions, in the order of the text.
  std::vector<TransactionStep> steps{};

  // True if the batch is one such statement and nothing else.
  bool isSingleStep = false;

  // False if the steps may not all run, or not in this order.
  bool runsInOrder = true;

  bool callsProcedures = false;

  // True if the batch can go on after the failure of a statement as if there had been none, by TRY or in a procedure.
  bool catchesErrors = false;

  // True if the batch consists of queries only, so that a cancel cannot undo anything.
  bool onlyReads = false;

  // True if the last change is an INSERT, and further statements can be added to the batch.
  bool endsWithInsert = false;

  // True if the text contains the word NOEXEC.
  bool changesNoExecute = false;

  // True if the text contains the word USE.
  bool changesDatabase = false;

  // The order of SET DATEFORMAT, such as "dmy", or an empty text. SET LANGUAGE changes it too.
  std::string dateOrder{};
  bool changesLanguage = false;

  // "on" or "off" from SET SHOWPLAN_TEXT and its relatives, or an empty text.
  std::string showPlan{};

  // The number of SET TEXTSIZE, or an empty text.
  std::string textSize{};
};

// `sql` is UTF-8.
BatchText readBatchText(std::string_view sql);

}  // namespace platform::sqlserver
