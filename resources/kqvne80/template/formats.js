Display formats. They show values as the engine does, so that a value looks the same before and after it is edited. All three functions take the
format, the value or null, and the control that shows the value. For a number with more digits than one of the script can hold, VN_FormatNumber also
takes its text. What they share is in editing.js.

What a format writes, it also reads. Each function therefore has a member `read`, which takes the format, an entered text, the value that the text
replaces, and the conversion of the column. It returns the text of the new value as that conversion understands it, or null if the entered text does
not follow the format. What the format hides, such as the century or the time of day, comes from the old value.

Compiled formats have a member for each section that the format may have. The page brings those of its own formats from the server, in the member
`compiled`, and each function compiles the others with its member `compile`.

#s VN_FormatDate
// The letters of the format, with their greatest number and the part of the value that they show.
var VN_dateLetters = {
    d: {part: "day", maxWidth: 4}, m: {part: "month", maxWidth: 4}, y: {part: "year", maxWidth: 4},
    h: {part: "hour", maxWidth: 2}, s: {part: "sec", maxWidth: 2}, f: {part: "msec", maxWidth: 6}
};

// Returns a section, or null if it is not valid.
function VN_compileDateSection(tokens)
{
    tokens = VN_expandKeywords(
        tokens, {general: VN_shortDateFormat, shortdate: VN_shortDateFormat, longdate: VN_longDateFormat, time: VN_timeFormat});
    var runs = VN_symbolsOf(tokens).match(/am\/pm|a\/p|d+|m+|y+|h+|s+|f+|[^]/g) || [];
    var section = {pieces: []};
    var next = 0;
    var expectsMinutes = false;
    var last = null;
    for (var i = 0; i < runs.length; i++) {
        var run = runs[i];
        var letter = VN_dateLetters[run.charAt(0)];
        var text = tokens[next].text;
        next += run.length;

        if (run == "am/pm" || run == "a/p") {
            section.hasAmPm = true;
            section.pieces.push({part: "amPm", width: run == "a/p" ? 1 : 2, text: text});
        } else if (!letter) {
            VN_addLiteral(section, text);
        } else {
            if (run.length > letter.maxWidth || (letter.part == "year" && run.length % 2 != 0)) return null;

            // "m" or "mm" means minutes if it is the first after the hour or directly in front of the seconds.
            var isMinute = letter.part == "month" && run.length <= 2 && expectsMinutes;
            if (isMinute) expectsMinutes = false;
            if (letter.part == "hour") expectsMinutes = true;
            if (letter.part == "sec" && last && last.part == "month" && last.width <= 2) last.part = "min";
            last = {part: isMinute ? "min" : letter.part, width: run.length};
            section.pieces.push(last);
        }
    }
    return section;
}

function VN_padNumber(number, width)
{
    var text = String(number);
    while (text.length < width) text = "0" + text;
    return text;
}

// The engine abbreviates every name to three letters, unlike the lists of short names.
function VN_nameForWidth(name, width)
{
    return width == 3 ? name.substring(0, 3) : name;
}

function VN_datePieceText(piece, value, hasTwelveHours)
{
    var isName = piece.width > 2;
    switch (piece.part) {
        case "day":
            if (!isName) return VN_padNumber(value.day, piece.width);
            return VN_nameForWidth(VN_longDayNames[VN_dayOfWeek(value.year + 1900, value.month + 1, value.day)], piece.width);
        case "month":
            if (!isName) return VN_padNumber(value.month + 1, piece.width);
            return VN_nameForWidth(VN_longMonthNames[value.month], piece.width);
        case "year":
            return VN_padNumber(value.year + 1900, 4).slice(-piece.width);
        case "hour":
            // On a twelve-hour clock, midnight and noon are 12.
            return VN_padNumber(hasTwelveHours ? (value.hour + 11) % 12 + 1 : value.hour, piece.width);
        case "min":
        case "sec":
            return VN_padNumber(value[piece.part], piece.width);
        case "msec":
            return VN_padNumber(value.msec, 6).substring(0, piece.width);
        case "amPm":
            var marker = value.hour < 12 ? "am" : "pm";
            return (piece.text == "A" ? marker.toUpperCase() : marker).substring(0, piece.width);
    }
    return piece.text;
}

function VN_FormatDate(format, value, control)
{
    if (typeof value == "string") value = VN_DateParse(value);

    var sections = VN_compiledFormat(VN_FormatDate, format);
    if (value == null) return sections ? VN_literalsOf(sections[1]) : "";
    if (!sections) {
        var isTime = value instanceof VN_TimeClass;
        return VN_FormatDate(isTime ? "[TIME]" : value instanceof VN_DatetimeClass ? "[SHORTDATE] [TIME]" : "[SHORTDATE]", value, control);
    }

    var text = "";
    sections[0].pieces.forEach(function (piece) {
        // A time without a date leaves the parts of the date out.
        var isMissing = value instanceof VN_TimeClass && /^(day|month|year)$$/.test(piece.part);
        if (!isMissing) text += VN_datePieceText(piece, value, sections[0].hasAmPm);
    });
    return text;
}

VN_FormatDate.compiled = {};
VN_FormatDate.compile = function (format)
{
    var sections = VN_splitFormat(format, 2);
    return sections && sections.map(VN_compileDateSection);
};

function VN_isTimePart(part)
{
    return /^(hour|min|sec|msec|amPm)$$/.test(part);
}

function VN_showsTime(pieces)
{
    return pieces.some(function (piece) { return VN_isTimePart(piece.part); });
}

// Returns the characters that users write between two parts, whatever the format has there.
function VN_usualSeparators(part, next)
{
    if (!VN_isTimePart(part) && !VN_isTimePart(next)) return "-/." + VN_dateSeparator;
    if (!VN_isTimePart(part) || !VN_isTimePart(next) || next == "amPm") return "";
    return next == "msec" ? "." + VN_decimalChar : ":" + VN_timeFormat.charAt(2);
}

// Takes the one separator that stands between two parts: the literal of the format or a usual character, with or without blanks around it, or just
// blanks. Returns false if there is something else.
VN_FormatDate.takeSeparator = function (input, literal, next)
{
    var mark = VN_Trim(VN_plainBlanks(literal));
    var text = input.rest;
    var hasBlanks = input.take(/^ +/) != "";
    var hasMark = mark != "" && VN_FormatDate.takeWord(input, mark);
    var usual = hasMark || input.lastPart == null || input.rest == "" ? "" : VN_usualSeparators(input.lastPart, next);
    var hasUsualMark = usual.indexOf(input.rest.charAt(0) || " ") >= 0;
    if (hasUsualMark) input.rest = input.rest.substring(1);
    input.take(/^ +/);
    if (input.lastPart == null || input.rest == "") return true;

    var isOfFormat = hasMark || (mark == "" && !hasUsualMark);
    if (!VN_isTimePart(input.lastPart) && !VN_isTimePart(next)) {
        if (isOfFormat) input.hasDateSeparator = true;
        var separator = {literal: literal, text: text.substring(0, text.length - input.rest.length)};
        var previous = input.dateSeparator;
        if (!input.hasName && previous && separator.literal == previous.literal && separator.text != previous.text) input.hasMixedSeparators = true;
        input.dateSeparator = separator;
    }
    if (hasMark || hasUsualMark || literal == "") return true;

    // In a time, blanks do not stand for a colon. Digits and letters need nothing between them, as in 5Jun2025.
    var isInTime = VN_isTimePart(input.lastPart) && VN_isTimePart(next);
    return (hasBlanks && (!isInTime || mark == "")) || input.lastPartIsName == /^\d/.test(input.rest);
};

VN_FormatDate.takeWord = function (input, word)
{
    var hasWord = input.rest.substring(0, word.length).toLowerCase() == word.toLowerCase();
    if (hasWord) input.rest = input.rest.substring(word.length);
    return hasWord;
};

