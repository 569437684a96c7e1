// The steps that read and change properties: --describe and --modify.
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/steps.h"
#include "include/kqvne80info.h"

namespace app {

namespace {

// Splits a list of requests at the white space outside quotes and parentheses.
std::vector<std::string> splitRequests(const std::string& text) {
  std::vector<std::string> requests(1);
  char openQuote = 0;
  bool isEscaped = false;
  int depth = 0;
  for (const char character : text) {
    if (isEscaped) {
      isEscaped = false;
    } else if (openQuote) {
      isEscaped = character == '~';
      if (character == openQuote) openQuote = 0;
    } else if (character == '"' || character == '\'') {
      openQuote = character;
    } else if (character == '(' || character == ')') {
      depth += character == '(' ? 1 : -1;
    } else if (depth == 0 && std::isspace(static_cast<unsigned char>(character))) {
      requests.emplace_back();
      continue;
    }
    requests.back() += character;
  }
  std::erase(requests, "");
  return requests;
}

// Returns the name that makes the expression of a request such as "evaluate('prise * 2', 1)" invalid, or an empty text.
std::string unknownNameIn(const Session& session, const std::string& request) {
  const std::size_t begin = request.find_first_of("'\"");
  if (begin == request.npos) return {};

  // The escape characters belong to the quotes around the expression and to its literals, never to a name.
  std::string expression = request.substr(begin + 1, request.rfind(request[begin]) - begin - 1);
  std::erase(expression, '~');

  char name[VN_ERROR_SIZE];
  vnInfoUnknownName(session.window(), toCodePage(expression).c_str(), name);
  return toUtf8(name);
}

Failure invalidRequest(const Session& session, const std::string& text) {
  const std::vector<std::string> requests = splitRequests(text);
  const auto invalid = std::ranges::find_if(requests, [&](const std::string& request) { return !session.describeIfValid(request); });
  const std::string& request = invalid == requests.end() ? text : *invalid;

  if (request.find('(') != request.npos) {
    const std::string name = unknownNameIn(session, request);
    return {request + " cannot be evaluated", name.empty()
                                                  ? "Check the syntax of the expression: \"evaluate('sum(amount for all)', 1)\""
                                                  : "Correct '" + name + "': no column, computed field or argument has this name."};
  }
  return {"there is no '" + request + "'", "Name an object and its property: \"amount.color\", \"vantile.table.sort\""};
}

}  // namespace

void describe(Session& session, Words words) {
  const std::optional<std::string> values = session.describeIfValid(words[0]);
  if (!values) throw invalidRequest(session, words[0]);
  std::puts(values->c_str());
}

void modify(Session& session, Words words) {
  const std::string statements = toCodePage(words[0]);
  const bool wasComplete = !isPartMissing();
  const int errorPosition = vnModify(session.window(), statements.c_str());
  if (errorPosition == 0 && wasComplete) requireAllParts();
  if (errorPosition == 0) return;

  const std::size_t errorIndex = std::min(std::size_t(errorPosition) - 1, statements.size());
  const bool isCrosstabList = statements.rfind(".crosstab.", std::size_t(errorPosition)) != std::string::npos;
  const bool lacksDatabase = isCrosstabList && !session.isConnected() && !session.isSavedReport();
  const bool isPrinter = statements.substr(0, errorIndex).ends_with(".printer=");
  throw Failure{"invalid statement at: " + toUtf8(statements.substr(errorIndex).c_str()),
                lacksDatabase ? "The lists of a crosstab need the database. Write --retrieve before this step."
                : isPrinter   ? "There is no such printer. The section [devices] of your win.ini lists them."
                              : "The statements before it were applied. Write \"amount.color=255 city.x='10'\"."};
}

}  // namespace app
