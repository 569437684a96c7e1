#pragma once
// Support for the tests of describe and modify: an open window, and both functions with results that are easy to compare.

#include <string>
#include <string_view>

#include "vantile/props/props.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

// A grouped list of three employees. The column "hidden" has no object.
constexpr const char* staffDefinition = R"vn(release 8;
vantile(units=1 pointer="ARROW!") header(height=20) detail(height=20) summary(height=20)
table(column=(type=char(10) update=yes key=yes name=name dbname="emp.name")
      column=(type=number name=sal dbname="emp.sal")
      column=(type=char(1) name=hidden dbname="emp.hidden")
      retrieve="SELECT name, sal, hidden FROM emp WHERE sal > :least" arguments=(("least", number))
      update="emp" updatewhere=1 updatekeyinplace=no sort="name A")
group(level=1 by=("hidden") header.height=10 trailer.height=12)
text(band=header name=name_t text="Name" color="0~tif(1 > 2, 255, 0)" x="0" y="0" height="18" width="50")
column(id=1 name=name x="0" y="0" height="18" width="50" tabsequence=10)
column(id=2 name=sal x="50" y="0" height="18" width="50" tabsequence=20)
compute(band=summary name=total expression="sum(sal for all)" x="50" y="0" height="18" width="50")
data("Ann",10,"a","Bo",20,"a","Cy",30,"b"))vn";

struct PropertyFixture : WindowFixture {
  using WindowFixture::WindowFixture;

  // Returns "none" for an empty list of requests.
  std::string describe(std::string_view requests) const { return vn::describe(vantile(), requests).value_or("none"); }

  // Returns "done", or the position, counted from 1, at which a statement failed.
  std::string modify(std::string_view statements) const {
    const ModifyResult result = vn::modify(vantile(), statements);
    return result.ok ? "done" : std::to_string(result.errorOffset + 1);
  }
};

}  // namespace vn
