#include "app/rowname.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "app/session.h"

namespace {

void openDefinition(app::Session& session, const std::string& definition) {
  for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
  vmStart();
  const std::string file = std::filesystem::path(std::getenv("VANTILE_DATA")) / "rows.vn";
  std::ofstream(file) << definition;
  session.open(file);
}

// The table has the columns in another order than the window, which shows neither passwords nor the number of the customer.
TEST(RowName, HasTheFirstTextsThatTheUserSees) {
  app::Session session;
  openDefinition(session, R"(release 8; vantile(units=1) detail(height=40) table(
    column=(type=long name=customer dbname="customer" key=yes) column=(type=char(200) name=note dbname="note")
    column=(type=char(20) name=boat dbname="boat") column=(type=char(20) name=code dbname="code")
    column=(type=char(1) name=paid dbname="paid") column=(type=char(1) name=class dbname="class" values="Laser~tl/Dragon~td")
    column=(type=long name=berth dbname="berth" key=yes))
    column(id=2 x="0" y="20" width="90" height="16") column(id=3 x="50" y="2" width="40" height="16")
    column(id=4 x="0" y="2" width="9" height="16" edit.password=yes)
    column(id=5 x="10" y="2" width="9" height="16" checkbox.text="" checkbox.on="y" checkbox.off="n")
    column(id=6 x="20" y="2" width="9" height="16" ddlb.vscrollbar=yes)
    column(id=7 x="95" y="2" width="9" height="16" format="'B'000")
    data(1, "Möwe, the long text of a boat that Holö has sold", "Gull", "secret", "y", "d", 7,
         2, "first line~r~nsecond line", null, "secret", "n", "l", 8, 3, null, null, null, null, null, null))");
  const std::vector<std::string> names{"\"B007, Dragon, Gull\"", "\"B008, Laser, first line...\"", ""};
  for (int row = 1; row <= int(names.size()); row++) EXPECT_EQ(app::nameRow(session.window(), row), names[std::size_t(row) - 1]);
  vnModify(session.window(), "boat.visible='0~tif(berth = 7, 0, 1)'");
  EXPECT_EQ(app::nameRow(session.window(), 1), "\"B007, Dragon, Möwe, the long text of a boat that Hol...\"");
}

TEST(RowName, TellsTheRowFromThoseNearIt) {
  app::Session session;
  openDefinition(session, R"(release 8; vantile(units=1) detail(height=20) table(
    column=(type=char(9) name=a dbname="a") column=(type=char(9) name=b dbname="b") column=(type=char(9) name=c dbname="c")
    column=(type=char(9) name=d dbname="d") column=(type=char(9) name=e dbname="e"))
    column(id=1 x="0" y="2" width="9" height="16") column(id=2 x="10" y="2" width="9" height="16") column(id=3 x="20" y="2" width="9" height="16")
    column(id=4 x="30" y="2" width="9" height="16") column(id=5 x="40" y="2" width="9" height="16")
    data("Friday", "7 pm", "Faust", "Huber", "A1", "Friday", "7 pm", "Faust", "Maier", "A2", "Friday", "8 pm", "Carmen", "Maier", "A2"))");
  EXPECT_EQ(app::nameRow(session.window(), 2), "\"Friday, 7 pm, Faust, Maier\"");
  EXPECT_EQ(app::nameRow(session.window(), 3), "\"Friday, 8 pm, Carmen\"");
}

}  // namespace
