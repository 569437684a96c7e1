#include "richtext/window/printing/printer.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "hostapi/formats/localesettings.h"
#include "mbcs/mbcs.h"
#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using platform::Device;
using platform::DevMode;
using platform::Printer;

struct SharedPrinter {
  Param instance = 0;
  PrinterChoice choice{};

  // The settings in effect: those of the choice, or else the printer's own.
  DevMode mode{};

  PrinterPage page{};
  std::shared_ptr<platform::PrinterDc> dc{};
};

int printingScopes = 0;
bool printingCancelled = false;

// An engine holds its printer through this link, because several engines own the same one.
struct PrinterLink {
  std::shared_ptr<SharedPrinter> printer = std::make_shared<SharedPrinter>();
};

SharedPrinter& sharedPrinterOf(Engine& engine) { return *engine.state.get<PrinterLink>().printer; }

// ---- Choosing a printer

bool needsOtherLayout(const SharedPrinter& before, const SharedPrinter& now) {
  const auto traits = [](const SharedPrinter& shared) {
    const PrinterPage& page = shared.page;
    return std::tie(shared.choice.printer.device, shared.choice.printer.driver, page.landscape, page.scaleX, page.scaleY,
                    page.device.physicalWidth, page.device.physicalHeight);
  };
  return traits(before) != traits(now);
}

SharedPrinter defaultSharedPrinter() {
  const std::optional<Printer> printer = Printer::defaultPrinter();
  const DevMode mode = Printer::currentMode();
  return {.choice = {.printer = printer.value_or(Printer{}), .isDefault = true}, .mode = mode, .page = printerPageOf(printer, mode)};
}

void replacePrinter(Engine& engine, SharedPrinter other) {
  SharedPrinter& shared = sharedPrinterOf(engine);
  const bool changesLayout = needsOtherLayout(shared, other);
  other.instance = shared.instance;
  shared = std::move(other);

  if (!shared.page.hasPrinter()) notify(engine, Notification::noPrinter);
  if (!changesLayout) return;
  for (const std::shared_ptr<Engine>& user : allEngines()) {
    if (&sharedPrinterOf(*user) == &shared) send(user->window, msg::applyPrinter);
  }
}

bool choosePrinter(Engine& engine, const PrinterChoice* choice) {
  if (!choice) {
    replacePrinter(engine, defaultSharedPrinter());
    return true;
  }
  if (!Printer::byName(choice->printer.device)) return false;

  const DevMode mode = choice->mode.value_or(DevMode{});
  replacePrinter(engine, {.choice = {choice->printer, choice->mode}, .mode = mode, .page = printerPageOf(choice->printer, mode)});
  return true;
}

void followSettings(Engine& engine, const char* section) {
  if (section && mbcs::compareNoCase(section, "intl") == 0) vm::reloadLocaleSettings();
  if (!section || mbcs::compareNoCase(section, "windows") != 0 || !sharedPrinterOf(engine).choice.isDefault) return;

  replacePrinter(engine, defaultSharedPrinter());
  repaintView(engine);
}

PrinterChoice* describePrinter(Engine& engine, PrinterChoice* choice) {
  if (choice) *choice = sharedPrinterOf(engine).choice;
  return choice;
}

// ---- Adapting the document

// The widths of fields and the positions of tab stops are stored in printer pixels.
void rescaleParagraph(Paragraph& paragraph, const PageSetup& page, int formerScaleX) {
  for (Run& run : paragraph.runs) {
    if (!run.field()) continue;
    Field field = *run.field();
    field.width = scaled(field.width, page.printer.scaleX, formerScaleX);
    run.object = std::make_shared<const Object>(std::move(field));
  }
  if (!paragraph.format.tabs) return;

  TabList tabs = *paragraph.format.tabs;
  for (TabStop& stop : tabs) stop.device = page.xFromUnits(stop.position).device;
  paragraph.format.tabs = std::make_shared<const TabList>(std::move(tabs));
}

void applyPrinter(Engine& engine) {
  Editor& editor = engine.editor;
  Document& document = editor.document;
  PageSetup& page = document.tables.page;
  const auto changesResolution = [&] {
    const PrinterPage& printer = sharedPrinterOf(engine).page;
    return printer.scaleX != page.printer.scaleX || printer.scaleY != page.printer.scaleY;
  };

  // The parent hears of this before anything changes, so that it never meets a document that is half converted.
  std::optional<Progress> progress;
  if (changesResolution()) progress.emplace(engine, Label::printerAdjustment);

  const bool rescales = changesResolution();
  const int formerScaleX = page.printer.scaleX;
  const Length formerEdge = page.rightIndentEdge();
  changePrinter(engine, sharedPrinterOf(engine).page);
  remakeFonts(document.tables.fonts, page.printer);
  if (rescales) {
    editor.convertParagraphs([&](Paragraph& paragraph) { rescaleParagraph(paragraph, page, formerScaleX); });
  }
  moveRightIndents(editor, page.rightIndentEdge() - (rescales ? page.xFromUnits(formerEdge.units) : formerEdge));
  editor.refit();

  requestNotification(engine, Notification::faceChanged);
  requestNotification(engine, Notification::tabsChanged);
}

