Dates and times. Their objects count years from 1900 and months from 0, and the member "msec" holds microseconds.

#s DatetimeManagement
bDateTimeProcessingEnabled = true;

// What a text is read as.
var VN_PARSEDT_DATE = 0;
var VN_PARSEDT_TIME = 1;
var VN_PARSEDT_DATETIME = 2;

// ---- Objects ----

function VN_setDate(object, year, month, day)
{
    object.year = year || 0;
    object.month = month || 0;
    object.day = day || 0;
}

function VN_setTime(object, hour, min, sec, msec)
{
    object.hour = hour || 0;
    object.min = min || 0;
    object.sec = sec || 0;
    object.msec = msec || 0;
}

function VN_dateText(date)
{
    // Only four digits in front are certain to be the year.
    return ("000" + (date.year + 1900)).slice(-4) + "/" + (date.month + 1) + "/" + date.day;
}

function VN_timeText(time)
{
    var fraction = time.msec == 0 ? "0" : ("00000" + time.msec).slice(-6);
    return time.hour + ":" + time.min + ":" + time.sec + "." + fraction;
}

function VN_DateClass(year, month, day)
{
    VN_setDate(this, year, month, day);
    VN_setTime(this);
}

VN_DateClass.prototype.toString = function () { return VN_dateText(this); };

function VN_TimeClass(hour, min, sec, msec)
{
    VN_setDate(this);
    VN_setTime(this, hour, min, sec, msec);
}

VN_TimeClass.prototype.toString = function () { return VN_timeText(this); };

// Takes seven numbers, or a date object and a time object. A missing time is midnight.
function VN_DatetimeClass(year, month, day, hour, min, sec, msec)
{
    if (year instanceof Object) {
        var date = year;
        var time = month || new VN_TimeClass();
        VN_setDate(this, date.year, date.month, date.day);
        VN_setTime(this, time.hour, time.min, time.sec, time.msec);
    } else {
        VN_setDate(this, year, month, day);
        VN_setTime(this, hour, min, sec, msec);
    }
}

VN_DatetimeClass.prototype.toString = function () { return VN_dateText(this) + " " + VN_timeText(this); };

// ---- The calendar ----

// The days of each month, and the days before it, in ordinary years and in leap years.
var VN_dayTable = [[0, 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31], [0, 31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]];
var VN_cumDayTable = [[0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365], [0, 31, 60, 91, 121, 152, 182, 213, 244, 274, 305, 335, 366]];

// These functions take complete years and months from 1.
function VN_isLeap(year)
{
    return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
}

function VN_daysInYear(year)
{
    return VN_isLeap(year) ? 366 : 365;
}

function VN_dayOfYear(year, month, day)
{
    return VN_cumDayTable[VN_isLeap(year) ? 1 : 0][month - 1] + day;
}

// Counts from the first day of year 1, which is a Monday and has the number 1.
function VN_dayOfCalendar(year, month, day)
{
    var past = year - 1;
    var leapDays = Math.floor(past / 4) - Math.floor(past / 100) + Math.floor(past / 400);
    return past * 365 + leapDays + VN_dayOfYear(year, month, day);
}

// Returns the days from the second date to the first.
function VN_daysDiff(year1, month1, day1, year2, month2, day2)
{
    return VN_dayOfCalendar(year1, month1, day1) - VN_dayOfCalendar(year2, month2, day2);
}

// Returns 0 for Sunday.
function VN_dayOfWeek(year, month, day)
{
    var remainder = VN_dayOfCalendar(year, month, day) % 7;
    return remainder < 0 ? remainder + 7 : remainder;
}

// ---- Reading dates and times ----

// Returns the order in which the page shows the parts of a date, such as ["month", "day", "year"].
function VN_dateOrder()
{
    var partOfLetter = {d: "day", m: "month", y: "year"};
    var order = [];
    var letters = VN_shortDateFormat.toLowerCase().replace(/[^dmy]/g, "");
    for (var i = 0; i < letters.length; i++) {
        var part = partOfLetter[letters.charAt(i)];
        if (order.indexOf(part) < 0) order.push(part);
    }
    return order.length == 3 ? order : ["month", "day", "year"];
}

// Returns 1 to 12, or 0 if the name is unknown. A name may be cut to three letters or more.
function VN_monthOfName(name)
{
    name = name.toLowerCase();
    for (var month = 0; month < 12; month++) {
        var isLongName = name.length >= 3 && VN_longMonthNames[month].toLowerCase().indexOf(name) == 0;
        if (isLongName || name == VN_shortMonthNames[month].toLowerCase()) return month + 1;
    }
    return 0;
}

