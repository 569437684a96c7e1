#pragma once
// Sends the rows of a Vantile to the server of an OLE object: one line for each row, or for each group of rows, with the values of the
// object's target expressions. What the server says it is decides whether it gets a text with tabs, a table in RTF, or single cells.

#include <optional>
#include <string>
#include <vector>

#include "platform/com/ole.h"
#include "vantile/record/objects.h"
#include "vantile/rows/store/view.h"

namespace vn {

struct TransferValue {
  // Nullopt stands for a null value.
  std::optional<std::string> text;
  bool isNumber = false;
};

struct TransferTable {
  // The source texts of the target expressions.
  std::vector<std::string> headings;
  std::vector<std::vector<TransferValue>> lines;
};

enum class TransferGrouping {
  // If a target expression has an aggregate, the rows with equal "groupby" values form one line. Otherwise each row does.
  byKeys,
  eachRow
};

// Evaluates the target expressions for the rows of the span. This may run functions of the host, and so may throw VantileGone.
TransferTable transferTableOf(const VnOle& object, const View& view, RowSpan rows, TransferGrouping grouping);

enum class FirstLine { none, empty, headings };

// Separates values by tabs and ends lines with CR LF. All values but numbers are in quotes.
std::string tabTextOf(const TransferTable& table, FirstLine firstLine);

// Returns a complete RTF document, which holds nothing but the table.
std::string rtfOf(const TransferTable& table);

// Sends the rows of the span in the form that suits the server, which is started for this if it does not run. Returns false if the server
// refuses them. The caller keeps the server alive. Throws VantileGone if the server or a function of the host destroys the Vantile.
bool sendRows(const VnOle& object, const View& view, RowSpan rows, platform::OleServer& server);

}  // namespace vn
