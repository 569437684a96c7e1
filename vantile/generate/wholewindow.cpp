// The graph and OLE styles. Their one object is the same for all fields.
#include <string>

#include "platform/files/library.h"
#include "vantile/generate/layouts.h"
#include "vantile/record/messages.h"

namespace vn::generator {
namespace {

void fillIn(std::string& text, std::string_view placeholder, const std::string& value) {
  for (std::size_t place = text.find(placeholder); place != text.npos; place = text.find(placeholder, place + value.size())) {
    text.replace(place, placeholder.size(), value);
  }
}

}  // namespace

// The lines of the resource are joined into one.
void layOutGraph(Draft& draft, Fields&) {
  std::string graph(platform::Library::loadLibrary("kqvne80")->findResource("syntax", "graph"));
  std::erase(graph, '\n');
  fillIn(graph, "{title}", message(Message::title));
  fillIn(graph, "{label}", message(Message::none));
  draft << "\r\ndetail(height=0)" << graph;
}

void layOutOle(Draft& draft, Fields&) {
  draft << "\r\ndetail(height=0)ole(band=background x='1' y='1' height='1' width='1' sizetodisplay=1)";
}

}  // namespace vn::generator
