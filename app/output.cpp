// Properties, pictures, paper.
#include <cstdio>

#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

constexpr const char* checkFolder = "Check that its folder is there and has room, and that you may write in it.";

std::string quoted(const std::string& text) {  // as a text in a statement
  std::string result = "\"";
  for (const char c : text) {
    if (c == '"' || c == '~') result += '~';
    result += c;
  }
  return result + '"';
}

}  // namespace

void describe(Session& session, Words words) {
  const std::string answer = session.describe(words[0]);
  if (answer == "!")
    throw Failure{"there is no '" + words[0] + "'", "Name an object and its property: \"amount.color\", \"vantile.table.sort\""};
  puts(answer.c_str());
}

void modify(Session& session, Words words) {
  const std::string statements = fromUtf8(words[0]);
  const int wrong = vnModify(session.window(), statements.c_str());
  if (!wrong) return;
  const std::string rest = statements.substr(std::min(std::size_t(wrong) - 1, statements.size()));
  throw Failure{"this is wrong: " + toUtf8(rest.c_str()), "What stands before it is done. Write \"amount.color=255 city.x='10'\"."};
}

void paint(Session& session, Words words) {
  if (!vmSavePicture(session.window(), fromUtf8(words[0]).c_str()))
    throw Failure{"the picture " + words[0] + " could not be written", checkFolder};
}

void print(Session& session, Words words) {
  constexpr int quietly = 1;
  if (vnModify(session.window(), fromUtf8("vantile.print.filename=" + quoted(words[0])).c_str()) ||
      vnSendMessage(session.window(), VNM_PRINT, quietly, 0) != 0)
    throw Failure{words[0] + " could not be printed", checkFolder};
}

}  // namespace app
