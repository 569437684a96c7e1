#ifdef INPUTFORM
// ---- Names and checks that the functions for dates, numbers and formats share ----

var VN_shortDayNames = ["Sun", "Mon", "Tues", "Wed", "Thurs", "Fri", "Sat"];
var VN_longDayNames = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
var VN_shortMonthNames = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sept", "Oct", "Nov", "Dec"];
var VN_longMonthNames = ["January", "February", "March", "April", "May", "June", "July", "August", "September", "October", "November", "December"];

function VN_Trim(text)
{
    var first = 0;
    var end = text.length;
    while (first < end && text.charAt(first) == " ") first++;
    while (end > first && text.charAt(end - 1) == " ") end--;
    return text.substring(first, end);
}

// ---- Calculating ----

// A binary number holds 0.07 only approximately, and each operation adds to the error: 36.5 * 1.19 gives 43.434999999999995. Here the number that is
// nearest to a decimal of up to 15 digits stands for this decimal, and operations on decimals are exact. All other numbers are results that had to be
// rounded. If one of them is calculated with, and the result agrees with a short number up to the error that it can have, then it is this number.

// All whole numbers up to this one are exact.
var VN_exactLimit = Math.pow(2, 53);

var VN_maxRelativeError = Math.pow(2, -51);

// Returns the shortest decimal that is read as the number: units / 10^places.
function VN_decimalOf(number)
{
    var parts = Number(number).toExponential().split("e");
    var digits = parts[0].replace(".", "");
    return { units: Number(digits), places: digits.replace("-", "").length - 1 - Number(parts[1]) };
}

function VN_isDecimal(number)
{
    return Number(Number(number).toPrecision(15)) == number;
}

// Reading a text gives the nearest number, whatever the power of ten is.
function VN_movePoint(units, places)
{
    return Number(units + "e" + places);
}

// Returns two decimals as whole numbers of the same unit, which is 1 / 10^places, or null if they are no decimals or have too many digits for that.
function VN_inSameUnit(a, b)
{
    var x = VN_decimalOf(a);
    var y = VN_decimalOf(b);
    var places = Math.max(x.places, y.places);
    var unitsOfA = VN_movePoint(x.units, places - x.places);
    var unitsOfB = VN_movePoint(y.units, places - y.places);
    var isExact = VN_isDecimal(a) && VN_isDecimal(b) && Math.abs(unitsOfA) + Math.abs(unitsOfB) < VN_exactLimit;
    return isExact ? { a: unitsOfA, b: unitsOfB, places: places } : null;
}

// The fourth place of a large amount of money is no error.
function VN_greatestError(magnitude)
{
    return Math.min(magnitude * VN_maxRelativeError, 0.00004);
}

// Returns the number with this many digits, or with two places if these are more, if the difference is only an error. The magnitude is that of the
// largest number of the calculation.
function VN_roundToDigits(number, magnitude, digits)
{
    var exponent = Number(magnitude.toExponential().split("e")[1]);
    var scale = VN_movePoint(1, Math.min(Math.max(digits - 1 - exponent, 2), 22));
    var rounded = Math.round(number * scale) / scale;
    return Math.abs(rounded - number) <= VN_greatestError(magnitude) ? rounded : number;
}

// Removes the error from the result of a mathematical function if it agrees with a short number. With 15 digits, many results would do so by chance.
function VN_toShortNumber(result)
{
    return VN_roundToDigits(result, Math.abs(result), 12);
}

// Removes the error from a number that was calculated elsewhere, and that is not calculated with any more.
function VN_withoutRoundingError(number)
{
    return VN_roundToDigits(number, Math.abs(number), 15);
}

function VN_Add(a, b)
{
    var same = VN_inSameUnit(a, b);
    if (same) return VN_movePoint(same.a + same.b, -same.places);

    var sum = a + b;
    var isUnchanged = sum == a || sum == b;
    if (isUnchanged || VN_isDecimal(a) && VN_isDecimal(b)) return sum;
    return VN_roundToDigits(sum, Math.max(Math.abs(a), Math.abs(b), Math.abs(sum)), 12);
}

function VN_Subtract(a, b)
{
    return VN_Add(a, -b);
}

function VN_Multiply(a, b)
{
    var x = VN_decimalOf(a);
    var y = VN_decimalOf(b);
    var areDecimals = VN_isDecimal(a) && VN_isDecimal(b);
    if (areDecimals && Math.abs(x.units * y.units) < VN_exactLimit) return VN_movePoint(x.units * y.units, -x.places - y.places);

    // A decimal near the product is right if dividing it by one of the operands gives the other. So x / y * y is x.
    var product = a * b;
    var decimal = Number(product.toPrecision(15));
    if (Math.abs(decimal - product) > Math.abs(product) * VN_maxRelativeError) return product;
    if (VN_quotientOf(decimal, b) == a || VN_quotientOf(decimal, a) == b || a == b && Math.sqrt(decimal) == a) return decimal;
    return areDecimals ? product : VN_toShortNumber(product);
}

// Returns the number that is nearest to the quotient of the decimals for which the operands stand.
function VN_quotientOf(a, b)
{
    var same = VN_inSameUnit(a, b);
    return same ? same.a / same.b : a / b;
}

// Returns null for a division by 0.
function VN_Divide(a, b)
{
    if (b == 0) return null;
    var quotient = VN_quotientOf(a, b);
    var shortNumber = VN_toShortNumber(quotient);
    if (shortNumber == quotient) return quotient;

    // The dividend may be a product that had to be rounded. The short number is right if multiplying it gives the dividend.
    var areDecimals = VN_isDecimal(a) && VN_isDecimal(b);
    return areDecimals && VN_Multiply(shortNumber, b) != a ? quotient : shortNumber;
}

// Negative numbers have odd roots, so that (-8) ^ (1 / 3) is -2. Their other roots are null.
function VN_Power(base, exponent)
{
    var isRootOfNegative = base < 0 && exponent > 0 && exponent < 1;
    if (!isRootOfNegative) return VN_toShortNumber(Math.pow(base, exponent));
    return VN_Divide(1, exponent) % 2 == 1 ? -VN_toShortNumber(Math.pow(-base, exponent)) : null;
}

// A short number near the root is right only if its square is the number. So VN_SquareRoot(x) * VN_SquareRoot(x) is x. Negative numbers have none.
function VN_SquareRoot(number)
{
    if (number < 0) return null;
    var root = Math.sqrt(number);
    var shortNumber = VN_toShortNumber(root);
    return VN_Multiply(shortNumber, shortNumber) == number ? shortNumber : root;
}

// Returns the remainder of a division, with the sign of the first number. It is 0 for 0.3 and 0.1.
function VN_Mod(a, b)
{
    var same = VN_inSameUnit(a, b);
    if (same) return VN_movePoint(same.a % same.b, -same.places);

    var remainder = a % b;
    var missing = Math.abs(b) - Math.abs(remainder);
    return missing <= VN_greatestError(Math.abs(a)) ? 0 : VN_roundToDigits(remainder, Math.abs(a), 12);
}

// Returns the fraction with the smallest numbers between two positive ones.
function VN_simplestBetween(low, high)
{
    var whole = Math.floor(low);
    if (whole == low) return whole;
    return whole + 1 <= high ? whole + 1 : whole + 1 / VN_simplestBetween(1 / (high - whole), 1 / (low - whole));
}

// Returns the number by which values are compared. It has 15 digits, so that results that look the same are the same. Near the middle between two such
// numbers, an error could decide to which of them the number is rounded, but all results of the same ratio are near the same fraction.
function VN_comparableNumber(number)
{
    var magnitude = Math.abs(number);
    if (!(magnitude >= 1e-8 && magnitude < 1e11)) return VN_withoutRoundingError(number);

    var low = magnitude * (1 - VN_maxRelativeError);
    var high = magnitude * (1 + VN_maxRelativeError);
    var isClear = low.toPrecision(15) == high.toPrecision(15);
    var comparable = Number((isClear ? magnitude : VN_simplestBetween(low, high)).toPrecision(15));
    return number < 0 ? -comparable : comparable;
}

function VN_IsEqual(a, b)
{
    return a == b || Math.abs(a - b) <= Math.abs(a) * 1e-13 && VN_comparableNumber(a) == VN_comparableNumber(b);
}

function VN_IsLess(a, b)
{
    return a < b && !VN_IsEqual(a, b);
}

function VN_IsLessOrEqual(a, b)
{
    return a <= b || VN_IsEqual(a, b);
}

// Changes the digits behind a decimal place, which may be negative, by a function for whole numbers.
function VN_changeAtPlace(number, places, toWholeNumber)
{
    var magnitude = Math.abs(VN_withoutRoundingError(number));
    var decimal = VN_decimalOf(magnitude);
    if (decimal.places > places) {
        places = Math.max(places, -300);
        magnitude = VN_movePoint(toWholeNumber(VN_movePoint(decimal.units, places - decimal.places)), -places);
    }
    return number < 0 ? -magnitude : magnitude;
}

// Rounds halves away from zero.
function VN_Round(number, places)
{
    return VN_changeAtPlace(number, places, Math.round);
}

// ---- Checks ----

function allowInString(text, allowedCharacters)
{
    for (var i = 0; i < text.length; i++) {
        if (allowedCharacters.indexOf(text.charAt(i)) < 0) return false;
    }
    return true;
}

// The type checks of columns get the text and whether an empty text stands for null.
function VN_IsNumber(text, emptyIsNull)
{
    return HTVN_isNumberOf(text, emptyIsNull, "1234567890.eE-");
}

function VN_IsNonNegativeNumber(text, emptyIsNull)
{
    return HTVN_isNumberOf(text, emptyIsNull, "1234567890.eE");
}

function HTVN_isNumberOf(text, emptyIsNull, allowedCharacters)
{
    if (text == "") return emptyIsNull ? true : false;
    var digits = VN_Trim(text);
    return digits != "" && allowInString(digits, allowedCharacters) && !isNaN(digits);
}

// The check of a column with a code table that has all its values. It is called as a member of the column.
function VN_IsValidDisplayOrDataValue(text, emptyIsNull)
{
    if (text == "") return emptyIsNull ? true : false;
    return this.indexOfChoice(this.valueOfDataText(text), this.exactTextOfData(text)) >= 0;
}

// ---- Display formats ----

// Splits a display format into sections, and each of these into tokens: symbols, which may have a meaning, literals, and the keywords in brackets.
// Returns null if the format is not valid.
function VN_splitFormat(format, maxSections)
{
    var sections = [[]];
    var parts = String(format == null ? "" : format).match(/\[[^\]]*\]|'[^']*'|\\[^]|[^]/g) || [];
    for (var i = 0; i < parts.length; i++) {
        var part = parts[i];
        var section = sections[sections.length - 1];
        if (part == ";") {
            sections.push([]);
        } else if (part == "[" || part == "'") {
            return null;
        } else if (part.length == 1) {
            section.push({symbol: part.toLowerCase(), text: part});
        } else if (part.charAt(0) == "[") {
            section.push({keyword: part.slice(1, -1).toLowerCase()});
        } else {
            section.push({text: part.charAt(0) == "'" ? part.slice(1, -1) : part.charAt(1)});
        }
    }
    return sections[0].length == 0 || sections.length > maxSections ? null : sections;
}

// Replaces the keywords that stand for a format of their own. Of the others only [GENERAL] remains; colors are ignored.
function VN_expandKeywords(tokens, formats)
{
    var expanded = [];
    for (var i = 0; i < tokens.length; i++) {
        var keyword = tokens[i].keyword;
        if (formats[keyword]) {
            var inner = VN_splitFormat(formats[keyword], 4) || [[]];
            expanded = expanded.concat(inner[0].filter(function (token) { return token.keyword === undefined; }));
        } else if (keyword === undefined || keyword == "general") {
            expanded.push(tokens[i]);
        }
    }
    return expanded;
}

// Returns a text with one character for each token, in which patterns can be found: the symbol, or "\0" for literals and keywords.
function VN_symbolsOf(tokens)
{
    return tokens.map(function (token) { return token.symbol || "\0"; }).join("");
}

// The pieces of a compiled section are literals, which have a text only, and parts of the value.
function VN_addLiteral(section, text)
{
    var last = section.pieces[section.pieces.length - 1];
    if (last && last.part === undefined) {
        last.text += text;
    } else {
        section.pieces.push({text: text});
    }
}

// Returns the literals of a section, which are what one for null shows. A format without such a section shows null as an empty text.
function VN_literalsOf(section)
{
    return section ? section.pieces.map(function (piece) { return piece.part === undefined ? piece.text : ""; }).join("") : "";
}

// Returns the characters of a formatted text. A blank that pads a short value belongs neither to the literals nor to the value.
function VN_shownCharacters(pieces, value)
{
    var shown = [];
    pieces.forEach(function (piece) {
        var isPadding = piece.part !== undefined && piece.part != "general" && value == "";
        var taken = piece.part === undefined ? piece.text : isPadding ? " " : piece.part == "general" ? value : value.substring(0, piece.maxDigits);
        if (piece.part !== undefined) value = value.substring(taken.length);
        taken.split("").forEach(function (character) {
            shown.push({text: character, isLiteral: piece.part === undefined, isPadding: isPadding});
        });
    });
    return shown;
}

