Display formats. All functions take the format, the value or null, and the control that shows the value. For a number with more digits than one
of the script can hold, VN_FormatNumber also takes its text. What they share is in editing.js.

#s VN_FormatDate
// Returns the pieces of a section: literals, and letters of the format with their number. Returns null if the section is not valid.
function VN_compileDateFormat(section)
{
    var maxWidths = {d: 4, m: 4, y: 4, h: 2, s: 2, f: 6};
    var tokens = VN_expandKeywords(
        section, {general: VN_shortDateFormat, shortdate: VN_shortDateFormat, longdate: VN_longDateFormat, time: VN_timeFormat});
    var runs = VN_symbolsOf(tokens).match(/am\/pm|a\/p|d+|m+|y+|h+|s+|f+|[^]/g) || [];
    var pieces = [];
    var next = 0;
    var expectsMinutes = false;
    var last = null;
    for (var i = 0; i < runs.length; i++) {
        var run = runs[i];
        var letter = run.charAt(0);
        var text = tokens[next].text;
        next += run.length;

        if (letter == "a" && run.length > 1) {
            var isUpperCase = text == "A";
            pieces.push({letter: "a", markers: run == "a/p" ? (isUpperCase ? "AP" : "ap") : (isUpperCase ? ["AM", "PM"] : ["am", "pm"])});
        } else if (!maxWidths[letter]) {
            pieces.push({literal: text});
        } else {
            if (run.length > maxWidths[letter] || (letter == "y" && run.length % 2 != 0)) return null;

            // "m" or "mm" means minutes if it is the first after the hour or directly in front of the seconds.
            var isMinute = letter == "m" && run.length <= 2 && expectsMinutes;
            if (isMinute) expectsMinutes = false;
            if (letter == "h") expectsMinutes = true;
            if (letter == "s" && last && last.letter == "m" && last.width <= 2) last.letter = "min";
            last = {letter: isMinute ? "min" : letter, width: run.length};
            pieces.push(last);
        }
    }
    return pieces;
}

function VN_padNumber(number, width)
{
    var text = String(number);
    while (text.length < width) text = "0" + text;
    return text;
}

function VN_datePieceText(piece, value, hasTwelveHours)
{
    var isName = piece.width > 2;
    switch (piece.letter) {
        case "d":
            if (!isName) return VN_padNumber(value.day, piece.width);
            return (piece.width == 3 ? VN_shortDayNames : VN_longDayNames)[VN_dayOfWeek(value.year + 1900, value.month + 1, value.day)];
        case "m":
            if (!isName) return VN_padNumber(value.month + 1, piece.width);
            return (piece.width == 3 ? VN_shortMonthNames : VN_longMonthNames)[value.month];
        case "y":
            return VN_padNumber(value.year + 1900, 4).slice(-piece.width);
        case "h":
            return VN_padNumber(hasTwelveHours && value.hour > 12 ? value.hour - 12 : value.hour, piece.width);
        case "min":
            return VN_padNumber(value.min, piece.width);
        case "s":
            return VN_padNumber(value.sec, piece.width);
        case "f":
            return VN_padNumber(value.msec, 6).substring(0, piece.width);
        case "a":
            return piece.markers[value.hour < 12 ? 0 : 1];
    }
    return piece.literal;
}

function VN_FormatDate(format, value, control)
{
    if (typeof value == "string") value = VN_DateParse(value);

    var sections = VN_splitFormat(format, 2);
    var compiled = sections == null ? [null] : sections.map(VN_compileDateFormat);
    var isValid = compiled.indexOf(null) < 0;
    if (value == null) return isValid ? VN_literalsOf(compiled[1]) : "";
    if (!isValid) {
        var isTime = value instanceof VN_TimeClass;
        return VN_FormatDate(isTime ? "[TIME]" : value instanceof VN_DatetimeClass ? "[SHORTDATE] [TIME]" : "[SHORTDATE]", value, control);
    }

    var pieces = compiled[0];
    var hasTwelveHours = pieces.some(function (piece) { return piece.letter == "a"; });
    var text = "";
    var isMissing = false;
    for (var i = 0; i < pieces.length; i++) {
        // A time without a date leaves the parts of the date out, each with the literal behind it.
        var isOfDate = /^[dmy]$$/.test(pieces[i].letter);
        isMissing = value instanceof VN_TimeClass && (isOfDate || (isMissing && !pieces[i].letter));
        if (!isMissing) text += VN_datePieceText(pieces[i], value, hasTwelveHours);
    }
    return text;
}

// What the function STRING gives for a date without a format. It leaves midnight out.
function VN_DateToString(value)
{
    var isMidnight = value.hour == 0 && value.min == 0 && value.sec == 0 && value.msec == 0;
    return VN_FormatDate(isMidnight ? "[SHORTDATE]" : "[SHORTDATE] [TIME]", value);
}

#es

#s VN_FormatNumber
// Returns how many of the places are always written: before the point from the first "0" on, and behind it up to the last one.
function VN_requiredPlaces(places, isFraction)
{
    return isFraction ? places.lastIndexOf("0") + 1 : places.length - (places + "0").indexOf("0");
}