// Returns the value of a number in a date or time, or -1 if it is not possible there.
function VN_valueOfPart(part, digits)
{
    var limits = {month: [1, 12], day: [1, 31], year: [0, 9999], hour: [0, 23], min: [0, 59], sec: [0, 59], msec: [0, 999999]};
    var value = parseInt(digits, 10);
    if (value < limits[part][0] || value > limits[part][1]) return -1;
    if (part == "msec") return digits.length <= 6 ? parseInt((digits + "00000").substring(0, 6), 10) : -1;
    if (part != "year") return digits.length <= 2 ? value : -1;
    if (digits.length <= 2) return value + (value < 50 ? 2000 : 1900);
    return digits.length == 4 && value > 0 ? value : -1;
}

// Takes the text of a date or time from left to right.
function VN_DateTextClass(text)
{
    this.rest = VN_Trim(VN_plainBlanks(String(text)));

    // Whether two parts of the date have the format's separator between them. They are then in the order of the format too.
    this.hasDateSeparator = false;

    // The part before the next one, or null where a separator is not needed.
    this.lastPart = null;
    this.lastPartIsName = false;
}

// Removes what matches the pattern from the start of the text, and returns it or an empty text.
VN_DateTextClass.prototype.take = function (pattern)
{
    var found = pattern.exec(this.rest);
    var taken = found && found.index == 0 ? found[0] : "";
    this.rest = this.rest.substring(taken.length);
    return taken;
};

// Takes the name of a weekday and returns its number, with 0 for Sunday, or -1 if there is none.
VN_DateTextClass.prototype.takeDayName = function ()
{
    var name = (/^[A-Za-z]{3,}/.exec(this.rest) || [""])[0].toLowerCase();
    var beginsWithName = VN_longDayNames.map(function (day) { return name != "" && day.toLowerCase().indexOf(name) == 0; });
    var weekday = beginsWithName.indexOf(true);
    if (weekday >= 0) this.rest = this.rest.substring(name.length);
    return weekday;
};

// Takes the three parts of a date, which has exactly one separator between two of them, and stores their values in `found`. Returns false if there
// is something else in the text, or the name of another weekday. A year of four digits in front changes the order.
VN_DateTextClass.prototype.takeDate = function (order, found)
{
    var weekday = this.takeDayName();
    if (weekday >= 0) this.take(/^ *[-\/.,]? */);

    var numbers = [];
    var separators = [];
    while (numbers.length + (found.month ? 1 : 0) < 3) {
        if (numbers.length > 0 || found.month) {
            var separator = this.take(found.month ? /^ *[-\/.,] *|^ +/ : /^ *[-\/.] *|^ +/);
            if (separator == "") return false;
            separators.push(separator);
        }
        var digits = this.take(/^\d+/);
        if (digits != "") {
            numbers.push(digits);
        } else {
            if (found.month) return false;
            found.month = VN_monthOfName(this.take(/^[A-Za-z]+/));
            if (found.month == 0) return false;
            var namePart = numbers.length;
        }
    }

    // In "2024 09.15", the year is followed by a time.
    var hasYearInFront = numbers[0].length == 4;
    found.hasNamedMonth = found.month !== undefined;

    // Nobody writes "Apr 2026 7" or "3/11 Mar". In "mar 3/11", the name can be that of a weekday in another language.
    var isNumericDate = /[-\/.]/.test(separators[1]) && separators[0] != separators[1];
    if (namePart == 0 && (hasYearInFront || (isNumericDate && numbers[1].length != 4))) return false;
    if (namePart == 2 && !hasYearInFront) return false;
    found.hasMixedSeparators = !found.month && separators[0] != separators[1];
    found.isInternational = hasYearInFront && separators.join("") == "--";
    if (hasYearInFront && !found.month && VN_Trim(separators[0]) != VN_Trim(separators[1])) return false;

    if (hasYearInFront) order = ["year", "month", "day"];

    // Where dates begin with the year, "5 March 27" can be in 2005 and in 2027.
    if (found.month && !hasYearInFront && order[0] == "year" && numbers[1].length != 4) return false;
    if (found.month) order = hasYearInFront ? ["year", "day"] : ["day", "year"];
    var areValid = order.every(function (part, index) {
        found[part] = VN_valueOfPart(part, numbers[index]);
        if (part == "year") found.yearDigits = numbers[index].length;
        return found[part] >= 0;
    });
    return areValid && (weekday < 0 || VN_dayOfWeek(found.year, found.month, found.day) == weekday);
};

