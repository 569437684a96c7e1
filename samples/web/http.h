#pragma once
// The web server of kqweb. It answers only pages of its own on this computer, limits what they can send, and sends the pictures that they
// show.

#include <functional>
#include <map>
#include <string>

namespace http {

struct Request {
  // A secret that tells visitors apart, and is empty for an unknown one. The browser remembers what `show` or `take` put here.
  std::string visitor{};

  // What the browser calls itself.
  std::string browser{};

  // Whether the page follows a post, and what has come of that.
  bool followsPost = false;
  std::string outcome{};

  // What a page has posted, by the names of its fields.
  std::map<std::string, std::string> fields{};
};

struct Application {
  // Returns the page in HTML.
  std::function<std::string(Request&)> show;

  // Takes a post. The browser then asks for the page, which gets the returned text as its outcome.
  std::function<std::string(Request&)> take;
};

// Returns a text that nobody can guess, and that no other call returns.
std::string makeSecret();

// Returns an HTML document with a page below what has come of the last post. All texts are in UTF-8.
std::string makeDocument(const std::string& title, const std::string& outcome, const std::string& page);

// Prints the address, and handles requests until a signal ends the program. If the application throws, the page shows the exception's text.
// `folder` has the pictures. Throws std::runtime_error if the port cannot be used.
void serve(const std::string& port, const std::string& folder, const Application& application);

}  // namespace http
