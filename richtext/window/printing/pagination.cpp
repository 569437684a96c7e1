#include "richtext/window/printing/pagination.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/window/cursor.h"
#include "platform/window/queue.h"
#include "richtext/edit/moves.h"
#include "richtext/layout/pages.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/pagerects.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

// A heading about which the parent has been asked, and whose page it has not been told yet.
struct AskedHeading {
  int line = 0;
  bool breaks = false;
};

// How far pagination has come.
struct PageCursor {
  // The marks above `line` are valid for this version of the text and this height of the body.
  long textVersion = -1;
  int bodyHeight = 0;

  // Where the next page to be found begins, and the number of pages before it.
  PageStart start{};
  int page = 0;

  std::optional<AskedHeading> heading{};
};

struct PaginationState {
  // The sum of the heights of the header and the footer.
  int paneHeights = 0;

  // The caret can only be at the first page of a line. This is how many pages further on moveToPage went, while the caret stays there.
  int pagesIntoLine = 0;
  Position caretOfPage{};

  PageCursor cursor{};
};

PaginationState& paginationOf(Engine& engine) { return engine.state.get<PaginationState>(); }

int bodyHeightOf(Engine& engine) { return engine.editor.document.tables.page.height.device - paginationOf(engine).paneHeights; }

// Finds one page after the other. It works on a copy of the cursor, so it reaches the end even if the parent edits or paginates meanwhile.
class Paginator {
 public:
  explicit Paginator(Engine& engine) : engine_(engine), text_(engine.editor.text()), cursor_(paginationOf(engine).cursor) {
    const int bodyHeight = bodyHeightOf(engine);
    if (cursor_.textVersion != text_.version() || cursor_.bodyHeight != bodyHeight) cursor_ = {text_.version(), bodyHeight};
  }

  const PageCursor& cursor() const { return cursor_; }
  bool isDone() const { return !engine_.isAlive() || cursor_.start.line >= text_.totals().lines; }

  void findPage() {
    const PageStart end = endOfPage(text_, cursor_.start, cursor_.bodyHeight, [this](int line) { return breaksBefore(line); });
    if (cursor_.heading && cursor_.heading->line < end.line) reportHeadingPage();

    const bool wasCurrent = cursor_.textVersion == text_.version();
    markPage(cursor_.start, end);
    if (wasCurrent) cursor_.textVersion = text_.version();
    cursor_.start = end;
    cursor_.page++;
    paginationOf(engine_).cursor = cursor_;
  }

 private:
  // A heading that has moved on to the next page is reached twice, but the parent is asked once.
  bool breaksBefore(int line) {
    if (cursor_.heading && cursor_.heading->line != line) reportHeadingPage();
    if (!cursor_.heading) cursor_.heading = {line, notifyOfHeading(engine_, Notification::headingBreaks, line) != 0};
    return cursor_.heading->breaks;
  }

  void reportHeadingPage() {
    cursor_.heading.reset();
    detailsOf(engine_).page = cursor_.page;
    notify(engine_, Notification::headingPage);
  }

  struct PageEnds {
    int line = 0;
    bool isFullPage = false;
    int inner = 0;
  };

  void markPage(PageStart start, PageStart end) {
    std::vector<PageEnds> wrongLines;
    const int lastLine = end.done > 0 ? end.line : end.line - 1;
    for (std::optional<LineView> line = text_.line(start.line); line && line->number <= lastLine; line = text_.next(*line)) {
      const Marks& marks = line->line->marks;
      PageEnds ends{.line = line->number};
      ends.isFullPage = end.done == 0 && line->number == lastLine && !line->isLast && !marks.pageBreak;
      if (line->number == start.line && start.done > 0) ends.inner = marks.innerPageEnds;
      if (line->number == end.line) ends.inner++;
      if (marks.pageEnd != ends.isFullPage || marks.innerPageEnds != ends.inner) wrongLines.push_back(ends);
    }
    for (const PageEnds& ends : wrongLines) {
      engine_.editor.changeMarks(ends.line, ends.line, [&](Marks& marks) {
        marks.pageEnd = ends.isFullPage;
        marks.innerPageEnds = std::uint16_t(ends.inner);
      });
    }
  }

  Engine& engine_;
  const Text& text_;
  PageCursor cursor_;
};

bool isOtherMessageWaiting() {
  using namespace platform;
  const unsigned harmless[] = {WM_MOUSEMOVE, WM_SETCURSOR, msg::continuePagination.number};
  const std::optional<Message> waiting = peekMessage({}, 0, 0, /*remove=*/false);
  return waiting && std::ranges::find(harmless, waiting->message) == std::end(harmless);
}

void continuePagination(Engine& engine) {
  const PaperLayout layout(engine);
  Paginator paginator(engine);
  if (engine.userIsBusy || paginator.isDone() || isOtherMessageWaiting()) return;

  // The marks of a page would not outlast this step if the lines are those of the window afterwards.
  if (layout.changesLines()) return completePagination(engine);

  if (engine.redraws) notifyStatus(engine, "Zeile: " + std::to_string(paginator.cursor().start.line));
  if (!paginator.isDone()) paginator.findPage();
  if (!paginator.isDone()) engine.window.postMessage(msg::continuePagination.number);
}