// Takes a time such as "6:05", "18:05:30.25" or "6 pm", and stores its parts in `found`. Behind a date, an hour on its own is not a time.
VN_DateTextClass.prototype.takeTime = function (found)
{
    var separator = "[:\\" + VN_timeFormat.charAt(2) + "]";
    var seconds = "(?:" + separator + "(\\d+)(?:(" + separator + "|[.])(\\d+))?)?";
    var written = new RegExp("^(\\d+)(?:" + separator + "(\\d+)" + seconds + ")?(?: *([ap])m?)?", "i").exec(this.rest);
    if (written == null || (found.day && !written[2] && !written[6])) return false;

    // Behind a separator, the fourth number can be the seconds of 1:07:34:13, which begins with a day. Only six digits are surely a fraction.
    var fractionMark = written.splice(4, 1)[0];
    var hasDecimalPoint = fractionMark == "." && written[0].indexOf(".") == written[0].lastIndexOf(".");
    if (fractionMark !== undefined && !hasDecimalPoint && written[4].length != 6) return false;

    this.rest = this.rest.substring(written[0].length);
    found.hasSeconds = written[3] !== undefined;
    var areValid = ["hour", "min", "sec", "msec"].every(function (part, index) {
        found[part] = written[index + 1] ? VN_valueOfPart(part, written[index + 1]) : 0;
        return found[part] >= 0;
    });
    if (!areValid || !written[5]) return areValid;
    if (found.hour > 12) return false;
    found.hour = found.hour % 12 + (/p/i.test(written[5]) ? 12 : 0);
    return true;
};

// Returns the parts of a date or time by their names, or null if the text is not valid. `order` has the parts of a date.
function VN_findDateParts(text, parseKind, order)
{
    var found = {};
    var input = new VN_DateTextClass(text);
    if (parseKind != VN_PARSEDT_TIME && !input.takeDate(order, found)) return null;

    var hasTime = parseKind == VN_PARSEDT_TIME || (parseKind == VN_PARSEDT_DATETIME && input.rest != "");
    if (hasTime && parseKind == VN_PARSEDT_DATETIME && input.take(/^( +|T)/i) == "") return null;
    if (hasTime && !input.takeTime(found)) return null;
    return input.rest == "" ? found : null;
}

// Returns whether the text is a date, a time or both, as `parseKind` tells, and fills `output` unless it is null.
function VN_parseDatetimeString(text, output, parseKind)
{
    var found = text == null ? null : VN_findDateParts(text, parseKind, VN_dateOrder());
    if (found == null) return false;

    if (parseKind != VN_PARSEDT_TIME) {
        if (found.day > VN_dayTable[VN_isLeap(found.year) ? 1 : 0][found.month]) return false;
        if (output != null) VN_setDate(output, found.year - 1900, found.month - 1, found.day);
    }
    if (output != null && parseKind != VN_PARSEDT_DATE) VN_setTime(output, found.hour, found.min, found.sec, found.msec);
    return true;
}

// These return null if the text is not valid.
function VN_DateParse(text)
{
    var date = new VN_DateClass();
    return VN_parseDatetimeString(text, date, VN_PARSEDT_DATE) ? date : null;
}

function VN_DatetimeParse(text)
{
    var datetime = new VN_DatetimeClass();
    return VN_parseDatetimeString(text, datetime, VN_PARSEDT_DATETIME) ? datetime : null;
}

function VN_TimeParse(text)
{
    var time = new VN_TimeClass();
    return VN_parseDatetimeString(text, time, VN_PARSEDT_TIME) ? time : null;
}

// Columns check what the user enters with these functions, and pass whether an empty text stands for null.
function VN_IsDate(text, emptyIsNull)
{
    return text === "" ? emptyIsNull === true : VN_parseDatetimeString(text, null, VN_PARSEDT_DATE);
}

function VN_IsDatetime(text, emptyIsNull)
{
    return text === "" ? emptyIsNull === true : VN_parseDatetimeString(text, null, VN_PARSEDT_DATETIME);
}

function VN_IsTime(text, emptyIsNull)
{
    return text === "" ? emptyIsNull === true : VN_parseDatetimeString(text, null, VN_PARSEDT_TIME);
}

// ---- The clock ----

function VN_Now()
{
    var now = new Date();
    return new VN_TimeClass(now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds() * 1000);
}

