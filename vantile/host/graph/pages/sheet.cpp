// The exported functions that describe the five pages of a graph and show them as a modal sheet.
#include <array>
#include <memory>
#include <string>
#include <utility>

#include "include/kqvne80_graphpages.h"
#include "platform/controls/propertysheet.h"
#include "platform/files/library.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/pages/names.h"
#include "vantile/host/graph/pages/page.h"

namespace vn::graph {

using namespace platform;

namespace {

enum PageIndex { noPage = -1, graphPageIndex, firstAxisPageIndex, textPageIndex = firstAxisPageIndex + int{BGR_AXIS_COUNT}, pagesInSheet };

template <Page::Factory create>
Param pageProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return Page::dialogProc(create, dialog, message, wParam, lParam);
}

struct PageKind {
  int templateId;
  BgrPageProc exportedProc;
  DialogProc proc;
};

constexpr PageKind graphPageKind{1500, KQBGraphDefDlgProc, pageProc<createGraphPage>};
constexpr PageKind axisPageKind{1700, KQBGraphAXDlgProc, pageProc<createAxisPage>};
constexpr PageKind textPageKind{1900, KQBGraphTextDlgProc, pageProc<createTextPage>};
constexpr PageKind pageKinds[pagesInSheet] = {graphPageKind, axisPageKind, axisPageKind, axisPageKind, textPageKind};

int startPageOf(const BgrPageRequest& request) {
  const int subject = request.subSelector;
  if (request.selector == BGR_PAGE_GRAPH) return graphPageIndex;
  if (request.selector == BGR_PAGE_AXIS && isAxisCode(subject)) return firstAxisPageIndex + subject;
  if (request.selector == BGR_PAGE_TEXT && subject >= BGR_TEXT_TITLE && subject < BGR_TEXT_OBJECT_COUNT) return textPageIndex;
  return noPage;
}

std::shared_ptr<LiveGraph> makeWorkingCopy(const LiveGraph& original) {
  Graph copy = original.graph();
  if (maxItemCount(copy) == 0) makePlaceholders(copy, DataMode::test);
  return LiveGraph::create(std::move(copy), original.size(), {}, original.host());
}

// Owns what the output members of a request point to, and fills and clears those members.
class PageSet {
 public:
  PageSet(BgrPageRequest& request, const LiveGraph& original);
  PageSet(const PageSet&) = delete;
  ~PageSet();

 private:
  const std::shared_ptr<EditSession> session_;
  std::array<std::string, pagesInSheet> titles_;
  std::array<PageParameter, pagesInSheet> parameters_;
  std::array<BgrPropertyPage, pagesInSheet> pages_{};
};

PageSet::PageSet(BgrPageRequest& request, const LiveGraph& original)
    : session_(std::make_shared<EditSession>(EditSession{
          .request = &request, .graphId = original.id(), .graphSize = original.size(), .workingCopy = makeWorkingCopy(original)})) {
  request.startPage = startPageOf(request);
  const int firstTextObject = request.startPage == textPageIndex ? request.subSelector : int{BGR_TEXT_TITLE};
  for (int index = 0; index < pagesInSheet; index++) {
    titles_[index] = nameOf(NameTable::pages, index);
    parameters_[index] = {session_, index == textPageIndex ? firstTextObject : index - firstAxisPageIndex};
    pages_[index] = {pageKinds[index].templateId, titles_[index].c_str(), pageKinds[index].exportedProc, param(&parameters_[index])};
  }

  request.pageCount = pagesInSheet;
  request.pages = pages_.data();
  request.workingCopy = handleOf(*session_->workingCopy);
  request.applied = 0;
}

PageSet::~PageSet() {
  BgrPageRequest& request = *std::exchange(session_->request, nullptr);
  request.pageCount = 0;
  request.pages = nullptr;
  request.workingCopy = nullptr;
  request.pageSet = nullptr;
}

int runGraphSheet(VnWindow owner, const BgrDialogRequest* dialogRequest, BgrPageSelector selector) {
  if (!dialogRequest) return BGR_FAILED;

  BgrPageRequest request{};
  request.graph = dialogRequest->graph;
  request.selector = selector;
  request.subSelector = selector == BGR_PAGE_AXIS ? dialogRequest->axis : dialogRequest->textObject;
  if (!findGraph(request.graph) || startPageOf(request) == noPage) return BGR_FAILED;

  const PageSet pageSet(request, *findGraph(request.graph));
  PropertySheet sheet{.caption = request.pages[request.startPage].title, .start = request.startPage};
  for (int index = 0; index < request.pageCount; index++) {
    const BgrPropertyPage& page = request.pages[index];
    const DialogTemplate content(*Library::loadLibrary("kqvne80"), page.templateId);
    sheet.pages.push_back(
        {.content = content, .title = page.title, .proc = pageKinds[index].proc, .parameter = page.parameter, .help = true});
  }

  const int result = propertySheet(Window(owner), sheet);
  return result && !request.applied ? int{BGR_FAILED} : result;
}

}  // namespace

}  // namespace vn::graph

using vn::graph::runGraphSheet;

int BGR_Init(VnParam) { return 1; }

int BGR_GraphDefDlg(VnWindow owner, const BgrDialogRequest* request) { return runGraphSheet(owner, request, BGR_PAGE_GRAPH); }
int BGR_Graph3DDlg(VnWindow owner, const BgrDialogRequest* request) { return runGraphSheet(owner, request, BGR_PAGE_GRAPH); }
int BGR_GraphGalleryDlg(VnWindow owner, const BgrDialogRequest* request) { return runGraphSheet(owner, request, BGR_PAGE_GRAPH); }
int BGR_GraphAXDlg(VnWindow owner, const BgrDialogRequest* request) { return runGraphSheet(owner, request, BGR_PAGE_AXIS); }
int BGR_GraphTextDlg(VnWindow owner, const BgrDialogRequest* request) { return runGraphSheet(owner, request, BGR_PAGE_TEXT); }

int BGR_GetPropertyPages(BgrPageRequest* request) {
  if (!request) return BGR_NO_PAGE_REQUEST;
  const auto original = vn::graph::findGraph(request->graph);
  if (!original) return BGR_NO_PAGE_GRAPH;

  request->pageSet = new vn::graph::PageSet(*request, *original);
  return BGR_DONE;
}

int BGR_FreePropertyPages(BgrPageRequest* request) {
  if (request) delete static_cast<vn::graph::PageSet*>(request->pageSet);
  return BGR_DONE;
}

VnParam KQBGraphDefDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::graph::graphPageKind.proc(vn::Window(page), message, wParam, lParam);
}

VnParam KQBGraphAXDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::graph::axisPageKind.proc(vn::Window(page), message, wParam, lParam);
}

VnParam KQBGraphTextDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::graph::textPageKind.proc(vn::Window(page), message, wParam, lParam);
}

VnParam GraphWindowProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::graph::Page::previewProc(vn::Window(window), message, wParam, lParam);
}

VnParam BGR_TextSampleWindowProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::graph::Page::previewProc(vn::Window(window), message, wParam, lParam);
}

int BGR_EnableChildWindowProc(VnWindow control, VnParam enable) {
  vn::graph::enableUnlessStatic(vn::Window(control), enable != 0);
  return 1;
}
