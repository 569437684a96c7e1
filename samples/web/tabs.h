#pragma once
// The tabs in which visitors edit the page of kqweb. Each has a Vantile of its own, which holds its unsaved changes.

#include <cstddef>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace web {

// The pages of a tab are numbered. Each post leads to a page with the next number.
struct Tab {
  // The visitor's cookie. Whoever knows it sees their unsaved changes.
  std::string visitor;

  // Names the tab in the addresses of its pages and in what they post.
  std::string id;

  // This is 0 until the tab needs one.
  VnWindow window = 0;

  // Which rows each page has shown, by its number. The current page, which has not posted yet, is not among them.
  std::vector<std::string> postedPages{};

  // The last post, what has come of it, and whether the page that says so has been sent.
  std::string lastPost{};
  std::string outcome{};
  bool isNextPageSent = false;

  // Pages with lower numbers are out of date, because the Vantile has changed since.
  std::size_t firstCurrentPage = 0;

  // The page after the last save, or 0.
  std::size_t firstPageSinceSave = 0;

  // Pages with lower numbers were also open in a second window of the browser, which has gone on as a tab of its own.
  std::size_t firstUnsharedPage = 0;
};

// Returns the visitor's tab with this id, or null.
Tab* findTab(const std::string& visitor, const std::string& id);

// Opens a tab. An unknown visitor gets a new cookie. When there are a hundred, the tab that has not been used for the longest time is
// closed. Its pages can still be saved, because they have all unsaved changes.
Tab& openTab(std::string& visitor);

// Closes all windows when it is destroyed.
struct TabsCloser {
  ~TabsCloser();
};

// Returns whether anything was entered or deleted that is not saved yet.
bool hasChanges(VnWindow window);

// Returns true also if there is a new row that nobody has filled in.
bool hasUnsavedChanges(VnWindow window);

// Returns whether the definition has a column with key=yes. Without one, no row of a page can be found again.
bool hasKey(VnWindow window);

}  // namespace web
