#include "richtext/window/files/newdocument.h"

#include <memory>
#include <utility>

#include "platform/window/cursor.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/pagination.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/snapshots.h"

namespace richtext {
namespace {

void copySettings(const Engine& host, Engine& pane) {
  Editor& editor = pane.editor;
  editor.options = host.editor.options;
  editor.document.tables.page = host.editor.document.tables.page;
  editor.document.fields = host.editor.document.fields;
  editor.refit();
  send(pane.window, msg::setOrigin, false, {host.view.origin.x, host.view.origin.y});
}

// Empties the panes and gives them the settings and the field table of their host. Without panes it does nothing.
void resetPanes(Engine& host) {
  resetSplit(host);

  for (const Window window : {host.panes.header, host.panes.footer}) {
    const std::shared_ptr<Engine> pane = engineOf(window);
    if (!pane) continue;

    runAndSettle(*pane, [&] {
      if (pane->editsField) send(window, msg::keyDown, platform::VK_ESCAPE);
      pane->editor.reset(newDocument(pane->editor.options, newTables(host.editor.document.tables.page.printer)));
      setUpDocument(*pane);
      copySettings(host, *pane);
      return 0;
    });
  }
}

void startNewDocument(Engine& engine) {
  if (!endFieldEdit(engine)) return;

  const platform::WaitCursor waiting;
  setUpDocument(engine);
}

const MessageTable newDocumentMessages{
    on(msg::newDocument, Guard::none, Reach::own, startNewDocument),
};

}  // namespace

void setUpDocument(Engine& engine) {
  endSplit(engine);
  notify(engine, Notification::pageResets);

  Editor& editor = engine.editor;
  const PageSetup& page = editor.document.tables.page;
  const ParagraphFormat& atCaret = editor.caretLine().paragraph->format;
  editor.options.wraps = true;
  editor.options.overwrites = false;
  editor.options.showsFieldNames = false;
  editor.options.fieldColor = Options().fieldColor;
  Document document = newDocument(editor.options, newTables(page.printer, page.unitsPerInch), {atCaret.alignment, atCaret.spacing});

  // A header or a footer goes on sharing the field table of the body.
  if (fieldOwnerOf(engine) != engine.window) document.fields = editor.document.fields;
  editor.reset(std::move(document));
  engine.usable = true;
  engine.redraws = true;
  engine.view.top = 0;
  engine.view.left = 0;
  dropViewSnapshots(engine);
  resetPagination(engine);
  resetPaperLayout(engine);
  resetPanes(engine);

  for (const Notification notification : {Notification::faceChanged, Notification::formatChanged})
    requestNotification(engine, notification);
  resumeNotifications(engine);
  settleFormat(engine);
  notify(engine, Notification::documentSetUp);
  notify(engine, Notification::documentLoaded);
  requestNotification(engine, Notification::tabsChanged);
  requestNotification(engine, Notification::caretMoved);
}

void createHiddenPanes(Engine& host) {
  if (host.panes.header) return;

  createPanes(host);
  resetPanes(host);
}

}  // namespace richtext
