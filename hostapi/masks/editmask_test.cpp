#include "hostapi/masks/editmask.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"

using namespace vm;

TEST(EditMask, FormatsValues) {
  reloadLocaleSettings();
  const VnDateTime day = *parseDateTime(ProgramText("2024-02-28"), DateKind::date);
  const VnDateTime early = *parseDateTime(ProgramText("6:05:04.007"), DateKind::time);
  const struct {
    const char* mask;
    MaskKind kind;
    DbValue value;
    const char* text;
  } cases[] = {
      {"###-##-####", MaskKind::text, std::string("123456789"), "123-45-6789"},
      {"###-##-####", MaskKind::text, std::string("12"), "12 -  -    "},
      {"!!-####", MaskKind::text, std::string("ab7"), "AB-7   "},
      {"\\A:Aa^", MaskKind::text, std::string("1bC"), "A:1bc"},
      {"###-##-####", MaskKind::text, {}, ""},
      {"(!!)", MaskKind::text, std::string("abcd  "), "(ABCD)"},  // nothing of a longer text is hidden
      {"###,###.00", MaskKind::number, 1234.5, "1,234.50"},
      {"##0%", MaskKind::number, std::int64_t{12}, "12%"},  // "%" is a literal and does not scale
      {"#,##0.00", MaskKind::decimal, Decimal{-123456, 3}, "-123.46"},
      {"MM/DD/YYYY", MaskKind::date, day, "02/28/2024"},
      {"dd-mmm-yy", MaskKind::date, day, "28-Feb-24"},
      {"JJJ/YYYY", MaskKind::date, day, "059/2024"},
      {"D: DD", MaskKind::date, day, "D: 28"},
      {"HH:MM:SS:FFF", MaskKind::time, early, "06:05:04:007"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 6, 5), "28.02.2024 06:05"},
  };
  for (const auto& [mask, kind, value, text] : cases) EXPECT_EQ(EditMask::compile(mask, kind)->format(value), text) << mask;
  EXPECT_FALSE(EditMask::compile("", MaskKind::text));
  EXPECT_FALSE(EditMask::compile("0.0.0", MaskKind::number));
  for (const char* const mask : {"hh:mm AM/PM", "hh:mm a/p", "h:mmA/P"}) EXPECT_FALSE(EditMask::compile(mask, MaskKind::time)) << mask;
}
