#pragma once
// The input fields of a document, by name. The engine's table is the only one that knows their ids, and it is asked each time. It holds
// the names in upper case between braces; here they are passed in any case and without braces, and are returned in lower case.

#include <optional>
#include <string>
#include <string_view>

#include "richtext/protocol.h"

namespace richtext::control {

class Fields {
 public:
  enum class Location { first, last, next, previous };

  explicit Fields(Window engine) : engine_(engine) {}

  // Lists the table, which may also hold fields that are not in the text.
  FieldIds ids() const;

  std::optional<int> find(std::string_view name) const;

  // Returns the id of a name, and adds the name to the table if it is new. Returns 0 for an empty name or if the engine refuses.
  int idOf(std::string_view name) const;

  // These return an empty text for an unknown id.
  std::string nameOf(int id) const;
  std::string valueOf(int id) const;

  // These return the id and the name of the field at the caret.
  std::optional<int> idAtCaret() const;
  std::optional<std::string> atCaret() const;

  // Returns an empty text for an unknown name.
  std::string value(std::string_view name) const;

  // Returns false for an unknown name, and for a value of 16000 bytes or more.
  bool setValue(std::string_view name, const std::string& value) const;

  // Gives all fields with this id FieldFlag bits and, with fixedWidth, a width. It reaches all panes, and leaves the route as it is.
  void setLook(int id, int flags, int width) const;

  // Tells the document which fields rows fill.
  void setRowFields(const FieldNames& names) const;

  // Inserts a field with FieldFlag bits at the caret.
  bool insert(std::string_view name, int flags) const;

  // Moves the caret to a field with this name, or with nullopt to any field, and returns whether there is one. The search wraps around.
  bool locate(Location where, std::optional<std::string_view> name) const;

  bool deleteAtCaret() const;

  // Deletes all fields with this name from the active pane. Returns false for an unknown name.
  bool deleteAll(std::string_view name) const;

 private:
  Window engine_;
};

}  // namespace richtext::control
