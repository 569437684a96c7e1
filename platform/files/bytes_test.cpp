#include "platform/files/bytes.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>

namespace platform {
namespace {

TEST(Bytes, FollowTheByteOrder) {
  std::string bytes;
  ByteWriter out(bytes, ByteOrder::big);
  out.put<std::uint16_t>(0);
  out.put(-2.0f);
  out.putAt<std::uint16_t>(0, 0x4142);
  EXPECT_EQ(bytes, std::string("AB\xC0\0\0\0", 6));

  ByteReader in(bytes);
  EXPECT_EQ(in.take<std::uint16_t>(), 0x4241);
  in.setOrder(ByteOrder::big);
  EXPECT_EQ(in.take<float>(), -2.0f);
  EXPECT_TRUE(in);
}

TEST(Bytes, ReaderStaysFailedAfterReadingBeyondTheEnd) {
  ByteReader in("abc");
  EXPECT_EQ(in.take<std::uint32_t>(), 0u);
  EXPECT_EQ(in.take(1), "");
  EXPECT_FALSE(in);
}

}  // namespace
}  // namespace platform
