#include "richtext/window/lifecycle.h"

#include <memory>
#include <utility>

#include "platform/window/cursor.h"
#include "richtext/widgets/widgets.h"
#include "richtext/window/dispatch/windowproc.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/files/converter.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/pagination.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/scrollbars.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/snapshots.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

bool registerEngineClass() {
  registerWidgets();
  registerConverter();
  platform::registerClass({.name = engineClass,
                           .style = platform::CS_DBLCLKS,
                           .proc = engineWindowProc,
                           .cursor = platform::IDC_NONE,
                           .background = platform::whiteBrush});
  platform::registerClass({.name = overlayClass,
                           .style = platform::CS_DBLCLKS,
                           .proc = overlayWindowProc,
                           .cursor = platform::IDC_IBEAM,
                           .background = platform::ltGrayBrush});
  return true;
}

[[maybe_unused]] const bool engineClassRegistered = registerEngineClass();

void startNewDocument(Engine& engine) {
  if (!endFieldEdit(engine)) return;

  const platform::WaitCursor waiting;
  setUpDocument(engine);
}

void destroyEngine(Engine& engine) {
  if (!fieldStatusText(engine.editor).empty()) notifyStatus(engine, "");
  removeEngine(engine.window);
}

Param closeWindow(Engine& engine) {
  closePreview(engine);
  return platform::defWindowProc(engine.window, platform::WM_CLOSE, 0, 0);
}

const MessageTable lifecycleMessages{
    on(msg::newDocument, Guard::none, Reach::own, startNewDocument),
    on(Request<>{platform::WM_NCDESTROY}, Guard::none, Reach::own, destroyEngine),
    on(Request<Param>{platform::WM_CLOSE}, Guard::none, Reach::own, closeWindow),
    on(Request<void, bool>{platform::WM_ENDSESSION}, Guard::none, Reach::routedPane,
       [](Engine& engine, bool ends) { engine.usable &= !ends; }),
};

}  // namespace

void createEngine(Window window, unsigned style) {
  Options options;
  if (style & overlayEditor) options.markCharacter = ' ';

  const auto engine = std::make_shared<Engine>(window, style, options);
  addEngine(engine);

  // Nothing is shown or reported before the document is set up.
  engine->redraws = false;
  runAndSettle(*engine, [&] {
    attachPrinter(*engine);
    setUpScrollBars(*engine);
    if (engine->hasStyle(hasPanes)) createPanes(*engine);
    setUpDocument(*engine);
    return 0;
  });
}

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

  for (const Notification notification : {Notification::faceChanged, Notification::formatChanged}) mention(engine, notification);
  resumeNotifications(engine);
  settleFormat(engine);
  notify(engine, Notification::documentSetUp);
  notify(engine, Notification::documentLoaded);
  mention(engine, Notification::tabsChanged);
  mention(engine, Notification::caretMoved);
}

}  // namespace richtext
