#include "vantile/storage/image/layouts.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>
#include <variant>

#include "vantile/record/instance.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn::image {

namespace {

using enum FieldForm;

// A run is a row of fields that follow each other from `offset` on, given by their keywords. "-" skips a field, and so does a keyword that
// the statement does not have. A keyword of the "vantile(" statement in another record begins with "vantile.".
//
// Bits run downwards from `firstBit`. A bit is set if its property is "yes", or has the value given as in "edit.case=upper".
//
// A run may instead include other runs, whose keywords then get a prefix: either in place, or as the record that the field refers to.
struct Run {
  std::size_t offset = 0;
  FieldForm form = reference;
  std::string_view keywords{};
  std::uint32_t firstBit = 0;
  const Run* included = nullptr;
  std::size_t includedCount = 0;
  std::size_t recordSize = 0;
  std::string_view prefix{};
};

struct RecordRuns {
  std::size_t size;
  std::span<const Run> runs;
};

constexpr Run inPlace(std::size_t offset, std::span<const Run> runs, std::string_view prefix = {}) {
  return {.offset = offset, .included = runs.data(), .includedCount = runs.size(), .prefix = prefix};
}

constexpr Run refersTo(std::size_t offset, FieldForm form, RecordRuns target, std::string_view prefix = {}) {
  Run run = inPlace(offset, target.runs, prefix);
  run.form = form;
  run.recordSize = target.size;
  return run;
}

constexpr std::uint32_t bit(int number) { return std::uint32_t(1) << number; }

// ---- The records that are not objects ----

constexpr Run settingsRuns[] = {
    {164, int32, "color"},
    {270, int16, "units"},
    {336, int32, "timer_interval"},
    {384, int16, "processing"},
    {392, int32, "grid.color"},
    {400, reference, "print.documentname"},
    {412, int32, "print.margin.left print.margin.right print.margin.top print.margin.bottom print.columns.width"},
    {432, uint16,
     "print.orientation print.paper.size print.paper.source print.copies print.quality print.color print.duplex print.scale "
     "print.columns print.page.rangeinclude"},
    {488, reference, "label.name"},
    {492, uint16,
     "label.width label.height label.rows label.rows.spacing label.columns label.columns.spacing label.topdown label.sheet label.shape "
     "label.ellipse_height label.ellipse_width"},
    {516, int32, "rows_per_detail"},
    {520, reference, "pointer"},
    {562, int16, "grid.lines"},
    {568, reference, "message.title"},
    {680, int16, "font.bias row.resize"},
    {840, bits32, "print.preview - - - selected.mouse", bit(12)},
    {848, bits32, "print.prompt", bit(28)},
    {848, bits32, "print.collate - grid.columnmove", bit(19)},
    {848, bits32, "nouserprompt", bit(7)},
    {856, bits32, "print.buttons print.preview.buttons - - - htmlvn", bit(31)},
};

constexpr Run sparseRuns[] = {{main_record::sparseNames, reference, "names"}};

constexpr Run richTextRuns[] = {
    {24, reference, "initialfile"},
    {40, int32, "backcolor inputfieldbackcolor"},
    {50, bits32,
     "headerfooter wordwrap popmenu pictureframe inputfieldnamesvisible inputfieldsvisible tabsvisible spacesvisible returnsvisible "
     "tabbar rulerbar toolbar displayonly",
     bit(31)},
};

constexpr Run htmlTableRuns[] = {{0, reference, "generatecss nowrap border cellspacing cellpadding stylesheet width"}};

constexpr std::size_t linkSize = linkArgumentList.firstEntry;
constexpr Run selfLinkRuns[] = {{0, reference, "selflink - selflinkargs"}};

constexpr Run htmlGenRuns[] = {
    {0, reference,
     "generatejavascript clientevents clientvalidation clientcomputedfields clientformatting clientscriptable firstonpage pagesize"},
    refersTo(32, optionalRecord, {linkSize, selfLinkRuns}),
    {36, reference,
     "objectname browser htmlversion resourcebase commonjsfile datejsfile numberjsfile stringjsfile userjsfile netscapelayers "
     "tabindexbase"},
};

constexpr Run bandRuns[] = {
    {band_record::height, int32, "height"},
    {12, reference, "color - - pointer"},
    {50, int16, "height.autosize"},
};

constexpr Run groupRuns[] = {
    {16, reference, "sort"},
    {36, uint8, "newpage resetpagecount"},
};

constexpr Run methodRuns[] = {
    {0, int16, "method.type"},
    {4, reference, "method method.arguments"},
};

constexpr Run methodsRuns[] = {
    refersTo(0, optionalRecord, {12, methodRuns}, "delete."),
    refersTo(4, optionalRecord, {12, methodRuns}, "insert."),
    refersTo(8, optionalRecord, {12, methodRuns}, "update."),
};

constexpr Run tableRuns[] = {
    {4, reference, "sort - arguments - update"},
    refersTo(table_record::updateMethods, optionalRecord, {12, methodsRuns}),
    {44, int16, "data.storage"},
    {88, reference, "filter"},
    {144, reference, "language"},
    {168, reference, "sort.sequence vantile.ole.client.class vantile.ole.client.name"},
    {216, reference, "crosstabdata"},
    {242, int16, "updatewhere"},
    {244, bits16, "updatekeyinplace - - retrieve.asneeded", bit(14)},
};

constexpr Run columnEntryRuns[] = {
    {12, reference, "name dbname compute initial values - validation validationmsg"},
    {column_entry::flags, bits16, "key update - - updatewhereclause=no criteria.dialog identity", bit(15)},
};

// ---- Objects ----

constexpr Run objectHeadRuns[] = {
    {8, reference, "name visible - tag pointer"},
    {object_record::flags, bits16,
     "resizeable moveable - height.autosize sizetodisplay slideleft slideup=allabove slideup=directlyabove hidesnaked width.autosize "
     "righttoleft",
     bit(14)},
};

constexpr Run fontRuns[] = {
    {0, reference, "charset face family height italic pitch strikethrough weight width underline orientation escapement"},
};

constexpr Run textualRuns[] = {
    refersTo(36, sharedRecord, {60, fontRuns}, "font."),
    {40, reference, "background.mode background.color color"},
};

constexpr Run linkRuns[] = {{0, reference, "html.link html.linktarget html.linkargs"}};

constexpr Run htmlRuns[] = {
    refersTo(0, optionalRecord, {linkSize, linkRuns}),
    {4, reference, "html.valueishtml html.appendedhtml"},
};

constexpr Run bitmapRuns[] = {
    {36, reference, "filename x y height width stretch invert border transparentcolor rotation page"},
    refersTo(84, optionalRecord, {linkSize, linkRuns}),
    {88, reference, "html.appendedhtml"},
};

constexpr Run columnRuns[] = {
    inPlace(0, textualRuns),
    {52, reference, "x y height width alignment border format protect"},
    {84, index32, "row_in_detail"},
    {88, uint16, "id"},
    {90, tabSequence, "tabsequence"},
    inPlace(96, htmlRuns),
    {112, reference, "edit.name"},
    {126, uint8, "accelerator"},
    {128, bits16, "criteria.required criteria.override_edit bitmapname crosstab.repeat - lineremove multiline", bit(7)},
};

constexpr Run computeRuns[] = {
    inPlace(0, textualRuns),
    {52, reference, "x y height width format expression alignment border"},
    inPlace(84, htmlRuns),
    {102, int16, "crosstab.repeat lineremove - multiline"},
};

// Only a round rectangle has the last two keywords.
constexpr Run shapeRuns[] = {
    {36, reference, "pen.style pen.width pen.color - - brush.hatch brush.color - - background.mode background.color"},
    {80, reference, "x y height width ellipseheight ellipsewidth"},
};

constexpr Run lineRuns[] = {
    {36, reference, "background.mode background.color pen.style pen.width pen.color"},
    {64, reference, "x1 y1 x2 y2"},
};

constexpr Run groupBoxRuns[] = {
    inPlace(0, textualRuns),
    {56, reference, "border x y height width text"},
};

constexpr Run textRuns[] = {
    inPlace(0, groupBoxRuns),
    {52, reference, "alignment"},
    inPlace(80, htmlRuns),
};

constexpr Run tableBlobRuns[] = {
    {36, reference, "x y height width table keyclause template oleclass clientname border"},
    {76, uint16, "id"},
};

constexpr Run displayTextRuns[] = {
    inPlace(0, fontRuns, "font."),
    {60, reference, "backcolor textcolor alignment format autosize displayexpression"},
};

constexpr Run axisRuns[] = {
    {0, reference,
     "autoscale displayeverynlabels droplines frame label majordivisions majorgridline majortic maximumvalue minimumvalue "
     "maxvaldatetime minvaldatetime minordivisions minorgridline minortic originline primaryline roundto roundtounit scaletype "
     "scalevalue secondaryline shadebackedge"},
    inPlace(92, displayTextRuns, "dispattr."),
    inPlace(176, displayTextRuns, "labeldispattr."),
};

constexpr Run graphRuns[] = {
    {36, reference, "graphtype x y height width color backcolor shadecolor series series.sort category category.sort values title"},
    inPlace(92, displayTextRuns, "title.dispattr."),
    inPlace(176, displayTextRuns, "pie.dispattr."),
    {260, reference, "border"},
    inPlace(264, axisRuns, "category."),
    inPlace(524, axisRuns, "series."),
    inPlace(784, axisRuns, "values."),
    {1044, reference, "perspective rotation elevation depth spacing overlappercent legend"},
    inPlace(1072, displayTextRuns, "legend.dispattr."),
    {1172, int16, "range"},
};

constexpr Run crosstabRuns[] = {
    {36, reference, "columns rows values sourcenames"},
    {60, uint8, "crosstabonly vantile.crosstab.dynamic"},
};

constexpr Run reportRuns[] = {
    {36, reference, "x y height width border criteria dataobject - nest_arguments"},
    {74, bits16, "newpage trail_footer", bit(15)},
};

constexpr Run oleRuns[] = {
    {36, reference, "x y height width border groupby target"},
    {76, int32, "activation displaytype contentsallowed linkupdateoptions binaryindex"},
    {112, int16, "range"},
    {116, reference, "clientname"},
    {124, int16, "type"},
};

constexpr Run buttonRuns[] = {
    inPlace(0, textualRuns),
    {52, reference, "action border vtextalign htextalign filename x y height width text transparentcolor rotation page"},
    {109, bits16, "defaultpicture suppresseventprocessing", bit(7)},
};

// In the order of VnObjectType.
constexpr RecordRuns objectRecords[] = {
    {96, bitmapRuns},   {132, columnRuns}, {110, computeRuns}, {96, shapeRuns},     {80, lineRuns},
    {96, shapeRuns},    {104, shapeRuns},  {96, textRuns},     {80, tableBlobRuns}, {1176, graphRuns},
    {64, crosstabRuns}, {76, reportRuns},  {128, oleRuns},     {111, buttonRuns},   {80, groupBoxRuns},
};
static_assert(std::size(objectRecords) == objectTypeCount);

// ---- Edit styles, at the offsets of the column object ----

constexpr std::size_t styleWord = object_record::editStyle;
constexpr std::size_t styleRecord = 116;

constexpr Run editRecordRuns[] = {{0, reference, "format"}, {4, int16, "focusrectangle"}};

constexpr Run editRuns[] = {
    {styleWord, bits32,
     "case=upper case=lower autoselect password autohscroll autovscroll hscrollbar vscrollbar codetable validatecode displayonly "
     "nilisnull required",
     bit(31)},
    refersTo(styleRecord, record, {8, editRecordRuns}),
    {120, int16, "limit - imemode"},
};

constexpr Run dropDownListRuns[] = {
    {styleWord, bits32, "sorted allowedit autohscroll vscrollbar showlist useasborder case=upper case=lower nilisnull required", bit(31)},
    {120, int16, "limit - imemode"},
};

constexpr Run checkBoxRecordRuns[] = {{0, reference, "text on off other"}};

constexpr Run checkBoxRuns[] = {
    {styleWord, bits32, "lefttext - threed scale", bit(31)},
    refersTo(styleRecord, record, {16, checkBoxRecordRuns}),
};

constexpr Run radioButtonsRuns[] = {
    {styleWord, bits32, "lefttext threed scale", bit(31)},
    {120, int16, "columns"},
};

constexpr Run dropDownVantileRecordRuns[] = {{0, reference, "name displaycolumn datacolumn"}, {12, int16, "percentwidth lines"}};

constexpr Run dropDownVantileRuns[] = {
    {styleWord, bits32,
     "allowedit autohscroll vscrollbar showlist case=upper case=lower hscrollbar hsplitscroll nilisnull required useasborder autoretrieve",
     bit(31)},
    refersTo(styleRecord, record, {20, dropDownVantileRecordRuns}),
    {120, int16, "limit - imemode"},
};

constexpr Run editMaskRecordRuns[] = {{0, reference, "mask spinrange"}, {8, int16, "focusrectangle spinincr"}};

constexpr Run editMaskRuns[] = {
    {styleWord, bits32, "required autoskip spin readonly codetable useformat", bit(31)},
    {120, int16, "spinincr - imemode"},
    refersTo(styleRecord, record, {12, editMaskRecordRuns}),
};

struct EditStyleRuns {
  std::string_view prefix;
  std::uint32_t kindBit;
  std::span<const Run> runs;
};

// In the order of VnEditStyle.
constexpr EditStyleRuns editStyleRecords[] = {
    {"edit.", 0x01, editRuns},
    {"ddlb.", 0x02, dropDownListRuns},
    {"checkbox.", 0x04, checkBoxRuns},
    {"radiobuttons.", 0x08, radioButtonsRuns},
    {"ddvn.", 0x10, dropDownVantileRuns},
    {"editmask.", 0x20, editMaskRuns},
};
static_assert(std::size(editStyleRecords) == std::variant_size_v<VnEditStyle>);

// ---- Newer properties ----

// The keywords that came after the first images, separated by blanks. Each has a field of four bytes behind the record, or behind the list
// at its end, in every statement that has the property. The position in this list decides where, so a new keyword goes to the end.
constexpr std::string_view newerKeywords = "";

// ---- From runs to fields ----

constexpr std::string_view settingPrefix = "vantile.";

// Returns the distance between the fields of a run.
std::size_t strideOf(FieldForm form) {
  if (form == bits16 || form == bits32) return 0;
  if (form == uint8) return 1;
  return form == int16 || form == uint16 || form == tabSequence ? 2 : 4;
}

// Returns the value of a switch or enumeration that is written as `word`.
int valueOfWord(const PropertyEntry& property, std::string_view word) {
  constexpr int largestValue = 2;
  const VnInstance anyVantile;
  int value = 0;
  while (value < largestValue && formatScalar(anyVantile, property, value) != word) ++value;
  return value;
}

// Looks up the keywords of runs in the property table of one statement.
class LayoutBuilder {
 public:
  explicit LayoutBuilder(const PropertyTable& table) : table_(table) {}

