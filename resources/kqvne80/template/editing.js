What only pages with input controls need: numbers, checks and names that the other files use, and how the client object follows the focus, accepts what
the user enters, and brings the texts that depend on it up to date.

#s Editing
#ifdef INPUTFORM
// ---- Names and checks that the functions for dates, numbers and formats share ----

var VN_shortDayNames = ["Sun", "Mon", "Tues", "Wed", "Thurs", "Fri", "Sat"];
var VN_longDayNames = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
var VN_shortMonthNames = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sept", "Oct", "Nov", "Dec"];
var VN_longMonthNames = ["January", "February", "March", "April", "May", "June", "July", "August", "September", "October", "November", "December"];

// The places of month, day and year in a typed date. They must not replace those of the user's settings, which a page may have set before it reads a script
// file.
if (typeof VN_PARSEDT_monseq == "undefined") var VN_PARSEDT_monseq = 0, VN_PARSEDT_dayseq = 1, VN_PARSEDT_yearseq = 2;

function VN_Trim(text)
{
    var first = 0;
    var end = text.length;
    while (first < end && text.charAt(first) == " ") first++;
    while (end > first && text.charAt(end - 1) == " ") end--;
    return text.substring(first, end);
}

// ---- Calculating ----

// A binary number holds 0.07 only approximately, and each operation adds to the error: 19.53 - 1.88 - 17.65 gives -3.6e-15. A decimal of up to 15 digits
// has a number of its own. So sums are rounded to 15 digits, and so is every number that is compared, cut, rounded or formatted. The engine calculates in
// the same way, so that both have the same results.

function VN_toWholeNumber(number)
{
    var term = 1.5 * Math.pow(2, 52);  // Numbers as large as this one have no fraction.
    return number + term - term;
}

// Returns the greatest power of ten with which the number stays below 10^15.
function VN_scaleOf(magnitude)
{
    var scale = 1;
    while (scale < 1e22 && magnitude * (scale * 10) < 1e15) scale *= 10;
    return scale;
}

// Returns the number rounded at the 15th digit of the magnitude, which is its own if none is given. Very large and very small numbers stay as they are.
function VN_To15Digits(number, magnitude)
{
    if (magnitude === undefined) magnitude = Math.abs(number);
    if (VN_toWholeNumber(number * 4) == number * 4 || !(magnitude >= 1e-8 && magnitude < 1e15)) return number;

    var scale = VN_scaleOf(magnitude);
    return VN_toWholeNumber(number * scale) / scale;
}

function VN_Add(a, b)
{
    var sum = a + b;
    return VN_To15Digits(sum, Math.max(Math.abs(a), Math.abs(b), Math.abs(sum)));
}

// Returns two decimals as whole numbers, multiplied by `scale`. So equal ratios of different decimals are the same number. Other numbers stay as they are.
function VN_toWholeNumbers(a, b)
{
    var scale = VN_scaleOf(Math.max(Math.abs(a), Math.abs(b)));
    var wholeA = VN_toWholeNumber(a * scale);
    var wholeB = VN_toWholeNumber(b * scale);
    return wholeA / scale == a && wholeB / scale == b ? {a: wholeA, b: wholeB, scale: scale} : {a: a, b: b, scale: 1};
}

// Returns null for a division by 0.
function VN_Divide(a, b)
{
    var whole = VN_toWholeNumbers(a, b);
    return b == 0 ? null : whole.a / whole.b;
}

// Returns the remainder of a division, with the sign of the first number.
function VN_Mod(a, b)
{
    var whole = VN_toWholeNumbers(a, b);
    return whole.a % whole.b / whole.scale;
}

// Negative numbers have odd roots, so that (-8) ^ (1 / 3) is -2. Their other roots are null.
function VN_Power(base, exponent)
{
    var isRootOfNegative = base < 0 && exponent > 0 && exponent < 1;
    if (!isRootOfNegative) return Math.pow(base, exponent);
    return VN_Divide(1, exponent) % 2 == 1 ? -Math.pow(-base, exponent) : null;
}