// Takes the number or name of a part and stores its value in `found`. `maxDigits` separates the parts of a format such as "yyyymmdd". Returns false
// if there is something else in the text.
VN_FormatDate.takePart = function (input, piece, maxDigits, found)
{
    input.lastPart = piece.part;
    input.lastPartIsName = /^[A-Za-z]/.test(input.rest);
    if (input.lastPartIsName) input.hasName = true;
    if (piece.part == "day" && piece.width > 2) {
        // The name of a weekday may be left out, together with the separator behind it.
        var weekday = input.takeDayName();
        if (weekday >= 0) found.weekday = weekday;
        else input.lastPart = null;
        return true;
    }
    if (piece.part == "amPm") {
        // Without a marker, the hour is one of a 24-hour clock.
        var marker = input.take(/^[A-Za-z]+/);
        if (marker != "") found.isAfternoon = /^p/i.test(marker);
        return /^([ap]m?)?$$/i.test(marker);
    }
    if (piece.part == "month" && input.lastPartIsName) {
        found.month = VN_monthOfName(input.take(/^[A-Za-z]+/));
        found.hasNameForNumber = piece.width < 3;
        return found.month > 0;
    }

    var digits = input.take(new RegExp("^\\d{1," + maxDigits + "}"));
    var isNumber = piece.part != "year" && piece.part != "msec";
    if (digits == "" || (isNumber && digits.length > 2)) return false;

    if (piece.part == "year") {
        found.yearDigits = digits.length;
        found.hasYearOfTwoDigitsInFront = found.month === undefined && found.day === undefined && digits.length < 4;
        found.hasShortYearInFront = found.hasYearOfTwoDigitsInFront && digits.length < piece.width;
    }
    found[piece.part] = isNumber ? parseInt(digits, 10) : VN_valueOfPart(piece.part, digits);
    return found[piece.part] >= 0;
};

// The user may add what the format hides of the time of day: all of it, the seconds or the "pm".
VN_FormatDate.takeFurtherTime = function (input, pieces, found)
{
    var written = ["hour", "min", "sec"].filter(function (part) { return found[part] !== undefined; });
    var text = written.map(function (part) { return VN_padNumber(found[part], 2); }).join(":") + input.rest;
    var endsWithTime = found.hour !== undefined && VN_isTimePart(input.lastPart) && found.isAfternoon === undefined && found.msec === undefined;
    var time = (!VN_showsTime(pieces) || endsWithTime) && !/^\d+$$/.test(text) ? VN_TimeParse(text) : null;
    if (time == null) return false;

    VN_setTime(found, time.hour, time.min, time.sec, time.msec);

    // Seconds that neither the cell nor the text has stay as they are.
    if (VN_showsTime(pieces) && !/^\d+\D\d+\D\d/.test(text)) found.sec = found.msec = undefined;
    return true;
};

// Returns the numbers of a text that follows the format, with months from 1 and complete years, or null. They need not be a valid date. Parts may be
// left out at the end of the text, but not between others.
VN_FormatDate.findParts = function (pieces, input)
{
    var found = {};
    var literal = "";
    if (input.rest == "") return null;
    for (var i = 0; i < pieces.length; i++) {
        var piece = pieces[i];
        if (piece.part === undefined) {
            literal += piece.text;
            continue;
        }
        if (!VN_FormatDate.takeSeparator(input, literal, piece.part)) return null;
        found.hasMixedSeparators = input.hasMixedSeparators;
        if (input.rest == "") break;

        var next = pieces[i + 1];
        var isClosed = next !== undefined && next.part !== undefined && piece.width > 1;
        if (!VN_FormatDate.takePart(input, piece, isClosed ? piece.width : 9, found)) return null;
        literal = "";
    }
    input.take(/^ +/);
    VN_FormatDate.takeWord(input, VN_Trim(VN_plainBlanks(literal)));
    if (found.yearDigits === 1 || (input.rest != "" && !VN_FormatDate.takeFurtherTime(input, pieces, found))) return null;

    // Where the format has 2025-06-05, a user who writes 05-06-25 or 5-Mar-27 may not begin with the year.
    var isDate = found.month !== undefined && found.day !== undefined;
    var mayEndWithYear = found.hasShortYearInFront && (isDate || !input.hasDateSeparator);
    var hasOtherNotation = found.hasNameForNumber || (isDate && !input.hasDateSeparator);
    return mayEndWithYear || (found.hasYearOfTwoDigitsInFront && hasOtherNotation) ? null : found;
};

// Returns the year with the same two last digits that a correction of another year probably means: 1950 near 1949, but 2024 if that is far away.
function VN_nearYear(year, oldYear)
{
    var nearest = oldYear + (year - oldYear) % 100;
    if (nearest - oldYear > 50) nearest -= 100;
    if (oldYear - nearest > 50) nearest += 100;
    return Math.abs(nearest - oldYear) <= 10 ? nearest : year;
}

// Returns whether a year in full is probably a slip that nobody sees where only its last two digits are shown: 3025 for 2025, or 2326, which comes from 26
// typed behind the 23 of the old year. 9999 stands for a date without an end.
function VN_isSlipOfShortYear(year, oldYear)
{
    var century = Math.floor(year / 100);
    if (year == 9999 || (oldYear && century == Math.floor(oldYear / 100))) return false;
    if (year < 1500 || year > 2099) return true;
    if (!oldYear) return false;

    // 1826 from 26 behind 18 is one, 1823 from 18 in front of 23, and 1818 from 18 typed twice.
    var twoDigits = year % 100;
    var hasOldDigitsInFront = century == oldYear % 100;
    if (year < 1900) return hasOldDigitsInFront || twoDigits == oldYear % 100;

    // 1926 from 26 behind 19 is one, too. But 1998 is what 98 means, and 1919 and 1923 are years in which people were born.
    return hasOldDigitsInFront && twoDigits != century && year != VN_nearYear(twoDigits + (twoDigits < 50 ? 2000 : 1900), oldYear);
}

VN_FormatDate.writesHyphens = function (pieces)
{
    return pieces.some(function (piece) { return piece.part === undefined && piece.text.indexOf("-") >= 0; });
};

VN_FormatDate.showsFullYear = function (pieces)
{
    return pieces.some(function (piece) { return piece.part == "year" && piece.width >= 4; });
};

// Returns whether the date probably comes from a slip that a cell with these pieces does not show.
VN_FormatDate.hidesSlip = function (pieces, found, oldValue)
{
    if (VN_FormatDate.showsFullYear(pieces)) return false;

    // "3/4 1830" lacks the colon of a time, and not the slash in front of a year.
    if (found.yearDigits > 0 && found.hasMixedSeparators && VN_showsTime(pieces) && found.hour === undefined) return true;
    if (found.yearDigits !== 4) return false;

    // 2030-11-24 is clear, but 3023-11-24 can come from 30 typed in front of 23-11-24.
    if (found.isInternational && !(VN_FormatDate.writesHyphens(pieces) && oldValue)) return false;

    // Whoever types another day and another month does not correct the old date.
    var isSame = function (part, old) { return found[part] === undefined || found[part] == old; };
    var isCorrection = oldValue && (isSame("month", oldValue.month + 1) || isSame("day", oldValue.day));
    return VN_isSlipOfShortYear(found.year, isCorrection ? oldValue.year + 1900 : 0);
};

