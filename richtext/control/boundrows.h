#pragma once
// The rows that a control shows in its input fields, one at a time. Control::row is the current one. Any call may destroy the window.

#include <string_view>

namespace richtext::control {

class BoundRows {
 public:
  virtual ~BoundRows() = default;

  // Returns the number of rows that have been retrieved so far.
  virtual long count() = 0;

  // Returns whether there is such a row, fetching more of them if they are retrieved as needed.
  virtual bool hasRow(long row) = 0;

  // Brings Control::row within the rows, fetching more of them if they are retrieved as needed, and fills the fields from it.
  virtual void showCurrentRow() = 0;

  // Evaluates the computed fields anew for the current row.
  virtual void recompute() = 0;

  // Forgets the fields of the former document. The new one may use their ids for other fields.
  virtual void documentReplaced() = 0;

  // Gives the fields of a text that was just loaded or inserted their properties and the values of the current row.
  virtual void documentChanged() = 0;

  // Returns the column that a field shows, or 0.
  virtual int columnOf(std::string_view fieldName) = 0;

  // These take the id of a field, and also work while it is being edited. The second returns whether the row gave it this text.
  virtual int columnOfField(int id) = 0;
  virtual bool showsText(int id, std::string_view text) = 0;
};

}  // namespace richtext::control
