#include "richtext/control/fields.h"

#include <algorithm>
#include <cstddef>

#include "mbcs/mbcs.h"
#include "richtext/control/panes.h"
#include "richtext/model/fields.h"

namespace richtext::control {
namespace {

constexpr std::size_t maxValueLength = 15999;

enum class FieldText { value, name };

std::string copyFieldText(Window engine, int id, FieldText which) {
  const char* const locked = send(engine, msg::lockFieldText, id, which == FieldText::name);
  if (!locked) return {};

  std::string text = locked;
  send(engine, msg::unlockFieldText);
  return text;
}

std::string bracedName(std::string_view name) { return "{" + mbcs::upper(name) + "}"; }

}  // namespace

FieldIds Fields::ids() const {
  FieldIds ids;
  const int count = send(engine_, msg::fieldCount);
  for (int index = 1; index <= count; index++) ids.push_back(send(engine_, msg::fieldIdAt, index));
  return ids;
}

std::optional<int> Fields::find(std::string_view name) const {
  if (name.empty()) return std::nullopt;

  for (const int id : ids()) {
    if (isSameFieldName(nameOf(id), name)) return id;
  }
  return std::nullopt;
}

int Fields::idOf(std::string_view name) const {
  if (name.empty()) return 0;
  if (const std::optional<int> known = find(name)) return *known;

  int id = firstFieldId;
  for (const int used : ids()) id = std::max(id, used + 1);
  return send(engine_, msg::nameField, id, bracedName(name).c_str()) ? id : 0;
}

std::string Fields::nameOf(int id) const {
  const std::string name = mbcs::lower(copyFieldText(engine_, id, FieldText::name));
  return name.starts_with('{') && name.ends_with('}') ? name.substr(1, name.size() - 2) : name;
}

std::string Fields::valueOf(int id) const { return copyFieldText(engine_, id, FieldText::value); }

std::optional<int> Fields::idAtCaret() const {
  const int runType = send(engine_, msg::runType);
  return runType >= firstFieldId ? std::optional(runType) : std::nullopt;
}

std::optional<std::string> Fields::atCaret() const {
  const std::optional<int> id = idAtCaret();
  return id ? std::optional(nameOf(*id)) : std::nullopt;
}

std::string Fields::value(std::string_view name) const {
  const std::optional<int> id = find(name);
  return id ? valueOf(*id) : std::string();
}

bool Fields::setValue(std::string_view name, const std::string& value) const {
  const std::optional<int> id = find(name);
  return id && value.size() <= maxValueLength && send(engine_, msg::setFieldValue, *id, value.c_str());
}

void Fields::setLook(int id, int flags, int width) const {
  const FieldIds ids{id};
  for (const Pane pane : {Pane::header, Pane::footer, Pane::body}) {
    const Routed routed(engine_, pane);
    send(engine_, msg::assignFlagsOf, flags, &ids);
    if (flags & fixedWidth) send(engine_, msg::setWidthOf, width, &ids);
  }
}

void Fields::setRowFields(const FieldNames& names) const {
  FieldNames braced;
  for (const std::string& name : names) braced.push_back(bracedName(name));
  send(engine_, msg::setRowFields, &braced);
}

bool Fields::insert(std::string_view name, int flags) const {
  const std::string braced = bracedName(name);
  const NewField field{.id = idOf(name), .flags = flags, .name = braced.c_str()};
  return field.id && send(engine_, msg::insertField, &field);
}

bool Fields::locate(Location where, std::optional<std::string_view> name) const {
  const std::optional<int> id = name ? find(*name) : std::nullopt;
  if (where == Location::first) send(engine_, msg::goToStart);
  if (where == Location::last) send(engine_, msg::goToEnd);
  if (name && !id) return false;

  // The engine's search would pass over a field at the very start or end of the text.
  const std::optional<int> held = idAtCaret();
  if ((where == Location::first || where == Location::last) && held && (!id || held == id)) return true;

  const FieldIds wanted{id.value_or(0)};
  const bool goesForward = where == Location::first || where == Location::next;
  return send(engine_, msg::locateField, goesForward ? int(forward) : 0, id ? &wanted : nullptr) != 0;
}

bool Fields::deleteAtCaret() const { return send(engine_, msg::deleteField, 0); }

bool Fields::deleteAll(std::string_view name) const {
  if (!find(name)) return false;

  send(engine_, msg::editsAsOneStep, true);
  while (locate(Location::first, name) && deleteAtCaret()) continue;
  send(engine_, msg::editsAsOneStep, false);
  return true;
}

}  // namespace richtext::control