// Completes what the user has written by what the format hides. Returns null if a part is missing that cannot be left out.
VN_FormatDate.complete = function (pieces, found, oldValue, convert)
{
    var shows = function (part) {
        return pieces.some(function (piece) { return piece.part == part && (part != "day" || piece.width < 3); });
    };
    var isMissing = function (part) { return found[part] === undefined && shows(part); };
    if (convert !== VN_TimeParse && (isMissing("month") || isMissing("day"))) return null;
    if (found.hour !== undefined && isMissing("min")) return null;
    if (found.isAfternoon !== undefined && found.hour > 12) return null;

    // Where the cell shows a date and was empty, the text must have one, and a day needs its month.
    var showsAnyDate = pieces.some(function (piece) { return /^(day|month|year)$$/.test(piece.part); });
    var hasDate = found.month !== undefined || (found.year !== undefined && found.day === undefined);
    if (convert !== VN_TimeParse && showsAnyDate && !oldValue && !hasDate) return null;

    // Without an old value, a hidden day is the first one of the month.
    var showsDate = shows("day") || shows("month") || shows("year");
    var old = oldValue || (convert === VN_TimeParse ? new VN_TimeClass() : VN_Today());
    if (!oldValue && showsDate) old = new VN_DateClass(old.year, 0, 1);

    var value = new VN_DatetimeClass();
    value.year = found.year === undefined ? old.year : found.year - 1900;
    value.month = found.month === undefined ? old.month : found.month - 1;
    value.day = found.day === undefined ? Math.min(old.day, VN_dayTable[VN_isLeap(value.year + 1900) ? 1 : 0][value.month + 1]) : found.day;
    if (found.yearDigits <= 2 && oldValue) value.year = VN_nearYear(value.year, old.year);

    // Whoever corrects the day of a date leaves the name of the old weekday beside it.
    var weekdayOf = function (date) { return VN_dayOfWeek(date.year + 1900, date.month + 1, date.day); };
    var isOtherWeekday = found.weekday !== undefined && found.weekday != weekdayOf(value);
    if (convert !== VN_TimeParse && isOtherWeekday && !(oldValue && found.weekday == weekdayOf(oldValue))) return null;

    // A part of the time that the format shows and the text lacks is 0. Without its hour, the whole time is midnight. What the format hides stays, but
    // a fraction belongs to its second: whoever types 10:00:00 does not mean 10:00:00.123.
    if (found.isAfternoon !== undefined && found.hour !== undefined) found.hour = found.hour % 12 + (found.isAfternoon ? 12 : 0);
    var isLeftOut = isMissing("hour");
    var isHidden = function (part) { return found[part] === undefined && !isLeftOut && !shows(part); };
    ["hour", "min", "sec", "msec"].forEach(function (part) { value[part] = isHidden(part) ? old[part] : found[part] || 0; });

    var isSameSecond = value.hour == old.hour && value.min == old.min && value.sec == old.sec;
    if (isHidden("msec") && !isHidden("sec") && !isSameSecond) value.msec = 0;
    return value;
};

// Returns the first name of a month in the text, or an empty text.
VN_FormatDate.findMonthName = function (text)
{
    return (text.match(/[A-Za-z]+/g) || []).filter(VN_monthOfName)[0] || "";
};

// Returns whether the text can be the shown one with a number in place of the month's name, as 5 4 2025 for 5 March 2025.
VN_FormatDate.replacesMonthName = function (shownText, text)
{
    var name = VN_FormatDate.findMonthName(shownText);
    var begin = shownText.indexOf(name);
    var end = text.length - (shownText.length - begin - name.length);
    if (name == "" || end <= begin || !/^\d+$$/.test(text.substring(begin, end))) return false;
    return text.substring(0, begin) == shownText.substring(0, begin) && text.substring(end) == shownText.substring(begin + name.length);
};

// Returns whether digits alone do not follow the pieces of this format, because it writes the month of a day only as a word.
VN_FormatDate.showsMonthAsWord = function (pieces)
{
    var showsNumber = pieces.some(function (piece) { return piece.part == "month" && piece.width < 3; });
    return VN_FormatDate.endsWithYear(VN_FormatDate.orderOf(pieces)) && !showsNumber;
};

// Returns which of two formats of a field tells the order of the parts in this text. Digits alone follow the one that writes digits.
VN_FormatDate.formatForText = function (editFormat, displayFormat, text)
{
    var edited = VN_compiledFormat(VN_FormatDate, editFormat);
    var displayed = VN_compiledFormat(VN_FormatDate, displayFormat);
    if (!edited || !displayed || VN_FormatDate.findMonthName(text) != "" || !VN_FormatDate.showsMonthAsWord(edited[0].pieces)) return editFormat;
    var showsDigits = VN_FormatDate.orderOf(displayed[0].pieces) != null && !VN_FormatDate.showsMonthAsWord(displayed[0].pieces);
    return showsDigits ? displayFormat : editFormat;
};

// Returns the pieces of the format in the order in which this text has the parts of a date. A month that the format writes only as a word says nothing about
// the order in which people write dates with digits alone, so these are in the order of the language settings unless the year comes first. Returns null if the format is not valid, or if
// the order is not clear.
VN_FormatDate.piecesForText = function (format, text, oldValue)
{
    var sections = VN_compiledFormat(VN_FormatDate, format);
    if (sections == null) return null;

    var pieces = sections[0].pieces;
    if (!VN_FormatDate.showsMonthAsWord(pieces) || VN_FormatDate.findMonthName(text) != "") return pieces;

    var isNumber = function (piece) { return /^(day|month|year)$$/.test(piece.part) && (piece.part != "day" || piece.width < 3); };
    var parts = [];
    VN_dateOrder().forEach(function (part) {
        parts = parts.concat(pieces.filter(function (piece) { return piece.part == part && isNumber(piece); }));
    });
    var inOrder = pieces.map(function (piece) { return isNumber(piece) ? parts.shift() : piece; });
    var isOtherOrder = VN_FormatDate.orderOf(inOrder).join() != VN_FormatDate.orderOf(pieces).join();
    return isOtherOrder && oldValue && VN_FormatDate.replacesMonthName(VN_FormatDate(format, oldValue), text) ? null : inOrder;
};

VN_FormatDate.read = function (format, text, oldValue, convert)
{
    var pieces = VN_FormatDate.piecesForText(format, text, oldValue);
    var input = new VN_DateTextClass(text);
    var found = pieces && VN_FormatDate.findParts(pieces, input);
    if (found && VN_FormatDate.hidesSlip(pieces, found, oldValue)) return null;
    var value = found && VN_FormatDate.complete(pieces, found, oldValue, convert);
    if (!value || (convert === VN_DateParse && (value.hour || value.min || value.sec || value.msec))) return null;

    // An invalid date such as 31/11/24 must not become a valid one in another order.
    var valueText = VN_FormatDate.valueText(value, convert);
    var isInOrder = input.hasDateSeparator || VN_FormatDate.endsWithYear(VN_FormatDate.orderOf(pieces));
    return isInOrder || convert(valueText) != null ? valueText : null;
};

// Returns whether a short year would hide that the date probably comes from a slip: 1823-11-26 from 18 typed in front of 23-11-26. With hyphens that the
// cell does not write, the whole date has been typed.
VN_FormatDate.hidesUnusualYear = function (pieces, found, oldValue)
{
    var showsShortYear = pieces.some(function (piece) { return piece.part == "year" && piece.width < 4; });
    if (!showsShortYear || !oldValue || found.yearDigits !== 4 || (found.isInternational && !VN_FormatDate.writesHyphens(pieces))) return false;
    return found.year != 9999 && (found.year < 1900 || found.year > 2099);
};

// Returns whether the text is the shown one with further digits beside those of a part. 2021.11.26 then comes from 21 typed behind the day of 20.11.26, and
// is no year.
VN_FormatDate.extendsPartOf = function (shownText, text)
{
    var begin = 0;
    while (begin < shownText.length && shownText.charAt(begin) == text.charAt(begin)) begin++;
    var end = begin + text.length - shownText.length;
    var isBesideDigit = /\d$$/.test(text.substring(0, begin)) || /^\d/.test(text.substring(end));
    return shownText != "" && /^\d+$$/.test(text.substring(begin, end)) && text.substring(end) == shownText.substring(begin) && isBesideDigit;
};

