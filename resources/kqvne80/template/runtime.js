The client object of a page: it posts actions with the changes of the user, and raises events for the page author's script. The sections in
editing.js and scripting.js add to it.

#s CommonClass
// The status of a row.
var VN_ITEMSTATUS_NOCHANGE = 0;
var VN_ITEMSTATUS_MODIFIED = 1;
var VN_ITEMSTATUS_NEW = 2;
var VN_ITEMSTATUS_NEW_MODIFIED = 3;

// The functions for dates and times set this to true.
var bDateTimeProcessingEnabled = false;

// Escapes a text of the posted context.
function escapeString(value)
{
    var text = String(value).replace(/[~'"]/g, function (mark) { return "~" + mark; });
    return text.replace(/\r/g, "~r").replace(/\n/g, "~n");
}

// Converts a color of the engine, which has red in its lowest byte, to the six digits that a style needs.
function convertToRGB(color)
{
    var digits = ("000000" + Number(color).toString(16)).slice(-6);
    return digits.slice(4, 6) + digits.slice(2, 4) + digits.slice(0, 2);
}

function _evtDefault(value)
{
    return value == null ? 0 : value;
}

// The position at which the translated expressions of the definition are evaluated.
function HTVN_exprContextClass(vantile)
{
    this.vn = vantile;
    this.row = -1;
    this.currentText = "";

    // Set by expressions such as "price - price[-1]".
    this.readsOtherRows = false;
}

// Returns the values of the row that is so many rows further. A row that does not exist has only nulls. Of the other pages, only the rows next to this
// one are known. The result is undefined for any other, so the expression fails.
HTVN_exprContextClass.prototype.rowAt = function (offset)
{
    var row = this.row + offset;
    return row < 0 || row >= this.vn.rowCount ? [{original: []}] : this.vn.rows[row] || this.vn.neighbors[row];
};

// Returns null if the expression fails or if its value is not finite.
HTVN_exprContextClass.prototype.evaluate = function (expression)
{
    var value = null;
    try {
        value = expression(this);
    } catch (error) {
        return null;
    }
    return typeof value == "number" && !isFinite(value) ? null : value;
};

// The client object. Rows count from 0 and columns from 1; events and the methods for scripts count both from 1. An embedded page has no forms
// of its own and passes only the name.
function HTVN_VantileClass(name, submitForm, actionField, contextField)
{
    this.name = name;
    this.submitForm = submitForm || null;
    this.actionField = actionField || null;
    this.contextField = contextField || null;
    this.enclosingForm = HTVN_VantileClass.formAroundScript();
    if (this.submitForm == null) this.joinEnclosingForm();

    this.action = "";
    this.context = "";
    this.sortString = null;
    this.rowCount = 0;
    this.deletedCount = 0;
    this.filteredCount = 0;
    this.modifiedCount = 0;
    this.bStyleFormats = false;
    this.b4GLWeb = false;

    this.firstRow = 0;
    this.lastRow = -1;
    this.bSingleRow = false;
    this.dataForm = null;
    this.navLayerForms = [];

    this.rows = [];
    this.neighbors = [];
    this.cols = [];
    this.gobs = {};
    this.exprCtx = new HTVN_exprContextClass(this);

    this.currRow = -1;
    this.currCol = -1;
    this.clickedRow = -1;
    this.clickedCol = -1;
    this.currentControl = null;
    this.forcingBackFocusTo = null;
#ifdef INPUTFORM
    this.acceptOnEnter();
    document.addEventListener("click", HTVN_VantileClass.focusClickedChoice, true);
    document.addEventListener("mousedown", HTVN_VantileClass.placeCaretByClick, true);
    document.addEventListener("beforeinput", HTVN_VantileClass.refuseUndoElsewhere);
    document.addEventListener("DOMContentLoaded", HTVN_VantileClass.makeTabOrderEven);
    document.addEventListener("DOMContentLoaded", HTVN_VantileClass.preventRestoredTexts);
#endif
}

// Only these browsers need special markup.
HTVN_VantileClass.isNav4 = document.layers ? true : false;
HTVN_VantileClass.isIE4 = parseInt(navigator.appVersion, 10) >= 4 && navigator.appName.indexOf("Microsoft") >= 0;

HTVN_VantileClass.formAroundScript = function ()
{
    var element = document.currentScript;
    while (element && element.tagName != "FORM") element = element.parentNode;
    return element || null;
};

// Calls the page author's handler of an event. Returns 0 if there is none or if it returns nothing.
HTVN_VantileClass.prototype.raiseEvent = function (eventName)
{
    if (!this.eventImplemented || !this.eventImplemented(eventName)) return 0;
    return _evtDefault(this[eventName].apply(this, Array.prototype.slice.call(arguments, 1)));
};

// Pages without input controls have nothing to accept.
HTVN_VantileClass.prototype.AcceptText = function ()
{
    return 1;
};

// The second click of a double click does nothing, because it can reach the page that answers the first one. Where a button changes rows, all further quick
// clicks do nothing: another row may be under the mouse.
HTVN_VantileClass.isRepeatedClick = function (action)
{
    var clicks = window.event != null && window.event.type == "click" ? window.event.detail : 1;
    var changesRows = /^(AppendRow|DeleteRow|InsertRow|Update)$$/.test(action);
    return action != "" && clicks > 1 && (changesRows || clicks % 2 == 0);
};

// The buttons of the page call this function. A button without an action only raises events.
HTVN_VantileClass.prototype.buttonPress = function (action, row, buttonName)
{
    if (this.itemClicked && !this.itemClicked(row, -1, buttonName)) return;
    if (HTVN_VantileClass.isRepeatedClick(action)) return;
    if (this.raiseEvent("ButtonClicking", row + 1, buttonName) != 0) return;

    if (action == "") {
        this.raiseEvent("ButtonClicked", row + 1, buttonName);
        return;
    }
    if (this.AcceptText() != 1) return;
    if (action == "Update" && this.raiseEvent("UpdateStart") == 1) return;

    if (action == "Print") {
        window.print();
        return;
    }
    // A button in the detail band acts on its own row, and any other on the current row.
    if (document.getElementsByName(buttonName + "_" + row).length > 0) this.currRow = row;
    this.performAction(action);
};

HTVN_VantileClass.prototype.performAction = function (action)
{
    this.action = action;
    if (this.b4GLWeb) {
        if (this.enclosingForm != null) this.enclosingForm.submit();
        this.action = "";
        return;
    }
    if (this.raiseEvent("OnSubmit") == 1) return;

    this.actionField.value = action;
    this.contextField.value = this.GetFullContext();
    this.submitForm.submit();
};

// The form around an embedded page posts the same fields as a page with a form of its own. The action is empty if a button of the surrounding page
// submits the form, which it cannot do while a text is rejected.
HTVN_VantileClass.prototype.joinEnclosingForm = function ()
{
    var vantile = this;
    if (this.enclosingForm == null) return;
    this.enclosingForm.addEventListener("submit", function (event) {
        if (vantile.AcceptText() != 1) event.preventDefault();
    });
    this.enclosingForm.addEventListener("formdata", function (event) {
        event.formData.set(vantile.name + "_action", vantile.action);
        event.formData.set(vantile.name + "_context", vantile.GetFullContext());
    });
};

// Returns what the server needs to know: its own context, the changes, the current row and the sort order.
HTVN_VantileClass.prototype.GetFullContext = function ()
{
    var text = this.context + "(";
    if (this.getChanges) text += this.getChanges();
    if (this.currRow >= 0) {
        // Somebody else may have moved or deleted the row by now, so its key says which one it is.
        var values = this.rows[this.currRow];
        text += "(row " + this.currRow + (values ? " " + values[0].rowId : "") + ")";
    }
    if (this.sortString && this.sortString != "?") text += "(sortString '" + escapeString(this.sortString) + "')";
    return text + ")";
};

#ifdef CLIENTEVENTS
// A handler is a member of this object or a function of the page, such as "htmlvn_Clicked".
HTVN_VantileClass.prototype.eventImplemented = function (eventName)
{
    if (!this[eventName]) this[eventName] = window[this.name + "_" + eventName];
    return typeof this[eventName] == "function";
};

// Returns false if the browser must not act on the click. The column is -1 for objects that are no input controls.
HTVN_VantileClass.prototype.itemClicked = function (row, col, objectName)
{
    // The elements around the clicked one would report the same click.
    if (window.event) window.event.cancelBubble = true;

    var control = this.currentControl;
    if (control != null && !HTVN_VantileClass.isTextControl(control) && this.AcceptText() != 1) return false;

    this.clickedRow = row;
    this.clickedCol = col;
    if (this.raiseEvent("Clicked", row + 1, objectName) != 1) return true;

    if (control != null && control.row == row && control.col == col) this.takeBackClick(control);
    return false;
};

#endif
#es
