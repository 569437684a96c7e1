#pragma once
// The tabs in which visitors edit the page of kqweb. Each has a Vantile of its own, which holds its unsaved changes.

#include <cstddef>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace web {

struct Tab {
  // The visitor's cookie. Whoever knows it sees their unsaved changes.
  std::string visitor;

  // Names the tab in the addresses of its pages and in what they post.
  std::string id;

  // This is 0 until the tab needs one.
  VnWindow window = 0;

  // Which rows the pages have shown that were posted, by their numbers. The next page has the number behind them.
  std::vector<std::string> postedPages{};

  // Pages with lower numbers are out of date, because the Vantile has changed since.
  std::size_t firstCurrentPage = 0;

  // The unsaved changes of pages with lower numbers may be only in another window of the browser, which has the same page open.
  std::size_t firstPageOfVantile = 0;

  // The new rows of pages with lower numbers may have been saved.
  std::size_t firstUnsavedPage = 0;

  // The last post, which a double click repeats, and what has come of it.
  std::string lastPost{};
  std::string outcome{};
  bool hasSaved = false;
  bool isOutcomeShown = false;
};

// Returns the visitor's tab with this id, or null.
Tab* findTab(const std::string& visitor, const std::string& id);

// Returns the tab that the visitor has used last and that has unsaved changes, or null.
Tab* findUnsavedTab(const std::string& visitor);

// Returns whether the tab with this id has posted and not yet shown the outcome, whoever its visitor is.
bool hasUnseenOutcome(const std::string& id);

// Opens a tab. An unknown visitor gets a new cookie. When there are a hundred, the tab that has not been used for the longest time is
// closed. Its pages can still be saved, because they have all unsaved changes.
Tab& openTab(std::string& visitor);

// Closes all windows when it is destroyed.
struct TabsCloser {
  ~TabsCloser();
};

// Returns whether something was entered or deleted that is not saved yet.
bool hasChanges(VnWindow window);

// Returns true also if there is a new row that nobody has filled in.
bool hasUnsavedChanges(VnWindow window);

// Returns whether the definition has a column with key=yes. Without one, no row of a page can be found again.
bool hasKey(VnWindow window);

}  // namespace web
