#pragma once
// Shows the rows of a Vantile in the input fields that are named after its columns and computed fields. If the control is that Vantile's
// own window, the values are formatted and the fields look as the definition says. A control that only shares the rows shows plain texts.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "richtext/control/boundrows.h"
#include "richtext/control/control.h"

namespace richtext::control {

class SourceRows : public BoundRows {
 public:
  SourceRows(Control& control, Window source) : control_(control), source_(source) {}

  long count() override;
  bool hasRow(long row) override;
  void showCurrentRow() override;
  void recompute() override;
  void documentReplaced() override { shown_.clear(); }
  void documentChanged() override;
  int columnOf(std::string_view fieldName) override;
  int columnOfField(int id) override;
  bool showsText(int id, std::string_view text) override;

  // Reads the names of the columns anew, and gives every column and computed field a name in the document and its look.
  void bind();

  // A row keeps its id while others are inserted, deleted or sorted. Both return 0 or less for a row that does not exist.
  long idOf(long row);
  long rowWithId(long id);

  // Returns the names of the fields that nothing in the rows fills.
  std::vector<std::string> unknownFields() const;

  // Shows a row that has just been inserted: only the columns with an initial value have one.
  void showNewRow();

 private:
  struct Look {
    int flags = 0;
    int width = 0;
    bool operator==(const Look&) const = default;
  };

  // What is known of a field by its id. The engine does not give out names and values while a field is being edited.
  struct ShownField {
    int column = 0;
    std::string text{};
  };

  struct ShownText {
    std::string text{};
    Color color = 0;
    bool isNumberOrDate = false;
  };

  // The names are in capitals, which are equal if two names mean the same field. They are converted once, not at each comparison.
  template <class Value>
  using ByName = std::map<std::string, Value, std::less<>>;

  bool isOwnVantile() const { return source_ == control_.window; }
  void bringRowIntoRange();
  void readFieldIds();
  void applyLook(const RtcEntryInfo& entry);
  ByName<std::string> applyColumnEntries();
  void clearUnboundFields();
  void nameRowFields();
  void fillColumns();
  void fillComputes();
  ShownText textOfItem(const std::string& format, int column) const;
  void fill(const std::string& name, const ShownText& shown);
  void whileFilling(const std::function<void()>& work);

  Control& control_;
  const Window source_;
  ByName<int> columns_;
  ByName<int> ids_;
  ByName<Look> looks_;
  std::map<int, ShownField> shown_;
  bool isFilling_ = false;
};

// Call this when the rows have changed and another one is shown. If the caret is at a field, the user has chosen that of the former row, so
// what they type next is refused.
void refuseKeysForFormerRow(Control& control);

// Binds the control to the rows of a Vantile, and shows the first. Returns `succeeded`, or `failed` if the window holds no Vantile.
int bindRows(Control& control, Window source);

// Returns the rows of the control's own Vantile, to which it is bound first if necessary. Returns null for any other control.
std::shared_ptr<SourceRows> ownRowsOf(Control& control);

}  // namespace richtext::control
