#include <gtest/gtest.h>

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace vn {

TEST(Samples, CoverEveryStyleAndObjectTypeAndSurviveARoundTrip) {
  std::set<int> styles;
  std::set<VnObjectType> types;
  for (const auto& sample : std::filesystem::directory_iterator("samples/definitions")) {
    std::ifstream file(sample.path());
    const CompileResult original = compileSyntax(std::string(std::istreambuf_iterator<char>(file), {}));
    ASSERT_TRUE(original.vantile) << sample.path() << ": " << original.error;

    const std::string written = writeSyntax(*original.vantile);
    const CompileResult again = compileSyntax(written);
    ASSERT_TRUE(again.vantile) << sample.path() << ": " << again.error << "\n" << written;
    EXPECT_EQ(writeSyntax(*again.vantile), written) << sample.path();

    styles.insert(original.vantile->processing);
    forEachObject(*original.vantile, [&](const VnObject& object) { types.insert(object.type); });
  }

  EXPECT_EQ(styles.size(), std::size_t(richTextStyle) + 1);
  EXPECT_EQ(types.size(), objectTypeCount);
}

}  // namespace vn
