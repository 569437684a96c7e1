// The definitions in samples/: between them every style and every type of object.
#include <fstream>

#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace vn {

TEST(Samples, StayTheSameWhenWrittenAndCompiledAgain) {
  int types[15] = {}, styles = 0;
  for (const auto& file : std::filesystem::directory_iterator("samples/definitions")) {
    std::ifstream in(file.path());
    const std::string text{std::istreambuf_iterator(in), {}};
    const CompileResult original = compileSyntax(text);
    ASSERT_TRUE(original.vantile) << file.path() << ": " << original.error;
    const std::string written = writeSyntax(*original.vantile);
    const CompileResult again = compileSyntax(written);
    ASSERT_TRUE(again.vantile) << file.path() << ": " << again.error << "\n" << written;
    EXPECT_EQ(writeSyntax(*again.vantile), written) << file.path();

    styles |= 1 << original.vantile->processing;
    for (int type = 0; type < 15; ++type) types[type] += original.vantile->objectCount(VnObjectType(type));
  }
  EXPECT_EQ(styles, 0xff);
  for (int type = 0; type < 15; ++type) EXPECT_GT(types[type], 0) << statementKeyword(VnObjectType(type));
}

}  // namespace vn
