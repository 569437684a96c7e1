#include "hostapi/pagerange.h"

#include <gtest/gtest.h>

#include <string>

namespace vm {
namespace {

TEST(PageRange, IsParsedUpToItsFirstError) {
  const struct {
    const char* text;
    PageRange::Parity parity;
    const char* pages;
  } cases[] = {
      {"", PageRange::allPages, "123456789"},  {"2,5-7", PageRange::allPages, "2567"},       {"2,7-", PageRange::allPages, "2789"},
      {"3-", PageRange::allPages, "3456789"},  {"2 4", PageRange::allPages, "24"},           {"1-5", PageRange::evenPages, "24"},
      {"1-5 8,9", PageRange::oddPages, "135"}, {"8-99999999999", PageRange::allPages, "89"}, {"-2", PageRange::allPages, "12"},
      {"7-,-2", PageRange::allPages, "12789"},
  };
  for (const auto& [text, parity, pages] : cases) {
    const PageRange range(text, parity);
    std::string contained;
    for (int page = 1; page <= 9; page++) {
      if (range.contains(page)) contained += std::to_string(page);
    }
    EXPECT_EQ(contained, pages) << text;
  }
}

TEST(PageRange, IsMeaningfulIfAllOfItNamesPages) {
  for (const char* const text : {"", "2", "2,5-7", "2 4", "3-3", "3-", "-3", "1,3-"})
    EXPECT_TRUE(PageRange(text, 0).isMeaningful()) << text;
  for (const char* const text : {"0", "0-0", "2,0", "7-5", "abc", "2,abc", "-", "-0", "0-", "1-2-3", "--3", ",2", "1-2 3", "3-x"})
    EXPECT_FALSE(PageRange(text, 0).isMeaningful()) << text;
}

}  // namespace
}  // namespace vm
