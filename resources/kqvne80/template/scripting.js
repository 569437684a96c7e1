The methods of the client object that scripts of the page call. They count rows from 1.

#s Scripting
#ifdef CLIENTSCRIPTABLE

// Returns the number of a column that is given by its name or number, or -1.
HTVN_VantileClass.prototype.getColNum = function (column)
{
    if (this.cols[column]) return Number(column);
    for (var col = 1; col < this.cols.length; col++) {
        if (this.cols[col] && this.cols[col].name == column) return col;
    }
    return -1;
};

HTVN_VantileClass.prototype.RowCount = function () { return this.rowCount; };
HTVN_VantileClass.prototype.DeletedCount = function () { return this.deletedCount; };
HTVN_VantileClass.prototype.ModifiedCount = function () { return this.modifiedCount; };

HTVN_VantileClass.prototype.GetRow = function () { return this.currRow + 1; };
HTVN_VantileClass.prototype.GetColumn = function () { return this.currCol; };
HTVN_VantileClass.prototype.GetClickedRow = function () { return this.clickedRow + 1; };
HTVN_VantileClass.prototype.GetClickedColumn = function () { return this.clickedCol; };

// Returns the value of an item, or -1 if the page has no such row or column.
HTVN_VantileClass.prototype.GetItem = function (row, column)
{
    var col = this.getColNum(column);
    return this.rows[row - 1] && col != -1 ? this.rows[row - 1][col] : -1;
};

// Stores a value without checking it. Returns 1, or -1 if the page has no such row or column.
HTVN_VantileClass.prototype.SetItem = function (row, column, value)
{
    var col = this.getColNum(column);
    if (!this.rows[row - 1] || col == -1) return -1;

    // The column may be unable to hold a number.
    if (typeof value == "number" && this.cols[col].isNumber()) value = String(value).replace("+", "");

    var exactText;
    if (typeof value == "string") {
        exactText = this.cols[col].exactTextOf(value);
        value = this.cols[col].valueFromText(value);
    }
    if (value === undefined) return -1;
    this.storeItem(row - 1, col, value, exactText);
    this.cols[col].updateDependents(this, row - 1, false);
    return 1;
};

// Returns the status of the row for column 0. For any other column, returns 1 if the item was changed and otherwise 0.
HTVN_VantileClass.prototype.GetItemStatus = function (row, column)
{
    var values = this.rows[row - 1];
    if (!values) return -1;
    if (column === 0) return values[0].itemStatus;

    var col = this.getColNum(column);
    if (col == -1) return -1;
    return values[0].colModified[col] ? 1 : 0;
};

// Returns the first changed row from `startRow` on, or 0.
HTVN_VantileClass.prototype.GetNextModified = function (startRow)
{
    for (var row = Math.max(startRow, 1); row <= this.rows.length; row++) {
        if (this.rows[row - 1] && this.rows[row - 1].isModified()) return row;
    }
    return 0;
};

// Returns an object of the page, or undefined. An object with a period in its name is a member of another one.
HTVN_VantileClass.prototype.gobNamed = function (name)
{
    var gob = this.gobs;
    var parts = name.split(".");
    for (var i = 0; gob && i < parts.length; i++) gob = gob[parts[i]];
    return gob;
};

// Moves the focus to the control of a column in a row, which counts from 0. Returns 1, or -1 if there is none.
HTVN_VantileClass.prototype.focusItem = function (row, col)
{
    var column = this.cols[col];
    var gob = column && column.displayGobName ? this.gobNamed(column.displayGobName) : null;
    var control = gob ? this.findControl(gob.name, row, gob.region == HTVN_DETAIL) : null;
    if (control == null) return -1;

    control.focus();
    return 1;
};

HTVN_VantileClass.prototype.SetColumn = function (column)
{
    return this.focusItem(this.currRow == -1 ? this.firstRow : this.currRow, this.getColNum(column));
};

// Stays in the current column if there is one.
HTVN_VantileClass.prototype.SetRow = function (row)
{
    if (this.currCol != -1) return this.focusItem(row - 1, this.currCol);
    for (var col = 1; col < this.cols.length; col++) {
        if (this.focusItem(row - 1, col) == 1) return 1;
    }
    return -1;
};

HTVN_VantileClass.prototype.SetSort = function (sortString)
{
    this.sortString = sortString;
    return 1;
};

// Posts an action, for a row if one is given. Returns 1, or -1 if the text of the current control was rejected.
HTVN_VantileClass.prototype.acceptAndPerform = function (action, row)
{
    if (this.AcceptText() != 1) return -1;

    if (row !== undefined) this.currRow = row - 1;
    this.performAction(action);
    return 1;
};

HTVN_VantileClass.prototype.DeleteRow = function (row) { return this.acceptAndPerform("DeleteRow", row); };
HTVN_VantileClass.prototype.InsertRow = function (row) { return this.acceptAndPerform("InsertRow", row); };
HTVN_VantileClass.prototype.Retrieve = function () { return this.acceptAndPerform("Retrieve"); };
HTVN_VantileClass.prototype.Sort = function () { return this.acceptAndPerform("Sort"); };
HTVN_VantileClass.prototype.Update = function () { return this.acceptAndPerform("Update"); };
HTVN_VantileClass.prototype.ScrollFirstPage = function () { return this.acceptAndPerform("PageFirst"); };
HTVN_VantileClass.prototype.ScrollLastPage = function () { return this.acceptAndPerform("PageLast"); };
HTVN_VantileClass.prototype.ScrollNextPage = function () { return this.acceptAndPerform("PageNext"); };
HTVN_VantileClass.prototype.ScrollPriorPage = function () { return this.acceptAndPerform("PagePrior"); };

#endif
#es