function VN_Today()
{
    var now = new Date();
    return new VN_DateClass(now.getFullYear() - 1900, now.getMonth(), now.getDate());
}

// Returns a number below, equal to or above 0 if the first object is earlier than, equal to or later than the second one.
function VN_compareMembers(first, second, names)
{
    for (var i = 0; i < names.length; i++) {
        var difference = first[names[i]] - second[names[i]];
        if (difference != 0) return names[i] != "msec" ? difference : difference < 0 ? -1 : 1;
    }
    return 0;
}

#es

#s VN_DatetimeCompare
function VN_DatetimeCompare(first, second)
{
    return VN_compareMembers(first, second, ["year", "month", "day", "hour", "min", "sec", "msec"]);
}

#es
#s VN_DateCompare
function VN_DateCompare(first, second)
{
    return VN_compareMembers(first, second, ["year", "month", "day"]);
}

#es
#s VN_TimeCompare
function VN_TimeCompare(first, second)
{
    return VN_compareMembers(first, second, ["hour", "min", "sec", "msec"]);
}

#es
#s VN_DaysAfter
// Returns the days from the second date to the first.
function VN_DaysAfter(first, second)
{
    return VN_daysDiff(first.year + 1900, first.month + 1, first.day, second.year + 1900, second.month + 1, second.day);
}

#es
#s VN_SecondsAfter
// Returns the seconds from the second time to the first.
function VN_SecondsAfter(first, second)
{
    return (first.hour - second.hour) * 3600 + (first.min - second.min) * 60 + first.sec - second.sec;
}

#es
#s VN_DatetimeToDate
function VN_DatetimeToDate(datetime)
{
    return new VN_DateClass(datetime.year, datetime.month, datetime.day);
}

#es
#s VN_DatetimeToTime
function VN_DatetimeToTime(datetime)
{
    return new VN_TimeClass(datetime.hour, datetime.min, datetime.sec, datetime.msec);
}

#es
#s VN_MakeDate
// Takes a complete year and months from 1. Returns null if the date is not in the calendar. Fractions are cut off, but 12.5 is no month and 31.5 no day.
function VN_MakeDate(year, month, day)
{
    if (month > 12 || day > 31) return null;

    year = Math.trunc(year);
    month = Math.trunc(month);
    day = Math.trunc(day);
    var isValid = year >= 1 && year <= 9999 && month >= 1 && day >= 1 && day <= VN_dayTable[VN_isLeap(year) ? 1 : 0][month];
    return isValid ? new VN_DateClass(year - 1900, month - 1, day) : null;
}

#es
#s VN_RelativeDate
// Returns the date that is so many whole days later, with the same time, or null if it is not in the calendar.
function VN_RelativeDate(date, days)
{
    var year = date.year + 1900;
    var dayIndex = VN_dayOfYear(year, date.month + 1, date.day) - 1 + Math.trunc(days);
    while (dayIndex >= VN_daysInYear(year) && year <= 9999) dayIndex -= VN_daysInYear(year++);
    while (dayIndex < 0 && year > 0) dayIndex += VN_daysInYear(--year);
    if (!isFinite(dayIndex) || year < 1 || year > 9999) return null;

    var daysBefore = VN_cumDayTable[VN_isLeap(year) ? 1 : 0];
    var month = 0;
    while (daysBefore[month + 1] <= dayIndex) month++;
    var day = dayIndex - daysBefore[month] + 1;
    if (!(date instanceof VN_DatetimeClass)) return new VN_DateClass(year - 1900, month, day);
    return new VN_DatetimeClass(year - 1900, month, day, date.hour, date.min, date.sec, date.msec);
}

#es
#s VN_RelativeTime
// Returns the time that is so many whole seconds later, or null if it falls on another day.
function VN_RelativeTime(time, seconds)
{
    if (time == null || seconds == null) return null;

    var sum = time.hour * 3600 + time.min * 60 + time.sec + Math.trunc(seconds);
    if (!(sum >= 0 && sum < 24 * 3600)) return null;
    return new VN_TimeClass(Math.floor(sum / 3600), Math.floor(sum / 60) % 60, sum % 60);
}

#es
#s VN_DayNumber
// Returns 0 for Sunday.
function VN_DayNumber(date)
{
    return VN_dayOfWeek(date.year + 1900, date.month + 1, date.day);
}

#es
#s VN_DayName
function VN_DayName(date)
{
    return VN_longDayNames[VN_dayOfWeek(date.year + 1900, date.month + 1, date.day)];
}

#es