// Paginates the whole document from its start.
void paginateAll(Engine& engine) {
  paginationOf(engine).cursor = {};
  completePagination(engine);
}

void paginateWithPanes(Engine& engine, const Panes* panes) {
  const PaperLayout layout(engine);
  reserveRoomForPanes(engine, panes ? *panes : engine.panes);
  paginateAll(engine);
  requestNotification(engine, Notification::caretMoved);
}

// Returns the caret's page and the number of pages on paper.
Pair pagesOnPaper(Engine& engine, const PaperMargins* chosen) {
  const PaperLayout layout(engine, chosen ? std::optional(*chosen) : std::nullopt);
  reserveRoomForPanes(engine, engine.panes);
  paginateAll(engine);
  return {caretPage(engine.editor), pageCountOf(engine.editor.text())};
}

void goToPageNumber(Engine& engine, int number) {
  if (!endFieldEdit(engine)) return;

  const PaperLayout layout(engine);
  beginBatch(engine);
  moveToPage(engine, std::max(number, 1) - 1);
  endBatch(engine);
}

const MessageTable paginationMessages{
    on(msg::paginate, Guard::editable, Reach::own, paginateWithPanes),
    on(msg::continuePagination, Guard::editable, Reach::own, continuePagination),
    on(msg::pagesOnPaper, Guard::none, Reach::own, pagesOnPaper),
    on(msg::goToPage, Guard::none, Reach::own, goToPageNumber),
    on(msg::setPaneHeights, Guard::none, Reach::own,
       [](Engine& engine, Pair heights) { paginationOf(engine).paneHeights = heights.x + heights.y; }),
};

}  // namespace

void resetPagination(Engine& engine) { paginationOf(engine) = {}; }

void reserveRoomForPanes(Engine& engine, Panes panes) {
  const PageSetup& page = engine.editor.document.tables.page;
  const Rect area = textAreaOnSheet(page);
  paginationOf(engine).paneHeights = area.height() - dividePage(page, area, panes).body.height();
}

void completePagination(Engine& engine) {
  Paginator paginator(engine);
  if (paginator.isDone()) return;

  const platform::WaitCursor waiting;
  const std::string pageLabel = loadLabel(Label::page);
  const auto progressText = [&] { return pageLabel + std::to_string(paginator.cursor().page); };
  std::optional<Progress> progress;
  if (engine.redraws) progress.emplace(engine, Label::paginate, progressText());

  while (!paginator.isDone()) {
    paginator.findPage();
    if (paginator.isDone()) break;

    detailsOf(engine).page = paginator.cursor().page;
    notify(engine, Notification::paginated);
    if (progress) progress->show(progressText());
  }
}

PageStart pageStartOf(Engine& engine, LineView line) {
  const Text& text = engine.editor.text();
  for (auto above = text.previous(line); above && !above->line->marks.endsPage(); above = text.previous(line)) {
    if (const int pageEnds = above->line->marks.innerPageEnds) {
      PageStart start = pageStartOf(engine, *above);
      for (int page = 0; page < pageEnds; page++) start = endOfPage(text, start, bodyHeightOf(engine), [](int) { return false; });
      if (start.line == above->number) return start;
    }
    line = *above;
  }
  return {line.number};
}

void moveToPage(Engine& engine, int page) {
  Editor& editor = engine.editor;
  completePagination(engine);
  if (page != currentPage(engine)) editor.moveCaret(LinePosition{0, firstLineOfPage(editor.text(), page)});
  moveToLineStart(editor, MoveMode::move);
  showPageOfLine(engine, page);
}

void showPageOfLine(Engine& engine, int page) {
  const Editor& editor = engine.editor;
  const int lastPageOfLine = editor.caretLine().line->marks.innerPageEnds;
  paginationOf(engine).pagesIntoLine = std::clamp(page - caretPage(editor), 0, lastPageOfLine);
  paginationOf(engine).caretOfPage = editor.selection().caret;
}

int currentPage(Engine& engine) {
  const PaginationState& state = paginationOf(engine);
  const Editor& editor = engine.editor;
  const bool isThere = state.caretOfPage == editor.selection().caret;
  return caretPage(editor) + (isThere ? std::min<int>(state.pagesIntoLine, editor.caretLine().line->marks.innerPageEnds) : 0);
}

Param notifyOfHeading(Engine& engine, Notification notification, int line) {
  const auto attached = engine.editor.text().line(line).line->marks.attached;
  NotificationDetails& details = detailsOf(engine);
  details.text = attached ? std::optional(*attached) : std::nullopt;
  details.length = attached ? int(attached->size()) + 1 : 0;
  details.line = {0, line};
  return notify(engine, notification);
}

}  // namespace richtext
