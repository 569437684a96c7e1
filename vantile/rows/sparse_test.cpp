#include "vantile/rows/sparse.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing.h"
#include "vantile/rows/view.h"

namespace vn {
namespace {

TEST(Sparse, RepeatedValuesAreShownOnceInAGroup) {
  const auto vantile = vantileOf(
      "release 8; table(column=(type=long name=g dbname=\"g\") column=(type=char(9) name=a dbname=\"a\") column=(type=long name=b "
      "dbname=\"b\"))"
      "group(level=1 by=(\"g\")) column(id=2 name=a x=\"0\" y=\"0\" height=\"1\" width=\"1\") column(id=3 name=b x=\"0\" y=\"0\" "
      "height=\"1\" width=\"1\")"
      "compute(band=detail name=c expression=\"b\" x=\"0\" y=\"0\" height=\"1\" width=\"1\") sparse(names=\"a~tc~tb\")"
      "data(1, \"x\", 1,  1, \"x\", 1,  1, \"x\", 2,  1, \"y\", 2,  1, null, 2,  1, null, 2,  2, null, 2)");
  std::string hidden;
  for (long row = 0; row < 7; row++) {
    for (const VnObject* object :
         repeatedObjects(viewOf(*vantile), row, [&](const VnObject&field, long at) { return evaluate(*vantile, field.name, at); }))
      hidden += object->name;
    hidden += ' ';
  }
  EXPECT_EQ(hidden, " acb a   acb  ");
}

}  // namespace
}  // namespace vn
