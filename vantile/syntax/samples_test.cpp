#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

#include "vantile/syntax/compiler.h"
#include "vantile/syntax/testing/samplefiles.h"
#include "vantile/syntax/writer.h"

namespace vn {

TEST(Samples, CoverEveryStyleAndObjectTypeAndSurviveARoundTrip) {
  std::set<int> styles;
  std::set<VnObjectType> types;
  for (const auto& sample : sampleDefinitionFiles()) {
    std::ifstream file(sample);
    const CompileResult original = compileSyntax(std::string(std::istreambuf_iterator<char>(file), {}));
    ASSERT_TRUE(original.vantile) << sample << ": " << original.error;

    const std::string written = writeSyntax(*original.vantile);
    const CompileResult again = compileSyntax(written);
    ASSERT_TRUE(again.vantile) << sample << ": " << again.error << "\n" << written;

    // The computed fields of a rich text Vantile are written in reverse order.
    std::ranges::reverse(again.vantile->richTextComputes);
    EXPECT_EQ(writeSyntax(*again.vantile), written) << sample;

    styles.insert(original.vantile->processing);
    forEachObject(*original.vantile, [&](const VnObject& object) { types.insert(object.type); });
  }

  EXPECT_EQ(styles.size(), std::size_t(richTextStyle) + 1);
  EXPECT_EQ(types.size(), objectTypeCount);
}

}  // namespace vn
