#include "richtext/window/printing/preview.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <utility>

#include "platform/window/cursor.h"
#include "richtext/edit/moves.h"
#include "richtext/layout/pages.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/printing/pagerects.h"
#include "richtext/window/printing/pagination.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/printing/previewpanel.h"
#include "richtext/window/printing/print.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

constexpr const char* previewClass = "KQ80Preview";
constexpr const char* previewPageClass = "KQ80PreviewMonitor";

// The messages of the preview's window, besides updatePreviewMessage.
enum PreviewMessage : unsigned { focusPageNumber = WM_USER, repaintPage };

// The free space around the page, on both sides together, and the smallest extent of the page.
constexpr int pagePadding = 10;
constexpr int minPageExtent = 10;

// The free space on each side of the panel.
constexpr int panelPadding = 8;

// Everything that decides what the page and the panel show.
struct PreviewContent {
  std::array<long, 3> textVersions{};
  int page = 0;
  Rect textArea{};
  Pair paper{};

  bool operator==(const PreviewContent&) const = default;
};

struct PreviewState {
  PreviewRequest request{};
  Window panel{};
  Window page{};
  std::optional<PreviewContent> shown{};
  std::unique_ptr<PaperLayout> layout{};
};

PreviewState& previewStateOf(Engine& engine) { return engine.state.get<PreviewState>(); }

long textVersionOf(Window window) {
  const std::shared_ptr<Engine> engine = engineOf(window);
  return engine ? engine->editor.text().version() : 0;
}

PreviewContent previewContentOf(Engine& engine) {
  const Panes panes = panesOrOwn(engine, previewStateOf(engine).request.panes);
  const PageSetup& page = engine.editor.document.tables.page;
  return {{engine.editor.text().version(), textVersionOf(panes.header), textVersionOf(panes.footer)},
          currentPage(engine),
          textAreaOnSheet(page),
          paperSizeOf(page)};
}

Size sheetSizeOf(const Engine& engine) {
  const Device& device = engine.editor.document.tables.page.printer.device;
  return {device.physicalWidth, device.physicalHeight};
}

// Returns the width of the strip at the left edge of the preview in which the panel lies.
int panelStripWidth(const PreviewState& state) {
  return state.panel.isWindow() ? state.panel.getWindowRect().width() + 2 * panelPadding : 0;
}

// The page is as large as the room beside the panel allows, and centered in the window if it can be.
void arrangePreview(Engine& engine) {
  const PreviewState& state = previewStateOf(engine);
  const Rect client = engine.preview.getClientRect();
  const int panelWidth = panelStripWidth(state);
  state.panel.setWindowPos(panelPadding, panelPadding, 0, 0, SWP_NOSIZE | SWP_NOZORDER);

  const Size sheet = sheetSizeOf(engine);
  int height = std::max(client.height() - pagePadding, minPageExtent);
  int width = sheet.cx * height / sheet.cy;
  if (const int room = client.width() - panelWidth - pagePadding; width > room) {
    width = std::max(room, minPageExtent);
    height = sheet.cy * width / sheet.cx;
  }
  state.page.moveWindow(std::max(panelWidth + pagePadding / 2, (client.width() - width) / 2), (client.height() - height) / 2, width,
                        height);
}

// Has the page repainted if the document, the page setup or the caret's page differs from what it shows.
void updatePreview(Engine& engine) {
  // What the parent changes while the page is painted, such as a page number in the footer, belongs to that very page.
  const PreviewState& state = previewStateOf(engine);
  if (engine.previewDc || state.shown == previewContentOf(engine)) return;

  arrangePreview(engine);
  state.page.invalidateRect();
}

// ---- Painting the page

void drawCaretPage(Engine& engine, Dc& dc, Size size) {
  // The renderer may close the preview, which discards the request.
  const PreviewRequest preview = previewStateOf(engine).request;
  Editor& editor = engine.editor;
  reserveRoomForPanes(engine, panesOrOwn(engine, preview.panes));
  completePagination(engine);

  const int page = currentPage(engine);
  editor.moveCaret(LinePosition{0, firstLineOfPage(editor.text(), page)});
  showPageOfLine(engine, page);

  const auto saved = dc.saveDC();
  dc.setMapping({.windowExt = sheetSizeOf(engine), .viewportExt = size});
  const PrintRequest request{
      .dc = &dc, .body = textAreaOnSheet(editor.document.tables.page), .panes = preview.panes, .firstPage = page + 1, .lastPage = page + 1};
  if (preview.render) {
    preview.render(engine.window, request);
  } else {
    printPages(engine, request);
  }
}

void paintPreviewPage(Engine& engine, Window window, Dc& dc) {
  const WaitCursor waiting;
  PreviewState& state = previewStateOf(engine);
  const Rect client = window.getClientRect();

  Dc* const outerDc = std::exchange(engine.previewDc, &dc);
  drawCaretPage(engine, dc, {client.width(), client.height()});
  engine.previewDc = outerDc;

  // A mere repaint must not overwrite what the user is typing into the panel.
  const PreviewContent content = previewContentOf(engine);
  if (std::exchange(state.shown, content) != content) fillPreviewPanel(state.panel, engine);
}