// Returns whether every date that a user writes has this order, unless four digits in front are the year.
VN_FormatDate.endsWithYear = function (order)
{
    return order != null && order[0] != "year";
};

VN_FormatDate.valueText = function (value, convert)
{
    return convert === VN_TimeParse ? VN_timeText(value) : convert === VN_DateParse ? VN_dateText(value) : String(value);
};

// Returns the order of the parts of a date, or null if the format lacks one of them.
VN_FormatDate.orderOf = function (pieces)
{
    var parts = pieces.filter(function (piece) { return /^(day|month|year)$$/.test(piece.part) && (piece.part != "day" || piece.width < 3); });
    var order = parts.map(function (piece) { return piece.part; });
    if (order.indexOf("day") < 0 || order.indexOf("month") < 0) return null;
    if (order[0] == "year") return ["year", "month", "day"];
    return order.indexOf("day") < order.indexOf("month") ? ["day", "month", "year"] : ["month", "day", "year"];
};

// Where a format hides a part of the date, a further number can be a slip or belong to a time. Returns whether a date in another notation than that of the
// format is surely meant.
VN_FormatDate.isClearDate = function (pieces, found)
{
    var shows = function (part) { return pieces.some(function (piece) { return piece.part == part; }); };
    if (shows("year") && shows("day")) return true;
    if (found.hasMixedSeparators || !(found.yearDigits >= 2)) return false;

    // "Sep 20 25" can be a slip in "Sep 2025", and "7.23. November" one in "23. November".
    if (found.yearDigits < 4 && (found.hasNamedMonth || shows("year"))) return false;

    // In "dd.mm. hh:mm", the 2016 of 05.03.2016 can be a time.
    return shows("year") || !VN_showsTime(pieces) || found.isInternational;
};

// Reads a complete date in this order for a cell that shows these pieces. The time of day stays if neither they nor the text have one. Returns null for any
// other text.
VN_FormatDate.readCompleteDate = function (text, oldValue, convert, order, pieces)
{
    var found = VN_findDateParts(text, convert === VN_DateParse ? VN_PARSEDT_DATE : VN_PARSEDT_DATETIME, order);
    if (found == null || !VN_FormatDate.isClearDate(pieces, found) || VN_FormatDate.hidesSlip(pieces, found, oldValue)) return null;
    if (found.yearDigits === 1 || VN_FormatDate.hidesUnusualYear(pieces, found, oldValue)) return null;

    var time = found.hour === undefined && oldValue && convert === VN_DatetimeParse && !VN_showsTime(pieces) ? oldValue : found;
    var value = new VN_DatetimeClass(found.year - 1900, found.month - 1, found.day, time.hour, time.min, time.sec, time.msec);
    var hidesSeconds = VN_showsTime(pieces) && !pieces.some(function (piece) { return piece.part == "sec"; });
    if (hidesSeconds && found.hasSeconds === false && oldValue) {
        value.sec = oldValue.sec;
        value.msec = oldValue.msec;
    }
    if (oldValue && found.yearDigits <= 2) value.year = VN_nearYear(value.year, oldValue.year);
    var valueText = VN_FormatDate.valueText(value, convert);
    return convert(valueText) != null ? valueText : null;
};

// Returns the format in which the language settings write the parts that a cell shows.
VN_FormatDate.formatOfSettings = function (pieces)
{
    if (!VN_showsTime(pieces)) return "[SHORTDATE]";
    return pieces.some(function (piece) { return piece.part == "sec"; }) ? "[SHORTDATE] [TIME]" : "[SHORTDATE] hh:mm";
};

// Reads a text for which `read` has returned null, in another notation than that of the format: in its order, such as "Monday, 5/6/2025", or else as
// the language settings say. Returns null for a text that the cell refuses.
VN_FormatDate.readOtherNotation = function (format, text, oldValue, convert)
{
    var pieces = VN_FormatDate.piecesForText(format, text, oldValue);
    if (pieces == null || (oldValue && VN_FormatDate.extendsPartOf(VN_FormatDate(format, oldValue), text))) return null;

    var input = new VN_DateTextClass(text);
    var found = VN_FormatDate.findParts(pieces, input);
    var order = VN_FormatDate.orderOf(pieces);
    var endsWithYear = VN_FormatDate.endsWithYear(order);
    var valueText = null;

    // In a cell for 2025-06-05, 05-06-25 can be in 2005 and in 2025. With other separators, the user's settings tell, unless they also write the whole year
    // in front.
    var isShort = /^ *\d{1,2}\D+\d{1,2}\D+\d{1,2}(\D|$$)/.test(text);
    var isInOrder = input.hasDateSeparator || (VN_FormatDate.showsFullYear(pieces) && VN_dateOrder()[0] == "year");
    if (isShort && isInOrder && order != null && !endsWithYear) return null;

    if (endsWithYear || (order != null && input.hasDateSeparator))
        valueText = VN_FormatDate.readCompleteDate(text, oldValue, convert, order, pieces);

    // An invalid date such as 31/11/24 must not become a valid one in another order.
    var followsFormat = found != null && (found.hour !== undefined || input.hasDateSeparator === true);
    if (valueText != null || followsFormat || endsWithYear) return valueText;
    if (convert === VN_TimeParse) return convert(text) != null ? text : null;

    if (!input.hasDateSeparator && order != null)
        valueText = VN_FormatDate.read(VN_FormatDate.formatOfSettings(pieces), text, oldValue, convert);
    return valueText != null ? valueText : VN_FormatDate.readCompleteDate(text, oldValue, convert, VN_dateOrder(), pieces);
};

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
    var piece = {part: part, width: VN_requiredPlaces(places, isFraction), maxDigits: places.length};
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
        {part: "exponent", text: letter, showsPlus: symbols.charAt(1) == "+", width: VN_requiredPlaces(symbols.substring(2), false)};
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
        VN_addLiteral(section, token.text);
    }
    return true;
}

// Returns whether the same sign stands in front of each group of three digits.
function VN_areThousandsMarks(marks)
{
    return /^[^a-z]$$/i.test(marks[0].text) && marks.every(function (mark, index) {
        return mark.text == marks[0].text && mark.digitsBehind == 3 * (marks.length - index);
    });
}

// A mark between the digits before the point either belongs to a code, as in "$#$#$# $#$#$#", or separates the digits of an amount. A format for amounts has a
// decimal point, or it separates thousands and ends with the only "0" before the point, as "$# $#$#0" does. The digits of an amount become one piece.
function VN_joinDigitsOfAmount(section)
{
    var isDigits = function (piece) { return piece.part == "integer" || piece.part == "group"; };
    var first = section.pieces.indexOf(section.integer);
    var end = section.pieces.map(isDigits).lastIndexOf(true) + 1;
    var joined = section.pieces.slice(first, end);
    if (!joined.every(function (piece) { return piece.part === undefined || isDigits(piece); })) return;

    var digits = {part: "integer", width: 0, maxDigits: 0, text: ""};
    var marks = [];
    joined.forEach(function (piece) {
        if (piece.part === undefined) {
            marks.push({digitsBehind: 0, text: piece.text});
            digits.text += piece.text;
            return;
        }
        marks.forEach(function (mark) { mark.digitsBehind += piece.maxDigits; });
        digits.width = digits.width > 0 ? digits.width + piece.maxDigits : piece.width;
        digits.maxDigits += piece.maxDigits;
    });

    var separatesThousands = VN_areThousandsMarks(marks);
    if (!section.point && !(separatesThousands && digits.width == 1)) return;
    section.groupsThousands = separatesThousands;
    section.digitMarks = marks;
    section.integer = digits;
    section.pieces.splice(first, joined.length, digits);
}

