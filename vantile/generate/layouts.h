#pragma once
// The layouts of the presentation styles. Each appends the bands and objects for the fields, after the table statement. A layout only
// places things and cannot fail. Those for described and for given fields differ in details on which stored definitions rely.

#include "vantile/generate/draft.h"

namespace vn::generator {

using Layout = void (*)(Draft& draft, Fields& fields);

// tabular.cpp: the columns stand side by side below their headings. The second stores the widths that it has written in the fields.
void layOutDescribedTable(Draft& draft, Fields& fields);
void layOutGivenTable(Draft& draft, Fields& fields);

// crosstab.cpp: a given table with subtotals and grand totals.
void layOutCrosstab(Draft& draft, Fields& fields);

// forms.cpp: the columns stand below each other, with labels or without. Computed fields are left out.
void layOutDescribedForm(Draft& draft, Fields& fields);
void layOutGivenForm(Draft& draft, Fields& fields);
void layOutColumnList(Draft& draft, Fields& fields);

// groupreport.cpp: a table with a title, one group level, sums and page numbers. Computed fields are left out.
void layOutGroupReport(Draft& draft, Fields& fields);

// letter.cpp: a rich text document with a line for each field. The rich text library must have been loaded.
void layOutLetter(Draft& draft, Fields& fields);

// wholewindow.cpp: one object fills the window.
void layOutGraph(Draft& draft, Fields& fields);
void layOutOle(Draft& draft, Fields& fields);

}  // namespace vn::generator
