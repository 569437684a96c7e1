#include "platform/sqlserver/network/session.h"

#include <algorithm>
#include <charconv>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/network/literals.h"
#include "platform/sqlserver/network/results.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// The first version that follows the standard's rules for nulls, blanks and names by default. Tables with indexed views or computed
// columns then refuse changes by sessions that do not.
constexpr int firstStandardVersion = 9;

constexpr const char* maxTextSize = "2147483647";

// Some servers have no row for their own language.
constexpr const char* dateOrderQuery = "select dateformat from master.dbo.syslanguages where langid = @@langid";

// Returns 8 for "Microsoft SQL Server  2000 - 8.00.194" and 6 for "SQL Server 6.50".
int majorVersionIn(std::string_view text) {
  const std::size_t dash = text.find(" - ");
  if (dash != text.npos) text.remove_prefix(dash);
  text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
  int version = 0;
  std::from_chars(text.data(), text.data() + text.size(), version);
  return version;
}

}  // namespace

// DB-Library's sessions cut texts to 4,096 bytes. They would be written back like that. An administrator can also have switched off the
// counts of changed rows for all users, and without them nobody would notice a conflict.
NetworkSession::NetworkSession(std::shared_ptr<Wire> wire) : wire_(std::move(wire)) {
  const auto answers = query("set nocount off set textsize " + std::string(maxTextSize) + " select @@version " + dateOrderQuery);
  if (!answers.empty()) majorVersion_ = majorVersionIn(answers[0][0]);
  if (answers.size() > 1) setDateOrder(answers[1][0]);
  if (majorVersion_ >= firstStandardVersion)
    run("set ansi_nulls, ansi_warnings, ansi_padding, concat_null_yields_null, arithabort, quoted_identifier on");
}

std::string NetworkSession::prepareBatch(const std::string& sql) const { return protectLiterals(sql, knowsUnicode()); }

std::string NetworkSession::withWholeTexts(const std::string& select) const {
  if (textSize_.empty()) return select;
  return "set textsize " + std::string(maxTextSize) + " " + select + "\nset textsize " + textSize_;
}

void NetworkSession::noteSettings(const BatchText& text) {
  if (!text.textSize.empty()) textSize_ = text.textSize;
  if (!text.showPlan.empty()) showsPlan_ = text.showPlan == "on";
  if (text.changesDatabase) database_->clear();
  if (text.changesLanguage) isDateOrderStale_ = true;
  if (text.dateOrder.empty()) return;
  dateOrder_ = text.dateOrder;
  isDateOrderStale_ = false;
}

bool NetworkSession::enter(const Database& database, DbProcess* owner) {
  if (database == database_) return true;

  if (*database != databaseName()) {
    NetworkResults results(wire_, owner);
    results.keepWaiting = keepWaiting;
    if (!results.start("use " + quotedName(*database, knowsUnicode())) || !results.finish()) return false;
  }
  database_ = database;
  return true;
}

const std::string& NetworkSession::databaseName() {
  if (database_->empty()) *database_ = ask("select db_name()").value_or("");
  return *database_;
}

const std::string& NetworkSession::dateOrder() {
  if (std::exchange(isDateOrderStale_, false)) setDateOrder(ask(dateOrderQuery).value_or(""));
  return dateOrder_;
}

void NetworkSession::setDateOrder(const std::string& answer) {
  if (!answer.empty()) dateOrder_ = lowerCase(answer);
}

void NetworkSession::resolveDoubt() {
  Transactions& transactions = wire_->transactions();
  if (!transactions.isInDoubt() || wire_->isReceiving()) return;
  const auto answer = ask("select @@trancount");
  int level = 0;
  if (answer && std::from_chars(answer->data(), answer->data() + answer->size(), level).ec == std::errc()) transactions.setLevel(level);
}

std::vector<std::vector<std::string>> NetworkSession::query(const std::string& sql) {
  NetworkResults results(wire_, /*owner=*/nullptr);
  results.keepWaiting = keepWaiting;
  std::vector<std::vector<std::string>> rows;
  results.start(sql);
  while (results.next() != Results::noMoreResults) {
    const int columnCount = int(results.columns().size());
    for (int column = 1; column <= columnCount; column++) results.bind(column, Bind::text);
    while (results.nextRow() == Row::rowRead) {
      std::vector<std::string>& row = rows.emplace_back();
      for (int column = 1; column <= columnCount; column++) {
        const auto* const text = std::get_if<std::string>(&results.value(column));
        row.push_back(text ? *text : "");
      }
    }
  }
  return rows;
}

std::optional<std::string> NetworkSession::ask(const std::string& sql) {
  const auto rows = query(sql);
  return rows.empty() ? std::nullopt : std::optional(rows[0][0]);
}

bool NetworkSession::run(const std::string& sql) {
  NetworkResults results(wire_, /*owner=*/nullptr);
  results.keepWaiting = keepWaiting;
  return results.start(sql) && results.finish();
}

}  // namespace platform::sqlserver