// Returns what stands between two digits before the point if this many of them follow, or the empty text.
function VN_separatorInFrontOf(section, digitsBehind)
{
    var marks = section.digitMarks || [];
    var mark = marks.filter(function (mark) { return mark.digitsBehind == digitsBehind; })[0];
    if (mark) return mark.text;
    if (!section.groupsThousands || digitsBehind == 0 || digitsBehind % 3 != 0) return "";
    return marks.length > 0 ? marks[0].text : VN_thousandsChar;
}

// Makes the changes that depend on the section as a whole.
function VN_finishNumberFormat(section)
{
    if (section.pieces.some(function (piece) { return piece.part == "group"; })) VN_joinDigitsOfAmount(section);

    // A format such as ".00" still shows the digits before the point.
    if (!section.integer && section.decimals > 0) {
        section.integer = {part: "integer", width: 0, maxDigits: 0};
        section.pieces.splice(section.pieces.indexOf(section.point), 0, section.integer);
    }
    if (section.exponent) {
        if (!section.integer) return false;
        section.mantissaDigits = Math.max(section.integer.width, 1);
    }

    // The groups of a code such as "$#$#$#-$#$#$#$#" are filled from the left, and the last one takes all digits that remain.
    var groups = section.pieces.filter(function (piece) { return piece.part == "group"; });
    if (groups.length > 0) {
        section.integer.part = "group";
        groups[groups.length - 1].maxDigits = Infinity;
    }
    return true;
}

// Returns a section with its pieces: literals, and parts of the number. Returns null if the format is not valid.
function VN_compileNumberSection(tokens, index)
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
                for (var remaining = Math.max(point, piece.width, 1) - 1; remaining >= 0; remaining--) {
                    text += number.digitAt(point - 1 - remaining) + VN_separatorInFrontOf(section, remaining);
                }
                break;
            case "group":
                for (var taken = 0; taken < piece.maxDigits && nextGroupDigit < Math.max(point, 1); taken++) text += number.digitAt(nextGroupDigit++);
                break;
            case "point":
                text += VN_decimalChar;
                break;
            case "fraction":
                for (var place = 0; place < piece.maxDigits && (place < piece.width || nextFractionDigit < number.digits.length); place++) {
                    text += number.digitAt(nextFractionDigit++);
                }
                break;
            case "exponent":
                var exponent = number.digits == "" ? 0 : number.point - point;
                var digits = String(Math.abs(exponent));
                while (digits.length < piece.width) digits = "0" + digits;
                text += piece.text + (exponent < 0 ? "-" : piece.showsPlus ? "+" : "") + digits;
                break;
            case "general":
                text += sign + number.toGeneralText();
                break;
            default:
                text += piece.text;
        }
    }
    return text;
}

function VN_FormatNumber(format, value, control, exactText)
{
    if (!isFinite(value)) value = null;
    var sections = VN_compiledFormat(VN_FormatNumber, format);
    if (value == null) return sections ? VN_literalsOf(sections[3]) : "";
    if (!sections) return exactText || String(value);

    var own = sections[value < 0 ? 1 : value == 0 ? 2 : 0];
    var hasOwnSection = own && own.pieces.length > 0;
    var section = hasOwnSection ? own : sections[0];
    var number = exactText ? VN_digitsOfText(exactText) : new VN_DigitsClass(section.isGeneral ? value : VN_withoutRoundingError(value));
    if (section.isPercentage && number.digits != "") number.point += 2;
    if (section.isGeneral) {
        if (!exactText) number.roundForReading();
    } else {
        number.round((section.mantissaDigits || number.point) + section.decimals);
    }

    // A number that is rounded to zero has no sign, and a section for negative numbers shows it in its own way.
    return VN_numberText(section, number, value < 0 && !hasOwnSection && number.digits != "" ? "-" : "");
}

VN_FormatNumber.compiled = {};
VN_FormatNumber.compile = function (format)
{
    var sections = VN_splitFormat(format, 4);
    if (sections == null) return null;

    // Negative amounts of money have a form of their own.
    var isCurrency = sections[0].some(function (token) { return token.keyword == "currency"; });
    if (isCurrency && !(sections[1] && sections[1].length > 0)) sections[1] = sections[0];
    return sections.map(VN_compileNumberSection);
};

// Returns the literals of a section in front of its number and behind it, and the pieces between them. Returns null for a section without a number.
VN_FormatNumber.partsOf = function (section)
{
    var first = 0;
    var last = section.pieces.length;
    while (first < last && section.pieces[first].part === undefined) first++;
    while (last > first && section.pieces[last - 1].part === undefined) last--;
    if (first == last) return null;

    return {before: first > 0 ? section.pieces[0].text : "",
            after: last < section.pieces.length ? section.pieces[last].text : "",
            pieces: section.pieces.slice(first, last)};
};

// Returns whether a user has written the digits before the point, possibly with the marks of an amount, as the section writes them.
VN_FormatNumber.hasDigitMarks = function (section, text, digits)
{
    var plain = function (text) { return VN_plainBlanks(text).replace(/\u2019/g, "'"); };
    var written = digits.replace(/\d/g, function (digit, index) { return digit + VN_separatorInFrontOf(section, digits.length - 1 - index); });

    // A zero in front is only written where the format demands one.
    var hasNeedlessZero = digits.charAt(0) == "0" && digits.length > section.pieces.filter(function (piece) { return piece.part == "integer"; })[0].width;
    return !hasNeedlessZero && plain(text) == plain(written);
};

// Removes the marks between the digits of an amount, such as the blank of "12 345.67", if all of them stand where the format writes them. Any other text
// stays as it is, and is a number only if the user's settings write it so: 12 50 is probably 12.50.
VN_FormatNumber.withoutDigitMarks = function (section, text)
{
    var longestNumber = 1000;
    var begin = text.search(/\d/);
    if (!section.digitMarks || begin < 0 || text.length > longestNumber) return text;

    // The mark can also be the one that separates the decimals, as in "1.234.50". The longest text that fits is the one before them.
    for (var end = text.length; end > begin; end--) {
        var integer = text.substring(begin, end);
        var digits = integer.replace(/\D/g, "");
        if (/\d$$/.test(integer) && !/\d/.test(text.charAt(end)) && VN_FormatNumber.hasDigitMarks(section, integer, digits)) {
            return text.substring(0, begin) + digits + text.substring(end);
        }
    }
    return text;
};

// Returns a text without the literals around its number and the marks of an amount, or null if one of the literals is missing.
VN_FormatNumber.digitsOf = function (section, parts, text)
{
    var sign = /^-/.test(text) && parts.before != "" && parts.before.charAt(0) != "-" ? "-" : "";
    var digits = VN_withoutEnds(text.substring(sign.length), parts.before, parts.after);

    // A short number can end at a hyphen that the format writes between its digits, as 555- in "000-0000". That is no sign.
    var hasHyphen = parts.pieces.some(function (piece) { return (piece.text || "").indexOf("-") >= 0; });
    if (digits && hasHyphen) digits = digits.replace(/[- ]+$$/, "");
    return digits ? VN_FormatNumber.withoutDigitMarks(section, sign + digits) : null;
};

// Removes the marks that a section writes between the digits, such as those of "###-##-####".
VN_FormatNumber.withoutMarks = function (digits, pieces, groupsThousands)
{
    var start = /^-/.test(digits) ? 1 : 0;
    pieces.forEach(function (piece) {
        if (piece.part !== undefined) return;
        var found = digits.indexOf(piece.text, start);

        // A mark at the end of the text has lost the blanks and hyphens behind it.
        var mark = piece.text.replace(/[- ]+$$/, "");
        var end = digits.length - mark.length;
        if (found < 0 && mark != "" && end >= start && digits.substring(end) == mark) found = end;
        if (found < 0) return;
        digits = digits.substring(0, found) + digits.substring(found + piece.text.length);
        start = found;
    });
    return groupsThousands ? digits.replace(new RegExp(VN_thousandsPattern(), "g"), "") : digits;
};

