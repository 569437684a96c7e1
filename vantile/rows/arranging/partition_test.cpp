#include "vantile/rows/arranging/partition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr const char* partitionedTable =
    "release 8; table(column=(type=char(20) name=kind dbname='kind') column=(type=number name=size dbname='size')) "
    "compute(band=detail name=k expression='kind' x='0' y='0' width='1' height='1') "
    "compute(band=detail name=s expression='size' x='0' y='0' width='1' height='1') "
    "compute(band=detail name=total expression='sum(size + 1 for graph)' x='0' y='0' width='1' height='1') "
    "compute(band=detail name=running expression='cumulativesum(1 for graph)' x='0' y='0' width='1' height='1')";

TEST(Partition, AgreesWithAnOrderedMap) {
  platform::forEachSeed(6, [](platform::RandomSource& random) {
    const auto vantile = makeVantile(partitionedTable);
    View& view = viewOf(*vantile);
    const RowSpan span{random.between(0, 9), random.between(9, 2000)};
    const std::optional<std::string> kinds[] = {std::nullopt, "", "a", "ab", "b"};

    std::map<std::tuple<std::optional<std::string>, int>, std::vector<unsigned>> expected;
    for (long row = 0; row < span.end + 5; row++) {
      const auto& kind = random.pick(kinds);
      const int size = random.between(-60, 60);
      const Cell cells[] = {kind ? Cell::text(*kind) : Cell(), double(size)};
      view.rows->append(cells);
      if (row >= span.first && row < span.end) expected[{kind, size}].push_back(unsigned(row));
    }

    const SortKey keys[] = {{computedFieldExpression(*vantile, "k")}, {computedFieldExpression(*vantile, "s")}};
    const Partition parts(view, span, keys);
    ASSERT_EQ(parts.size(), expected.size());

    PartEvaluator evaluator(view);
    std::size_t part = 0;
    for (auto each = expected.begin(); each != expected.end(); ++each, part++) {
      const auto& [key, rows] = *each;
      EXPECT_TRUE(std::ranges::equal(parts.rows(part), rows));
      EXPECT_EQ(parts.differsAt(part), part > 0 && std::get<0>(std::prev(each)->first) == std::get<0>(key) ? 1u : 0u);

      Evaluation& evaluation = evaluator.on(parts.rows(part));
      EXPECT_EQ(evaluation.computedField("total").number, (std::get<1>(key) + 1) * double(rows.size()));
      EXPECT_EQ(evaluation.computedField("running").number, 1);
      evaluation.moveTo(rows.back());
      EXPECT_EQ(evaluation.computedField("running").number, double(rows.size()));
    }
  });
}

}  // namespace
}  // namespace vn
