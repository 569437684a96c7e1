The small sections of the client script: event attributes, and statements that describe one Vantile to the runtime.

All files of this folder form one template. Only its sections are copied into pages. A section begins with "#s" and its name and ends at "#es".
Within a section, "#if FLAG text#eif" and the lines from "#ifdef FLAG" to "#endif" are copied only if the flag is set. The flags are INPUTFORM,
CLIENTEVENTS, CLIENTVALIDATION, CLIENTFORMATTING, CLIENTCOMPUTEDFIELDS, CLIENTSCRIPTABLE, AUTOSELECT, JAVASCRIPT40, NOTJAVASCRIPT40, 4GLWEB and
NOT4GLWEB. A dollar sign and a letter or digit stand for a value (vantile/html/script/sections.h). "$$" and "$#" stand for the characters
themselves, also in the files with functions.

  $N  the name of the client object          $G  the name of an element
  $R  the row, counted from 0                $M  the same as a name of the script
                                             $C  the column, counted from 1

The other files hold functions, which pages get without their comments and empty lines.

#s CommonClassHeader
// This script belongs to a page of the Vantile engine. It checks and formats what the user enters, keeps computed fields up to date, and posts
// the changes back to the server.

#es

// $0 row count, $1 deleted rows, $2 filtered rows, $3 modified rows, $A sort order, $B whether elements have positions, $D embedded page
#s ControlCreation
// create our control object
$N = new HTVN_VantileClass("$N"#if NOT4GLWEB ,document.$N_submitForm,document.$N_submitForm.$N_action,document.$N_submitForm.$N_context #eif);

#ifdef CLIENTSCRIPTABLE
// save state for scripting functions
$N.rowCount = $0;
$N.deletedCount = $1;
$N.filteredCount = $2;
$N.modifiedCount = $3;
$N.sortString = "$A";
$N.bStyleFormats = $B;
#endif
$N.b4GLWeb = $D;

#es

// $0 first row, $1 the row behind the last one
#s ControlCompletion
$N.firstRow = $0;
$N.lastRow = $1 - 1;
$N.bSingleRow = ($N.firstRow == $N.lastRow);
$N.dataForm = document.$N_dataForm;
#es

// $4 number of the form
#s NSLayerFormCtrl
$N.navLayerForms[$4] = document.$N_dataForm;
#es

// $0 row count, $1 page, $2 page count, $A height of a row
#s PageValues
$N.rowCount = $0;
$N.currPage = $1;
$N.pageCount = $2;
$N.rowHeight = $A;
#es

// $A context
#s AssignContext
$N.context = "$A";
#es

// The key, the status and the values of the row follow.
#s RowCreation $N.rows[$R] = new HTVN_RowClass( #es

// For the rows before and behind the page.
#s NeighborCreation $N.neighbors[$R] = new HTVN_RowClass( #es

// The other arguments of the column follow.
#s ColumnCreation $N.cols[$C] = new HTVN_ColumnClass($C, #es

// $A the length of the longest text, or the greatest number
#s ColumnMaximum
$N.cols[$C].maximum = $A;
#es

#s ColumnCountsBytes
$N.cols[$C].countsBytes = true;
#es

#s InputEvents  onFocus="{$N.itemGainFocus($R,$C,this,$N.gobs.$M);#if AUTOSELECT this.select();#eif}" onClick="{var ret; #if CLIENTEVENTS ret= $N.itemClicked($R,$C,'$G');#eif #if AUTOSELECT this.select();#eif return ret;}" onChange="{this.bChanged = true;}" onBlur="{$N.itemLoseFocus (this);}"#es
#s InputEventsWithAcceptText  onFocus="{$N.itemGainFocus($R,$C,this,$N.gobs.$M);#if AUTOSELECT this.select();#eif}" onClick="{var ret; #if CLIENTEVENTS ret= $N.itemClicked($R,$C,'$G');#eif #if AUTOSELECT this.select();#eif return ret;}" onChange="{this.bChanged = true;$N.AcceptText();}" onBlur="{$N.itemLoseFocus (this);}"#es
#s InputEventsRadio  onFocus="{$N.itemGainFocus($R,$C,this,$N.gobs.$M);#if AUTOSELECT this.select();#eif}" onClick="{var ret; this.bChanged = true;$N.AcceptText(); #if CLIENTEVENTS ret= $N.itemClicked($R,$C,'$G');#eif #if AUTOSELECT this.select();#eif return ret;}" onBlur="{$N.itemLoseFocus (this);}"#es

// $S the values for "on" and "off"
#s InputEventsCheckbox  onFocus="{$N.itemGainFocus($R,$C,this,$N.gobs.$M);#if AUTOSELECT this.select();#eif}" onClick="{var ret; this.bChanged = true; $N.setCheckboxValue(this, $S); $N.AcceptText(); #if CLIENTEVENTS ret= $N.itemClicked($R,$C,'$G');#eif #if AUTOSELECT this.select();#eif return ret;}" onBlur="{$N.itemLoseFocus (this);}"#es

#s TextEvents  #if CLIENTEVENTS onClick="{return $N.itemClicked($R,-1,'$G');}"#eif #es
#s AnchorEvents  #if CLIENTEVENTS onClick="{return $N.itemClicked($R,-1,'$G');}"#eif #es

// $A action
#s ButtonEvents  onClick="{$N.buttonPress('$A',$R,'$G');#if INPUTFORM $N.restoreFocus();#eif}"#es
#s ImageButtonEvents  onClick="{$N.buttonPress('$A',$R,'$G');#if INPUTFORM $N.restoreFocus();return false;#eif}"#es

#s ComputeEvents  #if CLIENTEVENTS onClick="{$N.itemClicked($R,-1,'$G');}" #eif onFocus="{this.blur();$N.restoreFocus();}"#es
#s RegionEvents  #if CLIENTEVENTS onClick="{$N.itemClicked($R,-1,'$G');}"#eif #es

// A row of the page. The click event stays with the element that was clicked.
#s RowEvents  #if INPUTFORM onMouseUp="{$N.enterRow($R);}"#eif#es

#s DependentCompute
$N.cols[$C].addDepend(new HTVN_DependCompute($N.gobs.$M));
#es
#s DependentColumn
$N.cols[$C].addDepend(new HTVN_DependColumn($N.gobs.$M));
#es

// $0 row within the detail band, $1 region, $5 required, $6 an empty text is null, $7 focus rectangle, $S format function, $D display format,
// $E edit format
#s DefineColumnGob
$N.gobs.$M = new HTVN_ColumnGob('$G',$C, $0, $1, $5, $6, $7, $S, $D, $E, $N.cols[$C]);
#es

// $0 index of the value, $D display value, $E data value
#s ColumnClassDisplayAndDataValues
$N.cols[$C].displayValue[$0] = "$D";
$N.cols[$C].dataValue[$0] = "$E";
#es

// $D function that checks the text
#s CodeTableFunctions
$N.gobs.$M.getDisplayFormat = "CodeTable";
$N.gobs.$M.getEditFormat = "CodeTable";
$N.gobs.$M.format = VN_ShowCodeTableDisplayValue;
$N.cols[$C].validateByType = $D;
#es

// $1 region, $B compute function, $S format function, $D display format
#s DefineComputeGob
$N.gobs.$M = new HTVN_ComputeGob('$G', $1, $B, $S, $D);
#es

// $S name, $B statements
#s ExprFunction
function $S(exprCtx)
{
    var result;
$B
    return result;
}
#es

// $A short date, $B long date, $D time, $E separator between the parts of a date
#s IntlDateFormats
var VN_shortDateFormat = "$A";
var VN_longDateFormat = "$B";
var VN_timeFormat = "$D";
var VN_dateSeparator = "$E";

#ifdef INPUTFORM
// The places of month, day and year in a typed date. A page can set others.
var VN_PARSEDT_order = VN_shortDateFormat.toLowerCase().replace(/[^dmy]/g, "").replace(/(.)\1+/g, "$$1");
if (VN_PARSEDT_order.length != 3) VN_PARSEDT_order = "mdy";
var VN_PARSEDT_monseq = VN_PARSEDT_order.indexOf("m");
var VN_PARSEDT_dayseq = VN_PARSEDT_order.indexOf("d");
var VN_PARSEDT_yearseq = VN_PARSEDT_order.indexOf("y");
#endif
#es

// $A positive amounts, $B negative amounts, $D decimal point, $E thousands separator
#s IntlNumberFormats
var VN_posCurrencyFormat = "$A";
var VN_negCurrencyFormat = "$B";
var VN_decimalChar = "$D";
var VN_thousandsChar = "$E";
#es