// ---- Opening and closing

void createPreviewChildren(Engine& engine) {
  PreviewState& state = previewStateOf(engine);
  state.panel = createPreviewPanel(engine.preview);
  state.page = createWindow({.className = previewPageClass, .style = WS_CHILD | WS_VISIBLE | WS_BORDER, .parent = engine.preview});
  fillPreviewPanel(state.panel, engine);
  arrangePreview(engine);
  engine.preview.invalidateRect();
  engine.preview.postMessage(focusPageNumber);
}

bool enterPreview(Engine& engine, const PreviewRequest& request) {
  if (engine.isSplit) send(engine.window, msg::split, false);

  // The parent may have split the window again, or opened the preview itself.
  if (engine.isSplit || engine.preview) return false;

  const Rect client = engine.window.getClientRect();
  engine.preview = createWindow({.className = previewClass,
                                 .style = WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN,
                                 .width = client.width(),
                                 .height = client.height(),
                                 .parent = engine.window});
  if (!engine.preview) return false;

  previewStateOf(engine).layout = std::make_unique<PaperLayout>(engine);
  previewStateOf(engine).request = request;
  previewStateOf(engine).shown.reset();
  beginBatch(engine);
  updateCaret(engine);
  if (engine.editor.document.tables.page.printer.hasPrinter()) createPreviewChildren(engine);
  updateWindowFrame(engine);

  // What is typed before the preview has been painted must not enter the text behind it.
  engine.preview.setFocus();
  return true;
}

void leavePreview(Engine& engine) {
  previewStateOf(engine).request = {};
  const Window preview = std::exchange(engine.preview, {});
  previewStateOf(engine).layout.reset();
  updateWindowFrame(engine);

  moveToLineStart(engine.editor, MoveMode::move);
  revealCaret(engine);
  endBatch(engine);

  // The parent hears of the focus that the preview gives back, and may then open a field edit, so this comes last.
  preview.destroyWindow();
  engine.window.setFocus();
}

bool togglePreview(Engine& engine, const PreviewRequest* request) {
  if (!endFieldEdit(engine)) return false;
  engine.editor.dropSelection();
  if (!engine.preview) return enterPreview(engine, request ? *request : PreviewRequest{});

  leavePreview(engine);
  return true;
}

Dc* printingDcOf(Engine& engine) { return engine.previewDc ? engine.previewDc : printerDcOf(engine).get(); }

const MessageTable previewMessages{
    on(msg::togglePreview, Guard::none, Reach::own, [](Engine& engine) { return togglePreview(engine, nullptr); }),
    on(msg::togglePreviewWith, Guard::none, Reach::own, togglePreview),
    on(msg::isPreviewing, Guard::none, Reach::own, [](Engine& engine) { return bool(engine.preview); }),
    on(msg::printerDc, Guard::none, Reach::own, printingDcOf),
};

bool registerPreviewClasses() {
  registerClass({.name = previewClass, .proc = previewWindowProc, .background = ltGrayBrush});
  registerClass({.name = previewPageClass, .style = CS_OWNDC | CS_HREDRAW | CS_VREDRAW, .proc = previewPageProc, .background = whiteBrush});
  return true;
}

[[maybe_unused]] const bool previewClassesRegistered = registerPreviewClasses();

}  // namespace

Param previewWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  const std::shared_ptr<Engine> engine = engineOfPreview(window);
  if (!engine) return defWindowProc(window, message, wParam, lParam);

  const PreviewState& state = previewStateOf(*engine);
  switch (message) {
    case WM_ERASEBKGND:
      defWindowProc(window, message, wParam, lParam);
      object<Dc>(wParam).fillRect({0, 0, panelStripWidth(state), window.getClientRect().bottom}, getSysColor(COLOR_BTNFACE));
      return 1;
    case WM_SIZE:
      if (wParam != SIZE_MINIMIZED) arrangePreview(*engine);
      return 0;
    case WM_SETFOCUS:
    case focusPageNumber:
      state.panel.setFocus();
      return 0;
    case repaintPage:
      state.page.invalidateRect();
      state.page.updateWindow();
      return 0;
    case updatePreviewMessage:
      updatePreview(*engine);
      return 0;
  }
  return defWindowProc(window, message, wParam, lParam);
}

Param previewPageProc(Window window, unsigned message, Param wParam, Param lParam) {
  const std::shared_ptr<Engine> engine = message == WM_PAINT ? engineOfPreview(window) : nullptr;
  if (!engine) return defWindowProc(window, message, wParam, lParam);

  // What lies outside the painted part counts as printed on other pages.
  window.invalidateRect();
  Paint paint = window.beginPaint();
  return runAndSettle(*engine, [&] {
    paintPreviewPage(*engine, window, paint.dc);
    return 0;
  });
}

}  // namespace richtext
