#pragma once
// Display formats turn values into the texts that cells and reports show. Compile a mask once and format any number of values with it.
//
//   numbers   "#,##0.00;[RED]-#,##0.00"   up to four sections: positive, negative, zero, null
//   dates     "dd/mm/yyyy hh:mm"          up to two sections: value, null
//   texts     "(@@@) @@@-@@@@"            up to two sections: value, null
//
// A format also reads the texts that people make out of what it has written.
//
// Brackets hold a color, or one of [GENERAL], [CURRENCY], [SHORTDATE], [LONGDATE] and [TIME]. A backslash makes the next character
// literal, and single quotes a whole text.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/digits.h"
#include "include/kqvm80.h"
#include "platform/draw/style.h"

namespace vm {

struct LocaleSettings;

struct FormattedValue {
  std::string text;

  // The color that the mask asks for, or 0 if it names none.
  platform::Color color = 0;
};

class DisplayFormat {
 public:
  enum class Kind { text, number, dateTime };

  // Returns nullopt if the mask is empty or invalid. Callers then use the default format of the value's type.
  static std::optional<DisplayFormat> compile(Kind kind, std::string_view mask);

  // Does the same with the date formats and the currency of other settings than the user's.
  static std::optional<DisplayFormat> compile(Kind kind, std::string_view mask, const LocaleSettings& locale);

  // Call the functions that match the kind of the format. formatNull() suits all kinds. The limit applies to what [GENERAL] writes. An
  // exact decimal keeps its significant digits, and only `decimals` can shorten it.
  FormattedValue formatNumber(double value, DigitLimit generalLimit = allDigits) const;
  FormattedValue formatDecimal(const Decimal& value, DigitLimit generalLimit = allDigits) const;
  FormattedValue formatDateTime(VnDateTime value) const;
  FormattedValue formatText(std::string_view value) const;
  FormattedValue formatNull() const;

  // Returns the number that formatNumber() writes, which may be rounded. A section without digits does not change it.
  double shownNumber(double value) const;

  // Returns the value that a person means by `text`, which has been made out of `shownText`. This format, or formatNull(), gave that for
  // `oldValue`. Numbers are returned as a Decimal or, if they have too many digits, as a double, and the result of a date format has the
  // parts of `dateKind`.
  //
  // The shown text gives the old value unchanged. Otherwise:
  // - A text is read without the literals of the format if all of them stand in their places, and is the value itself if they do not.
  // - A number may lack the literals around its digits. Digits that the format rounds away come from the old value.
  // - The parts of a date stand in the order of the format, as typeddate.h says. What the format hides comes from the old value.
  // Returns nullopt for a text that is no number or date.
  std::optional<DbValue> parse(std::string_view text, std::string_view shownText, const DbValue& oldValue,
                               DateKind dateKind = DateKind::dateTime) const;

  // Returns what formatText writes, but only as far as the first place that the value leaves empty.
  std::string textForEditing(std::string_view value) const;

  // Returns whether a text format has a place for every character of the value, apart from the blanks at its end. A cell shows any other
  // value without the format.
  bool hasPlacesFor(std::string_view value) const;

  // Returns a date format with the same layout whose text can be edited and parsed again: all parts are numbers of full width, hours run to
  // 23, and AM/PM becomes a blank. Formats of other kinds are returned unchanged.
  DisplayFormat forEditing() const;

  enum class PieceKind : std::uint8_t {
    literal,
    // [GENERAL] writes all digits of a number, or the rest of a text.
    general,

    // The digits before the decimal point. If literals interrupt them, as in "###-####", each run is a digitGroup instead.
    integerPart,
    digitGroup,
    decimalPoint,
    fraction,
    exponent,

    // One character of a text.
    character,

    day,
    month,
    year,
    hour,
    minute,
    second,
    subsecond,
    amPm
  };

  // A section is compiled into a sequence of pieces, each of which appends something to the result.
  struct Piece {
    PieceKind kind;

    // For numbers, the digits that are written even if they are zeros. For dates, how many letters the mask has, as in "mmm".
    int width = 0;

    // The digits that a digitGroup or fraction takes at most.
    int maxDigits = 0;

    // An exponent was written with "+", so that positive exponents have a sign too.
    bool showsPlus = false;

    // The text of a literal, and the first letter of an exponent or AM/PM marker, whose case the result follows.
    std::string text{};
  };

  struct Section {
    std::vector<Piece> pieces{};
    platform::Color color = 0;

    // The number is rounded to this many decimal places, unless the section has [GENERAL].
    int decimals = 0;
    bool isGeneral = false;

    // The digits before the point in scientific notation, or 0 if the section has no exponent.
    int mantissaDigits = 0;
    bool isPercentage = false;
    bool groupsThousands = false;
    bool hasAmPm = false;
  };

  // Returns the compiled sections in the order of the mask, for readers outside this class. A section that the mask leaves empty has no
  // pieces.
  const std::vector<Section>& sections() const { return sections_; }

 private:
  friend class FormatCompiler;

  // The indexes of the sections. Formats for dates and texts have only the first, followed by the section for null.
  enum SectionIndex : std::size_t { mainSection, negativeSection, zeroSection, nullNumberSection, nullOtherSection = 1 };

  // Returns null if the mask omits the section or leaves it empty.
  const Section* findSection(SectionIndex index) const;

  // Returns the section in which the number is written: its own, or the main one if it has none.
  const Section& sectionFor(const Digits& value) const;

  Digits digitsOf(double value) const;

  // Makes a share a percentage and drops the decimals that the section does not show.
  static void scaleAndRound(const Section& section, Digits& value, DigitLimit generalLimit);
  FormattedValue formatDigits(Digits value, Digits::Notation generalNotation, DigitLimit generalLimit) const;
  static void appendDigits(std::string& text, const Section& section, const Digits& value, Digits::Notation generalNotation);
  std::string parseText(std::string_view text) const;

  // Returns whether marks divide the digits, as in "###-####".
  bool isCode() const;
  std::optional<DbValue> parseCode(std::string_view text) const;
  std::optional<DbValue> parseNumberText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const;
  static void appendDatePiece(std::string& text, const Section& section, const Piece& piece, const VnDateTime& value);

  Kind kind_ = Kind::text;
  std::vector<Section> sections_;
};

}  // namespace vm