function VN_SquareRoot(number)
{
    return number < 0 ? null : Math.sqrt(number);
}

// Changes the digits behind a decimal place, which may be negative, by a function for positive numbers.
function VN_changeAtPlace(number, places, toWholeNumber)
{
    var scale = Math.pow(10, Math.abs(places));
    var moved = VN_To15Digits(places < 0 ? number / scale : number * scale);
    var whole = toWholeNumber(Math.abs(moved)) * Math.sign(moved);
    return places < 0 ? whole * scale : whole / scale;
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

// The check of a column with a list of values. It is called as a member of the column.
function VN_IsValidDisplayOrDataValue(text, emptyIsNull)
{
    if (text == "") return emptyIsNull ? true : false;
    return this.displayValue.indexOf(text) >= 0 || this.indexOfChoice(this.valueFromText(text)) >= 0;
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

// Returns the literals of a section for null. A format without such a section shows null as an empty text.
function VN_literalsOf(pieces)
{
    return pieces ? pieces.map(function (piece) { return piece.literal || ""; }).join("") : "";
}

// ---- Numbers as texts ----

// The decimal digits of a number without its sign: 0.<digits> times 10 to the power of `point`. `exactText` is that of a number with more digits than
// one of the script can hold.
function VN_DigitsClass(value, exactText)
{
    var parts = Math.abs(value).toExponential().split("e");
    this.digits = parts[0].replace(".", "");
    this.point = Number(parts[1]) + 1;
    this.isExact = Boolean(exactText);
    if (exactText) {
        parts = exactText.replace("-", "").split(".");
        this.digits = parts.join("");
        this.point = parts[0].length;
    }
    this.digits = this.digits.replace(/0+$$/, "");
    if (this.digits == "") this.point = 0;
}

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
    var keepsAllDigits = Math.max(this.digits.length, this.point) <= 16 && this.digits.length - this.point <= 2;
    if (!this.isExact && !keepsAllDigits && this.digits.length > 15) this.round(15);
};

// Returns all digits. Very large and very small results have an exponent.
VN_DigitsClass.prototype.toGeneralText = function ()
{
    var maxDigits = 15;
    var hasExponent = !this.isExact && (this.point > maxDigits || this.point <= -maxDigits);
    var point = hasExponent ? 1 : this.point;
    var text = "";
    for (var index = Math.min(point - 1, 0); index < Math.max(point, this.digits.length); index++) {
        if (index == point) text += VN_decimalChar;
        text += this.digitAt(index);
    }
    return hasExponent ? text + (this.point > 0 ? "E+" : "E") + (this.point - 1) : text;
};

// The text of a number without a format, for people who read it. Returns null if the number is not finite, as after a division by 0.
function VN_NumberToString(value, exactText)
{
    if (value == null || !isFinite(value)) return null;
    var number = new VN_DigitsClass(value, exactText);
    number.roundForReading();
    return (value < 0 ? "-" : "") + number.toGeneralText();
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

// The text of a value that somebody edits. It has all digits and no format. `exactText` is that of a number with more digits than one of the script can
// hold. Blanks at the end, which pad the texts of some databases, would stand in the way.
function HTVN_plainText(value, exactText)
{
    if (value == null) return "";
    if (typeof value == "number") return (exactText || String(value).replace("+", "")).replace(".", VN_decimalChar);
    return HTVN_isDateOrTime(value) ? VN_plainDateText(value) : String(value).replace(/ +$$/, "");
}

// In lists of values and in choices, this text stands for null.
var HTVN_NULL_CHOICE = "null!";

function HTVN_isNullChoice(text)
{
    return text.toLowerCase() == HTVN_NULL_CHOICE;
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
    this.validateByType = validateByType;
    this.validateItem = validateItem;
    this.validationError = validationError;
    this.compute = compute;
    this.displayGobName = displayGobName;
    this.dependents = null;

    // The length of the longest text, or the greatest number, that the column can hold.
    this.maximum = Infinity;

    // Whether the length of a text is that in a code page with double-byte characters.
    this.countsBytes = false;

    // The list of values, if the column has one.
    this.displayValue = [];
    this.dataValue = [];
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

HTVN_ColumnClass.prototype.isNumber = function ()
{
    return this.convertFromString === parseFloat || this.convertFromString === parseInt;
};

// Replaces a text of the list of values by the value that it stands for.
HTVN_ColumnClass.prototype.dataTextOf = function (text)
{
    var index = this.displayValue.indexOf(text);
    return index >= 0 ? this.dataValue[index] : text;
};

// Replaces the user's decimal character by a point. A point becomes that character, which the type checks refuse: where people write 12,50, nobody knows
// what 12.50 is. Lists have their values as the user would type them.
HTVN_ColumnClass.prototype.withPoint = function (text)
{
    if (!this.isNumber()) return text;
    return text.replace(/./g, function (character) { return character == VN_decimalChar ? "." : character == "." ? VN_decimalChar : character; });
};

// In code pages with double-byte characters, ASCII and the half-width Japanese letters have a single byte.
HTVN_ColumnClass.prototype.lengthOf = function (text)
{
    return this.countsBytes ? text.replace(/[^\x00-\x7F\uFF61-\uFF9F]/g, "xx").length : text.length;
};

// Returns undefined if the column cannot hold the value of the text: the server would refuse it together with all other changes.
HTVN_ColumnClass.prototype.valueFromText = function (text)
{
    if (HTVN_isNullChoice(text)) return null;
    if (this.convertFromString == null) return this.lengthOf(text) <= this.maximum ? text : undefined;
    if (!this.isNumber()) return this.convertFromString(text) || undefined;

    var number = VN_IsNumber(text) ? Number(text) : NaN;
    if (this.convertFromString === parseInt) number = Math.trunc(number);
    return isFinite(number) && number <= this.maximum && number >= -this.maximum - 1 ? number : undefined;
};

// Returns undefined if a number of the script holds all digits of the text.
HTVN_ColumnClass.prototype.exactTextOf = function (text)
{
    var safeDigitCount = 15;
    var digits = /^ *(-?)0*(\d*\.?\d*) *$$/.exec(text);
    var isLong = this.convertFromString === parseFloat && digits != null && digits[2].replace(".", "").length > safeDigitCount;
    return isLong ? digits[1] + digits[2] : undefined;
};

// Returns whether the text of a choice stands for a value.
HTVN_ColumnClass.prototype.isChosen = function (value, exactText, choiceText)
{
    var text = this.withPoint(choiceText);
    var choice = this.valueFromText(text);
    if (value == null || choice == null) return value === choice;
    return HTVN_plainText(value, exactText) == HTVN_plainText(choice, this.exactTextOf(text));
};

// Returns the index of a value in the list of values, or -1.
HTVN_ColumnClass.prototype.indexOfChoice = function (value, exactText)
{
    for (var i = 0; i < this.dataValue.length; i++) {
        if (this.isChosen(value, exactText, this.dataValue[i])) return i;
    }
    return -1;
};

// ---- Objects of the page ----

// Where an object stands. Those in the detail band appear once for each row.
var HTVN_DETAIL = 0;
var HTVN_HEADER = 1;
var HTVN_FOOTER = 2;
var HTVN_SUMMARY = 3;

// An object that displays a column. A format is a text or a function of the expression context.
function HTVN_ColumnGob(name, colNum, rowInDetail, region, bRequired, bNilIsNull, bFocusRect, format, getDisplayFormat, getEditFormat, column)
{
    this.name = name;
    this.colNum = colNum;
    this.rowInDetail = rowInDetail;
    this.region = region;
    this.bRequired = bRequired;
    this.bNilIsNull = bNilIsNull;
    this.bFocusRect = bFocusRect;
    this.format = format;
    this.getDisplayFormat = getDisplayFormat;
    this.getEditFormat = getEditFormat;
    this.column = column;
}

// A computed field.
function HTVN_ComputeGob(name, region, compute, format, getDisplayFormat)
{
    this.name = name;
    this.region = region;
    this.compute = function (exprCtx) { return exprCtx.evaluate(compute); };
    this.format = format;
    this.getDisplayFormat = getDisplayFormat;
}

// Returns the display format of an object on a row, or null.
function HTVN_displayFormat(gob, exprCtx)
{
    if (gob.format == null) return null;
    return typeof gob.getDisplayFormat == "function" ? exprCtx.evaluate(gob.getDisplayFormat) : gob.getDisplayFormat;
}

// Returns the text of a value for people who only read it.
function HTVN_formatValue(gob, value, exprCtx, control, exactText)
{
    var format = HTVN_displayFormat(gob, exprCtx);
    if (format != null) return gob.format(format, value, control, exactText);
    if (typeof value == "number") return VN_NumberToString(value, exactText);
    return typeof value == "string" ? value : HTVN_plainText(value);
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
    var control = vantile.findControl(this.gob.name, row, this.gob.region == HTVN_DETAIL);
    if (control == null) return;

    var exprCtx = vantile.contextAt(row);
    var value = this.gob.compute(exprCtx);
    vantile.showText(control, HTVN_formatValue(this.gob, value, exprCtx, control), value);
};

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

// Puts a text into a control. The item counts as changed when the control holds another text.
HTVN_VantileClass.prototype.putText = function (control, text)
{
    // A field of one line would drop line breaks, and the words beside them would run together.
    control.value = control.type == "text" && text ? String(text).replace(/\r\n|\r|\n/g, " ") : text;
    control.unchangedText = control.value;
};

// Puts the text of a value into a control where it is only read. A part of a number or a date reads as another one, so "#" stands for one that is too wide.
HTVN_VantileClass.prototype.showText = function (control, text, value)
{
    this.putText(control, text);
    var roundingError = 1;
    var isCut = control.scrollWidth > control.clientWidth + roundingError;
    if (isCut && value != null && typeof value != "string") this.putText(control, control.value.replace(/./g, "#"));
};

HTVN_VantileClass.prototype.isChanged = function (control)
{
    return HTVN_VantileClass.isTextControl(control) ? control.value != control.unchangedText : control.bChanged == true;
};

// Shows an item in its control: plain while the user edits it, and otherwise in its format.
HTVN_VantileClass.prototype.showItem = function (control, gob, row)
{
    var values = this.rows[row];
    var value = values[gob.colNum];
    var exactText = values[0].exactTexts[gob.colNum];
    var column = this.cols[gob.colNum];
    control.bChanged = false;

    if (HTVN_VantileClass.isTextControl(control)) {
        if (control.isEdited) {
            var isListed = gob.getEditFormat == "CodeTable";
            this.putText(control, isListed ? gob.format(gob.getEditFormat, value, control, exactText) : HTVN_plainText(value, exactText));
        } else {
            this.showText(control, this.itemText(control, gob, row), value);
        }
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
        // Without such a choice, the list is empty.
        control.selectedIndex = Array.from(control.options).findIndex(function (option) { return column.isChosen(value, exactText, option.value); });
    }
};

// Returns the text of an item for people who only read it.
HTVN_VantileClass.prototype.itemText = function (control, gob, row)
{
    var value = this.rows[row][gob.colNum];
    if (this.isTooLongForFormat(gob, row)) return value;
    return HTVN_formatValue(gob, value, this.contextAt(row), control, this.rows[row][0].exactTexts[gob.colNum]);
};

// An item with more characters than its format has places appears and is edited without the format.
HTVN_VantileClass.prototype.isTooLongForFormat = function (gob, row)
{
    var value = this.rows[row][gob.colNum];
    if (typeof value != "string" || !gob.format || !gob.format.countPlaces) return false;
    return HTVN_plainText(value).length > gob.format.countPlaces(HTVN_displayFormat(gob, this.contextAt(row)));
};

HTVN_VantileClass.prototype.setCheckboxValue = function (control, onValue, offValue)
{
    control.onValue = onValue;
    control.value = control.checked ? onValue : offValue;
};

// ---- Focus ----

// Each control calls this function when it gets the focus.
HTVN_VantileClass.prototype.itemGainFocus = function (row, col, control, gob)
{
    control.row = row;
    control.col = col;
    control.gob = gob;
    HTVN_VantileClass.enteredSinceClick = control;

    // The page selects the text of a control that gets the focus. Somebody who comes back from another window goes on where he was, and selecting the
    // text of a control that has been refused the focus would bring it back.
    var comesBack = control.isEdited && this.forcingBackFocusTo == null;
    this.enterControl(control);
    var hasFocus = document.activeElement == control && (this.forcingBackFocusTo == null || this.forcingBackFocusTo == control);
    HTVN_VantileClass.allowSelecting(control, hasFocus && !comesBack);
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

HTVN_VantileClass.allowSelecting = function (control, isAllowed)
{
    delete control.select;
    if (!isAllowed) control.select = function () {};
};

// The page also selects the text at each click. Only the click that enters a control shall do so, and any other one places the caret.
HTVN_VantileClass.placeCaretByClick = function (event)
{
    if (event.target == document.activeElement && event.target.gob) HTVN_VantileClass.allowSelecting(event.target, false);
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

// Each row calls this function when any part of it is clicked. A click on a text gives no control the focus, but the buttons of the page act on
// the row that the user has clicked last.
HTVN_VantileClass.prototype.enterRow = function (row)
{
    // A control enters its row when it gets the focus, and a button acts on its own row. But a check box or radio button that cannot be changed does not
    // know its row, and a computed field, which Tab passes, gives the focus back.
    var target = window.event.target;
    var isFixedChoice = (target.type == "checkbox" || target.type == "radio") && !target.onfocus;
    if (target.form && !isFixedChoice && !target.readOnly && target.tabIndex >= 0) return;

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

// Replaces the displayed text by the one that the user edits, which has no format.
HTVN_VantileClass.prototype.beginEditing = function (control)
{
    this.showFocusRectangle(control, true);
    if (control.isEdited || control.col == -1 || !HTVN_VantileClass.isTextControl(control)) return;

    var displayedText = control.value;
    control.isEdited = true;
    this.showItem(control, control.gob, control.row);
    control.displayedText = displayedText;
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

// After a reload, a browser fills in the texts and choices that the controls had before. The rows do not have them, so they would never be posted.
HTVN_VantileClass.preventRestoredTexts = function ()
{
    var controls = document.querySelectorAll("[onfocus*=itemGainFocus]");
    for (var i = 0; i < controls.length; i++) {
        if (controls[i].form) controls[i].form.autocomplete = "off";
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
    var text = this.enteredText(control);
    var isChanged = this.isChanged(control);
    var value = isChanged ? this.valueOfText(control, text) : this.rows[control.row][control.col];

    var action = HTVN_ACCEPT;
    if (value === null && control.gob.bRequired) {
        action = this.itemError(control.row, control.col, this.contextAt(control.row, text), true);
    } else if (isChanged) {
        action = this.checkText(control, text);
    }
    if (isChanged) this.finishChange(control, text, action);

    if (action >= HTVN_ACCEPT) return true;
    this.forceFocusTo(control, this.errorMessage);
    return false;
};

// Stores the text of a control, or shows the old value again. A rejected text stays where it is, so that the user can correct it.
HTVN_VantileClass.prototype.finishChange = function (control, text, action)
{
    var isText = HTVN_VantileClass.isTextControl(control);
    if (isText && action < HTVN_ACCEPT) return;

    var value = action == HTVN_ACCEPT ? this.valueOfText(control, text) : undefined;
    if (value !== undefined) {
        control.bChanged = false;
        control.valueBeforeClick = this.rows[control.row][control.col];
        this.storeItem(control.row, control.col, value, value === null ? undefined : this.cols[control.col].exactTextOf(text));
        this.cols[control.col].updateDependents(this, control.row, true);
    }
    if (isText || value === undefined) this.showItem(control, control.gob, control.row);
};

// Returns the text of the value that the user has entered or chosen. Numbers have a point as decimal character.
HTVN_VantileClass.prototype.enteredText = function (control)
{
    var column = this.cols[control.col];
    if (!HTVN_VantileClass.isTextControl(control)) return column.withPoint(control.value);

    // The engine ends lines with CR LF, and a browser with LF.
    var gob = control.gob;
    var text = control.type == "textarea" ? control.value.replace(/\r?\n/g, "\r\n") : control.value;
    if (gob.format && gob.format.withoutMarks && !this.isTooLongForFormat(gob, control.row)) {
        text = gob.format.withoutMarks(HTVN_displayFormat(gob, this.contextAt(control.row)), text);
    }
    var oldValue = this.rows[control.row][control.col];
    return column.withPoint(HTVN_isDateOrTime(oldValue) ? VN_withWholeYear(column.dataTextOf(text), oldValue) : column.dataTextOf(text));
};

HTVN_VantileClass.prototype.valueOfText = function (control, text)
{
    if (text == "" && control.gob.bNilIsNull) return null;

    var value = this.cols[control.col].valueFromText(text);
    var oldValue = this.rows[control.row][control.col];
    var isTypedOver = HTVN_isDateOrTime(value) && HTVN_isDateOrTime(oldValue) && HTVN_VantileClass.isTextControl(control);
    return isTypedOver ? VN_withTimeOf(oldValue, value, text) : value;
};

// Returns one of the actions above.
HTVN_VantileClass.prototype.checkText = function (control, text)
{
    var column = this.cols[control.col];
    var value = this.valueOfText(control, text);
    var isValid = value === null || (value !== undefined && (column.validateByType == null || column.validateByType(text, control.gob.bNilIsNull)));
    if (isValid && column.validateItem != null) {
        isValid = this.contextAt(control.row, value === null ? null : text).evaluate(column.validateItem);
    }

    if (isValid) {
        var reply = this.raiseEvent("ItemChanged", control.row + 1, column.name, text);
        if (reply == 2) return HTVN_KEEP_VALUE;
        if (reply != 1) return HTVN_ACCEPT;
    }
    return this.itemError(control.row, control.col, this.contextAt(control.row, text), false);
};

// Returns the reply of the page's script to the error, or HTVN_SHOW_MESSAGE after choosing the message.
HTVN_VantileClass.prototype.itemError = function (row, col, exprCtx, isRequired)
{
    var column = this.cols[col];
    var text = exprCtx.currentText;
    this.errorMessage = null;
    var reply = this.raiseEvent("ItemError", row + 1, column.name, text);
    if (reply == HTVN_REJECT || reply == HTVN_ACCEPT || reply == HTVN_KEEP_VALUE) return reply;

    // The message has the text as it was typed. A password must not appear on the screen.
    var control = this.currentControl;
    if (control != null && control.row == row && control.col == col && HTVN_VantileClass.isTextControl(control)) text = control.value;
    if (column.validationError != null) this.errorMessage = this.contextAt(row, text).evaluate(column.validationError);
    if (!this.errorMessage) {
        var isPassword = control != null && control.type == "password";
        this.errorMessage = isRequired ? "Value required for item '" + column.name + "'."
                                       : "Item '" + (isPassword ? column.name : text) + "' does not pass validation test.";
    }
    return HTVN_SHOW_MESSAGE;
};

// Stores a value in a row, with its exact text if it has one. A value that is already there changes nothing.
HTVN_VantileClass.prototype.storeItem = function (row, col, value, exactText)
{
    var values = this.rows[row];
    if (HTVN_areEqual(values[col], value) && values[0].exactTexts[col] === exactText) return;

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
#es
