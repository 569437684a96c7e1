#include "hostapi/formats/amount.h"

#include <gtest/gtest.h>

namespace vm {
namespace {

TEST(Amount, IsToldFromACode) {
  constexpr const char* amounts[] = {
      "1234567",
      "1.234.567,89",
      "1,234,567.89",
      "1'234'567.89",
      "12,34,567.00",
      "1\xA0"
      "234\xA0"
      "567,89",
      "-12,50",
      "12.50-",
      "(1,234.50)",
      "$1,234.50",
      "19%",
      "0.0038",
      "1.25E+20",
      "EUR1,234.50",
      "EUR12345678",
      "1.234,50EUR",
      "1500kg",
      "12345678kg",
      "5.069m2",
      "13:05:09",
      "10:30Uhr",
      "1:25000",
      "12/31/2025",
      "31.12.2025,",
      "2025-12-31",
      "12/2025",
      "01.02.25",
  };
  for (const char* const word : amounts) EXPECT_TRUE(isAmount(word)) << word;

  constexpr const char* codes[] = {
      "ATU12345678",
      "AB12345678901234",
      "a1234567890b",
      "12345678Z",
      "SN-1234",
      "0731/9876543-210",
      "0731/987654",
      "10.0.17763.5329",
      "192.168.1.100",
      "CH-600.3.456.789-5",
      "978-3-16-148410-0",
      "2026-000123",
      "0049731987654",
      "00:11:22:33:44:55",
      "89370400440532013",
      "1984-11-02/1985-03-17",
      "1,2,3,4,5,6,7,8",
      "Invoice",
      "",
  };
  for (const char* const word : codes) EXPECT_FALSE(isAmount(word)) << word;
}

}  // namespace
}  // namespace vm