// Compares a corrected text with what was shown before. Returns for each character of the text which of the shown ones it is, or null if it is new.
function VN_compareWithShown(shown, text)
{
    // What the rest of what was shown has in common with the rest of the text, in their order. A literal counts more than all other characters, because
    // people correct what stands between them. But a value with marks of its own can have the same as the format.
    var hasOwnMarks = shown.some(function (character) { return !character.isLiteral && !character.isPadding && /[\x00-\/:-@\[-`{-\x7f]/.test(character.text); });
    var weightOf = function (character) { return character.isLiteral && !hasOwnMarks ? shown.length : 1; };
    var common = shown.concat(0).map(function () { return []; });
    for (var i = shown.length; i >= 0; i--) {
        for (var j = text.length; j >= 0; j--) {
            common[i][j] = 0;
            if (i == shown.length || j == text.length) continue;
            var withPair = shown[i].text == text.charAt(j) ? common[i + 1][j + 1] + weightOf(shown[i]) : 0;
            common[i][j] = Math.max(withPair, common[i + 1][j], common[i][j + 1]);
        }
    }

    var origins = [];
    for (i = 0; origins.length < text.length;) {
        j = origins.length;
        var isPair = i < shown.length && shown[i].text == text.charAt(j) && common[i][j] == common[i + 1][j + 1] + weightOf(shown[i]);
        if (isPair) {
            origins.push(i++);
        } else if (i < shown.length && common[i + 1][j] >= common[i][j + 1]) {
            i++;
        } else {
            origins.push(null);
        }
    }
    return origins;
}

// Returns the sections of a format, or null if it is not valid.
function VN_compiledFormat(formatFunction, format)
{
    // The blank keeps formats such as "constructor" apart from the members of every object.
    var key = " " + (format == null ? "" : format);
    if (formatFunction.compiled[key] === undefined) {
        var sections = formatFunction.compile(format);
        formatFunction.compiled[key] = sections && sections.indexOf(null) < 0 ? sections : null;
    }
    return formatFunction.compiled[key];
}

// Language settings separate thousands by several kinds of blanks, and users type an ordinary one.
function VN_plainBlanks(text)
{
    return text.replace(/\s/g, " ");
}

// Returns what stands between two literals, whose outer blanks do not count, or null if one of them is missing.
function VN_withoutEnds(text, start, end)
{
    start = VN_Trim(VN_plainBlanks(start));
    end = VN_Trim(VN_plainBlanks(end));
    var isBetween = text.length >= start.length + end.length && text.indexOf(start) == 0 && text.slice(text.length - end.length) == end;
    return isBetween ? VN_Trim(text.substring(start.length, text.length - end.length)) : null;
}

// ---- Numbers as texts ----

// The decimal digits of a number without its sign: 0.<digits> times 10 to the power of `point`.
function VN_DigitsClass(value)
{
    var parts = Math.abs(value).toExponential().split("e");
    this.digits = parts[0].replace(".", "").replace(/0+$$/, "");
    this.point = this.digits == "" ? 0 : Number(parts[1]) + 1;

    // Whether these are the digits of a text, which appear without an exponent.
    this.isWritten = false;
}

// Returns the digits of a number that is written in the notation of the script, however many they are, or null for any other text.
function VN_digitsOfText(text)
{
    var parts = /^[-+]?(\d*)\.?(\d*)(?:e([-+]?\d+))?$$/i.exec(VN_Trim(text));
    if (parts == null || parts[1] + parts[2] == "") return null;

    var number = new VN_DigitsClass(0);
    number.isWritten = true;
    var zerosInFront = /^0*/.exec(parts[1] + parts[2])[0].length;
    number.digits = (parts[1] + parts[2]).substring(zerosInFront).replace(/0+$$/, "");
    if (number.digits != "") number.point = parts[1].length - zerosInFront + Number(parts[3] || 0);
    return number;
}

VN_DigitsClass.prototype.hasDecimals = function ()
{
    return this.digits.length > this.point;
};

VN_DigitsClass.prototype.digitAt = function (index)
{
    return index < 0 ? "0" : this.digits.charAt(index) || "0";
};

// Rounds halves away from zero.
VN_DigitsClass.prototype.round = function (keptDigits)
{
    var isUp = this.digitAt(keptDigits) >= "5";
    this.digits = this.digits.substring(0, keptDigits);
    if (isUp) {
        this.digits = this.digits.replace(/9+$$/, "");
        if (this.digits == "") this.point++;
        this.digits = this.digits.slice(0, -1) + (Number(this.digits.slice(-1)) + 1);
    }
    this.digits = this.digits.replace(/0+$$/, "");
    if (this.digits == "") this.point = 0;
};

// Rounds a number without a format for people who only read it, as the engine does: to 15 digits, except that identifiers and sums of money keep 16.
VN_DigitsClass.prototype.roundForReading = function ()
{
    var isExact = Math.max(this.digits.length, this.point) <= 16 && this.digits.length - this.point <= 2;
    if (!isExact && this.digits.length > 15) this.round(15);
};

// Returns all digits. Very large and very small results have an exponent.
VN_DigitsClass.prototype.toGeneralText = function ()
{
    var maxDigits = 15;
    var hasExponent = !this.isWritten && (this.point > maxDigits || this.point <= -maxDigits);
    var text = this.toFixedText(hasExponent ? 1 : this.point, VN_decimalChar);
    return hasExponent ? text + (this.point > 0 ? "E+" : "E") + (this.point - 1) : text;
};

// Returns all digits, with the decimal separator behind the first `point` of them.
VN_DigitsClass.prototype.toFixedText = function (point, separator)
{
    var text = "";
    for (var index = Math.min(point - 1, 0); index < Math.max(point, this.digits.length); index++) {
        if (index == point) text += separator;
        text += this.digitAt(index);
    }
    return text;
};

// The text of a number without a format, for people who read it. Returns null if the number is not finite, as after a division by 0.
function VN_NumberToString(value)
{
    if (value == null || !isFinite(value)) return null;
    var number = new VN_DigitsClass(value);
    number.roundForReading();
    return (value < 0 ? "-" : "") + number.toGeneralText();
}

// Returns the pattern of what separates thousands. Both kinds of apostrophes do, because that of the language settings may be hard to type.
function VN_thousandsPattern()
{
    var apostrophes = "'\u2019";
    if (VN_thousandsChar == "") return "(?!)";
    return apostrophes.indexOf(VN_thousandsChar) >= 0 ? "[" + apostrophes + "]" : "\\" + VN_plainBlanks(VN_thousandsChar);
}

// Removes the currency symbol from the start or the end of a number, inside or outside of its sign.
function HTVN_withoutCurrency(text)
{
    var symbol = VN_splitFormat(VN_posCurrencyFormat, 4)[0].map(function (token) { return token.symbol ? "" : token.text; }).join("");
    if (VN_Trim(VN_plainBlanks(symbol)) == "") return text;

    var pattern = VN_Trim(VN_plainBlanks(symbol)).replace(/\W/g, "\\$$&");
    return text.replace(new RegExp("^([-+(]?)" + pattern + " *| *" + pattern + "(?=[-)%]*$$)"), "$$1");
}

// Returns whether the text is that of several cells or lines of a spreadsheet.
function HTVN_hasSeveralCells(text)
{
    return /\S\s*[\t\r\n]\s*\S/.test(text);
}

// Converts a number as the user writes it, such as "($$1,234.50)" or "12%", to the text of one of the script. Returns null for any other text, also if
// it has thousands separators where they cannot stand: behind a zero in front, as in "0,125", or not in front of three digits.
function HTVN_numberTextOf(text)
{
    text = HTVN_withoutCurrency(VN_Trim(VN_plainBlanks(text)));
    var point = "[\\" + VN_decimalChar + (VN_thousandsChar == "." ? "]" : ".]");
    var digits = "([1-9]\\d{0,2}(?:" + VN_thousandsPattern() + "\\d{3})+|\\d*)(?:" + point + "(\\d*))?(?:e([-+]?\\d+))?";
    var parts = new RegExp("^([-+(]?)" + digits + "(?: *(%))?([-)]?)$$", "i").exec(text);
    if (parts == null || !/\d/.test(parts[2] + parts[3]) || (parts[1] == "(") != (parts[6] == ")") || (parts[1] && parts[6] == "-")) return null;

    // "14,-" is a price without cents in some countries, and not a negative one.
    if (parts[3] === "" && parts[6] == "-") return null;

    // So is "-,50", but where commas separate thousands, that is a negative number.
    if (parts[1] == "-" && parts[2] == "" && (VN_decimalChar == "," || "'\u2019".indexOf(VN_thousandsChar || " ") >= 0)) return null;

    var sign = /[-(]/.test(parts[1] + parts[6]) ? "-" : "";
    var number = sign + parts[2].replace(/[^0-9]/g, "") + (parts[3] ? "." + parts[3] : "");
    if (parts[5]) return String(Number(number + "e" + (Number(parts[4] || 0) - 2)));
    return parts[4] ? number + "e" + Number(parts[4]) : number;
}

// Returns 0 for a text that is no number.
function VN_NumberOf(text)
{
    var number = Number(HTVN_numberTextOf(text));
    return isFinite(number) ? number : 0;
}

// Returns the number that the text begins with, as in "1,234.50 kg", or 0.
function VN_LeadingNumberOf(text)
{
    if (HTVN_numberTextOf(text) != null) return VN_NumberOf(text);

    var rest = text.replace(/^\s+/, "");
    var leading = new RegExp("^(?:[-+.\\deE\\" + VN_decimalChar + "]|" + VN_thousandsPattern() + ")*").exec(VN_plainBlanks(rest))[0];
    if (HTVN_numberTextOf(leading) != null) return VN_NumberOf(leading);

    var number = parseFloat(rest.replace(VN_decimalChar, "."));
    return isFinite(number) ? number : 0;
}

// Returns null for a number with a fraction or an exponent, but 0 for one out of range and for any other text.
function VN_WholeNumberOf(text, least, greatest)
{
    var digits = HTVN_numberTextOf(text);
    if (digits == null) return 0;
    if (/[.e]/.test(digits) || text.indexOf("%") >= 0) return null;
    return Number(digits) < least || Number(digits) > greatest ? 0 : Number(digits);
}

// ---- Values ----

function HTVN_isDateOrTime(value)
{
    return value != null && typeof value == "object";
}

function HTVN_areEqual(first, second)
{
    if (!HTVN_isDateOrTime(first) || !HTVN_isDateOrTime(second)) return first === second;
    return first.year == second.year && first.month == second.month && first.day == second.day && first.hour == second.hour &&
           first.min == second.min && first.sec == second.sec && first.msec == second.msec;
}

// Compares an item with a value that can be chosen for it. Blanks at the end, which pad the texts of some databases, do not count.
function HTVN_isChosen(item, choice)
{
    if (typeof item != "string" || typeof choice != "string") return HTVN_areEqual(item, choice);
    return item.replace(/ +$$/, "") == choice.replace(/ +$$/, "");
}

// Returns whether a number has the same digits as another one that is equal for the script. The exact texts may be missing.
function HTVN_haveSameDigits(number, exactText, otherExactText)
{
    var digitsOf = function (text) { return VN_digitsOfText(text || String(number)).digits; };
    return exactText === otherExactText || digitsOf(exactText) == digitsOf(otherExactText);
}

// The text of a value without a format, with all digits of a number. `exactText` is that of a number with more digits than a number of the script can
// hold.
function HTVN_plainText(value, exactText)
{
    if (exactText) return exactText.replace(".", VN_decimalChar);
    if (typeof value == "number") return (value < 0 ? "-" : "") + new VN_DigitsClass(value).toGeneralText();
    return value == null ? "" : String(value);
}

// In lists of values and in choices, this text stands for null.
var HTVN_NULL_CHOICE = "null!";

function HTVN_isNullChoice(text)
{
    return text.toLowerCase() == HTVN_NULL_CHOICE;
}

function HTVN_choiceText(value)
{
    return value == null ? HTVN_NULL_CHOICE : String(value);
}

// ---- Rows and columns ----

// An array with the values of a row. Element 0 describes the row.
function HTVN_RowClass(key, status)
{
    this.numCols = arguments.length - 1;
    this[0] = new HTVN_Col0Class(key, status);
    for (var col = 1; col < this.numCols; col++) {
        this[col] = arguments[col + 1];
        this[0].colModified[col] = false;
        this[0].original[col] = this[col];
    }
}

function HTVN_Col0Class(rowId, itemStatus)
{
    this.rowId = rowId;
    this.itemStatus = itemStatus;
    this.colModified = [];
    this.original = [];

    // The texts of numbers with more digits than a number of the script can hold.
    this.exactTexts = [];
}

HTVN_RowClass.prototype.isModified = function ()
{
    return this[0].itemStatus == VN_ITEMSTATUS_MODIFIED || this[0].itemStatus == VN_ITEMSTATUS_NEW_MODIFIED;
};

function HTVN_ColumnClass(colId, name, convertFromString, validateByType, validateItem, validationError, compute, displayGobName)
{
    this.colId = colId;
    this.name = name;
    this.convertFromString = convertFromString;
    this.validateText = validateByType;
    this.validateItem = validateItem;
    this.validationError = validationError;
    this.compute = compute;
    this.displayGobName = displayGobName;
    this.dependents = null;

    // The length of the longest text, or the greatest number, that the column can hold.
    this.maximum = Infinity;

    // Whether the length of a text is that in a code page with double-byte characters.
    this.countsBytes = false;

    // The decimal places of a column of decimals. Other columns have no such limit.
    this.places = undefined;

    // Whether the numbers have only 32 bits.
    this.isReal = false;

    // The list of values, if the column has one.
    this.displayValue = [];
    this.dataValue = [];

    // The template sets this for the objects with a code table. It checks texts that the table does not display.
    this.validateByType = null;
}

HTVN_ColumnClass.prototype.addDepend = function (depend)
{
    if (this.dependents == null) this.dependents = [];
    this.dependents.push(depend);
};

HTVN_ColumnClass.prototype.updateDependents = function (vantile, row, skipCurrent)
{
    for (var i = 0; this.dependents != null && i < this.dependents.length; i++) this.dependents[i].update(vantile, row, skipCurrent);
};

// Returns the indexes of all entries in the list of values that display a text. Nobody sees of which kind a blank is.
HTVN_ColumnClass.prototype.entriesOfText = function (text, ignoresCase)
{
    var plain = function (each) { return ignoresCase ? VN_plainBlanks(each).toLowerCase() : VN_plainBlanks(each); };
    var wanted = plain(text);
    var entries = [];
    this.displayValue.forEach(function (display, index) {
        if (plain(display) == wanted) entries.push(index);
    });
    return entries;
};

// Returns whether these entries of the list of values stand for different values, so that their text does not say which one is meant.
HTVN_ColumnClass.prototype.areAmbiguous = function (entries)
{
    if (entries.length < 2) return false;

    var column = this;
    var first = this.dataValue[entries[0]];
    var value = this.valueOfDataText(first);
    var exactText = this.exactTextOfData(first);
    return !entries.every(function (entry) { return column.isChosen(value, exactText, column.dataValue[entry]); });
};

// Returns a text of the list of values as `readText` does. 10% for the value 0.1 is only a number in another notation.
HTVN_ColumnClass.prototype.readEntry = function (entry)
{
    var text = this.displayValue[entry];
    var dataText = this.dataValue[entry];
    var number = this.isNumber() ? HTVN_numberTextOf(text) : null;
    var isSameNumber = number != null && this.isChosen(this.valueOfDataText(dataText), this.exactTextOfData(dataText), number);
    return {text: isSameNumber ? this.normalizeChoice(dataText) : text, dataText: dataText, isListed: true};
};

// Returns the value in the list of values that differs from the text only in case, or the text if there is none, or more than one.
HTVN_ColumnClass.prototype.codeIgnoringCase = function (text)
{
    var codes = this.dataValue.filter(function (each) { return VN_plainBlanks(each).toLowerCase() == VN_plainBlanks(text).toLowerCase(); });
    var isClear = codes.length > 0 && codes.indexOf(text) < 0 && codes.every(function (each) { return each == codes[0]; });
    return isClear ? codes[0] : text;
};

// Replaces a text of the list of values by the value that it stands for. Returns null if it stands for several.
HTVN_ColumnClass.prototype.dataTextOf = function (text)
{
    var entries = this.entriesOfText(text);
    if (this.areAmbiguous(entries)) return null;
    return entries.length > 0 ? this.dataValue[entries[0]] : text;
};

// Returns whether the text of a value that can be chosen is the one of an item, which may have an exact text.
HTVN_ColumnClass.prototype.isChosen = function (value, exactText, choiceText)
{
    if (!HTVN_isChosen(value, this.valueOfDataText(choiceText))) return false;
    return typeof value != "number" || HTVN_haveSameDigits(value, exactText, this.exactTextOfData(choiceText));
};

// Returns the index of a value in the list of values, or -1.
HTVN_ColumnClass.prototype.indexOfChoice = function (value, exactText)
{
    for (var i = 0; i < this.dataValue.length; i++) {
        if (this.isChosen(value, exactText, this.dataValue[i])) return i;
    }
    return -1;
};

HTVN_ColumnClass.prototype.isNumber = function ()
{
    return this.convertFromString === parseFloat || this.convertFromString === parseInt;
};

// 1.000 can be a thousand that somebody in another country has written. The number has a decimal point.
function HTVN_canMeanThousands(number)
{
    return /^-?[1-9]\d{0,2}\.\d{3}$$/.test(number);
}

// In a column or a mask for whole numbers, 1.000 can be a thousand, whatever the language settings say.
HTVN_ColumnClass.prototype.canMeanThousands = function (text, hasWholeMask)
{
    var isWhole = hasWholeMask || this.convertFromString === parseInt || this.places === 0;
    var number = isWhole ? HTVN_numberTextOf(text) : null;
    return number != null && HTVN_canMeanThousands(number);
};

// Returns whether the list of values displays a number for another value, be it in another notation. Somebody who types 01 where the list has the text 1
// can mean either. But 1 is not the 100 % of a list, although that is the same number, nor a thousand that somebody in another country has written as 1,000.
HTVN_ColumnClass.prototype.isDisplayedForAnother = function (number, isPercentage)
{
    var value = this.valueOfDataText(number);
    if (value == null) return false;

    var exactText = this.exactTextOfData(number);
    var column = this;
    return this.displayValue.some(function (display, index) {
        var displayed = (display.indexOf("%") >= 0) == isPercentage ? HTVN_numberTextOf(display) : null;
        if (displayed == null || HTVN_canMeanThousands(displayed)) return false;
        return column.isChosen(value, exactText, displayed) && !column.isChosen(value, exactText, column.dataValue[index]);
    });
};

// Returns undefined if the text is no value of the column's type, or if the column cannot hold it: the server would cut off a text, and refuse a
// number together with all other changes. Nor is a text of the list of values one that stands for several.
HTVN_ColumnClass.prototype.valueFromText = function (text)
{
    var dataText = this.dataTextOf(text);
    return dataText == null ? undefined : this.valueOfDataText(dataText);
};

// Converts the text of a value that can be chosen, in which a number may have the notation of the language settings, to the one that the checks and
// conversions of the column understand.
HTVN_ColumnClass.prototype.normalizeChoice = function (text)
{
    return this.isNumber() && !VN_IsNumber(text) ? HTVN_numberTextOf(text) || text : text;
};

HTVN_ColumnClass.prototype.valueOfDataText = function (text)
{
    text = this.normalizeChoice(text);
    if (HTVN_isNullChoice(text)) return null;
    if (this.convertFromString == null) return this.lengthOf(text) <= this.maximum ? text : undefined;

    var convert = this.convertFromString === parseInt ? this.integerFromText : this.isNumber() ? this.numberFromText : this.convertFromString;
    var value = convert.call(this, text);
    if (typeof value == "number" && (!isFinite(value) || Math.abs(value) > this.maximum)) return undefined;
    return value == null ? undefined : value;
};

// In code pages with double-byte characters, ASCII and the half-width Japanese letters have a single byte.
HTVN_ColumnClass.prototype.lengthOf = function (text)
{
    return this.countsBytes ? text.replace(/[^\x00-\x7F\uFF61-\uFF9F]/g, "xx").length : text.length;
};

// Returns a text without the blanks with which the database has padded it to the length of the column.
HTVN_ColumnClass.prototype.withoutPadding = function (value)
{
    return typeof value == "string" && this.lengthOf(value) >= this.maximum ? value.replace(/ +$$/, "") : value;
};

// Returns NaN if the text is no number, or one that the column cannot hold.
HTVN_ColumnClass.prototype.integerFromText = function (text)
{
    var number = VN_IsNumber(text) ? Number(text) : NaN;
    var greatest = this.validateText === VN_IsNumber ? 2147483647 : 4294967295;
    return number >= -2147483648 && number <= greatest && number == Math.floor(number) ? number : NaN;
};

// Returns the number as the column stores it, so that the page calculates with the same one as the server. Returns NaN if that would be another
// number than the text has. Decimal places may get lost, but not all of them unless the column has none.
HTVN_ColumnClass.prototype.numberFromText = function (text)
{
    if (this.places !== undefined) return Number(this.roundedText(text) || NaN);

    var typed = VN_digitsOfText(text);
    if (typed == null) return NaN;
    var number = this.isReal ? HTVN_toReal(Number(text)) : Number(text);
    var stored = new VN_DigitsClass(isFinite(number) ? number : 0);
    var isSame = typed.digits == stored.digits && typed.point == stored.point;
    return isSame || (typed.hasDecimals() && stored.hasDecimals()) ? number : NaN;
};

// Any decimal number with so many digits comes back unchanged from a number of the script.
var HTVN_safeDigitCount = 15;

// Returns the text of a number with the places of a column of decimals, or null if the text is no number, or has a fraction and the column no places. A
// text with more digits than the server can read exactly has to be a number that is safe when it is rounded.
HTVN_ColumnClass.prototype.roundedText = function (text)
{
    var number = VN_digitsOfText(text);
    if (number == null || (this.places == 0 && number.hasDecimals())) return null;

    var maxDigitCount = 18;
    var isExact = Math.max(number.digits.length, number.point) <= maxDigitCount && number.digits.length - number.point <= maxDigitCount;
    number.round(number.point + this.places);
    if (!isExact && number.digits != "" && number.point + this.places > HTVN_safeDigitCount) return null;

    var isNegative = number.digits != "" && VN_Trim(text).charAt(0) == "-";
    return (isNegative ? "-" : "") + number.toFixedText(number.point, ".");
};

// Returns the shortest number with the same 32 bits.
function HTVN_toReal(number)
{
    var real = Math.fround(number);
    var maxDigitCount = 9;
    for (var digitCount = 1; digitCount < maxDigitCount; digitCount++) {
        var shortNumber = Number(real.toPrecision(digitCount));
        if (Math.fround(shortNumber) == real) return shortNumber;
    }
    return Number(real.toPrecision(maxDigitCount));
}

// These return undefined if a number of the script holds all digits of the text.
HTVN_ColumnClass.prototype.exactTextOf = function (text)
{
    var dataText = this.dataTextOf(text);
    return dataText == null ? undefined : this.exactTextOfData(dataText);
};

HTVN_ColumnClass.prototype.exactTextOfData = function (text)
{
    var rounded = this.places === undefined ? null : this.roundedText(this.normalizeChoice(text));
    return rounded != null && rounded.replace(/[^0-9]/g, "").replace(/^0+/, "").length > HTVN_safeDigitCount ? rounded : undefined;
};

// ---- Objects of the page ----

// Where an object stands. Those in the detail band appear once for each row.
var HTVN_DETAIL = 0;
var HTVN_HEADER = 1;
var HTVN_FOOTER = 2;
var HTVN_SUMMARY = 3;

// An object that displays a column.
function HTVN_ColumnGob(name, colNum, rowInDetail, region, bRequired, bNilIsNull, bFocusRect, format, getDisplayFormat, getEditFormat, column)
{
    this.name = name;
    this.colNum = colNum;
    this.rowInDetail = rowInDetail;
    this.region = region;
    this.bRequired = bRequired;
    this.bNilIsNull = bNilIsNull;
    this.bFocusRect = bFocusRect;
    this.formatFunction = format;
    this.displayFormat = getDisplayFormat;
    this.editFormat = getEditFormat;
    this.column = column;

    // The template sets these if the object has a code table. `format` then finds the texts of the values that the table has.
    this.format = null;
    this.getDisplayFormat = null;
    this.getEditFormat = null;
}

// Returns the text that the code table of the object displays for a value, or null.
HTVN_ColumnGob.prototype.codeTableText = function (value, control, exactText)
{
    return this.format != null ? this.format(this.getDisplayFormat, value, control, exactText) : null;
};

// A computed field.
function HTVN_ComputeGob(name, region, compute, format, getDisplayFormat)
{
    this.name = name;
    this.region = region;
    this.compute = function (exprCtx) { return exprCtx.evaluate(compute); };
    this.formatFunction = format;
    this.displayFormat = getDisplayFormat;
}

// Returns the format of an object, which is a text or a function of the expression context.
function HTVN_formatText(getFormat, exprCtx)
{
    return typeof getFormat == "function" ? exprCtx.evaluate(getFormat) : getFormat;
}

function HTVN_writeInFormat(gob, format, value, control, exactText)
{
    var isMaskedText = gob.placeholders != undefined && gob.formatFunction.fillMask;
    return isMaskedText ? gob.formatFunction.fillMask(format, value) : gob.formatFunction(format, value, control, exactText);
}

// Formats a value for display or for editing. A number appears with the digits of its exact text if it has one.
function HTVN_formatValue(gob, getFormat, value, exprCtx, control, exactText)
{
    var isPlain = gob.formatFunction == null || getFormat == null;
    if (isPlain) return typeof value == "number" && !exactText ? VN_NumberToString(value) : HTVN_plainText(value, exactText);
    return HTVN_writeInFormat(gob, HTVN_formatText(getFormat, exprCtx), value, control, exactText);
}

// Computes a field again when a column that it reads has changed.
function HTVN_DependCompute(gob)
{
    this.gob = gob;
}

HTVN_DependCompute.prototype.update = function (vantile, row, skipCurrent)
{
    var shownRow = vantile.rowShownIn(this.gob.region, row);
    if (shownRow == -1) return;

    vantile.exprCtx.readsOtherRows = false;
    this.show(vantile, shownRow);
    if (!vantile.exprCtx.readsOtherRows || this.gob.region != HTVN_DETAIL) return;
    for (var otherRow = vantile.firstRow; otherRow <= vantile.lastRow; otherRow++) this.show(vantile, otherRow);
};

HTVN_DependCompute.prototype.show = function (vantile, row)
{
    var gob = this.gob;
    var control = vantile.findControl(gob.name, row, gob.region == HTVN_DETAIL);
    if (control == null) return;

    var exprCtx = vantile.contextAt(row);
    HTVN_VantileClass.keepWidthDuringClick(control);
    var value = gob.compute(exprCtx);
    control.value = HTVN_textFor(control, HTVN_formatValue(gob, gob.displayFormat, value, exprCtx, control));
    if (typeof value != "string") HTVN_fitNumber(control, value, gob.formatFunction == null || gob.displayFormat == null);
};

// A part of a number or a date reads as another one. A number without a format gets as many decimals as fit, and "#" takes the place of others.
function HTVN_fitNumber(control, value, hasNoFormat)
{
    var growsWithText = getComputedStyle(control).fieldSizing == "content";
    var roundingError = 1;
    var isCutOff = function () { return !growsWithText && control.scrollWidth > control.clientWidth + roundingError; };
    var decimals = typeof value == "number" && hasNoFormat ? 15 : 0;
    while (decimals > 0 && isCutOff()) control.value = VN_NumberToString(Number(value.toFixed(--decimals)));
    if (isCutOff()) control.value = control.value.replace(/./g, "#");
}

// Shows the value of a column again in another object.
function HTVN_DependColumn(gob)
{
    this.gob = gob;
}

HTVN_DependColumn.prototype.update = function (vantile, row, skipCurrent)
{
    var shownRow = vantile.rowShownIn(this.gob.region, row);
    if (shownRow == -1) return;

    var controls = vantile.findControls(this.gob.name, shownRow, this.gob.region == HTVN_DETAIL);
    for (var i = 0; i < controls.length; i++) {
        if (!skipCurrent || controls[i] != vantile.currentControl) vantile.showItem(controls[i], this.gob, shownRow);
    }
};

// ---- Controls ----

HTVN_VantileClass.isTextControl = function (control)
{
    return control.type == "text" || control.type == "password" || control.type == "hidden" || control.type == "textarea";
};

// Returns the row whose values an object shows after a change in `row`. Returns -1 for the header and trailer of a group: only the server knows the
// groups, so their objects follow when it writes the page again.
HTVN_VantileClass.prototype.rowShownIn = function (region, row)
{
    if (region == HTVN_DETAIL) return row;
    if (region == HTVN_HEADER) return this.firstRow;
    return region == HTVN_FOOTER || region == HTVN_SUMMARY ? this.lastRow : -1;
};

// Returns the expression context for a row. `text` is the text that is being checked.
HTVN_VantileClass.prototype.contextAt = function (row, text)
{
    this.exprCtx.row = row;
    if (text !== undefined) this.exprCtx.currentText = text;
    return this.exprCtx;
};

// Returns the controls with the name of an object. The objects of the detail band have one in each row. Radio buttons share a name, and so do
// objects to which the definition gives the same.
HTVN_VantileClass.prototype.findControls = function (gobName, row, inBody)
{
    var candidates = document.getElementsByName(inBody ? gobName + "_" + row : gobName);
    var controls = [];
    for (var i = 0; i < candidates.length; i++) {
        // With layers for Navigator, each control has a form of its own, and all these forms have the same name.
        var form = candidates[i].form;
        if (form && (this.dataForm == null || form.name == this.name + "_dataForm")) controls.push(candidates[i]);
    }
    return controls;
};

// Returns the first control, or the chosen one of several radio buttons. Returns null if there is none.
HTVN_VantileClass.prototype.findControl = function (gobName, row, inBody)
{
    var controls = this.findControls(gobName, row, inBody);
    for (var i = 0; i < controls.length; i++) {
        if (controls[i].checked) return controls[i];
    }
    return controls.length > 0 ? controls[0] : null;
};

// A field of one line would drop line breaks, and the words beside them would run together.
function HTVN_textFor(control, text)
{
    return control.type == "text" && text ? String(text).replace(/\r\n|\r|\n/g, " ") : text;
}

// Puts a text into a control. The item counts as changed when the control holds another text.
HTVN_VantileClass.prototype.putText = function (control, text)
{
    HTVN_VantileClass.keepWidthDuringClick(control);
    control.value = HTVN_textFor(control, text);
    control.unchangedText = control.value;
};

HTVN_VantileClass.prototype.isChanged = function (control)
{
    return HTVN_VantileClass.isTextControl(control) ? control.value != control.unchangedText : control.bChanged == true;
};

// Shows an item in its control: in the form for editing while the user edits it, otherwise in the form for display.
HTVN_VantileClass.prototype.showItem = function (control, gob, row)
{
    var values = this.rows[row];
    var value = values[gob.colNum];
    var exactText = values[0].exactTexts[gob.colNum];
    var column = this.cols[gob.colNum];
    control.bChanged = false;

    if (HTVN_VantileClass.isTextControl(control)) {
        this.putText(control, control.isEdited ? this.textForEditing(control, gob, row) : this.itemText(control, gob, gob.displayFormat, row));

        // A part of a number is another one, so the browser does not cut it. The page refuses one that is too long.
        if (column.isNumber() && control.maxLength > 0) {
            control.longestText = control.maxLength;
            control.removeAttribute("maxlength");
        }

        // What a format has written can be erased and typed again.
        if (control.isEdited && !control.isPlain && control.maxLength > 0) control.maxLength = Math.max(control.maxLength, control.value.length);
        control.displayedText = null;
    } else if (control.type == "checkbox") {
        // The page showed the original value correctly. The value for "on" is known after the first click.
        if (HTVN_areEqual(value, values[0].original[gob.colNum])) {
            control.checked = control.defaultChecked;
        } else if (control.onValue !== undefined) {
            control.checked = column.isChosen(value, exactText, control.onValue);
        } else {
            control.checked = !control.defaultChecked;
        }
    } else if (control.type == "radio") {
        var buttons = document.getElementsByName(control.name);
        for (var i = 0; i < buttons.length; i++) buttons[i].checked = column.isChosen(value, exactText, buttons[i].value);
    } else {
        control.value = exactText || HTVN_choiceText(value);
        if (value == null && control.selectedIndex < 0) control.value = "";
        for (i = 0; control.selectedIndex < 0 && i < control.options.length; i++) {
            if (column.isChosen(value, exactText, control.options[i].value)) control.selectedIndex = i;
        }
    }
};

HTVN_VantileClass.prototype.itemText = function (control, gob, getFormat, row)
{
    var values = this.rows[row];
    var value = this.cols[gob.colNum].withoutPadding(values[gob.colNum]);
    var exactText = values[0].exactTexts[gob.colNum];
    var listedText = gob.codeTableText(value, control, exactText);
    return listedText != null ? listedText : HTVN_formatValue(gob, getFormat, value, this.contextAt(row), control, exactText);
};

// Returns the text that the user edits. A text value appears plain if its format has no place for it.
HTVN_VantileClass.prototype.textForEditing = function (control, gob, row)
{
    var value = this.cols[gob.colNum].withoutPadding(this.rows[row][gob.colNum]);
    var canRead = gob.formatFunction != null && gob.editFormat != null && gob.formatFunction.read;
    var exactText = this.rows[row][0].exactTexts[gob.colNum];
    control.isPlain = gob.formatFunction == null || gob.editFormat == null;
    var listedText = gob.codeTableText(value, control, exactText);
    control.editsListedText = listedText != null;
    if (control.editsListedText) return listedText;
    if (value == null && canRead) return "";
    if (control.isPlain && typeof value == "number") return HTVN_plainText(value, exactText);

    var text = this.itemText(control, gob, gob.editFormat, row);
    if (typeof value != "string") return text;

    // The format does not read the blanks at the end.
    var format = canRead ? HTVN_formatText(gob.editFormat, this.contextAt(row)) : null;
    var edited = canRead ? gob.formatFunction.textForEditing(format, value.replace(/ +$$/, ""), gob.placeholders != undefined) : text;
    if (edited == null) control.isPlain = true;
    return control.isPlain ? value : edited;
};

HTVN_VantileClass.prototype.setCheckboxValue = function (control, onValue, offValue)
{
    control.onValue = onValue;
    control.value = control.checked ? onValue : offValue;
};

// ---- Clicks ----

// A control is as wide as its text, which changes when the user leaves it. What stands beside it would then move away under the mouse. These are the
// controls that keep their width meanwhile, or null if no button is pressed.
HTVN_VantileClass.controlsOfFixedWidth = null;

// The element on which a button was pressed, and where it stood at that moment. `hasMoved` is set when the button is released.
HTVN_VantileClass.pressed = null;

// The text control that the last press of a button has given the focus, or null.
HTVN_VantileClass.enteredByClick = null;

HTVN_VantileClass.beginClick = function (event)
{
    // The first click has selected the whole text. Some browsers would leave it so instead of marking the word of a double click.
    var control = event.target;
    if (event.detail > 1 && control == HTVN_VantileClass.enteredByClick) control.selectionStart = control.selectionEnd;

    HTVN_VantileClass.enteredByClick = null;
    HTVN_VantileClass.releaseWidths();
    HTVN_VantileClass.controlsOfFixedWidth = [];
    HTVN_VantileClass.pressed = {element: control, places: control.getClientRects(), x: event.clientX, y: event.clientY, hasMoved: false};
};

HTVN_VantileClass.endClick = function (event)
{
    if (!event.isTrusted) return;

    HTVN_VantileClass.releaseWidths();
    var pressed = HTVN_VantileClass.pressed;
    if (pressed == null) return;
    pressed.hasMoved = HTVN_isAmong(pressed.places, event) && !HTVN_isAmong(pressed.element.getClientRects(), event);
    if (pressed.hasMoved) HTVN_passOn(event, pressed.element);
};

// A message may have taken away the release of the button and the click, but not the next key.
HTVN_VantileClass.forgetClick = function ()
{
    HTVN_VantileClass.releaseWidths();
    HTVN_VantileClass.pressed = null;
};

// The page can still move while a button is pressed, for example because a text takes more lines now. The browser would then report the release to what is
// under the mouse now, perhaps in another row, and the click to neither. Both are for the element that the user has pressed.
HTVN_VantileClass.clickPressedElement = function (event)
{
    var pressed = HTVN_VantileClass.pressed;
    if (!event.isTrusted || pressed == null) return;

    HTVN_VantileClass.pressed = null;
    if (!pressed.hasMoved) return;
    event.preventDefault();
    HTVN_passOn(event, pressed.element);
};

function HTVN_passOn(event, element)
{
    event.stopImmediatePropagation();
    element.dispatchEvent(new MouseEvent(event.type, event));
}

function HTVN_isAmong(places, event)
{
    return Array.from(places).some(function (place) {
        return event.clientX >= place.left && event.clientX < place.right && event.clientY >= place.top && event.clientY < place.bottom;
    });
}

// The click follows at once when the button is released.
HTVN_VantileClass.releaseWidths = function ()
{
    var controls = HTVN_VantileClass.controlsOfFixedWidth || [];
    HTVN_VantileClass.controlsOfFixedWidth = null;
    if (controls.length == 0) return;
    setTimeout(function () {
        controls.forEach(function (control) {
            for (var name in control.widthsBeforeClick) control.style[name] = control.widthsBeforeClick[name];
            control.widthsBeforeClick = null;
        });
    }, 0);
};

HTVN_VantileClass.keepWidthDuringClick = function (control)
{
    var controls = HTVN_VantileClass.controlsOfFixedWidth;
    if (controls == null || controls.indexOf(control) >= 0) return;

    controls.push(control);
    var style = control.style;
    if (!control.widthsBeforeClick) control.widthsBeforeClick = {width: style.width, minWidth: style.minWidth, maxWidth: style.maxWidth};

    // A control that fills its column must go on asking only for the width of its text. Otherwise the column would become wider.
    var fillsColumn = getComputedStyle(control).minWidth == "100%";
    if (fillsColumn) style.minWidth = "0";
    var width = getComputedStyle(control).width;
    style.width = width;
    style.minWidth = fillsColumn ? control.widthsBeforeClick.minWidth : width;
    style.maxWidth = fillsColumn ? control.widthsBeforeClick.maxWidth : width;
};

// ---- Focus ----

// Each control calls this function when it gets the focus.
HTVN_VantileClass.prototype.itemGainFocus = function (row, col, control, gob)
{
    control.row = row;
    control.col = col;
    control.gob = gob;
    HTVN_VantileClass.enteredSinceClick = control;
    var comesBack = control.isEdited && this.forcingBackFocusTo == null;
    this.enterControl(control);
    this.limitSelecting(control, comesBack);
};

// Some browsers, and scripts that call click(), do not give the focus to the check box or radio button that they click. Without the focus its choice
// would not be stored. A control that got the focus by this click may have been refused it, and must not get it again.
HTVN_VantileClass.focusClickedChoice = function (event)
{
    var control = event.target;
    var isChoice = control.type == "checkbox" || control.type == "radio";
    var hasBeenEntered = control == document.activeElement || control == HTVN_VantileClass.enteredSinceClick;
    if (isChoice && control.onfocus && !hasBeenEntered) control.focus();
    HTVN_VantileClass.enteredSinceClick = null;
};

// The handlers of a control may select its text whenever it gets the focus or is clicked. Only entering the control shall do so. A click does it when the
// button is released, unless the user has marked a part of the text meanwhile. After a visit to another window, he goes on where he was. And selecting the text
// of a control that has lost the focus meanwhile would bring it back.
HTVN_VantileClass.prototype.limitSelecting = function (control, comesBack)
{
    var hasLostFocus = document.activeElement != control || (this.forcingBackFocusTo != null && this.forcingBackFocusTo != control);
    var isEntered = !hasLostFocus && !comesBack;
    var isPressed = HTVN_VantileClass.pressed != null && HTVN_VantileClass.pressed.element == control;
    if (isEntered && isPressed && HTVN_VantileClass.isTextControl(control)) HTVN_VantileClass.enteredByClick = control;
    control.select = function () {
        var event = window.event;
        var isByHandler = event != null && event.currentTarget == control;
        var isEntering = isEntered && !isPressed;
        if (isByHandler && event.type == "click") {
            isEntering = control == HTVN_VantileClass.enteredByClick && control.selectionStart == control.selectionEnd;
        }
        if (!isByHandler || isEntering) Object.getPrototypeOf(control).select.call(control);
    };
};

HTVN_VantileClass.prototype.enterControl = function (control)
{
    if (this.forcingBackFocusTo != null) return;
    if (control == this.currentControl) {
        this.beginEditing(control);
        return;
    }

    var row = control.row;
    var col = control.col;
    var isOtherRow = row != this.currRow;
    if (isOtherRow && this.raiseEvent("RowFocusChanging", this.currRow + 1, row + 1) == 1) {
        this.refuseFocus(control);
        return;
    }
    this.currRow = row;
    if (col != -1) this.currCol = col;
    this.currentControl = control;
    this.beginEditing(control);

    if (isOtherRow) this.raiseEvent("RowFocusChanged", row + 1);
    if (col != -1) this.raiseEvent("ItemFocusChanged", row + 1, this.cols[col].name);
};

// Each row calls this function when any part of it is clicked. A click on a text gives no control the focus, but the buttons of the page act on
// the row that the user has clicked last.
HTVN_VantileClass.prototype.enterRow = function (row)
{
    // A control enters its row when it gets the focus, and a button acts on its own row. A computed field, which Tab passes, gives the focus back.
    var target = window.event.target;
    if (target.form && !target.readOnly && target.tabIndex >= 0) return;

    if (row == this.currRow || this.forcingBackFocusTo != null || this.AcceptText() != 1) return;
    if (this.raiseEvent("RowFocusChanging", this.currRow + 1, row + 1) == 1) return;

    if (this.currentControl != null) this.currentControl.blur();
    this.currentControl = null;
    this.currRow = row;
    this.raiseEvent("RowFocusChanged", row + 1);
};

// Each control calls this function when it loses the focus.
HTVN_VantileClass.prototype.itemLoseFocus = function (control)
{
    // The user went to another window, and the control will have the focus again afterwards.
    if (document.activeElement == control) return 1;

    this.showFocusRectangle(control, false);
    if (this.forcingBackFocusTo != null) return 2;

    if (control != this.currentControl) {
        this.currentControl = control;
        setTimeout(function () { alert("Focus problem! Control losing focus is not current control!"); }, 0);
    }
    var result = this.AcceptText();
    if (result == 1) this.endEditing(control);
    return result;
};

// Replaces the displayed text by the one that the user edits, which has another format or none.
HTVN_VantileClass.prototype.beginEditing = function (control)
{
    this.showFocusRectangle(control, true);
    if (control.isEdited || control.col == -1 || !HTVN_VantileClass.isTextControl(control)) return;

    var displayedText = control.value;
    control.isEdited = true;
    this.showItem(control, control.gob, control.row);
    control.displayedText = displayedText;
    HTVN_VantileClass.placeCaretAtMouse(control);
};

// Some browsers have placed the caret already in the displayed text, and would mark from the end of the new one.
HTVN_VantileClass.placeCaretAtMouse = function (control)
{
    var pressed = HTVN_VantileClass.pressed;
    if (pressed == null || pressed.element != control || !document.caretPositionFromPoint) return;

    var place = document.caretPositionFromPoint(pressed.x, pressed.y);
    if (place != null && place.offsetNode == control) control.setSelectionRange(place.offset, place.offset);
};

HTVN_VantileClass.prototype.endEditing = function (control)
{
    if (!control.isEdited) return;

    control.isEdited = false;
    if (control.displayedText == null) {
        this.showItem(control, control.gob, control.row);
    } else {
        // Nothing has changed, so the text is again what the server wrote.
        this.putText(control, control.displayedText);
    }
};

HTVN_VantileClass.prototype.showFocusRectangle = function (control, hasFocus)
{
    if (!control.gob || !control.gob.bFocusRect || !HTVN_VantileClass.isIE4) return;

    if (hasFocus) control.borderStyle = control.style.borderStyle;
    control.style.borderStyle = hasFocus ? "dotted" : control.borderStyle;
};

// Buttons and computed fields give the focus back.
HTVN_VantileClass.prototype.restoreFocus = function ()
{
    if (this.currentControl != null && this.forcingBackFocusTo == null) this.currentControl.focus();
};

HTVN_VantileClass.prototype.refuseFocus = function (control)
{
    if (this.currentControl != null) {
        this.forceFocusTo(this.currentControl, null);
        return;
    }
    this.forcingBackFocusTo = control;
    control.blur();
    this.forcingBackFocusTo = null;
};

// Brings the focus back to a control after the current event, and shows a message first if there is one. A message or a change of the focus
// during the event would cause further focus events, and with them the same message again.
HTVN_VantileClass.prototype.forceFocusTo = function (control, message)
{
    var vantile = this;
    this.forcingBackFocusTo = control;
    setTimeout(function () {
        if (message != null) {
            control.blur();  // If it still had the focus, it would only come back from the message, and not be entered again.
            alert(message);
        }
        control.focus();
        vantile.forcingBackFocusTo = null;
        vantile.currentControl = control;
        vantile.beginEditing(control);
    }, 0);
};

// Enter in a text field would press the first picture button of the page. Instead it accepts the text.
HTVN_VantileClass.prototype.acceptOnEnter = function ()
{
    var vantile = this;
    document.addEventListener("keydown", function (event) {
        var control = event.target;
        var enterKey = 13;
        if (event.keyCode != enterKey || control != vantile.currentControl) return;
        if (control.type != "text" && control.type != "password") return;

        event.preventDefault();
        vantile.AcceptText();
    });
};

// Where a column has a letter case, typed and pasted letters change to it. The other letters of the text stay as they are.
HTVN_VantileClass.convertTypedLetters = function ()
{
    var convertBeforeCaret = function (control, count) {
        var letterCase = control.gob && control.gob.letterCase;
        if (!letterCase || count <= 0) return;

        var caret = control.selectionStart;
        var typed = control.value.substring(caret - count, caret);
        var converted = HTVN_convertCase(typed, letterCase);
        if (converted != typed) control.setRangeText(converted, caret - count, caret, "end");
    };
    document.addEventListener("beforeinput", function (event) { event.target.insertedAt = event.target.selectionStart; });
    document.addEventListener("input", function (event) {
        if (!event.isComposing) convertBeforeCaret(event.target, event.target.selectionStart - event.target.insertedAt);
    });
    document.addEventListener("compositionend", function (event) { convertBeforeCaret(event.target, event.data.length); });
};

// The message counts as the table does, in which the end of a line is two characters.
function HTVN_tooLongMessage(limit, text, countsBytes)
{
    var hasLines = text.indexOf("\n") >= 0;
    return "The text is too long. There is room for " + limit + (countsBytes ? " single-byte" : "") + " characters here" +
           (hasLines ? ", and each end of a line counts as two." : ".");
}

// Returns why a control cannot take a copied text, or null if it can. A browser would cut off the end of a text that is too long, and would write blanks in
// place of tabs and line breaks. Several cells of a spreadsheet could then become a single number or date.
HTVN_VantileClass.errorOfCopiedText = function (control, text)
{
    var column = control.gob && control.gob.column;
    if (column && column.convertFromString != null && HTVN_hasSeveralCells(text)) {
        return "The copied text has several cells or lines. Copy only one " + (column.isNumber() ? "number." : "value.");
    }

    var limit = control.longestText || control.maxLength;
    if (!(limit > 0)) return null;
    if (control.type != "textarea") text = text.replace(/[\r\n]+$$/, "");
    var length = control.value.length - (control.selectionEnd - control.selectionStart) + text.replace(/\r\n/g, "\n").length;
    return length <= limit ? null : HTVN_tooLongMessage(limit, "", false);
};

HTVN_VantileClass.refuseUnfitPaste = function (event)
{
    if (!/^insertFrom(Paste|Drop)$$/.test(event.inputType)) return;

    var text = event.data != null ? event.data : event.dataTransfer ? event.dataTransfer.getData("text") : "";
    var message = HTVN_VantileClass.errorOfCopiedText(event.target, text);
    if (message == null) return;

    event.preventDefault();
    setTimeout(function () { alert(message); }, 0);
};

// Some browsers keep one list of changes for the whole page. When all of the current control are undone, they would go on with the control before. Its text has
// been accepted, so its item would keep the new value while the page shows the old text.
HTVN_VantileClass.refuseUndoElsewhere = function (event)
{
    var control = event.target;
    if (/^history/.test(event.inputType) && control.gob && control != document.activeElement) event.preventDefault();
};

// Pages for some browsers give a tab index only to check boxes, radio buttons and text areas. These would come before all other controls, so the
// controls of such a page follow its order instead.
HTVN_VantileClass.makeTabOrderEven = function ()
{
    var controls = document.querySelectorAll("[onfocus*=itemGainFocus]");
    var areAllPlaced = true;
    for (var i = 0; i < controls.length; i++) areAllPlaced = areAllPlaced && controls[i].hasAttribute("tabindex");
    for (i = 0; !areAllPlaced && i < controls.length; i++) controls[i].tabIndex = 0;
};

function HTVN_isReachedByHistory()
{
    var entries = window.performance && performance.getEntriesByType ? performance.getEntriesByType("navigation") : [];
    return entries.length > 0 && entries[0].type == "back_forward";
}

// Returns whether a text or choice is another one than the page was written with.
function HTVN_isFilledIn(control)
{
    if (control.type == "checkbox") return control.checked != control.defaultChecked;
    if (control.type == "radio") return control.checked && !control.defaultChecked;
    if (!control.options) return control.value != control.defaultValue;

    var defaultOption = Array.from(control.options).filter(function (option) { return option.defaultSelected; })[0] || control.options[0];
    return defaultOption != null && !defaultOption.selected;
}

function HTVN_checksum(text)
{
    var sum = 0;
    var prime = 281474976710597;  // A product with 31 is still exact.
    for (var i = 0; i < text.length; i++) sum = (sum * 31 + text.charCodeAt(i)) % prime;
    return sum;
}

function HTVN_discardFilledIn(control)
{
    if (!control.options) control.value = control.defaultValue;
    control.checked = control.defaultChecked;
    for (var i = 0; control.options && i < control.options.length; i++) control.options[i].selected = control.options[i].defaultSelected;
}

// Writes into the browser's history which page this is, which rows it has, and what the server has written into their controls. Returns whether the
// history has named the same rows and texts before, for a page whose changes have not been saved.
HTVN_VantileClass.prototype.notePageInHistory = function (controls)
{
    var written = controls.map(function (control) {
        var choices = Array.from(control.options || [], function (option) { return option.defaultSelected; });
        return [control.name, control.defaultValue, control.defaultChecked, choices].join();
    });
    var rowIds = this.rows.filter(function () { return true; }).map(function (row) { return row[0].rowId; });  // The rows before the page are missing.
    var rowsEntry = "rows of " + this.name;
    var pageEntry = "page of " + this.name;
    var state = Object.assign({}, history.state);
    var rows = HTVN_checksum(written.concat(rowIds).join("\n"));
    var canBeUnsaved = state[rowsEntry] === rows && this.savedPages.indexOf(state[pageEntry]) < 0;
    state[rowsEntry] = rows;
    state[pageEntry] = this.generation;
    history.replaceState(state, "");
    return canBeUnsaved;
};

// When the user comes back to a page that the browser has loaded again, it fills in the texts and choices that the controls had. The rows do not have
// them, so they are entered once more. If they have been saved since, or if the server has gone on to other rows or values, they belong to none of these.
HTVN_VantileClass.prototype.enterRestoredTexts = function (event)
{
    if (event.persisted) return;

    var controls = Array.from(document.querySelectorAll("[onfocus^='{" + this.name + ".itemGainFocus']"));
    var canBeUnsaved = this.notePageInHistory(controls);
    if (!HTVN_isReachedByHistory()) return;

    if (!canBeUnsaved) {
        // The browser has also restored computed fields, and taken back choices of the server.
        document.querySelectorAll("[onfocus*='" + this.name + ".']").forEach(HTVN_discardFilledIn);
        return;
    }
    var filledIn = controls.filter(HTVN_isFilledIn);

    // A text that is refused gets the focus when all others have been entered. Of several, only the first can wait for its correction.
    var vantile = this;
    var refused = [];
    this.forceFocusTo = function (control, message) { refused.push({control: control, message: message}); };
    var place = {currRow: this.currRow, currCol: this.currCol, currentControl: this.currentControl};
    filledIn.forEach(function (control) {
        var text = control.value;
        if (!control.options) control.value = control.defaultValue;
        control.dispatchEvent(new FocusEvent("focus"));
        if (control.type == "checkbox" || control.type == "radio") {
            control.checked = control.defaultChecked;
            control.click();
        } else if (control.options) {
            control.bChanged = true;
        } else {
            control.value = text;
        }
        control.dispatchEvent(new FocusEvent("blur"));
        vantile.currentControl = null;
    });
    for (var name in place) this[name] = place[name];
    delete this.forceFocusTo;
    refused.slice(1).forEach(function (entry) { vantile.showItem(entry.control, entry.control.gob, entry.control.row); });
    if (refused.length > 0) this.forceFocusTo(refused[0].control, refused[0].message);
};

// After a reload, a browser fills in the texts and choices, too. There the user wants those of the server. When he leaves the page, the browser remembers
// the texts only if it may fill them in.
HTVN_VantileClass.setTextMemory = function (mayFillIn)
{
    var controls = document.querySelectorAll("[onfocus*=itemGainFocus]");
    for (var i = 0; i < controls.length; i++) {
        if (controls[i].form) controls[i].form.autocomplete = mayFillIn ? "on" : "off";
    }
};

// ---- Accepting changes ----

// What happens to the text of a control. These are also the replies to the event ItemError.
var HTVN_SHOW_MESSAGE = 0;
var HTVN_REJECT = 1;
var HTVN_ACCEPT = 2;
var HTVN_KEEP_VALUE = 3;

// Checks the text of the current control and stores it in the row. Returns 1, or -1 if the text was rejected; the control then keeps the focus.
HTVN_VantileClass.prototype.AcceptText = function ()
{
    this.takeBackRefusedChoice();
    var control = this.currentControl;
    if (control == null || control.col == -1) return 1;

    // Handlers of the events below may call this function too.
    if (this.forcingBackFocusTo != null || this.isAccepting) return -1;

    this.isAccepting = true;
    try {
        return this.acceptControl(control) ? 1 : -1;
    } finally {
        this.isAccepting = false;
    }
};

// A check box or list that was refused the focus still follows the click. It shows its item again, because the choice is not stored.
HTVN_VantileClass.prototype.takeBackRefusedChoice = function ()
{
    var control = window.event ? window.event.target : null;
    if (control == null || control == this.currentControl || !control.gob || !control.bChanged) return;
    if (!HTVN_VantileClass.isTextControl(control)) this.showItem(control, control.gob, control.row);
};

HTVN_VantileClass.prototype.acceptControl = function (control)
{
    var entered = this.enteredItem(control);
    var isChanged = this.isChanged(control);
    var value = isChanged ? entered.value : this.rows[control.row][control.col];

    var action = HTVN_ACCEPT;
    if (value === null && control.gob.bRequired) {
        action = this.itemError(control, entered, true);
    } else if (isChanged) {
        action = this.checkItem(control, entered);
    }
    if (isChanged) this.finishChange(control, entered, action);

    if (action >= HTVN_ACCEPT) return true;
    this.forceFocusTo(control, this.errorMessage);
    return false;
};

// Stores what was entered into a control, or shows the old value again. A rejected text stays where it is, so that the user can correct it.
HTVN_VantileClass.prototype.finishChange = function (control, entered, action)
{
    var isText = HTVN_VantileClass.isTextControl(control);
    if (isText && action < HTVN_ACCEPT) return;

    var value = action == HTVN_ACCEPT ? entered.value : undefined;
    if (value !== undefined) {
        control.bChanged = false;
        control.valueBeforeClick = this.rows[control.row][control.col];
        this.storeItem(control.row, control.col, value, this.cols[control.col].exactTextOfData(entered.dataText));
        this.cols[control.col].updateDependents(this, control.row, true);
    }
    if (isText || value === undefined) this.showItem(control, control.gob, control.row);
};

// Returns the value that the user has entered or chosen, and its text for the type checks and for scripts of the page. For a text of the list of values,
// `isListed` is set, and `dataText` is that of the value. `userText` is the one that the expressions of the definition get, which read numbers as the user
// writes them. The value is undefined if the text is none of the column, and all texts are then as it was typed. `limit` is set if the text is too long.
HTVN_VantileClass.prototype.enteredItem = function (control)
{
    var column = this.cols[control.col];
    var isText = HTVN_VantileClass.isTextControl(control);
    var choice = isText ? null : column.normalizeChoice(control.value);
    var read = isText ? this.readText(control, control.value) : {text: choice, dataText: choice, isListed: false};
    if (read == null) return {text: control.value, dataText: control.value, userText: control.value, value: undefined, isListed: false};

    var value = read.text == "" && this.emptyMeansNull(control) ? null : column.valueOfDataText(read.dataText);
    var userText = column.normalizeChoice(read.dataText);
    return {
        text: read.text,
        dataText: read.dataText,
        userText: typeof value == "number" ? userText.replace(".", VN_decimalChar) : userText,
        value: value,
        isListed: read.isListed,
        limit: value === null ? undefined : this.exceededLimit(control, read.dataText)
    };
};

// Returns the placeholder of an edit mask for a character of the value. A longer value goes on at the last one.
function HTVN_placeholderAt(placeholders, index)
{
    return placeholders.charAt(Math.min(index, placeholders.length - 1));
}

// These change the case of a character as the server does. A letter such as \u00DF, whose capital is longer, missing in the code pages of the server or
// that of another letter, stays as it is.
function HTVN_upperCaseOf(character)
{
    var upper = character.toUpperCase();
    return upper.length == 1 && !/[\u00B5\u0131\u0192]/.test(character) ? upper : character;
}

function HTVN_lowerCaseOf(character)
{
    var lower = character.toLowerCase();
    return lower.length == 1 ? lower : character;
}

// The placeholders "!" and "^" of an edit mask convert the character at their place to upper or to lower case.
function HTVN_convertCase(text, placeholders)
{
    return text.replace(/[^]/g, function (character, index) {
        var placeholder = HTVN_placeholderAt(placeholders, index);
        return placeholder == "^" ? HTVN_lowerCaseOf(character) : placeholder == "!" ? HTVN_upperCaseOf(character) : character;
    });
}

// Returns whether an edit mask has a place for each character. A value that was longer than the mask may stay so.
function HTVN_fitsMask(text, placeholders, oldText)
{
    if (text.length > Math.max(placeholders.length, (oldText || "").length)) return false;
    return text.split("").every(function (character, index) {
        var placeholder = HTVN_placeholderAt(placeholders, index);
        if (placeholder == "#") return /[0-9 ]/.test(character);
        return placeholder != "a" || character == " " || HTVN_isLetterOrDigit(character);
    });
}

// Returns whether an edit mask shows all decimal places that were typed, which the column may have rounded. A number that had more may keep them.
function HTVN_fitsNumberMask(text, value, placeholders, oldValue)
{
    var number = VN_digitsOfText(text) || new VN_DigitsClass(value);
    var places = (placeholders.split(".")[1] || "").length;
    return number.digits.length - number.point <= places || (oldValue != null && Math.abs(value) == Math.abs(oldValue));
}

// A browser need not know the Unicode classes of characters. What has two cases is a letter, and so are the others beyond Latin-1 that are no punctuation
// marks or symbols.
function HTVN_isLetterOrDigit(character)
{
    if (/[0-9]/.test(character) || character.toLowerCase() != character.toUpperCase()) return true;
    return character > "\u00FF" && !/[\u02C2-\u02DF\u2000-\u2BFF\u3000-\u3004\u3008-\u3020\uFF01-\uFF0F]/.test(character);
}

// Returns the pieces of a control's edit mask, or null if the page has no formats.
HTVN_VantileClass.prototype.piecesOfMask = function (control)
{
    var gob = control.gob;
    if (gob.formatFunction == null || !gob.formatFunction.compile) return null;
    var sections = VN_compiledFormat(gob.formatFunction, HTVN_formatText(gob.editFormat || gob.displayFormat, this.contextAt(control.row)));
    return sections && sections[0].pieces;
};

// Returns whether people write the text between these parts of an edit mask. In 8,25 it is not the separator of a time but that of a number.
function HTVN_separatesParts(separator, pieces, part, next)
{
    var mark = VN_Trim(separator);
    var literal = pieces[pieces.indexOf(next) - 1].text || "";
    if (mark == "" || literal.indexOf(mark) >= 0) return true;

    // In "mm/yyyy hh:mm", the year of 5.3.2027 would be the time.
    if (!VN_isTimePart(part.part) && VN_isTimePart(next.part)) return false;
    if (!VN_isTimePart(part.part) || !VN_isTimePart(next.part)) return mark != ":";

    // In hh:mm:ss.ff, the last number of 1:07:34:13 can be the seconds.
    return next.part == "msec" ? /^[.,]$$/.test(mark) : mark == VN_timeFormat.charAt(2) || mark == ":";
}

// Returns how many digits of the text a part of an edit mask takes at most, or undefined for a year that can be read in two ways.
function HTVN_widthOfPart(parts, index, text, separator)
{
    var part = parts[index];
    var next = parts[index + 1];
    if (part.part != "year") return part.width;

    // In 5.3.202 and 5.3.20266, a digit of the year is missing or doubled, and is no hour.
    var isInFrontOfTime = next !== undefined && VN_isTimePart(next.part);
    if (isInFrontOfTime && separator != "" && /^\d(\d\d)+(?![\d:])/.test(text) && /^\d{3}/.test(text)) return undefined;

    // In front of the time, 05.03.2019 has no hour, and 05032019 may have one.
    var hasFullYear = isInFrontOfTime && part.width < 4 && /^(19|20)\d\d(?![\d:])/.test(text);
    if (hasFullYear && separator == "") return undefined;

    // 080530 is not August of the year 530, and 122526 not December 2526. But 9999 stands for a date without an end.
    var width = next === undefined || hasFullYear ? 4 : part.width;
    var isUnseparated = /^\d{5}/.test(text) || (index > 0 && separator == "");
    var isUnclear = width == 4 && (/^0\d{3}/.test(text) || (isUnseparated && /^(?!19|20|9999)\d{4}/.test(text)));
    return isUnclear ? undefined : width;
}

// Puts the digits of a date or a time into their places in an edit mask, whose separators the user need not type. The time behind a date can be missing,
// and so can minutes and smaller parts; a year can be short. Returns null for a text in another notation, and undefined for one that has too few digits or
// too many.
HTVN_VantileClass.prototype.fillMask = function (control, text)
{
    var pieces = this.piecesOfMask(control) || [];
    var parts = pieces.filter(function (piece) { return piece.part !== undefined; });
    var rest = text;
    var filled = {};
    var separator = "";
    var groupSize = 0;
    var hasYear = parts.some(function (piece) { return piece.part == "year"; });
    for (var i = 0; i < parts.length; i++) {
        // 12/2025 is not the 20th of December.
        if (separator != "" && /^(day|month)$$/.test(parts[i].part) && /^(19|20)\d\d(?!\d)/.test(rest)) return null;
        if (i > 0 && !HTVN_separatesParts(separator, pieces, parts[i - 1], parts[i])) return null;

        // The format also reads the number of a month whose name it shows.
        if (parts[i].part == "month" && parts[i].width > 2) return null;

        // In a mask without a year, 4.12.2026 is not 20:26, and 4.12.20 not 20:00. Behind a blank, two digits are the hour.
        var isBehindDate = i > 0 && parts[i].part == "hour" && !VN_isTimePart(parts[i - 1].part);
        var isYear = /^(19|20)\d\d$$/.test(rest) || (/^\d\d$$/.test(rest) && !/ $$/.test(separator));
        if (isBehindDate && !hasYear && separator != "" && isYear) return undefined;

        var width = HTVN_widthOfPart(parts, i, rest, separator);
        if (width === undefined) return undefined;

        // In front of the other parts of a date, a short year can be a day.
        var digits = new RegExp("^\\d{0," + width + "}").exec(rest)[0];
        var isYearInFront = i == 0 && parts[i].part == "year" && parts[i].width == 4 && parts.length > 1 && !VN_isTimePart(parts[1].part);
        var isIncompleteYear = parts[i].part == "year" && (digits.length == 3 || (isYearInFront && digits.length < 4));
        var mayBeMissing = i > 0 && /^(hour|min|sec|msec)$$/.test(parts[i].part);
        if (rest == "" && !mayBeMissing) return undefined;
        if ((digits == "" && !mayBeMissing) || isIncompleteYear) return null;

        filled[parts[i].part] = digits;
        rest = rest.substring(digits.length);
        separator = /^(?: *[-.\/:, ] *)?/.exec(rest)[0];
        rest = rest.substring(separator.length);

        // Digits that end within a part are not clear: 215 can be 2:15 and 21:5. Between the date and the time nobody needs a separator.
        if (i > 0 && VN_isTimePart(parts[i].part) != VN_isTimePart(parts[i - 1].part)) groupSize = 0;
        var leastDigits = { year: 2, msec: 1 }[parts[i].part] || parts[i].width;
        var isEnd = digits != "" && rest == "" && separator == "";
        if (isEnd && groupSize > 0 && digits.length < leastDigits) return undefined;

        // The digits in front of a separator are those of one part: nobody knows what 1227/31 means. But a whole date may stand in front of the time.
        groupSize += digits.length;
        var isInFrontOfTime = i + 1 < parts.length && !VN_isTimePart(parts[i].part) && VN_isTimePart(parts[i + 1].part);
        var isWholeDate = isInFrontOfTime && groupSize == parts.slice(0, i + 1).reduce(function (sum, piece) { return sum + piece.width; }, 0);
        if (separator != "" && !isWholeDate && groupSize > (parts[i].part == "year" ? 4 : parts[i].width)) return null;
        if (separator != "") groupSize = 0;
    }
    if (parts.length == 0 || rest != "") return null;

    // Without a time, the text is only the date. It is then at midnight, also in the parts that the mask hides.
    var isTime = function (piece) { return VN_isTimePart(piece.part); };
    var written = filled.hour === "" ? pieces.slice(0, pieces.indexOf(pieces.filter(isTime)[0])) : pieces;
    return written.map(function (piece) {
        if (piece.part === undefined) return piece.text;
        return piece.part == "year" ? filled.year.padStart(2, "0") : ("000000" + filled[piece.part]).slice(-piece.width);
    }).join("");
};

// Puts the characters of a text into the places of an edit mask, whose literals the user need not type. A place is null, or the literal that stands
// there. A literal that is typed ends its group of characters: 12-345 fits "###-###" and leaves a blank. Returns null for a text that does not fit.
function HTVN_fillPlaces(places, placeholders, text)
{
    var value = "";
    var next = 0;
    var isSeparated = true;
    var hasBlankInGroup = false;
    var isMark = function (character) {
        return HTVN_separatesGroups(character) || (places.indexOf(character) >= 0 && !HTVN_isLetterOrDigit(character));
    };
    var goTo = function (place) {
        for (; next < place; next++) value += places[next] === null ? " " : "";
    };
    for (var i = 0; i < text.length; i++) {
        var character = text.charAt(i);
        var slot = places.indexOf(null, next);
        var literal = places.indexOf(character, next);
        var isLiteral = literal >= 0 && (slot < 0 || literal < slot);
        var isBehindBlank = hasBlankInGroup;
        hasBlankInGroup = false;
        if (i > 0 && next < slot && !isLiteral && HTVN_separatesGroups(character)) {
            // Behind the first group of (212) 555-1234, a user also types a hyphen or a slash. It is not the one that ends the next group, nor a character of
            // it.
            goTo(slot);
        } else if (!isLiteral && slot >= 0 && HTVN_fitsPlace(character, placeholders.charAt(value.length))) {
            if (isBehindBlank) return null;
            if (slot > 0 && places[slot - 1] !== null) isSeparated = value == "" || isMark(text.charAt(i - 1));
            goTo(slot);
            value += character;
            next++;
        } else if (literal >= 0 && !(character == " " && value == "")) {
            goTo(literal + 1);
        } else if (character != " ") {
            return null;
        } else {
            // A blank alone can stand for an empty place, but 08 91234567 and 0891 234567 have other groups than "(###) #######". In the last group, users may
            // write more blanks than the mask has.
            var end = places.findIndex(function (place, index) { return index >= next && place !== null; });
            var isInside = next > 0 && places[next - 1] === null && places[next] === null;
            hasBlankInGroup = isInside && (!isSeparated || (end > next && places.indexOf(null, end) > end));
        }
    }
    // 555-1234 has other groups than "(###) ###-####".
    var endsInsideGroup = next > 0 && places[next - 1] === null && places[next] === null;
    if (endsInsideGroup && !isSeparated && VN_Trim(text).split("").some(isMark)) return null;
    return VN_Trim(value) != "" && !HTVN_mayEndGroup(places, value, text) ? value.replace(/ +$$/, "") : null;
}

// Returns whether a separator among the characters of a group can also have ended it: W-12 in "!!-##". W--12 is clear.
function HTVN_mayEndGroup(places, value, text)
{
    var count = 0;
    var filled = places.map(function (place) { return place === null ? value.charAt(count++) || " " : place; });
    var withoutEnd = function (shown) { return shown.toLowerCase().replace(/ +$$/, ""); };
    if (withoutEnd(filled.join("")) == withoutEnd(text)) return false;

    return filled.some(function (character, index) {
        if (places[index] !== null || character == " " || HTVN_isLetterOrDigit(character)) return false;
        var end = places.findIndex(function (place, other) { return other > index && place !== null; });
        return end >= 0 && places.slice(end, Math.max(places.indexOf(null, end), end)).indexOf(character) >= 0;
    });
}

// Returns whether people write this character between the groups of a code, as in 0316/123456 and 12.34. Other signs, such as & and %, are characters of
// the code.
function HTVN_separatesGroups(character)
{
    return /[-\s\/.,:_\u2010-\u2014\u2212]/.test(character);
}

function HTVN_fitsPlace(character, placeholder)
{
    return HTVN_fitsMask(character, placeholder) && (character != " " || !/[$#a]/.test(placeholder));
}

function HTVN_isWordOfMask(place)
{
    return place !== null && HTVN_isLetterOrDigit(place);
}

// Leaves out the words of a mask, which are letters and digits of its own, as in "20##-####". Returns null if the text does not begin with them.
// A mark typed beside a word tells that the word is meant.
function HTVN_withoutWordsOfMask(places, placeholders, text)
{
    var result = { text: "", hasMarkOfWord: false, lacksMarkOfWord: false, hasMarkBehindWord: false };
    var hasWord = false;
    var isBehindWord = false;
    var hasMarkInFront = false;
    var groupBegin = 0;

    // The mark behind a word is also missing if the text ends there.
    var isInWord = function () { return text == "" && isBehindWord && places[place] !== null; };
    for (var place = 0, slot = 0; place < places.length && (text != "" || isInWord()); place++) {
        var isTyped = places[place] !== null && text.charAt(0).toLowerCase() === places[place].toLowerCase();

        // Behind a group, another mark can stand for that of the mask.
        var literals = places.slice(place, places.indexOf(null, place) < 0 ? places.length : places.indexOf(null, place));
        var isOtherMark = HTVN_separatesGroups(text.charAt(0)) && literals.indexOf(text.charAt(0)) < 0 && places.lastIndexOf(null, place) >= 0;
        if (places[place] !== null && !HTVN_isWordOfMask(places[place]) && isOtherMark) isTyped = true;
        if (places[place] === null) {
            if (place == 0 || places[place - 1] !== null) groupBegin = place;
            isBehindWord = hasMarkInFront = false;
            var next = place;
            while (next < places.length && places[next] === null) next++;
            var endsGroup = /[#a]/.test(placeholders.charAt(slot)) && !HTVN_isWordOfMask(places[next] || null) && text.charAt(0) === places[next];
            if (endsGroup && place == groupBegin) return null;
            if (endsGroup) {
                slot += next - place;
                place = next - 1;
                continue;
            }
            slot++;
            result.text += text.charAt(0);
        } else if (HTVN_isWordOfMask(places[place])) {
            if (!isTyped && text != "") return null;
            result.hasMarkOfWord = result.hasMarkOfWord || hasMarkInFront;
            hasWord = isBehindWord = true;
        } else {
            result.hasMarkOfWord = result.hasMarkOfWord || (isTyped && isBehindWord);
            result.lacksMarkOfWord = result.lacksMarkOfWord || (!isTyped && isBehindWord);
            result.hasMarkBehindWord = result.hasMarkBehindWord || (isTyped && hasWord);
            hasMarkInFront = hasMarkInFront || (isTyped && places.indexOf(null) > place);
            if (!isTyped) continue;
            result.text += places[place];
        }
        text = text.substr(1);
    }
    result.text += text;
    return hasWord ? result : null;
}

// Reads a text whose letters and digits can be words of the mask. Returns undefined if it can have two meanings.
function HTVN_readWithWords(places, placeholders, text)
{
    var marks = places.map(function (place) { return HTVN_isWordOfMask(place) ? "" : place; });
    var plain = HTVN_fillPlaces(marks, placeholders, text);
    var wordless = HTVN_withoutWordsOfMask(places, placeholders, text);
    var value = wordless ? HTVN_fillPlaces(marks, placeholders, wordless.text) : null;
    if (wordless && wordless.hasMarkOfWord) return value;
    if (value == null) return wordless && wordless.text == "" && !wordless.lacksMarkOfWord ? undefined : plain;
    if (plain != null) return wordless.lacksMarkOfWord ? plain : undefined;
    return value.length == placeholders.length || wordless.hasMarkBehindWord ? value : undefined;
}

// Reads a text that was typed into a text mask. Returns null if it does not fit, and undefined if it can have two meanings.
HTVN_VantileClass.prototype.readMaskedText = function (control, text)
{
    var places = [];
    (this.piecesOfMask(control) || []).forEach(function (piece) {
        if (piece.part != "general") places = places.concat(piece.part ? [null] : piece.text.split(""));
    });
    var placeholders = control.gob.placeholders;

    // Nobody sees that a blank is of another kind. In front of the text, another program has put it there, unless another control shows the text like this.
    var hasLiterals = places.some(function (place) { return place !== null; });
    var followsMask = hasLiterals && text.length == places.length && places.every(function (place, i) { return place === null || place == text.charAt(i); });
    text = text.replace(followsMask ? /^ *[^\S \u3000][^\S\u3000]*(?=\S)/ : /^[^\S\u3000]+(?=\S)/, "");
    text = text.replace(/[^\S\u3000]/g, function (blank) { return places.indexOf(blank) < 0 ? " " : blank; });
    if (places.some(HTVN_isWordOfMask)) return HTVN_readWithWords(places, placeholders, text);
    return HTVN_fillPlaces(places, placeholders, text);
};

// The characters that other programs write but the server's code page lacks, such as some hyphens and blanks, with what the server has instead.
var HTVN_foreignCharacters = {$F};

// Returns a text of another program as a window would paste it. There, a letter and its accent can be two characters.
function HTVN_fromForeignText(text)
{
    return text.normalize().replace(/[^\x00-\x7F]/g, function (character) {
        var substitute = HTVN_foreignCharacters[character];
        return substitute === undefined ? character : substitute;
    });
}

// Returns the entries of the list of values that the user can mean by a text.
HTVN_VantileClass.prototype.findListedEntries = function (control, text)
{
    var gob = control.gob;
    var column = this.cols[control.col];
    if (gob.format == null) return [];

    // Letters that have been converted still find the texts of a list.
    var spellings = text.trim() == "" ? [text] : [text, text.trim()];
    var mayIgnoreCase = gob.takesOnlyListedTexts || gob.letterCase ? [false, true] : [false];
    for (var i = 0; i < mayIgnoreCase.length; i++) {
        for (var j = 0; j < spellings.length; j++) {
            var entries = column.entriesOfText(spellings[j], mayIgnoreCase[i]);
            if (entries.length > 0) return entries;
        }
    }
    return [];
};

// Converts a text from the form in which the user edits it to the one that the checks and conversions of the column understand. Returns null for a text
// that they would take for another value than the user means.
HTVN_VantileClass.prototype.readText = function (control, text)
{
    text = HTVN_fromForeignText(text);

    // The engine ends lines with CR LF, and a browser with LF.
    if (control.type == "textarea") text = text.replace(/\r?\n/g, "\r\n");

    var column = this.cols[control.col];
    if (column.convertFromString != null && HTVN_hasSeveralCells(text) && column.displayValue.indexOf(text) < 0) return null;

    var entries = this.findListedEntries(control, text);
    if (column.areAmbiguous(entries)) {
        // The user can have typed the text of the old value again.
        var values = this.rows[control.row];
        var oldEntry = column.indexOfChoice(values[control.col], values[0].exactTexts[control.col]);
        if (entries.indexOf(oldEntry) < 0) return null;
        entries = [oldEntry];
    }
    if (entries.length > 0) return column.readEntry(entries[0]);
    if (control.gob.takesOnlyListedTexts) return null;

    if (control.gob.format != null && control.gob.letterCase) text = column.codeIgnoringCase(text);
    var unlisted = text == "" ? text : this.readUnlistedText(control, text);
    if (unlisted == null) return null;

    if (control.gob.format != null && column.isNumber()) {
        var isPercentage = text.indexOf("%") >= 0 || this.showsPercentage(control);
        if (column.isDisplayedForAnother(unlisted, isPercentage)) return null;
    }

    unlisted = HTVN_convertCase(unlisted, control.gob.placeholders || "");
    return {text: unlisted, dataText: unlisted, isListed: false};
};

// Does the same for a text that no list has.
HTVN_VantileClass.prototype.readUnlistedText = function (control, text)
{
    var column = this.cols[control.col];
    if (HTVN_isNullChoice(text)) {
        if (control.gob.placeholders == undefined) return HTVN_NULL_CHOICE;

        // No key of it fits into an edit mask for numbers.
        if (column.isNumber()) return null;
    }

    var hasWholeMask = !!control.gob.placeholders && control.gob.placeholders.indexOf(".") < 0;
    if (column.isNumber() && column.canMeanThousands(text, hasWholeMask)) return null;

    // The page has no format for a mask with the day of the year, where 12/24 is the 12th day of 2024.
    if (control.gob.placeholders === "" && (text.match(/\d+|[A-Za-z]+/g) || []).length < 3) return null;

    var isMaskedDate = !!control.gob.placeholders && column.convertFromString != null && !column.isNumber();
    var filledMask = isMaskedDate ? this.fillMask(control, text) : null;
    if (filledMask === undefined) return null;
    text = filledMask || text;

    var isMaskedText = control.gob.placeholders != undefined && column.convertFromString == null;
    var maskedText = isMaskedText ? this.readMaskedText(control, text) : null;
    if (maskedText === undefined) return null;
    if (maskedText != null) return maskedText;

    // A value can be longer than its mask.
    if (isMaskedText && text.length <= control.gob.placeholders.length && this.piecesOfMask(control) != null) return null;

    // The percent sign of an edit mask is only a word in it.
    if (control.gob.placeholders != undefined && column.isNumber() && text.indexOf("%") >= 0) return this.readFormattedText(control, text) || text;

    // The user may always write numbers in the notation of the language settings.
    var number = column.isNumber() ? HTVN_numberTextOf(text) : null;
    if (number != null && text.indexOf("%") < 0 && this.showsPercentage(control)) {
        // As in a spreadsheet, 25 is 25%. The sign stands before the end of (25) or 25-.
        text = text.replace(/[ )-]*$$/, "%$$&");
        number = HTVN_numberTextOf(text);
    }
    var hasUnclearSign = column.isNumber() && this.hasUnclearSign(control, text);
    if (control.isPlain && number != null && !hasUnclearSign) return number;

    var valueText = this.readFormattedText(control, text);
    if (valueText === undefined) return null;
    if (hasUnclearSign && String(valueText == null ? number : valueText).charAt(0) == "-") return null;
    if (valueText == null && number != null) return number;
    if (valueText == null && column.isNumber() && this.hasOnlyMarks(control, text)) return "";

    // Somebody who types a mark of an edit mask alone does not mean an empty text.
    if (isMaskedText && valueText == "") return text;

    // Where a point separates thousands, 1.5 is no number, although it is one of the script. Nor is a text a date that the format refuses.
    var isRefusedDate = control.gob.formatFunction && control.gob.formatFunction.readOtherNotation && column.convertFromString != null;
    if (valueText == null) return isRefusedDate || (column.isNumber() && VN_IsNumber(text)) ? null : text;

    // Scripts of the page get a date as it was typed, if that means the same.
    var value = column.valueOfDataText(valueText);
    if (value === undefined) return null;
    return HTVN_isDateOrTime(value) && HTVN_areEqual(column.valueOfDataText(text), value) ? text : valueText;
};

// Returns whether the user edits a number as a percentage that also appears as one.
HTVN_VantileClass.prototype.showsPercentage = function (control)
{
    var gob = control.gob;
    if (control.isPlain || !gob.formatFunction.compile) return false;

    var exprCtx = this.contextAt(control.row);
    return [gob.editFormat, gob.displayFormat].every(function (getFormat) {
        var sections = getFormat == null ? null : VN_compiledFormat(gob.formatFunction, HTVN_formatText(getFormat, exprCtx));
        return sections != null && sections[0].isPercentage === true;
    });
};

// Returns the value that the user sees and may have corrected. A text of a list has neither the digits nor the characters of its value, but a date keeps
// the parts that the format hides.
HTVN_VantileClass.prototype.correctedValue = function (control)
{
    var value = this.rows[control.row][control.col];
    return control.editsListedText && !HTVN_isDateOrTime(value) ? null : value;
};

// Reads a text that follows one of the object's formats. Returns null for any other text, and undefined for one that the format refuses.
HTVN_VantileClass.prototype.readFormattedText = function (control, text)
{
    var gob = control.gob;
    if (gob.formatFunction == null || !gob.formatFunction.read) return null;

    var column = this.cols[control.col];
    var oldValue = this.correctedValue(control);
    var oldExactText = this.rows[control.row][0].exactTexts[control.col];
    var exprCtx = this.contextAt(control.row);
    var firstReading = null;
    var editedFormat = null;
    var formatOfField = HTVN_formatText(gob.editFormat || gob.displayFormat, exprCtx);

    // Beside an edit mask, the other cells may show a format in which the same text is another number, date or time.
    var isReadByMask = gob.placeholders != undefined && gob.editFormat != null && column.convertFromString != null;
    var getFormats = isReadByMask ? [gob.editFormat] : [gob.editFormat, gob.displayFormat];
    if (gob.formatFunction.formatForText && !isReadByMask && gob.editFormat != null && gob.displayFormat != null) {
        var displayFormat = HTVN_formatText(gob.displayFormat, exprCtx);
        if (gob.formatFunction.formatForText(formatOfField, displayFormat, text) != formatOfField) {
            formatOfField = displayFormat;
            getFormats = [gob.displayFormat];
        }
    }
    for (var i = 0; i < getFormats.length; i++) {
        if (getFormats[i] == null) continue;
        var format = HTVN_formatText(getFormats[i], exprCtx);
        if (gob.formatFunction(format, null) == text) return HTVN_NULL_CHOICE;

        // A text can be a correction only of the one that the user edits. The same format has nothing else to say.
        if (i == 0) editedFormat = format;
        if (i > 0 && !control.isPlain && format == editedFormat) continue;
        var isCorrection = column.convertFromString != null || (i == 0 && !control.isPlain);
        var reading = gob.formatFunction.read(format, text, isCorrection ? oldValue : null, column.convertFromString);
        if (reading === undefined && column.convertFromString == null) return undefined;
        if (reading == null) continue;

        // Only the format in which the user edits the number hides any digits from them.
        if (i == 0 && !control.isPlain && column.isNumber() && typeof oldValue == "number") {
            var shownReading = gob.formatFunction.read(format, HTVN_writeInFormat(gob, format, oldValue, control, oldExactText), oldValue);
            reading = HTVN_withHiddenDigits(reading, shownReading, oldExactText || String(oldValue));
        }

        // This is what another row with that value shows, so it means nothing else.
        var isExact = HTVN_writeInFormat(gob, format, column.valueOfDataText(reading), control, column.exactTextOfData(reading)) == text;
        if (column.convertFromString != null || !control.isPlain) {
            if (isExact) return reading;

            // In the format of the other rows, a part such as 09.05 is a day although the user may edit a time.
            var isPartInOtherFormat = i > 0 && editedFormat != null && column.convertFromString != null && !column.isNumber();
            if (firstReading == null && !isPartInOtherFormat) firstReading = reading;
        } else if (isExact && !this.looksFormatted(gob, format, oldValue)) {
            return reading;
        }
    }
    if (firstReading != null || !gob.formatFunction.readOtherNotation) return firstReading;
    return gob.formatFunction.readOtherNotation(formatOfField, text, oldValue, column.convertFromString);
};

// Returns whether the user has erased the number and left the marks around it, such as the "kg" of "3 kg". A sign alone can also be the beginning of a
// number.
HTVN_VantileClass.prototype.hasOnlyMarks = function (control, text)
{
    var gob = control.gob;
    if (control.isPlain || !gob.formatFunction.compile) return false;

    var sections = VN_compiledFormat(gob.formatFunction, HTVN_formatText(gob.editFormat, this.contextAt(control.row)));
    var trim = function (marks) { return VN_Trim(VN_plainBlanks(marks)); };
    return sections != null && ["", "-", "+"].indexOf(trim(text)) < 0 && trim(text) == trim(VN_literalsOf(sections[0]));
};

// Returns whether what looks like a minus can be a mark of the format, as in what is left of 555-1234.
HTVN_VantileClass.prototype.hasUnclearSign = function (control, text)
{
    var gob = control.gob;
    var getFormat = control.isPlain ? gob.displayFormat : gob.editFormat;
    if (gob.formatFunction == null || !gob.formatFunction.compile || getFormat == null) return false;

    var sections = VN_compiledFormat(gob.formatFunction, HTVN_formatText(getFormat, this.contextAt(control.row)));
    var oldValue = this.correctedValue(control);
    var mayBeRestOfShownText = !control.isPlain && oldValue != null && oldValue >= 0;
    return sections != null && VN_FormatNumber.hasUnclearSign(sections[0].pieces, text, mayBeRestOfShownText);
};

// A format may round a number. All its digits remain when the user writes the same number again, or changes only its sign.
function HTVN_withHiddenDigits(typed, shown, exactText)
{
    var decimalsOf = function (text) { return (text.split(".")[1] || "").length; };
    var isSameNumber = shown != null && Math.abs(typed) == Math.abs(shown) && HTVN_haveSameDigits(typed, typed, shown);
    if (!isSameNumber || decimalsOf(typed) > decimalsOf(shown)) return typed;
    if (Number(typed) == Number(shown)) return exactText;
    return exactText.charAt(0) == "-" ? exactText.substring(1) : "-" + exactText;
}

// Returns whether a plain text could have been written by a format, such as "A12" by "A@@". What the user makes of it is then plain too.
HTVN_VantileClass.prototype.looksFormatted = function (gob, format, text)
{
    var reading = text == null ? null : gob.formatFunction.read(format, text);
    return reading != null && gob.formatFunction(format, reading) == text;
};

// In a list, the empty choice is the null that the item had, or one of the list itself.
HTVN_VantileClass.prototype.emptyMeansNull = function (control)
{
    if (control.gob.bNilIsNull) return true;
    if (control.type != "select-one") return false;
    return this.cols[control.col].convertFromString != null || this.rows[control.row][0].original[control.col] == null;
};

// Returns whether the control takes a text that its list, if it has one, does not display.
HTVN_VantileClass.prototype.isValidText = function (control, text)
{
    var column = this.cols[control.col];
    var emptyIsNull = control.gob.bNilIsNull;
    if (column.validateText != null && !column.validateText(text, emptyIsNull)) return false;
    return control.gob.format == null || column.validateByType == null || column.validateByType(text, emptyIsNull);
};

// Returns one of the actions above.
HTVN_VantileClass.prototype.checkItem = function (control, entered)
{
    var column = this.cols[control.col];
    var text = entered.text;
    var value = entered.value;
    var exprCtx = this.contextAt(control.row, value === null ? null : entered.userText);
    var isValid = value === null;
    if (value != null) isValid = entered.isListed || this.isValidText(control, text);
    if (isValid && value != null && control.gob.placeholders != undefined) {
        var oldValue = this.rows[control.row][control.col];
        if (column.convertFromString == null) isValid = HTVN_fitsMask(text, control.gob.placeholders, oldValue);
        if (typeof value == "number") isValid = HTVN_fitsNumberMask(text, value, control.gob.placeholders, oldValue);
    }
    if (entered.limit !== undefined) isValid = false;
    if (isValid && column.validateItem != null) isValid = exprCtx.evaluate(column.validateItem);

    if (isValid) {
        var reply = this.raiseEvent("ItemChanged", control.row + 1, column.name, text);
        if (reply == 2) return HTVN_KEEP_VALUE;
        if (reply != 1) return HTVN_ACCEPT;
    }
    return this.itemError(control, entered, false);
};

// Returns how many characters the item can have if the text has more, and otherwise undefined.
HTVN_VantileClass.prototype.exceededLimit = function (control, text)
{
    var column = this.cols[control.col];
    var isText = column.convertFromString == null;
    if (isText && column.lengthOf(text) > column.maximum) return column.maximum;

    // What has been longer may stay so.
    var limit = isText ? control.gob.textLimit : control.longestText;
    var length = isText ? text.length : control.value.trim().length;
    var oldText = isText ? this.rows[control.row][control.col] : control.unchangedText;
    return limit && length > Math.max(limit, (oldText || "").length) ? limit : undefined;
};

// Returns the reply of the page's script to the error, or HTVN_SHOW_MESSAGE after choosing the message.
HTVN_VantileClass.prototype.itemError = function (control, entered, isRequired)
{
    var column = this.cols[control.col];
    this.errorMessage = null;
    var reply = this.raiseEvent("ItemError", control.row + 1, column.name, entered.text);
    if (reply == HTVN_REJECT || reply == HTVN_ACCEPT || reply == HTVN_KEEP_VALUE) return reply;

    // The rule of the column has not seen a text that is too long, so its message would be wrong. In a list, such a text is only a wrong one.
    if (entered.limit !== undefined && column.displayValue.length == 0) {
        this.errorMessage = HTVN_tooLongMessage(entered.limit, entered.text, column.countsBytes && entered.limit == column.maximum);
        return HTVN_SHOW_MESSAGE;
    }

    if (column.validationError != null) this.errorMessage = this.contextAt(control.row, entered.userText).evaluate(column.validationError);
    if (!this.errorMessage) {
        this.errorMessage = isRequired ? "Value required for item '" + column.name + "'."
                                       : "Item '" + this.entryForMessage(column, entered.text) + "' does not pass validation test.";
    }
    return HTVN_SHOW_MESSAGE;
};

// Returns the rejected text as the user has entered it, which may be another form of `text`. A password must not appear on the screen, and only the
// beginning of a long text.
HTVN_VantileClass.prototype.entryForMessage = function (column, text)
{
    var maxLength = 80;
    var control = this.currentControl;
    if (control == null || !HTVN_VantileClass.isTextControl(control)) return text;
    return control.type == "password" ? column.name : control.value.substring(0, maxLength);
};

// Stores a value in a row, with its exact text if it has one. A value that is already there changes nothing.
HTVN_VantileClass.prototype.storeItem = function (row, col, value, exactText)
{
    var values = this.rows[row];
    var isSame = HTVN_areEqual(values[col], value);
    if (isSame && (typeof value != "number" || HTVN_haveSameDigits(value, exactText, values[0].exactTexts[col]))) return;

    values[col] = value;
    values[0].exactTexts[col] = exactText;
    values[0].colModified[col] = true;
    if (values.isModified()) return;

    values[0].itemStatus = values[0].itemStatus == VN_ITEMSTATUS_NEW ? VN_ITEMSTATUS_NEW_MODIFIED : VN_ITEMSTATUS_MODIFIED;
    this.modifiedCount++;
};

// When the page's script cancels a click on a check box or radio button, the browser shows the old state again. The item follows.
HTVN_VantileClass.prototype.takeBackClick = function (control)
{
    if (control.type != "checkbox" && control.type != "radio") return;

    this.storeItem(control.row, control.col, control.valueBeforeClick);
    this.cols[control.col].updateDependents(this, control.row, true);
};

// Returns the changed rows as a part of the context.
HTVN_VantileClass.prototype.getChanges = function ()
{
    var text = "";
    for (var row = 0; row < this.rows.length; row++) {
        var values = this.rows[row];
        if (!values || !values.isModified()) continue;

        text += "(ModifyRow " + row + " " + values[0].rowId + " (";
        for (var col = 1; col < values.numCols; col++) {
            if (!values[0].colModified[col]) continue;
            text += values[col] == null ? "(" + col + " 1)" : "(" + col + " 0 '" + escapeString(values[0].exactTexts[col] || values[col]) + "')";
        }
        text += "))";
    }
    return text;
};

#endif