// Returns the number that a text means in a section, or null. The marks of the format count only where it writes them: "0,005" is 5 in the format
// "0,000", and no number elsewhere.
VN_FormatNumber.numberOf = function (format, section, isNegative, text)
{
    var parts = VN_FormatNumber.partsOf(section);
    var digits = parts && VN_FormatNumber.digitsOf(section, parts, text);
    if (digits == null) return null;

    // Behind a minus sign that the section writes, "-,50" can be a price below one, and "--5" is a slip.
    if (isNegative && VN_literalsOf(section) == "-" && HTVN_numberTextOf("-" + digits) == null) return null;

    var read = function (digits) { return HTVN_numberTextOf(digits + (section.isPercentage && digits.indexOf("%") < 0 ? "%" : "")); };
    var withSign = function (number) { return number != null && isNegative && number.charAt(0) != "-" ? "-" + number : number; };
    var number = withSign(read(VN_FormatNumber.withoutMarks(digits, parts.pieces, section.groupsThousands)));
    var written = number == null ? "" : VN_Trim(VN_plainBlanks(VN_FormatNumber(format, Number(number), null, number)));
    return VN_FormatNumber.digitsOf(section, parts, written) == digits ? number : withSign(read(digits));
};

VN_FormatNumber.read = function (format, text, oldValue, convert)
{
    var sections = VN_compiledFormat(VN_FormatNumber, format) || [];
    text = VN_Trim(VN_plainBlanks(text));

    // A format may show negative numbers without a sign, in another color. They keep it.
    var order = oldValue < 0 ? [1, 0, 2] : [0, 1, 2];
    for (var i = 0; i < order.length; i++) {
        var section = sections[order[i]];
        if (!section || section.pieces.length == 0) continue;

        var number = VN_FormatNumber.numberOf(format, section, order[i] == 1, text);
        if (number != null) return number;

        // Zero may be shown as a word.
        if (order[i] == 2 && VN_Trim(VN_plainBlanks(VN_literalsOf(section))) == text) return "0";
    }
    return sections[0] ? VN_FormatNumber.readCorrectedGroups(sections[0].pieces, text, oldValue) : null;
};

// A format such as "000-0000" writes hyphens itself, so -1234 can be what is left of 555-1234, and in "(00)-000" parentheses are no minus. Returns
// whether what looks like the sign of the text can be such a mark. With more of them than the format writes, one must be the sign.
VN_FormatNumber.hasUnclearSign = function (pieces, text, mayBeRestOfShownText)
{
    var isNumeric = pieces.map(function (piece) { return piece.part !== undefined; });
    var textInFront = /^\D*/.exec(text)[0];
    var textBehind = /\D*$$/.exec(text)[0];
    var signs = ["-", "("].map(function (sign) {
        var count = function (text) { return text.split(sign).length - 1; };
        var countMarks = function (some) { return some.reduce(function (sum, piece) { return sum + count(piece.text || ""); }, 0); };
        var isMarkInFront = count(textInFront) > 0 && countMarks(pieces.slice(0, isNumeric.lastIndexOf(true))) > 0;
        var isMarkBehind = count(textBehind) > 0 && countMarks(pieces.slice(isNumeric.indexOf(true))) > 0;
        return {isClear: count(text) > countMarks(pieces), isUnclear: isMarkBehind || (isMarkInFront && (sign == "(" || mayBeRestOfShownText))};
    });
    return signs.some(function (sign) { return sign.isUnclear; }) && !signs.some(function (sign) { return sign.isClear; });
};

// Where marks stand between the digits, as in 555-1234, their places depend on how many digits there are. A user who adds or removes one leaves the marks
// where they were shown. Returns the number without them, or null if the text is no such correction or not clear.
VN_FormatNumber.readCorrectedGroups = function (pieces, text, oldValue)
{
    var hasGroups = pieces.some(function (piece) { return piece.part == "group"; });
    var mayBelongToNumber = pieces.some(function (piece) {
        return piece.part === undefined && piece.text != "-" && (/[\d.-]/.test(piece.text) || piece.text.indexOf(VN_decimalChar) >= 0);
    });
    if (!hasGroups || mayBelongToNumber || oldValue == null || !/^\d+$$/.test(oldValue) || text.charAt(0) == "-") return null;

    // A number does not keep the zeros in front of it.
    var shown = VN_shownCharacters(pieces, String(oldValue)).filter(function (character) { return !character.isPadding; });
    var origins = VN_compareWithShown(shown, text);
    var digits = text.split("").filter(function (character, i) { return origins[i] == null || !shown[origins[i]].isLiteral; }).join("");
    return /^(0|[1-9]\d*)$$/.test(digits) ? digits : null;
};

#es

#s VN_FormatString
// Each placeholder takes the next character of the value, and [GENERAL] or else the last placeholder the rest of it.
function VN_compileTextSection(tokens, index)
{
    tokens = VN_expandKeywords(tokens, {});
    if (tokens.length == 0 && index == 0) tokens = [{keyword: "general"}];
    var section = {pieces: []};
    tokens.forEach(function (token) {
        if (token.keyword) {
            section.pieces.push({part: "general"});
        } else if (token.symbol == "@" || token.symbol == "$#") {
            section.pieces.push({part: "character", maxDigits: 1});
        } else {
            VN_addLiteral(section, token.text);
        }
    });
    var parts = section.pieces.filter(function (piece) { return piece.part; });
    if (parts.length > 0 && parts.every(function (piece) { return piece.part == "character"; })) parts.pop().maxDigits = Infinity;
    return section;
}

function VN_FormatString(format, value, control)
{
    var sections = VN_compiledFormat(VN_FormatString, format);
    if (!sections) return value == null ? "" : value;
    if (value == null) return VN_literalsOf(sections[1]);
    return VN_FormatString.showText(sections[0].pieces, String(value), true);
}

VN_FormatString.compiled = {};
VN_FormatString.compile = function (format)
{
    var sections = VN_splitFormat(format, 2);
    return sections && sections.map(VN_compileTextSection);
};

// Returns the text that a user edits. It ends before the first blank that would fill up a short value. Without a place for the value, it is null.
VN_FormatString.textForEditing = function (format, value, isMasked)
{
    var sections = VN_compiledFormat(VN_FormatString, format);
    var hasPlaces = sections != null && sections[0].pieces.some(function (piece) { return !VN_isLiteralPiece(piece); });
    if (!hasPlaces) return null;
    return VN_FormatString[isMasked ? "fillPlaces" : "showText"](sections[0].pieces, value, false);
};

// An edit mask writes its characters whatever the value is.
VN_FormatString.fillMask = function (format, value)
{
    var sections = VN_compiledFormat(VN_FormatString, format);
    if (!sections || value == null) return VN_FormatString(format, value);
    return VN_FormatString.fillPlaces(sections[0].pieces, String(value), true);
};

