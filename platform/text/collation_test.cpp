#include "platform/text/collation.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <string>
#include <vector>

namespace platform {
namespace {

TEST(Collation, OrdersAllAlphabetsLikeADictionary) {
  // The texts of one group differ in letter case only.
  const std::vector<std::vector<std::string>> ascending = {
      {""},       {" a"},         {"#a"},         {"€a"},           {"😀a"},       {"10"},           {"2"},     {"a", "A"},
      {"á", "Á"}, {"ab", "AB"},   {"a-b"},        {"áb", "Áb"},     {"coop"},     {"co'op"},        {"co-op"}, {"coops"},
      {"École"},  {"ecolf"},      {"łodz"},       {"łódź", "ŁÓDŹ"}, {"zebra"},    {"αλφα", "ΑΛΦΑ"}, {"άλφα"},  {"φωσ", "ΦΩΣ"},
      {"φως"},    {"Ежи", "ежи"}, {"ёжи", "Ёжи"}, {"жук"},          {"ひらがな"}, {"漢字"},
  };

  for (std::size_t i = 0; i < ascending.size(); i++) {
    for (std::size_t j = 0; j < ascending.size(); j++) {
      for (const std::string& a : ascending[i]) {
        for (const std::string& b : ascending[j]) EXPECT_EQ(compareWords(a, b), int(i > j) - int(i < j)) << a << " : " << b;
      }
    }
  }
}

}  // namespace
}  // namespace platform