  RecordLayout build(RecordRuns record, std::string_view prefix = {}) const {
    RecordLayout layout{record.size};
    addRuns(layout, record.runs, 0, std::string(prefix));
    return layout;
  }

  // Adds fields for the newer properties of the statement, or for those of one of its edit styles, behind its record.
  void addNewerFields(RecordLayout& layout, std::string_view editStyle = {}) const {
    const std::vector<Field> fields = newerFields(layout, layout.size, editStyle);
    layout.fields.insert(layout.fields.end(), fields.begin(), fields.end());
  }

  // Returns fields for the newer properties that `layout` lacks, from `offset` on.
  std::vector<Field> newerFields(const RecordLayout& layout, std::size_t offset, std::string_view editStyle = {}) const {
    std::vector<Field> fields;
    std::istringstream keywords{std::string(newerKeywords)};
    for (std::string keyword; keywords >> keyword; offset += newerFieldSize) {
      const PropertyEntry* const property = table_.find(keyword);
      if (!property || std::ranges::count(layout.fields, property, &Field::property) > 0) continue;
      if ((property->editStyle ? property->editStyle->name : "") == editStyle)
        fields.push_back({.offset = offset, .form = property->isScalar ? difference32 : reference, .property = property});
    }
    return fields;
  }

  void addRuns(RecordLayout& layout, std::span<const Run> runs, std::size_t base, const std::string& prefix) const {
    // Fields point to these layouts for the rest of the program.
    static std::deque<RecordLayout> targets;

    for (const Run& run : runs) {
      const std::span<const Run> included(run.included, run.includedCount);
      if (included.empty()) {
        addKeywords(layout, run, base, prefix);
      } else if (run.recordSize == 0) {
        addRuns(layout, included, base + run.offset, prefix + std::string(run.prefix));
      } else {
        const RecordLayout& target = targets.emplace_back(build({run.recordSize, included}, prefix + std::string(run.prefix)));
        layout.fields.push_back({.offset = base + run.offset, .form = run.form, .target = &target});
      }
    }
  }