// The format is written into codes such as 0316123456, which are stored without its marks and words. Every other text is stored and shown as it is typed, such as
// the telephone number (089) 1234567 or the remark "calls back". Returns undefined for marks alone, which are refused.
VN_FormatString.read = function (format, text, oldValue)
{
    var sections = VN_compiledFormat(VN_FormatString, format);
    if (!sections) return null;

    var pieces = sections[0].pieces;
    var trimEnd = function (padded) { return padded.replace(/ +$$/, ""); };
    var old = oldValue == null ? "" : trimEnd(String(oldValue));
    var shownText = trimEnd(VN_FormatString.showText(pieces, old, false));
    if (oldValue != null && trimEnd(text) == shownText) return old;

    text = trimEnd(VN_plainBlanks(text));
    var layout = VN_FormatString.layoutOf(pieces);
    if (layout.count == 0) return text;
    if (old == "") return VN_FormatString.readText(layout, text);

    // Where the marks are stored with the values, a new one is stored as it is typed.
    var takesFormat = VN_FormatString.takesFormat(layout, old);
    var typedCode = VN_FormatString.withoutBlanksOfCode(layout, text);
    var oldCode = VN_FormatString.withoutBlanksOfCode(layout, old);
    var hasStoredMarks = !VN_FormatString.takesFormat(layout, oldCode) && VN_FormatString.readText(layout, oldCode) != oldCode;
    if (hasStoredMarks && !VN_FormatString.takesFormat(layout, typedCode)) return text;
    if (!takesFormat) return VN_FormatString.readText(layout, text);

    // Whoever takes away only marks leaves the code as it is.
    if (VN_FormatString.hasOnlyLettersAndDigits(old) && typedCode == VN_FormatString.lettersAndDigitsOf(shownText)) return old;
    if (VN_FormatString.isRestOfErasedValue(layout, VN_Trim(text))) {
        // A hyphen that has been typed over a whole code does not read as an empty text. At the end of the shown text, it is left of an erased code.
        var marks = VN_Trim(text);
        var isTyped = marks != "" && shownText.slice(-marks.length) != marks && marks.split("").every(HTVN_separatesGroups);
        return isTyped ? undefined : "";
    }
    var hasWords = layout.places.some(function (piece) { return VN_isLiteralPiece(piece) && VN_FormatString.hasLetter(piece.text); });
    var mayBeContinued = layout.isDivided && !hasWords && !VN_FormatString.hasOnlyLettersAndDigits(text);
    var code = mayBeContinued ? VN_FormatString.readContinuedCode(pieces, shownText, old, text) : null;
    return code != null ? code : VN_FormatString.readText(layout, text);
};

