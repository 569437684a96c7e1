#include "vantile/html/script/forms.h"

#include <algorithm>
#include <iterator>

namespace vn::html {

namespace {

constexpr std::string_view dates = "DatetimeManagement";
constexpr std::string_view compareDates = "DatetimeManagement VN_DatetimeCompare";
constexpr std::string_view compareTimes = "DatetimeManagement VN_TimeCompare";
constexpr bool modernScript = true;

constexpr ClientForm formTable[] = {
    // Operators.
    {OpCode::negate, "(-$1)"},
    {OpCode::multiply, "($1 * $2)"},
    {OpCode::add, "VN_Add($1, $2)"},
    {OpCode::subtract, "VN_Add($1, -$2)"},
    {OpCode::divide, "VN_Divide($1, $2)", "", NullResult::alsoFromFunction},
    {OpCode::power, "VN_Power($1, $2)", "", NullResult::alsoFromFunction},
    {OpCode::logicalAnd, "($1 && $2)"},
    {OpCode::logicalOr, "($1 || $2)"},
    {OpCode::logicalNot, "(!$1)"},

    // Comparisons.
    {OpCode::numberLess, "(VN_To15Digits($1) < VN_To15Digits($2))"},
    {OpCode::numberLessOrEqual, "(VN_To15Digits($1) <= VN_To15Digits($2))"},
    {OpCode::numberNotEqual, "(VN_To15Digits($1) != VN_To15Digits($2))"},
    {OpCode::numberEqual, "(VN_To15Digits($1) == VN_To15Digits($2))"},
    {OpCode::numberGreater, "(VN_To15Digits($1) > VN_To15Digits($2))"},
    {OpCode::numberGreaterOrEqual, "(VN_To15Digits($1) >= VN_To15Digits($2))"},
    {OpCode::textLess, "($1 < $2)"},
    {OpCode::textLessOrEqual, "($1 <= $2)"},
    {OpCode::textNotEqual, "($1 != $2)"},
    {OpCode::textEqual, "($1 == $2)"},
    {OpCode::textGreater, "($1 > $2)"},
    {OpCode::textGreaterOrEqual, "($1 >= $2)"},
    {OpCode::timeLess, "(VN_TimeCompare($1,$2) < 0)", compareTimes},
    {OpCode::timeLessOrEqual, "(VN_TimeCompare($1,$2) <= 0)", compareTimes},
    {OpCode::timeNotEqual, "(VN_TimeCompare($1,$2) != 0)", compareTimes},
    {OpCode::timeEqual, "(VN_TimeCompare($1,$2) == 0)", compareTimes},
    {OpCode::timeGreater, "(VN_TimeCompare($1,$2) > 0)", compareTimes},
    {OpCode::timeGreaterOrEqual, "(VN_TimeCompare($1,$2) >= 0)", compareTimes},
    {OpCode::dateLess, "(VN_DatetimeCompare($1,$2) < 0)", compareDates},
    {OpCode::dateLessOrEqual, "(VN_DatetimeCompare($1,$2) <= 0)", compareDates},
    {OpCode::dateNotEqual, "(VN_DatetimeCompare($1,$2) != 0)", compareDates},
    {OpCode::dateEqual, "(VN_DatetimeCompare($1,$2) == 0)", compareDates},
    {OpCode::dateGreater, "(VN_DatetimeCompare($1,$2) > 0)", compareDates},
    {OpCode::dateGreaterOrEqual, "(VN_DatetimeCompare($1,$2) >= 0)", compareDates},

    // Predicates.
    {OpCode::betweenNumber, "VN_Between(VN_To15Digits($1),VN_To15Digits($2),VN_To15Digits($3))", "VN_Between"},
    {OpCode::betweenText, "VN_Between($1,$2,$3)", "VN_Between"},
    {OpCode::betweenDate, "VN_BetweenByFunc($1,$2,$3, VN_DatePartsCompare)", "DatetimeManagement VN_BetweenByFunc VN_DatePartsCompare"},
    {OpCode::betweenTime, "VN_BetweenByFunc($1,$2,$3, VN_TimeCompare)", "DatetimeManagement VN_BetweenByFunc VN_TimeCompare"},
    {OpCode::like, "VN_ConvertLike($2{,$3}).test($1)", "VN_ConvertLike", {}, modernScript},
    {OpCode::match, "(new RegExp(VN_MatchPattern($2))).test($1)", "VN_MatchPattern", {}, modernScript},
    {OpCode::isNumber, "VN_IsNumber($1)"},
    {OpCode::isDate, "VN_IsDate($1)", dates},
    {OpCode::isTime, "VN_IsTime($1)", dates},

    // Functions that return a number.
    {OpCode::abs, "Math.abs($1)"},
    {OpCode::acos, "Math.acos($1)"},
    {OpCode::asin, "Math.asin($1)"},
    {OpCode::atan, "Math.atan($1)"},
    {OpCode::ceiling, "Math.ceil(VN_To15Digits($1))"},
    {OpCode::cos, "Math.cos($1)"},
    {OpCode::exp, "Math.exp($1)"},
    {OpCode::floor, "Math.floor(VN_To15Digits($1))"},
    {OpCode::log, "Math.log($1)"},
    {OpCode::sin, "Math.sin($1)"},
    {OpCode::sqrt, "VN_SquareRoot($1)", "", NullResult::alsoFromFunction},
    {OpCode::tan, "Math.tan($1)"},
    {OpCode::logTen, "VN_LogTen($1)", "VN_LogTen"},
    {OpCode::sign, "VN_Sign($1)", "VN_Sign"},
    {OpCode::truncate, "VN_Truncate($1, $2)", "VN_Truncate"},
    {OpCode::round, "VN_Round( $1, $2)"},
    {OpCode::mod, "VN_Mod($1, $2)"},
    {OpCode::pi, "(Math.PI * $1)"},
    {OpCode::rand, "Math.floor(Math.random() * $1)"},
    {OpCode::rgb, "(($1&255)+(256*($2&255))+(65536*($3&255)))"},
    {OpCode::fact, "VN_Fact($1)", "VN_Fact", NullResult::fromFunction},
    {OpCode::numberFromText, "parseFloat($1)"},
    {OpCode::realFromText, "parseFloat($1)"},
    {OpCode::longFromText, "parseInt($1)"},
    {OpCode::integerFromText, "parseInt($1)"},

    // The client counts positions in a text from 0, and has -1 for a text that is not found.
    {OpCode::asc, "($1.charCodeAt(0) || 0)", "", {}, modernScript},
    {OpCode::len, "$1.length"},
    {OpCode::pos, "VN_Pos($1, $2{, $3})", "VN_Pos"},
    {OpCode::lastPos, "VN_LastPos($1{.substring(0, $3)}, $2)", "VN_LastPos"},

    // Functions that return a text.
    {OpCode::lower, "$1.toLowerCase()"},
    {OpCode::upper, "$1.toUpperCase()"},
    {OpCode::left, "$1.substring(0,$2)"},
    {OpCode::right, "VN_Right($1, $2)", "VN_Right"},
    {OpCode::mid, "VN_Mid($1, $2{, $3})", "VN_Mid"},
    {OpCode::replace, "VN_Replace($1, $2, $3, $4)", "VN_Replace"},
    {OpCode::leftTrim, "VN_LeftTrim($1)", "VN_LeftTrim"},
    {OpCode::rightTrim, "VN_RightTrim($1)", "VN_RightTrim"},
    {OpCode::trim, "VN_Trim( $1)"},
    {OpCode::wordCap, "VN_WordCap($1)", "VN_WordCap"},
    {OpCode::fill, "VN_Fill($1, $2)", "VN_Fill", NullResult::alsoFromFunction},

    // SPACE(0) is one blank.
    {OpCode::space, "VN_Fill(\" \", Math.trunc($1) || 1)", "VN_Fill", NullResult::alsoFromFunction},
    {OpCode::character, "String.fromCharCode($1&255)", "", {}, modernScript},
    {OpCode::bitmap, "$1"},

    // The client has no access to the settings files of the server, so it uses the default value.
    {OpCode::profileInt, "$4"},
    {OpCode::profileString, "$4"},

    // Dates and times. The client's months count from 0 and its years from 1900.
    {OpCode::day, "$1.day", dates},
    {OpCode::month, "($1.month + 1)", dates},
    {OpCode::year, "($1.year + 1900)", dates},
    {OpCode::hour, "$1.hour", dates, NullResult::forMissingTime},
    {OpCode::minute, "$1.min", dates, NullResult::forMissingTime},
    {OpCode::second, "$1.sec", dates, NullResult::forMissingTime},
    {OpCode::dayNumber, "(VN_DayNumber($1) + 1)", "DatetimeManagement VN_DayNumber"},
    {OpCode::dayName, "VN_DayName($1)", "DatetimeManagement VN_DayName"},
    {OpCode::daysAfter, "VN_DaysAfter($2, $1)", "DatetimeManagement VN_DaysAfter"},
    {OpCode::secondsAfter, "VN_SecondsAfter($2, $1)", "DatetimeManagement VN_SecondsAfter"},
    {OpCode::dateFromText, "VN_DateParse($1)", dates, NullResult::fromFunction},
    {OpCode::dateFromDateTime, "VN_DatetimeToDate($1)", "DatetimeManagement VN_DatetimeToDate"},
    {OpCode::dateFromNumbers, "VN_MakeDate($1, $2, $3)", "DatetimeManagement VN_MakeDate", NullResult::alsoFromFunction},
    {OpCode::dateTimeFromText, "VN_DatetimeParse($1)", dates, NullResult::fromFunction},
    {OpCode::dateTimeFromDate, "(new VN_DatetimeClass($1,{$2|null}))", dates},
    {OpCode::timeFromText, "VN_TimeParse($1)", dates, NullResult::fromFunction},
    {OpCode::timeFromDateTime, "VN_DatetimeToTime($1)", "DatetimeManagement VN_DatetimeToTime", NullResult::forMissingTime},
    {OpCode::relativeDate, "VN_RelativeDate($1, $2)", "DatetimeManagement VN_RelativeDate", NullResult::alsoFromFunction},
    {OpCode::relativeTime, "VN_RelativeTime($1, $2)", "DatetimeManagement VN_RelativeTime", NullResult::fromFunction},
    {OpCode::today, "VN_Today()", dates},
    {OpCode::now, "VN_Now()", dates},
    {OpCode::stringFromDate, "{VN_FormatDate($2, $1)|VN_DateToString($1)}", "DatetimeManagement VN_FormatDate"},
    {OpCode::stringFromTime, "VN_FormatDate({$2|\"[TIME]\"}, $1)", "DatetimeManagement VN_FormatDate"},

    // Rows and pages. The client counts rows from 0.
    {OpCode::currentRow, "(exprCtx.row + 1)"},
    {OpCode::rowCount, "exprCtx.vn.rowCount", pageValuesSection},
    {OpCode::rowHeight, "exprCtx.vn.rowHeight", pageValuesSection},
    {OpCode::page, "exprCtx.vn.currPage", pageValuesSection},
    {OpCode::pageCount, "exprCtx.vn.pageCount", pageValuesSection},
    {OpCode::pageAcross, "1"},
    {OpCode::pageCountAcross, "1"},
    {OpCode::isRowModified, "(exprCtx.vn.rows[exprCtx.row][0].itemStatus % 2 == 1)"},
    {OpCode::isRowNew, "(exprCtx.vn.rows[exprCtx.row][0].itemStatus >= 2)"},
    {OpCode::isSelected, "false"},
};

}  // namespace

const ClientForm* findClientForm(OpCode code) {
  const auto* const found = std::ranges::find(formTable, code, &ClientForm::code);
  return found == std::end(formTable) ? nullptr : found;
}

}  // namespace vn::html
