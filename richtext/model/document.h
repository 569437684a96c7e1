#pragma once
// A document is a text and the tables to which the text refers. newDocument (layout/fit.h) makes an empty one.

#include <memory>
#include <string>
#include <string_view>

#include "richtext/model/colors.h"
#include "richtext/model/fields.h"
#include "richtext/model/fonts.h"
#include "richtext/model/options.h"
#include "richtext/model/page.h"
#include "richtext/model/text.h"

namespace richtext {

struct Tables {
  FontTable fonts{};
  ColorTable colors{};
  PageSetup page{};
  DocumentInfo info{};

  // These return entry 0 for an index that the table lacks.
  const FontEntry& fontOf(CharFormat format) const { return fonts[format.font < fonts.size() ? format.font : 0]; }
  Color colorOf(CharFormat format) const { return colors[format.color < colors.size() ? format.color : 0]; }
};

// Returns the tables of a new document: the default font and colors, the printable area as its page, and the time of its creation.
Tables newTables(const PrinterPage& printer = defaultPrinterPage(), int unitsPerInch = metricUnitsPerInch);

struct Document {
  Tables tables{};

  // It is never null. The header and the footer share the table of the body.
  std::shared_ptr<FieldTable> fields = std::make_shared<FieldTable>();

  Text text{};
};

// Returns the text that a field's run stands for: its value, or its own text if it does not show a value. For any other run it is empty.
std::string_view textOfField(const Document& document, const Run& run);

// Returns a range as plain text. A paragraph end or line break becomes CR LF, a field its text, and other objects are left out. A form feed
// follows a line with a page break if the range holds the whole line.
std::string plainText(const Document& document, Range range);
std::string plainText(const Document& document);

// Returns whether a window with these options shows a field.
bool isFieldShown(const Options& options, const Field& field);

// Returns in UTF-8 what such a window shows of a range as plain text: without its hidden lines and invisible fields.
std::string shownPlainText(const Document& document, const Options& options, Range range);

}  // namespace richtext
