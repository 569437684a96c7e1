#pragma once
// Writes the tags of a page. Attributes are written only if they are given, and each function says in its name which tag it writes.
// According to the Styling, an element also gets a style class, a position and a size.
//
// `events` and `attributes` are texts such as " onClick=\"...\"" that are inserted as they are, and a `label` is a result of labelText().
// All other texts are escaped here.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/html/element.h"
#include "vantile/html/settings.h"
#include "vantile/html/styles.h"

namespace vn::html {

struct TableAttributes {
  bool hasBorder = false;
  int borderWidth = -1;
  bool noWrap = false;
  int cellSpacing = -1;
  int cellPadding = -1;
  int width = -1;
};

struct CellAttributes {
  int columns = 1;
  int rows = 1;
  int width = 0;
  std::string_view attributes{};
};

// A text input, password input or text area. Sizes of 0 are left out.
struct InputAttributes {
  std::string_view name;
  std::string_view value;
  int size = 0;
  int maxLength = 0;
  std::string_view events{};
  std::string_view attributes{};
};

// A check box or radio button. Without a tab index it is read-only.
struct MarkAttributes {
  std::string_view name;
  std::string_view value;
  bool isChecked = false;
  std::optional<int> tabIndex{};
  bool isReadOnly = false;
  std::string_view events{};
  std::string_view attributes{};
};

class Markup {
 public:
  Markup(const VnInstance& vantile, const Settings& settings);

  void beginTable(const TableAttributes& attributes, const Element* element = nullptr);
  void endTable();
  void beginRow(const Element* element = nullptr, std::string_view events = {});
  void endRow();
  void beginCell(const CellAttributes& attributes = {}, const Element* element = nullptr);
  void endCell();
  void beginHeadingCell(const CellAttributes& attributes = {}, const Element* element = nullptr);
  void endHeadingCell();

  void beginSpan(std::string_view events = {}, const Element* element = nullptr, std::string_view attributes = {});
  void endSpan();

  // A layer of Netscape Navigator. An empty color is left out.
  void beginLayer(std::string_view backColor);

  void beginForm(std::string_view name, std::string_view method, std::string_view action, std::string_view attributes = {});
  void endForm();
  void hiddenInput(std::string_view name, std::string_view value);

  // Without a `source`, the script follows up to endScript().
  void beginScript(std::string_view source = {});
  void endScript();

  void beginLink(std::string_view name, std::string_view address, std::string_view target = {}, std::string_view attributes = {});
  void endLink();

  void lineBreak();

  void text(std::string_view text);

  // Appends text that is markup or script already.
  void raw(std::string_view markup);
  void newLine();

  // The text written so far. The view is valid until more is written.
  std::string_view written() const { return text_; }

  // The controls of controls.h.
  void picture(std::string_view source, std::optional<int> width, std::optional<int> height, const Element* element);
  void textInput(const InputAttributes& input, const Element& element);
  void passwordInput(const InputAttributes& input, const Element& element);
  void textArea(const InputAttributes& input, const Element& element, bool wraps);
  void checkBox(const MarkAttributes& mark);
  void radioButton(const MarkAttributes& mark);
  void beginSelect(std::string_view name, std::string_view events, const Element& element, std::string_view attributes);
  void endSelect();
  void option(std::string_view value, bool isSelected);
  void button(std::string_view name, std::string_view label, std::string_view events, const Element& element);
  void submitButton(std::string_view name, std::string_view label, const Element& element);
  void pictureButton(std::string_view name, std::string_view source, std::string_view label, std::string_view events,
                     const Element& element);

  // Allocates the memory for a page that will be `factor` times as long as the text written so far. Without this, a long page is copied
  // again and again as it grows.
  void reserveTotal(double factor);

  // Returns the style block and everything written so far. The object must not be used afterwards.
  std::string finish();

 private:
  enum class Use { display, control };

  // Appends an attribute with a text or with a number. `prefix` begins with a blank and ends with the equals sign.
  void attribute(std::string_view prefix, std::string_view value);
  void attribute(std::string_view prefix, long value);
  void labelAttribute(std::string_view prefix, std::string_view label);

  // Appends the class and position of an element.
  void style(const Element* element, Use use);
  void controlStyle(const Element& element);

  void cell(std::string_view tag, std::string_view alignment, const CellAttributes& attributes, const Element* element);
  void input(std::string_view type, const InputAttributes& attributes, const Element& element);
  void mark(std::string_view type, const MarkAttributes& attributes);
  void labelledButton(std::string_view type, std::string_view name, std::string_view label, std::string_view events,
                      const Element& element);
  void mozillaPictureButton(std::string_view name, std::string_view source, std::string_view label, std::string_view events,
                            const Element& element);

  const Settings& settings_;
  std::string text_;
  Styles styles_;
};

}  // namespace vn::html
