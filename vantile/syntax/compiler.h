#pragma once
// The entry points of the definition compiler. A definition is "release 8;" followed by statements of the form name(keyword=value ...).
// The keywords are declared in record/tables; writer.h turns a Vantile back into text.

#include <memory>
#include <string>
#include <string_view>

#include "hostapi/tokenizer.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

struct CompileResult {
  // Null if the text is empty or has a syntax error.
  std::unique_ptr<VnInstance> vantile{};

  // The message for the first error, with its line and column.
  std::string error{};

  // What is wrong at that place, as in "x needs quotes"; empty if the parser cannot tell.
  std::string mistake{};
};

// An expression that does not compile is not an error: its attribute keeps the text and evaluates to a default. ignoredvalues.h finds it.
// `host` supplies the application's functions; it may be null, and must outlive the Vantile.
CompileResult compileSyntax(std::string_view text, const vm::HostReference& host = {});

// Parses one object statement such as "text(...)" and adds the object to a complete Vantile. Returns null, and changes nothing, if the
// statement is invalid or another object has the same name.
VnObject* createObject(VnInstance& vantile, Tokenizer& tokens);

// Parses "(type=long name=a ...)" and appends the column to the Vantile's table, which must exist and have no rows. Returns false, and
// changes nothing, if the text is invalid, the table is full, or another column has the same name.
bool createTableColumn(VnInstance& vantile, Tokenizer& tokens);

}  // namespace vn
