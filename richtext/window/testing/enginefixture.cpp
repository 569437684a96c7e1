#include "richtext/window/testing/enginefixture.h"

#include <cstdlib>
#include <fstream>
#include <map>
#include <utility>

#include "richtext/window/view/settle.h"

namespace richtext {

using namespace platform;

std::string nameOf(Notification notification) {
#define NAMED(name) std::pair(Notification::name, #name)
  static const std::map<Notification, const char*> names = {
      NAMED(lowMemory),        NAMED(nothingSelected),  NAMED(notADocument),
      NAMED(readError),        NAMED(outOfMemory),      NAMED(writeError),
      NAMED(noNewDocument),    NAMED(storeNotClosed),   NAMED(storeNotMade),
      NAMED(storeFull),        NAMED(badRtf),           NAMED(tooNew),
      NAMED(fontTableFull),    NAMED(noPrinter),        NAMED(fileLocked),
      NAMED(lowResources),     NAMED(alignmentChanged), NAMED(textDoubleClicked),
      NAMED(fieldEditClosed),  NAMED(fieldEdited),      NAMED(askScrollX),
      NAMED(askScrollY),       NAMED(scrolledX),        NAMED(insertKey),
      NAMED(focusLost),        NAMED(wantsFieldText),   NAMED(fieldActivated),
      NAMED(focusGained),      NAMED(setScrollX),       NAMED(rangeX),
      NAMED(rangeY),           NAMED(setScrollY),       NAMED(fieldWidthSet),
      NAMED(spacingChanged),   NAMED(formatChanged),    NAMED(tabsChanged),
      NAMED(scrolledY),        NAMED(printingHeader),   NAMED(printingFooter),
      NAMED(caretMoved),       NAMED(status),           NAMED(overwrite),
      NAMED(rangeDeleted),     NAMED(mayDeleteRange),   NAMED(printLine),
      NAMED(attachedText),     NAMED(faceChanged),      NAMED(sizeChanged),
      NAMED(documentSetUp),    NAMED(keyDown),          NAMED(keyUp),
      NAMED(character),        NAMED(sysKeyDown),       NAMED(sysKeyUp),
      NAMED(sysCharacter),     NAMED(headingPage),      NAMED(timer),
      NAMED(leftDown),         NAMED(middleDown),       NAMED(rightDown),
      NAMED(leftUp),           NAMED(middleUp),         NAMED(rightUp),
      NAMED(leftDouble),       NAMED(middleDouble),     NAMED(rightDouble),
      NAMED(mouseMove),        NAMED(clicked),          NAMED(headingBreaks),
      NAMED(fieldInserted),    NAMED(caretSettled),     NAMED(paginated),
      NAMED(pictureActivated), NAMED(documentLoaded),   NAMED(changed),
      NAMED(objectResized),    NAMED(pageResets),       NAMED(atEnd),
  };
#undef NAMED
  return names.at(notification);
}

EngineFixture::EngineFixture() {
  registerClass({.name = "engine frame", .proc = frameProc, .background = ltGrayBrush});
  open();
}

EngineFixture::~EngineFixture() {
  onNotification = nullptr;
  frame.destroyWindow();
}

void EngineFixture::open(unsigned style, Size size) {
  frame.destroyWindow();
  frame = createWindow({.className = "engine frame", .style = WS_POPUP | WS_VISIBLE, .width = size.cx, .height = size.cy});
  frame.setWindowLong(GWL_USERDATA, param(this));
  log_.clear();
  window = createWindow({.className = engineClass,
                         .style = WS_CHILD | WS_VISIBLE | style,
                         .width = size.cx,
                         .height = size.cy,
                         .parent = frame,
                         .id = engineId});
  window.setFocus();
  person.wait(0);
}

void EngineFixture::setText(std::string_view text) {
  Editor& editor = engine().editor;
  Tables& tables = editor.document.tables;
  const FontDescription courier{.size = 40, .font = {.faceName = "Courier New"}};
  const CharFormat format{.font = *findOrAddFont(tables.fonts, makeFontEntry(courier, 0, quarterPoints, tables.page.printer))};

  Fragment fragment;
  for (std::size_t end = text.find('\n'); end != text.npos; end = text.find('\n')) {
    append(fragment, textFragment(text.substr(0, end), format));
    append(fragment, paragraphEndFragment(format, {}));
    text.remove_prefix(end + 1);
  }
  append(fragment, textFragment(text, format));

  Document document{tables, editor.document.fields, Text(format)};
  document.text.replace({}, std::move(fragment), wrappingFit(document, editor.options));
  editor.reset(std::move(document));
  flushNotifications(engine());
  settle(engine());
  flushNotifications(engine());
  log_.clear();
}

std::vector<std::string> EngineFixture::lines() const {
  const Text& text = engine().editor.text();
  std::vector<std::string> result;
  for (int number = 0; number < text.totals().lines; number++) result.emplace_back(text.line(number).text());
  return result;
}

std::string EngineFixture::takeNotifications() { return std::exchange(log_, {}); }

Bitmap EngineFixture::picture(std::string_view name) {
  person.wait(0);
  Bitmap pixels = window.picture();
  if (const char* const folder = std::getenv("VANTILE_PICTURES"))
    std::ofstream(std::string(folder) + "/" + std::string(name) + ".png") << pixels.toPng();
  return pixels;
}

Param EngineFixture::frameProc(Window frame, unsigned message, Param wParam, Param lParam) {
  auto* const fixture = reinterpret_cast<EngineFixture*>(frame.getWindowLong(GWL_USERDATA));
  if (message != WM_COMMAND || !fixture) return defWindowProc(frame, message, wParam, lParam);

  const auto notification = Notification(hiWord(wParam));
  fixture->log_ += (fixture->log_.empty() ? "" : " ") + nameOf(notification);

  // The handler may replace itself.
  const auto handler = fixture->onNotification;
  return handler ? handler(notification) : 0;
}

std::string numberedLines(int count) {
  std::string text;
  for (int number = 0; number < count; number++) text += (number ? "\nline " : "line ") + std::to_string(number);
  return text;
}

}  // namespace richtext
