#pragma once
// The web server of kqweb. It answers only pages of its own on this computer, limits what they can send, and sends the pictures that they
// show.

#include <cstddef>
#include <functional>
#include <map>
#include <string>

namespace http {

struct Request {
  // A secret that tells visitors apart, and is empty for an unknown one. The browser remembers what `show` or `take` put here.
  std::string visitor{};

  // What the browser calls itself.
  std::string browser{};

  // The arguments of a page's address, or what a page has posted, by their names.
  std::map<std::string, std::string> fields{};
};

// A page is named by the tab of the browser that it is in, and by a number that is higher after each post.
struct PageName {
  std::string tab{};
  std::size_t number = 0;
};

struct Application {
  // Returns the page in HTML.
  std::function<std::string(Request&)> show;

  // Takes a post. The browser then asks for the page that is returned.
  std::function<PageName(Request&)> take;
};

// Returns a text that nobody can guess, and that no other call returns.
std::string makeSecret();

// What a page tells besides its rows. All texts are in UTF-8.
struct Document {
  PageName name;

  // The pages of the tab with lower numbers are out of date, and are loaded again if the browser returns to them.
  std::size_t firstCurrentPage = 0;

  // The number that the page after the tab's last save had, or 0. Other tabs may still show the rows of that time.
  std::size_t firstPageSinceSave = 0;

  std::string title{};

  // What has come of the last post, such as "Saved."
  std::string outcome{};

  // Whether the tab has changes that are not saved yet.
  bool hasChanges = false;
};

// Returns an HTML document with a page below the outcome.
std::string makeDocument(const Document& document, const std::string& page);

// Prints the address, and handles requests until a signal ends the program. If the application throws, the page shows the exception's text.
// `folder` has the pictures. Throws std::runtime_error if the port cannot be used.
void serve(const std::string& port, const std::string& folder, const Application& application);

}  // namespace http
