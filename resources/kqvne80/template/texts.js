Texts, numbers and conditions. Positions in a text count from 1.

#s VN_LeftTrim
function VN_LeftTrim(text)
{
    return text.replace(/^ +/, "");
}

#es
#s VN_RightTrim
function VN_RightTrim(text)
{
    var end = text.length;
    while (end > 0 && text.charAt(end - 1) == " ") end--;
    return text.substring(0, end);
}

#es
#s VN_WordCap
// Gives each word a capital, and makes all other letters small.
function VN_WordCap(text)
{
    return text.toLowerCase().replace(/(^| )[^ ]/g, function (start) { return start.toUpperCase(); });
}

#es
#s VN_Fill
// Repeats the text up to the given length. Returns null if that is negative or too long for a text.
function VN_Fill(text, length)
{
    var maxLength = 64000;
    if (length < 0 || length > maxLength) return null;

    text = String(text);
    return text == "" ? "" : text.repeat(Math.ceil(length / text.length)).substring(0, length);
}

#es
#s VN_Mid
// Without a length, the rest of the text is returned.
function VN_Mid(text, start, length)
{
    var rest = text.substring(start - 1);
    return length === undefined ? rest : rest.substring(0, length);
}

#es
#s VN_Pos
// Returns the position of the first occurrence, or 0. An empty text occurs nowhere.
function VN_Pos(text, searched, start)
{
    return searched == "" ? 0 : text.indexOf(searched, start === undefined ? 0 : start - 1) + 1;
}

#es
#s VN_LastPos
function VN_LastPos(text, searched)
{
    return searched == "" ? 0 : text.lastIndexOf(searched) + 1;
}

#es
#s VN_Replace
function VN_Replace(text, start, length, replacement)
{
    var before = text.substring(0, start - 1);
    return before + replacement + text.substring(before.length).substring(length);
}

#es
#s VN_Right
// A negative length gives the whole text.
function VN_Right(text, length)
{
    length = Math.trunc(length);
    return length < 0 ? text : text.substring(text.length - length);
}

#es
#s VN_Space
function VN_Space(count)
{
    return " ".repeat(Math.max(count, 0));
}

#es
#s VN_Fact
// Returns null for numbers that have no factorial, or one that is too large.
function VN_Fact(n)
{
    if (n == null || n != Math.floor(n) || n < 1 || n > 170) return null;

    var product = 1;
    for (var factor = 2; factor <= n; factor++) product *= factor;
    return product;
}

#es
#s VN_LogTen
function VN_LogTen(n)
{
    return Math.log10(n);
}

#es
#s VN_Sign
function VN_Sign(n)
{
    return n > 0 ? 1 : n < 0 ? -1 : 0;
}

#es
#s VN_Truncate
function VN_Truncate(n, places)
{
    return VN_changeAtPlace(n, places, Math.floor);
}

#es
#s VN_Between
function VN_Between(value, low, high)
{
    if (value == null || low == null || high == null) return false;
    return low <= value && value <= high;
}

#es
#s VN_BetweenByFunc
function VN_BetweenByFunc(value, low, high, compare)
{
    return compare(low, value) <= 0 && compare(value, high) <= 0;
}

#es
#s VN_In
// The list of values follows the first argument.
function VN_In(value)
{
    for (var i = 1; i < arguments.length; i++) {
        if (arguments[i] == value) return true;
    }
    return false;
}

#es
#s VN_InByFunc
// The list of values follows the second argument.
function VN_InByFunc(value, compare)
{
    for (var i = 2; i < arguments.length; i++) {
        if (compare(arguments[i], value) == 0) return true;
    }
    return false;
}

#es
#s VN_MatchPattern
// Converts a pattern of MATCH to the source of a regular expression. MATCH has no groups, and takes every character after a backslash literally.
function VN_MatchPattern(pattern)
{
    return pattern.replace(/\\([^])|[(){}|]/g, function (found, escaped) {
        return /^\w$$/.test(escaped || "") ? escaped : "\\" + (escaped || found);
    });
}

#es
#s VN_ConvertLike
// Converts a pattern of LIKE to a regular expression for the whole text. The character after an escape character is taken literally. A pattern with a
// trailing escape character matches nothing.
function VN_ConvertLike(pattern, escape)
{
    pattern = String(pattern);
    escape = escape === undefined ? "" : String(escape).charAt(0);

    var expression = "";
    for (var i = 0; i < pattern.length; i++) {
        var character = pattern.charAt(i);
        if (character == escape) {
            if (i == pattern.length - 1) return /[]/;
            character = pattern.charAt(++i).replace(/\W/, "\\$$&");
        } else if (character == "%") {
            character = "[^]*";
        } else if (character == "_") {
            character = "[^]";
        } else {
            character = character.replace(/\W/, "\\$$&");
        }
        expression += character;
    }
    return new RegExp("^" + expression + "$$");
}

#es
