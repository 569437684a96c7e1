// Saving; see files.h.
#include <memory>
#include <utility>
#include <vector>

#include "platform/files/file.h"
#include "platform/window/cursor.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/files/files.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

const Document* documentOfPane(Window pane) {
  const std::shared_ptr<Engine> engine = engineOf(pane);
  return engine ? &engine->editor.document : nullptr;
}

std::vector<std::shared_ptr<Engine>> enginesToSave(const Engine& engine, const SaveFormat& format) {
  std::vector<std::shared_ptr<Engine>> engines{engineOf(engine.window)};
  if (format.includesPanes) engines.insert(engines.end(), {engineOf(engine.panes.header), engineOf(engine.panes.footer)});
  std::erase(engines, nullptr);
  return engines;
}

bool writeToFile(const char* name, int mode, const SaveFormat& format, std::string_view bytes) {
  platform::FileWriter file(name);
  if (format.canAppend && isAppending(mode)) {
    std::optional<std::string> former = platform::readFile(name);
    if (!former) return false;

    if (former->ends_with(format.trailer)) former->resize(former->size() - format.trailer.size());
    file.write(*former);
  }
  return file.write(bytes) && file.commit();
}

std::optional<std::string> writeWithOwnPages(Engine& engine, const SaveFormat& format) {
  const DocumentPages pages(engine);
  return format.write(sourceOf(engine));
}

// The parent is not notified between writing the document and clearing its modified flag, so that no edit can be lost.
bool writeAndStore(Engine& engine, const SaveFormat& format, const std::function<bool(std::string)>& store) {
  const std::vector<std::shared_ptr<Engine>> engines = enginesToSave(engine, format);
  for (const std::shared_ptr<Engine>& saved : engines) {
    DocumentInfo& info = saved->editor.document.tables.info;
    info.items[DocumentInfo::saved] = timeStamp();
    info.version = engineVersion;
  }

  std::optional<std::string> bytes = writeWithOwnPages(engine, format);
  const bool isStored = bytes && store(std::move(*bytes));
  for (const std::shared_ptr<Engine>& saved : engines) {
    saved->editor.document.tables.info.revision++;
    if (!isStored) continue;

    saved->editor.modified = false;
    acceptModified(*saved);
  }
  return isStored;
}

bool saveWithProgress(Engine& engine, const SaveFormat& format, const std::function<bool(std::string)>& store) {
  bool isSaved = false;
  {
    const platform::WaitCursor waiting;
    Progress progress(engine, Label::save);
    isSaved = engine.isAlive() && writeAndStore(engine, format, store);
    if (isSaved) progress.update(100);
  }
  if (!isSaved) notify(engine, Notification::writeError);
  return isSaved;
}

}  // namespace

bool isAppending(int mode) {
  constexpr int sharingBits = 0xF0;
  return (mode & ~sharingBits) == appendToFile;
}

Source sourceOf(const Engine& engine) {
  return {engine.editor.document, documentOfPane(engine.panes.header), documentOfPane(engine.panes.footer)};
}

bool saveDocument(Engine& engine, const char* name, int mode, const SaveFormat& format) {
  if (!endFieldEdit(engine) || engine.editsField) return false;
  if (name && platform::fileVersion(name) && notify(engine, Notification::overwrite) != 0) return false;

  return saveWithProgress(engine, format, [&](const std::string& bytes) { return name && writeToFile(name, mode, format, bytes); });
}

bool saveDocument(Engine& engine, std::string* block, const SaveFormat& format) {
  if (!endFieldEdit(engine) || engine.editsField) return false;

  return saveWithProgress(engine, format, [&](std::string bytes) {
    if (block) *block = std::move(bytes);
    return block != nullptr;
  });
}

}  // namespace richtext