// ---- Queries

Pair printerLengthsInUnits(const PageSetup& page, int Device::*x, int Device::*y) {
  if (!page.printer.hasPrinter()) return {};
  return {page.xFromDevice(page.printer.device.*x).units, page.yFromDevice(page.printer.device.*y).units};
}

Pair printOffsetOf(const PageSetup& page) { return printerLengthsInUnits(page, &Device::physicalOffsetX, &Device::physicalOffsetY); }
Pair printableSizeOf(const PageSetup& page) { return printerLengthsInUnits(page, &Device::horzRes, &Device::vertRes); }

Handler paperQuery(Request<Pair> request, Pair (*read)(const PageSetup&)) {
  return on(request, Guard::none, Reach::own, [read](Engine& engine) { return read(engine.editor.document.tables.page); });
}

const Device* printerDeviceOf(Engine& engine) {
  const PrinterPage& page = sharedPrinterOf(engine).page;
  return page.hasPrinter() ? &page.device : nullptr;
}

const MessageTable printerMessages{
    on(msg::choosePrinter, Guard::none, Reach::own, choosePrinter),
    on(msg::printer, Guard::none, Reach::own, describePrinter),
    on(msg::applyPrinter, Guard::none, Reach::own, applyPrinter),
    on(msg::printerDevice, Guard::none, Reach::own, printerDeviceOf),
    on(msg::releasePrinterDc, Guard::none, Reach::own, releasePrinterDc),
    on(Request<void, None, const char*>{platform::WM_WININICHANGE}, Guard::none, Reach::own, followSettings),
    paperQuery(msg::paperSize, paperSizeOf),
    paperQuery(msg::printOffset, printOffsetOf),
    paperQuery(msg::printableSize, printableSizeOf),
    paperQuery(msg::rightBottomMargins, rightBottomMarginsOf),
};

// Returns the printer that other windows of the instance have, or null.
std::shared_ptr<SharedPrinter> findSharedPrinter(Param instance) {
  for (const std::shared_ptr<Engine>& engine : allEngines()) {
    const PrinterLink* const link = engine->state.find<PrinterLink>();
    if (link && link->printer->instance == instance && engine->isAlive()) return link->printer;
  }
  return nullptr;
}

}  // namespace

void attachPrinter(Engine& engine) {
  // A pane or an overlay has the printer of the window to which it belongs.
  const std::shared_ptr<Engine> host = engineOf(engine.window.getParent());
  const Param instance = host ? sharedPrinterOf(*host).instance : engine.window.getWindowLong(platform::GWL_HINSTANCE);

  std::shared_ptr<SharedPrinter> printer = findSharedPrinter(instance);
  const bool isFirstWindow = !printer;
  if (isFirstWindow) {
    printer = std::make_shared<SharedPrinter>(defaultSharedPrinter());
    printer->instance = instance;
  }
  engine.state.get<PrinterLink>().printer = printer;
  engine.editor.reset(newDocument(engine.editor.options, newTables(printer->page)));
  if (isFirstWindow && !printer->page.hasPrinter()) notify(engine, Notification::noPrinter);
}

std::string printerNameOf(Engine& engine) { return sharedPrinterOf(engine).choice.printer.device; }

std::shared_ptr<platform::PrinterDc> printerDcOf(Engine& engine) {
  SharedPrinter& shared = sharedPrinterOf(engine);
  if (!shared.dc && shared.page.hasPrinter()) shared.dc = shared.choice.printer.createDC(shared.mode);
  return shared.dc;
}

bool releasePrinterDc(Engine& engine) {
  if (printingScopes > 0) return false;

  sharedPrinterOf(engine).dc = nullptr;
  return true;
}

Pair paperSizeOf(const PageSetup& page) {
  const Size sheet = sheetSize(page);
  return {sheet.cx, sheet.cy};
}

Pair rightBottomMarginsOf(const PageSetup& page) {
  const Pair paper = paperSizeOf(page);
  return {paper.x - page.left.units - page.documentWidth().units, paper.y - page.top.units - page.height.units};
}

PrintingScope::PrintingScope() {
  if (printingScopes++ == 0) printingCancelled = false;
}

PrintingScope::~PrintingScope() {
  if (--printingScopes == 0) printingCancelled = false;
}

void cancelPrinting() { printingCancelled = true; }
bool isPrintingCancelled() { return printingCancelled; }

}  // namespace richtext
