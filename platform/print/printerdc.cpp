// Implements PrinterDc, which is declared in printer.h, on cairo's PDF surface.
#include <cairo-pdf.h>

#include <cstdlib>
#include <ctime>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "platform/draw/cairohandles.h"
#include "platform/draw/lengthunits.h"
#include "platform/print/printer.h"
#include "platform/print/printport.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr int printSucceeded = 1;
constexpr int printFailed = -1;

// Returns the current time in ISO 8601. SOURCE_DATE_EPOCH overrides it, so that equal jobs can give identical files.
std::string creationDate() {
  const char* const fixedTime = std::getenv("SOURCE_DATE_EPOCH");
  const std::time_t seconds = fixedTime ? std::time_t(std::strtoll(fixedTime, nullptr, 10)) : std::time(nullptr);
  std::tm fields{};
  gmtime_r(&seconds, &fields);

  char text[32];
  return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &fields)};
}

}  // namespace

// One PDF document that is being written to a port.
class PrinterDc::Job {
 public:
  Job(std::unique_ptr<PrintPort> port, const Device& device, double scale, std::string_view title)
      : port_(std::move(port)),
        pageWidth_(double(device.physicalWidth) * pointsPerInch / device.logPixelsX),
        pageHeight_(double(device.physicalHeight) * pointsPerInch / device.logPixelsY),
        surface_(cairo_pdf_surface_create_for_stream(writeToPort, this, pageWidth_ * scale, pageHeight_ * scale)) {
    cairo_surface_set_device_scale(surface(), scale, scale);
    cairo_pdf_surface_set_metadata(surface(), CAIRO_PDF_METADATA_TITLE, CodePage::active().toUtf8(title).c_str());
    cairo_pdf_surface_set_metadata(surface(), CAIRO_PDF_METADATA_CREATE_DATE, creationDate().c_str());
    beginPage();
  }

  cairo_surface_t* surface() const { return surface_.get(); }
  bool isGood() const { return !hasFailed_ && cairo_surface_status(surface()) == CAIRO_STATUS_SUCCESS; }

  // After this, nothing more is written to the port.
  void cancel() { hasFailed_ = true; }

  void endPage(int copies) {
    for (int copy = 1; copy < copies; copy++) cairo_surface_copy_page(surface());
    cairo_surface_show_page(surface());
    hasPages_ = true;
    beginPage();
  }

  // Completes the PDF and delivers it. Returns false on failure.
  bool finish() {
    // Cairo would output one more page if anything were drawn on it, so the unfinished page is cleared.
    const CairoContext cairo(cairo_create(surface()));
    cairo_set_operator(cairo.get(), CAIRO_OPERATOR_CLEAR);
    cairo_paint(cairo.get());
    cairo_surface_finish(surface());

    return isGood() && (!hasPages_ || port_->deliver());
  }

 private:
  static cairo_status_t writeToPort(void* closure, const unsigned char* bytes, unsigned size) {
    Job& job = *static_cast<Job*>(closure);
    if (!job.hasFailed_ && !job.port_->write({reinterpret_cast<const char*>(bytes), size})) job.hasFailed_ = true;
    return job.hasFailed_ ? CAIRO_STATUS_WRITE_ERROR : CAIRO_STATUS_SUCCESS;
  }

  // Cairo tracks the used area of a page as a region with one rectangle for each text, which takes a fifth of the printing time. One
  // invisible shape that touches two opposite corners of the sheet reduces that region to a single rectangle.
  void beginPage() {
    constexpr double dotSize = 0.01;
    const CairoContext cairo(cairo_create(surface()));
    cairo_set_source_rgb(cairo.get(), 1, 1, 1);
    cairo_rectangle(cairo.get(), 0, 0, dotSize, dotSize);
    cairo_rectangle(cairo.get(), pageWidth_ - dotSize, pageHeight_ - dotSize, dotSize, dotSize);
    cairo_fill(cairo.get());
  }

  std::unique_ptr<PrintPort> port_;
  bool hasFailed_ = false;
  bool hasPages_ = false;

  // The size of the sheet in points, before the job's scale is applied.
  double pageWidth_;
  double pageHeight_;

  // The surface is declared last because its destruction may still call writeToPort.
  Owned<cairo_surface_t, cairo_surface_destroy> surface_;
};

PrinterDc::PrinterDc(const Device& device, const DevMode& mode, std::string_view port) : Dc(device), mode_(mode), port_(port) {}

PrinterDc::~PrinterDc() { abortDoc(); }

int PrinterDc::startDoc(std::string_view documentName) {
  if (job_) return printFailed;

  auto port = openPort(port_, documentName, mode_);
  if (!port) return printFailed;

  auto job = std::make_unique<Job>(std::move(port), device(), mode_.scale.value_or(100) / 100.0, documentName);
  if (!job->isGood()) return printFailed;

  setPaper(job->surface());
  job_ = std::move(job);
  return printSucceeded;
}

int PrinterDc::startPage() { return job_ && job_->isGood() ? printSucceeded : printFailed; }

int PrinterDc::endPage() {
  if (!job_ || !job_->isGood()) return printFailed;

  // The abort procedure may dispatch messages, and one of them may end the job.
  const bool shouldContinue = !abortProc_ || abortProc_();
  if (!job_) return printFailed;

  if (shouldContinue) {
    // The canvas of the page shows its last texts when it is replaced.
    setPaper(job_->surface());
    job_->endPage(mode_.copies.value_or(1));
  } else {
    job_->cancel();
  }
  return job_->isGood() ? printSucceeded : printFailed;
}

int PrinterDc::endDoc() {
  if (!job_) return printFailed;

  setPaper(nullptr);
  const auto job = std::move(job_);
  return job->finish() ? printSucceeded : printFailed;
}

int PrinterDc::abortDoc() {
  if (!job_) return printFailed;

  setPaper(nullptr);
  job_->cancel();
  job_ = nullptr;
  return printSucceeded;
}

void PrinterDc::setAbortProc(std::function<bool()> shouldContinue) { abortProc_ = std::move(shouldContinue); }

}  // namespace platform