 private:
  void addKeywords(RecordLayout& layout, const Run& run, std::size_t base, const std::string& prefix) const {
    Field field{.offset = base + run.offset, .form = run.form, .mask = run.firstBit};
    for (std::size_t begin = 0; begin < run.keywords.size();) {
      const std::size_t end = std::min(run.keywords.find(' ', begin), run.keywords.size());
      addField(layout, field, prefix + std::string(run.keywords.substr(begin, end - begin)));
      field.offset += strideOf(run.form);
      field.mask >>= 1;
      begin = end + 1;
    }
  }

  void addField(RecordLayout& layout, Field field, std::string_view text) const {
    const std::string_view keyword = text.substr(0, text.find('='));
    field.isSetting = keyword.starts_with(settingPrefix);
    field.property = field.isSetting ? vantileProperties().find(keyword.substr(settingPrefix.size())) : table_.find(keyword);
    if (!field.property) return;

    if (keyword != text) field.valueIfSet = valueOfWord(*field.property, text.substr(keyword.size() + 1));
    layout.fields.push_back(field);
  }

  const PropertyTable& table_;
};

Layouts buildLayouts() {
  constexpr std::size_t mainSize = 914;
  Layouts all;
  all.settings = LayoutBuilder(vantileProperties()).build({mainSize, settingsRuns});
  all.sparse = LayoutBuilder(sparseProperties()).build({mainSize, sparseRuns});
  all.richText = LayoutBuilder(vantileProperties()).build({58, richTextRuns}, "richtext.");
  all.htmlTable = LayoutBuilder(htmlTableProperties()).build({28, htmlTableRuns});
  all.htmlGen = LayoutBuilder(htmlGenProperties()).build({92, htmlGenRuns});
  all.band = LayoutBuilder(bandProperties(VnBand::detail)).build({64, bandRuns});
  all.group = LayoutBuilder(groupProperties()).build({group_record::breakKeys.firstEntry, groupRuns});
  all.table = LayoutBuilder(tableProperties()).build({table_record::columns.firstEntry, tableRuns});
  all.column = LayoutBuilder(columnProperties()).build({table_record::columns.entrySize, columnEntryRuns});

  all.newerOfGroup.fields = LayoutBuilder(groupProperties()).newerFields(all.group, 0);
  all.newerOfTable.fields = LayoutBuilder(tableProperties()).newerFields(all.table, 0);
  all.newerOfColumn.fields = LayoutBuilder(columnProperties()).newerFields(all.column, 0);
  LayoutBuilder(vantileProperties()).addNewerFields(all.settings);
  LayoutBuilder(htmlTableProperties()).addNewerFields(all.htmlTable);
  LayoutBuilder(htmlGenProperties()).addNewerFields(all.htmlGen);
  LayoutBuilder(bandProperties(VnBand::detail)).addNewerFields(all.band);

  for (std::size_t type = 0; type < objectTypeCount; ++type) {
    const LayoutBuilder builder(propertiesOf(VnObjectType(type)));
    RecordLayout& layout = all.objects.emplace_back(builder.build(objectRecords[type]));
    builder.addRuns(layout, objectHeadRuns, 0, {});
    builder.addNewerFields(layout);
  }

  const LayoutBuilder columnBuilder(propertiesOf(VnObjectType::column));
  const std::size_t columnSize = objectRecords[std::size_t(VnObjectType::column)].size;
  for (const EditStyleRuns& style : editStyleRecords) {
    all.editStyles.push_back({style.kindBit, columnBuilder.build({columnSize, style.runs}, style.prefix)});
    columnBuilder.addNewerFields(all.editStyles.back().layout, style.prefix);
  }
  return all;
}

}  // namespace

const Layouts& layouts() {
  static const Layouts all = buildLayouts();
  return all;
}

RecordLayout fieldsOfEntry(const RecordLayout& newerProperties, std::size_t entry, std::size_t count) {
  RecordLayout layout = newerProperties;
  for (Field& field : layout.fields) field.offset = field.offset * count + entry * newerFieldSize;
  return layout;
}

}  // namespace vn::image
