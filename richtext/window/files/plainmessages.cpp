// The messages for plain text files. Those for OEM text read and write the same bytes as the others.
#include "richtext/formats/plain.h"
#include "richtext/window/files/files.h"
#include "richtext/window/messagetable.h"

namespace richtext {
namespace {

bool openPlainFile(Engine& engine, const char* name) { return openDocument(engine, fileInput(name), readPlain); }
bool insertPlainFile(Engine& engine, const char* name) { return insertDocument(engine, fileInput(name), readPlain); }

bool savePlainFile(Engine& engine, int mode, const char* name) {
  return saveDocument(engine, name, mode, {.write = writePlain, .canAppend = true});
}

const MessageTable plainFileMessages{
    on(msg::openText, Guard::none, Reach::own, openPlainFile),
    on(msg::openOemText, Guard::none, Reach::own, openPlainFile),
    on(msg::insertTextFile, Guard::none, Reach::routedPane, insertPlainFile),
    on(msg::insertOemTextFile, Guard::none, Reach::routedPane, insertPlainFile),
    on(msg::saveText, Guard::none, Reach::own, savePlainFile),
    on(msg::saveOemText, Guard::none, Reach::own, savePlainFile),
};

}  // namespace
}  // namespace richtext
