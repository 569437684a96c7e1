#include "richtext/window/fields/fieldcommands.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "richtext/edit/fields.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/settle.h"

namespace richtext {

bool storeFieldValue(Engine& engine, int id, std::string value) {
  FieldEntry* const entry = findField(*engine.editor.document.fields, id);
  if (!entry) return false;

  entry->value = std::move(value);
  refitField(engine.editor, id);

  // Settling may call the parent, so all windows are fitted before the first one is settled.
  std::vector<std::shared_ptr<Engine>> sharers = allEngines();
  std::erase_if(
      sharers, [&](const auto& other) { return other.get() == &engine || other->editor.document.fields != engine.editor.document.fields; });
  for (const auto& sharer : sharers) refitField(sharer->editor, id);
  for (const auto& sharer : sharers) settle(*sharer);
  return true;
}

int goToNextField(Engine& engine, int options, const FieldIds* ids) {
  const std::optional<Position> place = findNextField(engine.editor, options, ids);
  if (!place) return 0;

  engine.editor.moveCaret(*place, {.takesObject = true});
  revealCaret(engine);
  requestNotification(engine, Notification::caretMoved);
  return fieldRunAt(engine.editor.text(), *place)->type;
}

}  // namespace richtext
