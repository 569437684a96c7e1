#include "vantile/expr/templates.h"

#include <cstddef>

#include "vantile/expr/expression.h"

namespace vn {

namespace {

// clang-format off
constexpr std::string_view templateTexts[] = {
    "abs( x )", "acos( x )", "asc( s )", "asin( s )", "atan( s )", "avg( #x for %s )", "bitmap ( s )", "ceiling( x )",
    "case( x when a then b when c then d... else e)", "char( x )", "cos( x )", "count( #x for %s )", "crosstabavg( 1 )",
    "crosstabcount( 1 )", "crosstabmax( 1 )", "crosstabmin( 1 )", "crosstabsum( 1 )", "cumulativePercent( #x for %s )",
    "cumulativeSum( #x for %s )", "currentRow()", "date( s )", "datetime( s )", "day( d )", "dayname( d )", "daynumber( d )",
    "daysafter( d, d )", "describe( s )", "exp( x )", "fact( x )", "fill( s, x )", "first( #x for %s )", "getrow()", "gettext()",
    "hour( t )", "if( b, t, f )", "int( x )", "integer( s )", "isDate( s )", "isNull( x )", "isNumber( s )", "isRowModified()",
    "isRowNew()", "isSelected()", "isTime( s )", "large( #x, #x, n for %s )", "last( #x for %s )", "lastpos( s, s, x )", "left( s, n )",
    "leftTrim( s )", "len( s )", "log( x )", "logten( x )", "long( s )", "lookupdisplay( #x )", "lower( s )", "match( s, s )",
    "max( #x for %s )", "median( #x for %s )", "mid( s, start, len )", "min( #x for %s )", "minute( t )", "mod( x, y )",
    "mode( #x for %s )", "month( d )", "now()", "number( s )", "page()", "pageCount()", "pageAcross()", "pageCountAcross()",
    "percent( #x for %s)", "pi( x )", "pos( s, s, x )", "profileint( s, s, s, x)", "profilestring( s, s, s, s)", "rand( x )", "real( s )",
    "relativedate( d, x )", "relativetime( t, x )", "replace( s, x, y, s )", "rgb( r, g, b)", "right( s, n )", "rightTrim( s )",
    "round( x, x )", "rowcount()", "rowheight()", "second( t )", "secondsafter( t, t )", "sign( x )", "sin( x )",
    "small( #x, #x, n for %s )", "space( x )", "sqrt( x )", "stdev( #x for %s )", "stdevp( #x for %s )", "string( x, s )",
    "sum( #x for %s )", "tan( x )", "time( s )", "today()", "trim( s )", "truncate( x, y )", "upper( s )", "var( #x for %s )",
    "varp( #x for %s )", "wordcap( s )", "year( d )",
};
// clang-format on

std::string rangeText(int range) {
  if (range >= 1) return "group " + std::to_string(range);
  if (range == Aggregate::pageRows) return "page";
  return range == Aggregate::objectRows ? "crosstab" : "all";
}

}  // namespace

std::span<const std::string_view> functionTemplates() { return templateTexts; }

std::string withRange(std::string_view functionTemplate, int range) {
  constexpr std::string_view placeholder = "%s";
  std::string text(functionTemplate);
  const std::size_t position = text.find(placeholder);
  if (position != text.npos) text.replace(position, placeholder.size(), rangeText(range));
  return text;
}

}  // namespace vn