// The functions that add something to a section return false if the format is not valid.
function VN_addPlaces(section, symbols)
{
    var places = symbols.replace(/,/g, "");
    var isFraction = section.point != null;
    var part = isFraction ? "fraction" : section.integer ? "group" : "integer";
    var piece = {part: part, places: places.length, required: VN_requiredPlaces(places, isFraction)};
    section.pieces.push(piece);
    if (isFraction) {
        section.decimals += places.length;
        return true;
    }
    if (part == "integer") section.integer = piece;
    if (places != symbols) section.groupsThousands = true;

    // Thousands cannot be grouped in digits that literals interrupt.
    return part == "integer" || !section.groupsThousands;
}

function VN_addExponent(section, letter, symbols)
{
    if (section.exponent) return false;

    section.exponent =
        {part: "exponent", letter: letter, showsPlus: symbols.charAt(1) == "+", required: VN_requiredPlaces(symbols.substring(2), false)};
    section.pieces.push(section.exponent);
    return true;
}

function VN_addNumberToken(section, token)
{
    if (token.keyword) {
        section.isGeneral = true;
        section.pieces.push({part: "general"});
    } else if (token.symbol == ".") {
        if (section.point) return false;
        section.point = {part: "point"};
        section.pieces.push(section.point);
    } else {
        if (token.symbol == "%" && section.isPercentage) return false;
        if (token.symbol == "%") section.isPercentage = true;
        section.pieces.push({literal: token.text});
    }
    return true;
}

// Makes the changes that depend on the section as a whole.
function VN_finishNumberFormat(section)
{
    // A format such as ".00" still shows the digits before the point.
    if (!section.integer && section.decimals > 0) {
        section.integer = {part: "integer", places: 0, required: 0};
        section.pieces.splice(section.pieces.indexOf(section.point), 0, section.integer);
    }
    if (section.exponent) {
        if (!section.integer) return false;
        section.mantissaDigits = Math.max(section.integer.required, 1);
    }

    // Groups such as "$#$#$#-$#$#$#$#" are filled from the left, and the last one takes all digits that remain. They are codes and have no decimals.
    var groups = section.pieces.filter(function (piece) { return piece.part == "group"; });
    if (groups.length > 0) {
        if (section.point) return false;
        section.integer.part = "group";
        groups[groups.length - 1].places = Infinity;
    }
    return true;
}

