#include "platform/text/foreigntext.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/text/testing/scopedcodepage.h"

namespace platform {
namespace {

// Each text is written as other programs may write it.
TEST(ForeignText, KeepsWhatTheCodePageCanExpress) {
  const struct {
    int codePage;
    const char* foreign;
    const char* expected;
  } cases[] = {
      {1252, "Ame\u0301lie Bjo\u0308rk, A\u030Angstro\u0308m", "Amélie Björk, Ångström"},
      {1252, "\uFB01nance, o\uFB03ce, \u0132sselmeer", "finance, office, IJsselmeer"},
      {1252, "\u22125\u202F000 e\u2011mail \u25CF 12\u2003km 3\u20124\u20155", "-5\u00A0000 e-mail • 12 km 3-4-5"},
      {1252, "Donau\u00ADdampf\u200Bschiff\uFEFF", "Donaudampfschiff"},
      {1252, "\u2610 Milk \u2611 Bread", "[ ] Milk [x] Bread"},
      {1250, "Ne\u030Cmcova\u0301, Z\u030Cofie", "Němcová, Žofie"},
      {1251, "и\u0306 е\u0308", "й ё"},
      {1253, "Αθη\u0301να ι\u0308\u0301", "Αθήνα ΐ"},
      {1256, "\u200C", "\u200C"},  // It changes the form of Arabic letters.
      {1258, "Vie\u0323\u0302t", "Viê\u0323t"},
      {932, "か\u3099表は\u309A", "が表ぱ"},
      {932, "\u301C\u2016\u00A2\u00A3\u00AC\u2212 \u00A5100 \u2014", "～∥￠￡￢－ ￥100 ―"},
  };
  for (const auto& [codePage, foreign, expected] : cases) {
    const ScopedCodePage page(codePage);
    std::string text;
    EXPECT_TRUE(appendForeignText(text, foreign)) << foreign;
    EXPECT_EQ(page->toUtf8(text), expected);
  }
}

TEST(ForeignText, SaysWhenTheCodePageLacksALetter) {
  const ScopedCodePage western(1252);
  for (const char* const foreign : {"\u0141ukasz", "x\u0141", "c\u030C", "\u0301", "\U0001F600", "\xFF"}) {
    std::string text = "1?";
    EXPECT_FALSE(appendForeignText(text, foreign)) << foreign;
    EXPECT_NE(text.find('?', 2), text.npos) << foreign;
  }
}

}  // namespace
}  // namespace platform
