// Compares calculations with amounts of money, which columns of doubles hold, with the same calculations in whole cents.

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

using Units = std::int64_t;

// Writes units / 10^places.
std::string decimalText(Units units, int places) {
  std::string digits = std::to_string(std::abs(units));
  if (std::ssize(digits) <= places) digits.insert(0, std::size_t(places + 1) - digits.size(), '0');
  if (places > 0) digits.insert(digits.size() - std::size_t(places), ".");
  return (units < 0 ? "-" : "") + digits;
}

std::string withoutTrailingZeros(std::string text) {
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

// Rounds halves away from zero.
Units divideRounded(Units units, Units divisor) { return (std::abs(units) + divisor / 2) / divisor * (units < 0 ? -1 : 1); }

struct Invoice {
  Units price;      // in cents
  Units quantity;   // in tenths
  Units rate;       // in hundredths of a percent
  Units firstPaid;  // in cents

  Units amount() const { return price * quantity; }
  Units withTax() const { return amount() * (10'000 + rate); }
};

Invoice randomInvoice(platform::RandomSource& random) {
  constexpr Units rates[] = {0, 550, 700, 825, 1900, 2000};
  Invoice invoice{.price = random.between(-50, 200'000), .quantity = random.between(1, 999), .rate = random.pick(rates), .firstPaid = 0};
  invoice.firstPaid = random.between(0, 200'000);
  return invoice;
}

TEST(Amounts, AreRightToTheCent) {
  platform::forEachSeed(3, [](platform::RandomSource& random) {
    constexpr long invoiceCount = 400;
    std::vector<Invoice> invoices;
    std::string data;
    Units totalOfPrices = 0;
    Units totalWithTax = 0;
    for (long row = 0; row < invoiceCount; row++) {
      const Invoice& invoice = invoices.emplace_back(randomInvoice(random));
      totalOfPrices += invoice.price;
      totalWithTax += invoice.withTax();
      data += (data.empty() ? "" : ", ") + decimalText(invoice.price, 2) + ", " + decimalText(invoice.quantity, 1) + ", " +
              decimalText(invoice.rate, 4) + ", " + decimalText(invoice.amount(), 3) + ", " + decimalText(invoice.firstPaid, 2) + ", " +
              decimalText(invoice.price - invoice.firstPaid, 2);
    }
    const auto vantile = makeVantile(
        "release 8; table(column=(type=number name=price dbname='a') column=(type=number name=quantity dbname='b') "
        "column=(type=number name=rate dbname='c') column=(type=number name=amount dbname='d') column=(type=number name=first dbname='e') "
        "column=(type=number name=second dbname='f')) data(" +
        data + ")");

    for (long row = 0; row < invoiceCount; row++) {
      const Invoice& invoice = invoices[std::size_t(row)];
      const std::string withTax = decimalText(divideRounded(invoice.withTax(), 100'000), 2);
      const struct {
        const char* expression;
        std::string expected;
      } cases[] = {
          {"string(price * quantity * (1 + rate), '0.00')", withTax},
          {"string(price * quantity + price * quantity * rate, '0.00')", withTax},
          {"string(round(price * quantity * (1 + rate), 2), '0.00')", withTax},
          {"string(price * quantity * (1 + rate))", withoutTrailingZeros(decimalText(invoice.withTax(), 7))},
          {"amount <> price * quantity", "false"},
          {"amount / quantity = price and amount / price = quantity", invoice.price == 0 ? "false" : "true"},
          {"price - first - second > 0 or price - second < first", "false"},
          {"price - first - second", "0"},
          {"mod(price, 0.01) + mod(amount, 0.001)", "0"},
          {"truncate(price * quantity, 2)", withoutTrailingZeros(decimalText(invoice.amount() / 10, 2))},
          {"int(price * 100) = price * 100 and ceiling(price * 100) = price * 100", "true"},
      };
      for (const auto& [expression, expected] : cases)
        ASSERT_EQ(evaluate(*vantile, expression, row), expected)
            << expression << " for " << decimalText(invoice.price, 2) << ", " << decimalText(invoice.quantity, 1) << ", "
            << decimalText(invoice.rate, 4);
    }

    EXPECT_EQ(evaluate(*vantile, "sum(price for all)"), withoutTrailingZeros(decimalText(totalOfPrices, 2)));
    EXPECT_EQ(evaluate(*vantile, "sum(price * quantity * (1 + rate) for all)"), withoutTrailingZeros(decimalText(totalWithTax, 7)));
    EXPECT_EQ(evaluate(*vantile, "sum(price - first for all) - sum(second for all)"), "0");
    EXPECT_EQ(evaluate(*vantile, "cumulativesum(price - first - second for all)", invoiceCount - 1), "0");

    ASSERT_TRUE(setFilter(*vantile, "amount <> price * quantity or price - first - second > 0"));
    arrangeRows(*vantile);
    EXPECT_EQ(viewOf(*vantile).rowCount(), 0);
  });
}

// Each of these accounts adds an error of 3.6e-15.
TEST(Amounts, OfManySettledAccountsAddUpToZero) {
  constexpr int accountCount = 10'000;
  std::string data = "19.53, -1.88, -17.65";
  for (int account = 1; account < accountCount; account++) data += ", 19.53, -1.88, -17.65";
  const auto vantile = makeVantile("release 8; table(column=(type=number name=amount dbname='a')) data(" + data + ")");
  EXPECT_EQ(evaluate(*vantile, "sum(amount for all)"), "0");
  EXPECT_EQ(evaluate(*vantile, "sum(abs(amount) for all)"), "390600");
  EXPECT_EQ(evaluate(*vantile, "avg(abs(amount) for all)"), "13.02");
}

// A database gives 1.3860000000000001 for 19.8 * 0.07.
TEST(Amounts, ThatReadTheSameFormOneGroup) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(1) name=name dbname='n') column=(type=number name=tax dbname='t' values='reduced~t1.386/') "
      "sort='tax A name A') group(level=1 by=('tax')) column(id=2 name=tax x='0' y='0' width='1' height='1' edit.codetable=yes) "
      "data('c', 1.3860000000000001, 'a', 2.5, 'b', 1.386, 'd', 1.3860000000000001)");
  EXPECT_EQ(joinFirstColumn(*vantile), "bcda");
  const struct {
    const char* expression;
    const char* value;
  } cases[] = {
      {"count(tax for group 1)", "3"},
      {"count(tax for all distinct)", "2"},
      {"mode(tax for all)", "1.386"},
      {"lookupdisplay(tax)", "reduced"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(evaluate(*vantile, expression, 1), value) << expression;
}

TEST(Amounts, EqualRatiosFormOneGroup) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=number name=a dbname='a') column=(type=number name=b dbname='b')) group(level=1 by=('a / b')) "
      "data(1.10, 3, 3.30, 9, 0.11, 0.3)");
  EXPECT_EQ(evaluate(*vantile, "count(a for group 1)"), "3");
}

}  // namespace
}  // namespace vn