// Characters beyond ASCII count as letters.
VN_FormatString.hasOnlyLettersAndDigits = function (text)
{
    return !/[\x00-\/:-@\[-`{-\x7f]/.test(text);
};

VN_FormatString.lettersAndDigitsOf = function (text)
{
    return text.replace(/[\x00-\/:-@\[-`{-\x7f]/g, "");
};

function VN_isLiteralPiece(piece)
{
    return piece.part === undefined;
}

// Returns what the format writes around the value, such as "+43 " and " kg", the other pieces, whether there are literals among them, and how many are none.
VN_FormatString.layoutOf = function (pieces)
{
    var layout = {inFront: "", behind: "", places: pieces};
    if (pieces.length > 0 && VN_isLiteralPiece(pieces[0])) {
        layout.inFront = pieces[0].text;
        layout.places = layout.places.slice(1);
    }
    var last = layout.places[layout.places.length - 1];
    if (last && VN_isLiteralPiece(last)) {
        layout.behind = last.text;
        layout.places = layout.places.slice(0, -1);
    }
    layout.isDivided = layout.places.some(VN_isLiteralPiece);
    layout.count = layout.places.filter(function (piece) { return !VN_isLiteralPiece(piece); }).length;
    layout.takesEveryText = layout.count == 1 && !layout.isDivided;
    return layout;
};

// Letters alone are a code if they fill the format, as EURUSD does in "@@@/@@@". But a code does not have three
// letters in a row, some of them small.
VN_FormatString.isCode = function (layout, value)
{
    if (!VN_FormatString.hasOnlyLettersAndDigits(value)) return false;
    if (layout.places.some(function (piece) { return piece.part == "general"; })) return true;

    var hasWord = value.split(/[0-9]+/).some(function (letters) { return letters.length >= 3 && HTVN_convertCase(letters, "!") != letters; });
    return !hasWord && (/[0-9]/.test(value) || value.length == layout.count);
};

// Returns whether the field writes the format into the value. Otherwise it shows the value as it is.
VN_FormatString.takesFormat = function (layout, value)
{
    if (value == "" || layout.count == 0) return true;
    if (VN_FormatString.hasWordOfFormat(layout, value)) return false;

    // No mark but a blank stands twice, and no sign or word behind another one, as it would for +49 in "0@@@" and for DE89 in "AT@@".
    var first = value.charAt(0);
    var before = layout.inFront.slice(-1);
    var isMark = !VN_FormatString.hasOnlyLettersAndDigits(first);
    var isBehindWord = before != "" && VN_FormatString.hasOnlyLettersAndDigits(before);
    if ((isMark && first != " " && layout.inFront.charAt(0) == first) || (isBehindWord && (isMark || !/[0-9]/.test(before + first)))) return false;
    if (layout.takesEveryText) return true;

    // "10t" has its own unit.
    var hasUnit = VN_FormatString.lettersAndDigitsOf(layout.behind) != "" && /^[0-9].*[^0-9]$$/.test(value);
    if (VN_FormatString.isCode(layout, value)) return !hasUnit;

    // An amount such as 12.5 takes the unit of "@@@ kg".
    var digits = layout.inFront == "" ? value.replace(/^-/, "") : value;
    return !layout.isDivided && /^[0-9]([0-9.,]*[0-9])?$$/.test(digits);
};

// Without `isFilledUp`, the text ends before the first blank that would fill up a short value.
VN_FormatString.fillPlaces = function (pieces, value, isFilledUp)
{
    var text = "";
    for (var i = 0; i < pieces.length; i++) {
        if (VN_isLiteralPiece(pieces[i])) {
            text += pieces[i].text;
        } else if (value != "") {
            var taken = pieces[i].part == "general" ? value : value.substring(0, pieces[i].maxDigits);
            text += taken;
            value = value.substring(taken.length);
        } else if (pieces[i].part != "general") {
            if (!isFilledUp) break;
            text += " ";
        }
    }
    return text;
};

VN_FormatString.showText = function (pieces, value, isFilledUp)
{
    var layout = VN_FormatString.layoutOf(pieces);
    if (value == "" && (!isFilledUp || layout.count > 0)) return "";
    var takesFormat = VN_FormatString.takesFormat(layout, value.replace(/ +$$/, ""));
    return takesFormat ? VN_FormatString.fillPlaces(pieces, value, isFilledUp) : value;
};

// Returns what stands in the places if the text is divided as the format divides it, or null. The text may lack blanks of the format, and its marks at the end.
// With `hasWordBehind`, it must have those between its parts, too: 45 min is not 45 in "@@ h @@ min".
VN_FormatString.readPlaces = function (places, text, hasWordBehind)
{
    var value = "";
    var isFilledUp = false;
    for (var i = 0; i < places.length; i++) {
        if (VN_isLiteralPiece(places[i])) {
            // A text can end in front of a word, but not within it, as 12 m does for "@@ mm x @@".
            var mayLackWord = text == "" && !hasWordBehind;
            for (var marks = places[i].text; marks != ""; marks = marks.substring(1)) {
                var mark = marks.charAt(0);
                if (mark == " ") {
                    text = text.replace(/^ +/, "");
                } else if (text == "") {
                    if (!mayLackWord && (hasWordBehind || VN_FormatString.lettersAndDigitsOf(marks) != "")) return null;
                } else {
                    if (text.charAt(0) != mark) return null;
                    text = text.substring(1);
                }
            }
        } else if (isFilledUp || !VN_FormatString.hasOnlyLettersAndDigits(text.charAt(0))) {
            // Blanks fill up a short value.
            isFilledUp = true;
            text = text.replace(/^ +/, "");
        } else {
            var taken = places[i].part == "general" ? text : text.substring(0, places[i].maxDigits);
            value += taken;
            text = text.substring(taken.length);
        }
    }
    return text == "" ? value.replace(/ +$$/, "") : null;
};

VN_FormatString.startsWith = function (text, start)
{
    return text.substring(0, start.length).toLowerCase() == start.toLowerCase();
};

// Returns whether the two characters are both letters, as those of one word are.
VN_FormatString.isWithinWord = function (before, after)
{
    return /^[^\x00-@\[-`{-\x7f]{2}$$/.test(before + after);
};

// Blanks in front of a code are no part of it, but they indent any other text.
VN_FormatString.withoutBlanksOfCode = function (layout, text)
{
    return layout.takesEveryText ? text : text.replace(/^ +/, "");
};

// Returns the text without the literal at its beginning, or null if it begins otherwise. The blanks of the literal may be missing, unless its digits would then be
// those of a longer number. Further ones belong to the text.
VN_FormatString.withoutLiteralInFront = function (literal, text)
{
    if (/[^ ]/.test(literal)) {
        literal = literal.replace(/^ +/, "");
        text = text.replace(/^ +/, "");
    }
    var visible = literal.replace(/ +$$/, "");
    var found = /[^0-9]/.test(visible) ? visible : literal;
    var rest = text.substring(found.length);
    var isFound = VN_FormatString.startsWith(text, found) && !VN_FormatString.isWithinWord(found.slice(-1), rest.charAt(0));
    return isFound ? rest.replace(new RegExp("^ {0," + (literal.length - found.length) + "}"), "") : null;
};

VN_FormatString.withoutLiteralBehind = function (literal, text)
{
    var visible = VN_Trim(literal);
    var found = /[^0-9]/.test(visible) ? visible : literal;
    var rest = text.substring(0, text.length - found.length);
    var isFound = VN_FormatString.startsWith(text.substring(rest.length), found) && text.length >= found.length;
    return isFound && !VN_FormatString.isWithinWord(rest.slice(-1), found.charAt(0)) ? rest.replace(/ +$$/, "") : null;
};

VN_FormatString.hasLetter = function (literal)
{
    return /[^0-9]/.test(VN_FormatString.lettersAndDigitsOf(literal));
};

// Returns whether the value has a word that the format writes around it or between its places, as 08h30 has for "@@h@@".
VN_FormatString.hasWordOfFormat = function (layout, value)
{
    if (VN_FormatString.hasLetter(layout.inFront) && VN_FormatString.withoutLiteralInFront(layout.inFront, value) != null) return true;
    if (VN_FormatString.hasLetter(layout.behind) && VN_FormatString.withoutLiteralBehind(layout.behind, value) != null) return true;
    return layout.places.some(function (piece) {
        var word = VN_isLiteralPiece(piece) ? VN_FormatString.lettersAndDigitsOf(piece.text) : "";
        return /[^0-9]/.test(word) && HTVN_convertCase(value, "!").indexOf(HTVN_convertCase(word, "!")) >= 0;
    });
};

VN_FormatString.readText = function (layout, text)
{
    var code = VN_FormatString.withoutBlanksOfCode(layout, text);
    var value = VN_FormatString.readFormattedText(layout, code);
    if (value == null) value = VN_FormatString.readPlainCode(layout, code);
    return value != null ? value : text;
};

// Returns the value that the field shows as this text, or null if there is none. The literals around it may be missing, and so may the marks within a code behind
// its word, as in CHE-123456789 for "CHE-@@@.@@@.@@@".
VN_FormatString.readFormattedText = function (layout, text)
{
    var word = VN_FormatString.lettersAndDigitsOf(layout.inFront);
    var readBetween = function (inFront, behind) {
        // The 20 of 200017 can be that of the code in "20@@-@@@@".
        var isCode = VN_FormatString.hasOnlyLettersAndDigits(text) && text.length == layout.count;
        if (inFront != "" && !VN_FormatString.hasLetter(inFront) && isCode) return null;

        // Parentheses are those of the format only in pairs.
        var isHalf = inFront != layout.inFront && behind != "" && VN_FormatString.lettersAndDigitsOf(behind) == "";
        var rest = VN_FormatString.withoutLiteralInFront(inFront, text);
        var middle = rest != null && !isHalf ? VN_FormatString.withoutLiteralBehind(behind, VN_FormatString.withoutBlanksOfCode(layout, rest)) : null;

        // Capitals make another unit: MW is not mW.
        var unit = VN_Trim(behind);
        if (middle == null || text.substring(text.length - unit.length) != unit) return null;

        var isPlain = !layout.isDivided || (VN_FormatString.hasLetter(inFront) && VN_FormatString.hasOnlyLettersAndDigits(middle));
        var value = layout.isDivided ? VN_FormatString.readPlaces(layout.places, middle, VN_Trim(behind) != "") : null;
        if (value == null && isPlain) value = middle;
        return value != null && value != "" && VN_FormatString.takesFormat(layout, value) ? value : null;
    };

    var value = readBetween(layout.inFront, layout.behind);
    if (value == null) value = readBetween(layout.inFront, "");

    // In "20@@-@@@@", the 20 of 20-0017 can be that of the format.
    if (value != null || (word != "" && VN_FormatString.startsWith(text, word))) return value;
    value = readBetween("", layout.behind);
    return value != null ? value : readBetween("", "");
};

// Returns the code that is typed without any mark, perhaps behind the letters and digits in front of the format, or null.
VN_FormatString.readPlainCode = function (layout, text)
{
    if (!VN_FormatString.hasOnlyLettersAndDigits(text)) return null;

    // Digits in front can also be the beginning of a code: in "20@@-@@@@", 200017 is that of 2020-0017, but 20250017 is too long for one.
    var word = VN_FormatString.lettersAndDigitsOf(layout.inFront);
    var hasWord = VN_FormatString.startsWith(text, word);
    var rest = hasWord ? text.substring(word.length) : text;
    var isInFront = text.length != layout.count && (rest.length == layout.count || text.indexOf(layout.inFront) == 0);
    var isWord = VN_FormatString.hasLetter(word) ? /^[0-9]/.test(rest) : isInFront;
    if (hasWord && isWord && VN_FormatString.takesFormat(layout, rest)) return rest;
    return VN_FormatString.takesFormat(layout, text) ? text : null;
};

// Returns how many characters of the value stand in the beginning of what the field shows for it.
VN_FormatString.sizeInBeginning = function (pieces, value, shownSize)
{
    var size = 0;
    pieces.forEach(function (piece) {
        var isLiteral = VN_isLiteralPiece(piece);
        var width = isLiteral ? piece.text.length : Math.min(piece.part == "general" ? Infinity : piece.maxDigits, value.length - size);
        if (!isLiteral) size += Math.min(width, shownSize);
        shownSize -= Math.min(width, shownSize);
    });
    return size;
};

// Returns the code that is meant if somebody has erased the end of the shown one, perhaps together with marks, and has typed on there. Returns null otherwise.
VN_FormatString.readContinuedCode = function (pieces, shownText, old, text)
{
    var layout = VN_FormatString.layoutOf(pieces);
    var begin = 0;
    while (begin < Math.min(shownText.length, text.length) && shownText.charAt(begin) == text.charAt(begin)) begin++;
    var newPart = text.substring(begin);
    var isBehindWord = begin >= layout.inFront.length && layout.behind == "";

    // A parenthesis that is not closed shows that the marks behind it are missing.
    var isOpen = text.indexOf("(") >= 0 && text.indexOf(")") < 0;
    if (!isOpen && begin < shownText.length) return null;
    if (newPart == "" || !VN_FormatString.hasOnlyLettersAndDigits(newPart) || !isBehindWord) return null;

    var code = old.substring(0, VN_FormatString.sizeInBeginning(pieces, old, begin)) + newPart;
    return code.length <= layout.count && VN_FormatString.takesFormat(layout, code) ? code : null;
};

// Returns whether the text has only what the format has written around a value.
VN_FormatString.isRestOfErasedValue = function (layout, text)
{
    var marks = layout.places.map(function (piece) { return piece.text || ""; }).join("") + layout.inFront + layout.behind;
    if (VN_FormatString.lettersAndDigitsOf(text) == "") return text.split("").every(function (mark) { return marks.indexOf(mark) >= 0; });

    // But the 20 of "20@@" can be typed.
    return (text == VN_Trim(layout.inFront) && /[^0-9]/.test(text)) || text == VN_Trim(layout.behind);
};
#es
