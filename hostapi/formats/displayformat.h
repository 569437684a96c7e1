#pragma once
// Display formats turn values into the texts that cells and reports show. Compile a mask once and format any number of values with it.
//
//   numbers   "#,##0.00;[RED]-#,##0.00"   up to four sections: positive, negative, zero, null
//   dates     "dd/mm/yyyy hh:mm"          up to two sections: value, null
//   texts     "(@@@) @@@-@@@@"            up to two sections: value, null
//
// A format also reads the texts that people make out of what it has written.
//
// Brackets hold a colour, or one of [GENERAL], [CURRENCY], [SHORTDATE], [LONGDATE] and [TIME]. A backslash makes the next character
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

  // The colour that the mask asks for, or 0 if it names none.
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
  // The literals of the format and its currency signs are skipped where the text has them, and the parts of a date are taken in the order
  // of the format. What the format hides comes from the old value: the century, the time of day, or the digits that were rounded away. The
  // shown text itself therefore gives the old value unchanged. Any other form is read as a UserText. Returns nullopt for an invalid text.
  std::optional<DbValue> parse(std::string_view text, std::string_view shownText, const DbValue& oldValue,
                               DateKind dateKind = DateKind::dateTime) const;

  // Reads the text of a date or time in an empty cell, as parse() does, and returns how exactly it says it.
  std::optional<WrittenDateTime> readDateTime(std::string_view text, DateKind dateKind) const;

  // What a date format shows: whether that includes any part of the date, and its year, and the smallest part.
  bool showsDate() const;
  bool showsYear() const;
  DateUnit smallestUnit() const;

  // Returns what formatText writes, but without the blanks that fill up a short value and without what stands behind them.
  std::string textForEditing(std::string_view value) const;

  // Returns whether a text format shows the value. Otherwise the value has to be edited without its format.
  bool hasPlaces() const;

  // What a text format writes in front of each value, such as "CHE-" in "CHE-@@@.@@@". People may leave it out.
  std::string_view literalInFront() const;

  // Returns a date format with the same layout whose text can be edited and parsed again: all parts are numbers of full width, hours run to
  // 23, and AM/PM becomes a blank. Formats of other kinds are returned unchanged.
  DisplayFormat forEditing() const;

  // Makes parse() read 25 as 25 also where the format shows percentages. Only a person leaves out the percent sign.
  void requirePercentSign();

  enum class PieceKind : std::uint8_t {
    literal,
    // [GENERAL] writes all digits of a number, or the rest of a text.
    general,

    // The digits before the decimal point. If literals interrupt those of a code, as in "###-####", each run is a digitGroup instead.
    integerPart,
    digitGroup,
    decimalPoint,
    fraction,
    exponent,

    // One character of a text. The last one of a format without [GENERAL] takes the whole end of a longer text, so that none is hidden.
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

  // A mark between the digits of an amount, such as the blank in "# ##0.00", in front of the last three digits before the point.
  struct DigitMark {
    int digitsBehind;
    std::string text;
  };

  // A section is compiled into a sequence of pieces, each of which appends something to the result.
  struct Piece {
    PieceKind kind;

    // For numbers, the digits that are written even if they are zeros. For dates, how many letters the mask has, as in "mmm".
    int width = 0;

    // The digits that a digitGroup or fraction takes at most, and the characters that a character takes.
    int maxDigits = 0;

    // An exponent was written with "+", so that positive exponents have a sign too.
    bool showsPlus = false;

    // The text of a literal, the marks between the digits of an integerPart, and the first letter of an exponent or AM/PM marker, whose
    // case the result follows.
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

    // A text without a percent sign is no percentage.
    bool needsPercentSign = false;

    // The marks separate the digits of an amount from the right. If they separate its thousands, groupsThousands is set too, and the first
    // of them stands in for the user's separator.
    std::vector<DigitMark> digitMarks{};
    bool groupsThousands = false;
    bool hasAmPm = false;

    // Returns what stands between two digits before the point if `digitsBehind` of them follow, or the empty text.
    std::string separatorInFrontOf(int digitsBehind) const;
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
  const Section* findSection(const Digits& value) const;

  Digits digitsOf(double value) const;

  // Makes a share a percentage and drops the decimals that the section does not show.
  static void scaleAndRound(const Section& section, Digits& value, DigitLimit generalLimit);
  FormattedValue formatDigits(Digits value, Digits::Notation generalNotation, DigitLimit generalLimit) const;
  static void appendDigits(std::string& text, const Section& section, const Digits& value, Digits::Notation generalNotation);
  DbValue parseText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const;
  std::optional<DbValue> parseNumberText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const;
  static void appendDatePiece(std::string& text, const Section& section, const Piece& piece, const VnDateTime& value);

  Kind kind_ = Kind::text;
  std::vector<Section> sections_;
};

}  // namespace vm
