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
      {"", PageRange::allPages, "123456789"},   {"2,5-7", PageRange::allPages, "2567"},       {"2,3-", PageRange::allPages, "2"},
      {"3-", PageRange::allPages, "123456789"}, {"2 4", PageRange::allPages, "24"},           {"1-5", PageRange::evenPages, "24"},
      {"1-5 8,9", PageRange::oddPages, "135"},  {"8-99999999999", PageRange::allPages, "89"},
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

}  // namespace
}  // namespace vm