// Returns a section with its pieces: literals, and parts of the number. Returns null if the format is not valid.
function VN_compileNumberFormat(tokens, index)
{
    tokens = VN_expandKeywords(tokens, {currency: index == 1 ? VN_negCurrencyFormat : VN_posCurrencyFormat});
    if (tokens.length == 0 && index == 0) tokens = [{keyword: "general"}];

    var section = {pieces: [], integer: null, point: null, exponent: null, decimals: 0, mantissaDigits: 0,
                   isGeneral: false, isPercentage: false, groupsThousands: false};
    var symbols = VN_symbolsOf(tokens);
    var next = 0;
    while (next < tokens.length) {
        var rest = symbols.substring(next);
        var places = (section.point ? /^[0$#]+/ : /^[0$#](,*[0$#])*/).exec(rest);
        var exponent = /^e[+-][0$#]+/.exec(rest);
        var isValid;
        if (places) {
            isValid = VN_addPlaces(section, places[0]);
        } else if (exponent) {
            isValid = VN_addExponent(section, tokens[next].text, exponent[0]);
        } else {
            isValid = VN_addNumberToken(section, tokens[next]);
        }
        if (!isValid) return null;
        next += (places || exponent || " ")[0].length;
    }
    return VN_finishNumberFormat(section) ? section : null;
}

// Returns the text of a number in one section. The sign stands before the first digit, and [GENERAL] writes it too.
function VN_numberText(section, number, sign)
{
    var point = section.mantissaDigits || number.point;
    var nextGroupDigit = 0;
    var nextFractionDigit = point;
    var needsSign = true;
    var text = "";
    for (var i = 0; i < section.pieces.length; i++) {
        var piece = section.pieces[i];
        if (needsSign && (piece.part == "integer" || piece.part == "group")) {
            text += sign;
            needsSign = false;
        }
        switch (piece.part) {
            case "integer":
                for (var remaining = Math.max(point, piece.required, 1) - 1; remaining >= 0; remaining--) {
                    text += number.digitAt(point - 1 - remaining);
                    if (section.groupsThousands && remaining > 0 && remaining % 3 == 0) text += VN_thousandsChar;
                }
                break;
            case "group":
                for (var taken = 0; taken < piece.places && nextGroupDigit < Math.max(point, 1); taken++) text += number.digitAt(nextGroupDigit++);
                break;
            case "point":
                text += VN_decimalChar;
                break;
            case "fraction":
                for (var place = 0; place < piece.places && (place < piece.required || nextFractionDigit < number.digits.length); place++) {
                    text += number.digitAt(nextFractionDigit++);
                }
                break;
            case "exponent":
                var exponent = number.digits == "" ? 0 : number.point - point;
                var digits = String(Math.abs(exponent));
                while (digits.length < piece.required) digits = "0" + digits;
                text += piece.letter + (exponent < 0 ? "-" : piece.showsPlus ? "+" : "") + digits;
                break;
            case "general":
                text += sign + number.toGeneralText();
                break;
            default:
                text += piece.literal;
        }
    }
    return text;
}

// Returns the digits of a number that a section shows.
function VN_roundForSection(section, value, exactText)
{
    var number = new VN_DigitsClass(value, exactText);
    if (section.isPercentage && number.digits != "") number.point += 2;
    if (section.isGeneral) {
        number.roundForReading();
    } else {
        number.round((section.mantissaDigits || number.point) + section.decimals);
    }
    return number;
}

function VN_FormatNumber(format, value, control, exactText)
{
    if (!isFinite(value)) value = null;
    var sections = VN_splitFormat(format, 4);
    if (sections != null) {
        // Negative amounts of money have a form of their own.
        var isCurrency = sections[0].some(function (token) { return token.keyword == "currency"; });
        if (isCurrency && !(sections[1] && sections[1].length > 0)) sections[1] = sections[0];
    }
    var compiled = sections == null ? [null] : sections.map(VN_compileNumberFormat);
    var isValid = compiled.indexOf(null) < 0;
    if (value == null) return isValid && compiled[3] ? VN_literalsOf(compiled[3].pieces) : "";
    if (!isValid) return VN_NumberToString(value, exactText);

    var own = compiled[value < 0 ? 1 : value == 0 ? 2 : 0];
    var hasOwnSection = own && own.pieces.length > 0;
    var section = hasOwnSection ? own : compiled[0];
    var number = VN_roundForSection(section, value, exactText);

    // A calculated number may have an error behind the 15th digit that would round it in the wrong direction. The digits there stay if the format shows
    // them, as it does with the cents of a very large total.
    var reliableDigits = 15;
    if (!exactText && !section.isGeneral && number.digits.length <= reliableDigits) number = VN_roundForSection(section, VN_To15Digits(value));

    // A number that is rounded to zero has no sign, and a section for negative numbers shows it in its own way.
    return VN_numberText(section, number, value < 0 && !hasOwnSection && number.digits != "" ? "-" : "");
}

#es

#s VN_FormatString
// Each placeholder takes the next character of the value, and [GENERAL] the rest of it.
function VN_compileTextFormat(section, index)
{
    var tokens = VN_expandKeywords(section, {});
    if (tokens.length == 0 && index == 0) tokens = [{keyword: "general"}];
    return tokens.map(function (token) {
        if (token.keyword) return {takesRest: true};
        return token.symbol == "@" || token.symbol == "$#" ? {takesCharacter: true} : {literal: token.text};
    });
}

function VN_FormatString(format, value, control)
{
    var sections = VN_splitFormat(format, 2);
    if (sections == null) return value == null ? "" : value;

    var compiled = sections.map(VN_compileTextFormat);
    if (value == null) return VN_literalsOf(compiled[1]);

    var rest = String(value);
    return compiled[0].map(function (piece) {
        if (piece.literal !== undefined) return piece.literal;
        var taken = piece.takesRest ? rest : rest.charAt(0) || " ";
        rest = rest.substring(taken.length);
        return taken;
    }).join("");
}

// Returns how many characters the format has places for.
VN_FormatString.countPlaces = function (format)
{
    var sections = VN_splitFormat(format, 2);
    if (sections == null) return Infinity;
    return VN_compileTextFormat(sections[0], 0).reduce(function (count, piece) {
        return count + (piece.takesRest ? Infinity : piece.takesCharacter ? 1 : 0);
    }, 0);
};

// Returns the value of a typed text. If all marks of the format stand in their places, they are no part of it. The text may end early, but not before the
// first place. Any other text is the value itself.
VN_FormatString.withoutMarks = function (format, text)
{
    var sections = VN_splitFormat(format, 2);
    if (sections == null) return text;

    var pieces = VN_compileTextFormat(sections[0], 0);
    var firstPlace = pieces.findIndex(function (piece) { return piece.literal === undefined; });
    if (firstPlace < 0) return text;

    var pattern = "";
    for (var i = pieces.length - 1; i >= 0; i--) {
        var canEnd = pattern != "" && i >= firstPlace;
        var own = pieces[i].takesRest ? "([^]*?)" : pieces[i].takesCharacter ? "([^])" : pieces[i].literal.replace(/\W/g, "\\$$&");
        pattern = own + (canEnd ? "(?:" + pattern + ")?" : pattern);
    }
    var found = new RegExp("^" + pattern + "$$").exec(text);
    return found ? found.slice(1).join("") : text;
};

#es

#s VN_ShowCodeTableDisplayValue
// Returns the text that the list of values has for a value. It is called as a member of an object that displays a column.
function VN_ShowCodeTableDisplayValue(format, value, control, exactText)
{
    var index = this.column.indexOfChoice(value, exactText);
    return index >= 0 ? this.column.displayValue[index] : HTVN_plainText(value, exactText);
}

#es
