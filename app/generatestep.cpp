// The step --generate, which prints a definition for a SELECT.
#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/steps.h"

namespace app {
namespace {

// The bare defaults of a style leave no gap between the columns and give labels no size. A single word therefore stands for a fuller text.
struct StyleWord {
  const char* word;
  std::string_view text;
};

constexpr StyleWord styleWords[] = {
    {"tabular", "style(type=tabular left_margin=37 horizontal_spread=55 header_top_margin=16 header_bottom_margin=20) text(border=4)"},
    {"grid", "style(type=grid)"},
    {"form",
     "style(type=form horizontal_spread=73 vertical_spread=32 detail_top_margin=40 detail_bottom_margin=24) column(border=5) "
     "text(background.mode=1) vantile(color=15790320)"},
    {"group", "style(type=group left_margin=5 horizontal_spread=55) group(1) text(alignment=0)"},
    {"label",
     "style(type=label left_margin=150 detail_top_margin=40 vertical_spread=40) vantile(units=2 label.width=2500 label.height=1000 "
     "label.columns=3 label.rows=10 label.columns.spacing=125 label.sheet=yes)"},
};

constexpr std::string_view boldHeadings = R"( text(font.face="MS Sans Serif" font.height=-8 font.weight=700 font.family=2 font.pitch=2))";

std::string styleTextOf(const std::string& style) {
  if (style.find('(') != style.npos) return style;

  const auto known = std::ranges::find_if(styleWords, [&](const StyleWord& entry) { return strcasecmp(entry.word, style.c_str()) == 0; });
  return (known == std::end(styleWords) ? "style(type=" + style + ")" : std::string(known->text)) + std::string(boldHeadings);
}

}  // namespace

void generate(Session& session, Words words) {
  VmTransaction* const connection = session.connection();
  char error[VN_ERROR_SIZE];
  char* const syntax =
      vnSyntaxFromSQL(0, 0, connection, toCodePage(words[1]).c_str(), nullptr, toCodePage(styleTextOf(words[0])).c_str(), error);

  // A procedure has been run to find its columns.
  vmRollback(connection);
  if (!syntax) {
    throw Failure{*error ? toUtf8(error) : "this style cannot be generated",
                  "Give one of the styles tabular, grid, form, group and label, and a SELECT that runs with --sql.\n"
                  "It can have up to 1000 columns; leave out those of a binary or image type."};
  }

  std::string text = toUtf8(syntax);
  vnSyntaxFree(0, syntax);
  std::erase(text, '\r');
  std::puts(text.c_str());
}

}  // namespace app
