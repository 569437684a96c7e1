#pragma once
// Display formats: "#,##0.00;[RED]-#,##0.00", "dd/mm/yyyy", "(###) ###-####".

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/digits.h"
#include "include/kqvm80.h"
#include "platform/draw/style.h"

namespace vm {

struct FormattedValue {
  std::string text;
  platform::Color color = 0;
};                     // 0: none
class DisplayFormat {  // immutable
 public:
  enum class Kind { text, number, dateTime };
  static std::optional<DisplayFormat> compile(Kind, std::string_view mask);  // nothing for an invalid mask: the caller takes its default
  FormattedValue formatNumber(double) const, formatDecimal(const Decimal&) const, formatDateTime(VnDateTime) const,
      formatText(std::string_view) const, formatNull() const;
  DisplayFormat forEditing() const;                          // dd mm yyyy, 24-hour hh, mm, ss; am/pm markers become a blank
  bool dependsOnLocale() const { return dependsOnLocale_; }  // has [CURRENCY], [SHORTDATE] or [LONGDATE]: compile again at every use

 private:
  friend class FormatCompiler;
  enum class Op : std::uint8_t;
  struct Piece {
    Op op;
    std::uint8_t count = 0, most = 0;  // of places: required, all; of a date token: its letters
    std::string literal{};
  };
  struct Section {
    std::vector<Piece> pieces{};
    platform::Color color = 0;
    int decimals = 0, mantissa = 0;  // mantissa: digits before the point of a number with an exponent, else 0
    bool percent = false, grouped = false, general = false, halfDay = false;
  };
  const Section* section(std::size_t index) const;
  FormattedValue formatDigits(Digits, bool exponents) const;

  Kind kind_ = Kind::text;
  bool dependsOnLocale_ = false;
  std::vector<Section> sections_;  // a missing one has no pieces
};

}  // namespace vm
