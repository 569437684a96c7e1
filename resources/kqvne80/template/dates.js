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

// The places of the parts of a time. Those of a date depend on the settings of the user, and stand with these.
var VN_PARSEDT_hourseq = 3;
var VN_PARSEDT_minseq = 4;
var VN_PARSEDT_secseq = 5;
var VN_PARSEDT_msecseq = 6;

// Returns the names of the parts that a text of this kind can have, in their order.
function VN_partsOfKind(parseKind)
{
    var parts = [];
    parts[VN_PARSEDT_monseq] = "month";
    parts[VN_PARSEDT_dayseq] = "day";
    parts[VN_PARSEDT_yearseq] = "year";
    parts[VN_PARSEDT_hourseq] = "hour";
    parts[VN_PARSEDT_minseq] = "min";
    parts[VN_PARSEDT_secseq] = "sec";
    parts[VN_PARSEDT_msecseq] = "msec";
    if (parseKind == VN_PARSEDT_TIME) return parts.slice(VN_PARSEDT_hourseq);
    return parseKind == VN_PARSEDT_DATE ? parts.slice(0, VN_PARSEDT_hourseq) : parts;
}

// Returns 1 to 12, or 0 if the name is unknown.
function VN_monthOfName(name)
{
    var isName = function (each) { return each.toLowerCase() == name.toLowerCase(); };
    return (VN_shortMonthNames.findIndex(isName) + 1) || (VN_longMonthNames.findIndex(isName) + 1);
}

// Returns the value of a number in a date or time, or -1 if it is not possible there.
function VN_valueOfPart(part, digits)
{
    var limits = {month: [1, 12], day: [1, 31], year: [0, 9999], hour: [0, 23], min: [0, 59], sec: [0, 59], msec: [0, 999999]};
    var value = parseInt(digits, 10);
    if (value < limits[part][0] || value > limits[part][1]) return -1;
    if (part == "msec") return digits.length <= 6 ? parseInt((digits + "00000").substring(0, 6), 10) : -1;
    if (part != "year") return value;
    if (digits.length == 2) return value + (value < 50 ? 2000 : 1900);
    return digits.length == 4 && value > 0 ? value : -1;
}

// Applies "am" or "pm" to the hour. Returns false if the two do not go together.
function VN_applyHalfOfDay(found, isAfternoon)
{
    if (found.hour === undefined) return false;
    if (isAfternoon) {
        if (found.hour != 12) found.hour += 12;
        return found.hour <= 23;
    }
    if (found.hour == 0 && !(found.min > 0)) return false;
    if (found.hour == 12) found.hour = 0;
    return true;
}

// Returns the parts of a date or time by their names, or null if the text is not valid. It may have blanks, separators, names of months and "am" or
// "pm" between its numbers.
function VN_findDateParts(text, parseKind)
{
    var parts = VN_partsOfKind(parseKind);

    // A year in front changes the order for this text.
    if (parseKind != VN_PARSEDT_TIME && /^\s*\d{4}(\D|$$)/.test(text)) parts.splice(0, 3, "year", "month", "day");

    var found = {};
    var next = 0;
    var tokens = String(text).match(/\s+|\d+|[A-Za-z]+|[^]/g) || [];
    for (var i = 0; i < tokens.length; i++) {
        var token = tokens[i];
        if (/^\s/.test(token)) continue;

        if (/^[ap]m$$/i.test(token)) {
            if (!VN_applyHalfOfDay(found, /^p/i.test(token))) return null;
            next = parts.length;
        } else if (next == parts.length) {
            return null;
        } else if (/^\d/.test(token)) {
            found[parts[next]] = VN_valueOfPart(parts[next], token);
            if (found[parts[next++]] < 0) return null;
        } else if (/^[A-Za-z]/.test(token)) {
            if (parts[next] != "month") return null;
            found.month = VN_monthOfName(token);
            if (found.month == 0) return null;
            next++;
        } else if (next == 0 || !/[-\/,.:]/.test(token)) {
            return null;
        }
    }
    return found;
}

// Returns whether the text is a date, a time or both, as `parseKind` tells, and fills `output` unless it is null. Three short numbers between colons are
// no date, because they are a time.
function VN_parseDatetimeString(text, output, parseKind)
{
    var isClockTime = /^\s*\d\d?:\d\d?:\d\d?(?!\d)/.test(text);
    var found = text == null || (isClockTime && parseKind != VN_PARSEDT_TIME) ? null : VN_findDateParts(text, parseKind);
    if (found == null) return false;

    if (parseKind == VN_PARSEDT_TIME) {
        if (found.hour === undefined) return false;
    } else {
        if (found.month === undefined || found.day === undefined || found.year === undefined) return false;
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

// ---- Dates that somebody edits ----

// Returns the text of a date with its whole year, and of a time unless it is midnight.
function VN_plainDateText(value)
{
    var pad = function (number, width) { return ("00000" + number).slice(-width); };
    var time = pad(value.hour, 2) + ":" + pad(value.min, 2) + ":" + pad(value.sec, 2);
    if (value.msec != 0) time += "." + pad(value.msec, 6).replace(/0+$$/, "");
    if (value instanceof VN_TimeClass) return time;

    var texts = {month: value.month + 1, day: value.day, year: pad(value.year + 1900, 4)};
    var date = VN_partsOfKind(VN_PARSEDT_DATE).map(function (part) { return texts[part]; }).join(VN_dateSeparator);
    return time == "00:00:00" ? date : date + " " + time;
}

// Two digits of a year mean one within ten years of the old one. Returns the text with such a year in full, and any other text as it is.
function VN_withWholeYear(text, oldValue)
{
    var hasWholeYear = /^[^:]*(^|\D)\d{4}(?!\d)/.test(text);
    var value = oldValue instanceof VN_TimeClass || hasWholeYear ? null : VN_DatetimeParse(text);
    if (value == null) return text;

    var difference = ((value.year - oldValue.year) % 100 + 150) % 100 - 50;
    var year = oldValue.year + difference;
    var isInYear = value.day <= VN_dayTable[VN_isLeap(year + 1900) ? 1 : 0][value.month + 1];
    if (Math.abs(difference) > 10 || !isInYear) return text;

    var date = VN_plainDateText(new VN_DateClass(year, value.month, value.day));
    return VN_IsDate(text) ? date : date + " " + VN_plainDateText(new VN_TimeClass(value.hour, value.min, value.sec, value.msec));
}

// Returns the value of a text that somebody has typed over an old value. A date alone keeps the time of day.
function VN_withTimeOf(oldValue, value, text)
{
    if (value instanceof VN_DatetimeClass && VN_IsDate(text)) VN_setTime(value, oldValue.hour, oldValue.min, oldValue.sec, oldValue.msec);
    return value;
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
#s VN_DatePartsCompare
// Compares for BETWEEN and IN, where a date differs from its midnight: it comes after all times of its day.
function VN_DatePartsCompare(first, second)
{
    return VN_compareMembers(first, second, ["year", "month", "day"]) || (first instanceof VN_DateClass) - (second instanceof VN_DateClass) ||
           VN_compareMembers(first, second, ["hour", "min", "sec", "msec"]);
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
