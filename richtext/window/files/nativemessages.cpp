// The messages for native documents, in files and in memory.
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "platform/window/cursor.h"
#include "richtext/formats/svd/native.h"
#include "richtext/window/files/files.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"

namespace richtext {
namespace {

struct SavedSize {
  int bytes = 0;
};

DocumentReader nativeReader(int options) {
  return [options](std::string_view bytes, Target target, const ProgressCallback& progress) {
    return readNative(bytes, options, std::move(target), progress);
  };
}

// A document with fields cannot be appended, because the ids of its fields may be those of others in the file.
SaveFormat nativeFormat(const Engine& engine, int mode, int options) {
  const auto write = [=, &engine](Source source) -> std::optional<std::string> {
    if (isAppending(mode) && !source.body.fields->empty()) return std::nullopt;
    if (options & selectedLinesOnly) source.range = engine.editor.selection().range();
    return writeNative(source, options);
  };
  return {.write = write, .includesPanes = true, .canAppend = true, .trailer = nativeEndRecord};
}

bool saveNativeFile(Engine& engine, const char* name, int mode, int options) {
  if (!saveDocument(engine, name, mode, nativeFormat(engine, mode, options))) return false;

  engine.state.get<SavedSize>().bytes = 0;
  return true;
}

bool saveNativeBlock(Engine& engine, std::string* block) {
  if (!saveDocument(engine, block, nativeFormat(engine, createFile, 0))) return false;

  engine.state.get<SavedSize>().bytes = int(block->size());
  return true;
}

bool loadFieldValuesFrom(Engine& engine, int options, const char* name) {
  const platform::WaitCursor waiting;
  const DocumentInput input = fileInput(name);
  ReadResult result = ReadError::unreadable;
  Target target = targetOf(engine, /*inserts=*/false);
  target.fields = *engine.editor.document.fields;
  if (input.bytes) result = readNative(*input.bytes, options | readsOnlyFields, std::move(target), [](int) {});

  requestNotification(engine, Notification::caretMoved);
  if (const ReadError* const error = std::get_if<ReadError>(&result)) {
    notify(engine, Notification(*error));
    return false;
  }
  replaceFieldTable(engine, std::move(std::get<Reading>(result).fields));
  return true;
}

const MessageTable nativeFileMessages{
    on(msg::openNative, Guard::none, Reach::own,
       [](Engine& engine, int options, const char* name) { return openDocument(engine, fileInput(name), nativeReader(options)); }),
    on(msg::openBlock, Guard::none, Reach::own,
       [](Engine& engine, const std::string* block) { return openDocument(engine, blockInput(block), nativeReader(0)); }),
    on(msg::insertNativeFile, Guard::none, Reach::routedPane,
       [](Engine& engine, int options, const char* name) { return insertDocument(engine, fileInput(name), nativeReader(options)); }),
    on(msg::insertNativeBlock, Guard::none, Reach::routedPane,
       [](Engine& engine, const std::string* block) { return insertDocument(engine, blockInput(block), nativeReader(0)); }),
    on(msg::loadFieldValues, Guard::none, Reach::own, loadFieldValuesFrom),

    on(msg::saveNative, Guard::none, Reach::own,
       [](Engine& engine, int mode, const char* name) { return saveNativeFile(engine, name, mode, 0); }),
    on(msg::saveNativeWithOptions, Guard::none, Reach::own,
       [](Engine& engine, int options, const char* name) { return saveNativeFile(engine, name, createFile, options); }),
    on(msg::saveBlock, Guard::none, Reach::own, saveNativeBlock),
    on(msg::savedSize, Guard::none, Reach::own, [](Engine& engine) { return engine.state.get<SavedSize>().bytes; }),
};

}  // namespace
}  // namespace richtext
