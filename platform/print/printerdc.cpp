#include <cairo-pdf.h>

#include <ctime>

#include "platform/print/printer.h"
#include "platform/print/printport.h"
#include "platform/text/codepage.h"

namespace platform {

struct PrinterDc::Job {
  std::unique_ptr<PrintPort> output;
  cairo_surface_t* sheet = nullptr;
  double width = 0, height = 0;  // in the units of the sheet: points, before the scale
  int pages = 0;
  bool failed = false;

  ~Job() { cairo_surface_destroy(sheet); }
  static cairo_status_t write(void* closure, const unsigned char* bytes, unsigned size) {
    Job& job = *static_cast<Job*>(closure);
    if (!job.failed && !job.output->write({reinterpret_cast<const char*>(bytes), size})) job.failed = true;
    return job.failed ? CAIRO_STATUS_WRITE_ERROR : CAIRO_STATUS_SUCCESS;
  }
  bool isGood() const { return !failed && cairo_surface_status(sheet) == CAIRO_STATUS_SUCCESS; }
  // Cairo keeps the area that is drawn on as a set of rectangles, one for every text, which costs a fifth of its time. Two white specks in
  // the corners of the sheet make it a single one.
  void beginPage() {
    const auto cairo = cairoOnSheet();
    cairo_set_source_rgb(cairo.get(), 1, 1, 1);
    constexpr double speck = 0.01;
    cairo_rectangle(cairo.get(), 0, 0, speck, speck);
    cairo_rectangle(cairo.get(), width - speck, height - speck, speck, speck);
    cairo_fill(cairo.get());
  }
  void close() {
    // What was drawn after the last endPage is no page.
    const auto cairo = cairoOnSheet();
    cairo_set_operator(cairo.get(), CAIRO_OPERATOR_CLEAR);
    cairo_paint(cairo.get());
    cairo_surface_finish(sheet);
  }
  std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairoOnSheet() const { return {cairo_create(sheet), cairo_destroy}; }
};

namespace {

std::string dateOfJob() {  // a fixed one where the same job has to give the same file
  const char* const fixed = std::getenv("SOURCE_DATE_EPOCH");
  const std::time_t seconds = fixed ? std::time_t(std::strtoll(fixed, nullptr, 10)) : std::time(nullptr);
  std::tm parts{};
  gmtime_r(&seconds, &parts);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts)};
}

}  // namespace

PrinterDc::PrinterDc(const Device& device, const DevMode& mode, std::string_view port)
    : Dc(device), copies_(mode.copies.value_or(1)), scale_(mode.scale.value_or(100) / 100.0), port_(port) {}
PrinterDc::~PrinterDc() { abortDoc(); }

int PrinterDc::startDoc(std::string_view name) {
  if (job_) return -1;
  auto job = std::make_unique<Job>();
  job->output = openPort(port_, name);
  if (!job->output) return -1;
  job->width = device().physicalWidth * 72.0 / device().logPixelsX;
  job->height = device().physicalHeight * 72.0 / device().logPixelsY;
  job->sheet = cairo_pdf_surface_create_for_stream(Job::write, job.get(), job->width * scale_, job->height * scale_);
  cairo_surface_set_device_scale(job->sheet, scale_, scale_);
  cairo_pdf_surface_set_metadata(job->sheet, CAIRO_PDF_METADATA_TITLE, CodePage::active().toUtf8(name).c_str());
  cairo_pdf_surface_set_metadata(job->sheet, CAIRO_PDF_METADATA_CREATE_DATE, dateOfJob().c_str());
  if (!job->isGood()) return -1;
  job->beginPage();
  setPaper(job->sheet);
  job_ = std::move(job);
  return 1;
}

int PrinterDc::startPage() { return job_ && job_->isGood() ? 1 : -1; }

int PrinterDc::endPage() {
  if (!job_ || !job_->isGood()) return -1;
  const bool goesOn = !abortProc_ || abortProc_();
  if (!job_) return -1;  // messages may have run, and one of them may have ended the job
  if (!goesOn) {
    job_->failed = true;
    return -1;
  }
  for (int copy = 1; copy < copies_; copy++) cairo_surface_copy_page(job_->sheet);
  cairo_surface_show_page(job_->sheet);
  job_->pages++;
  job_->beginPage();
  return job_->isGood() ? 1 : -1;
}

int PrinterDc::endDoc() {
  if (!job_) return -1;
  setPaper(nullptr);
  const auto job = std::move(job_);
  job->close();
  return job->isGood() && (job->pages == 0 || job->output->deliver()) ? 1 : -1;
}

int PrinterDc::abortDoc() {
  if (!job_) return -1;
  setPaper(nullptr);
  job_->failed = true;
  job_ = nullptr;
  return 1;
}

void PrinterDc::setAbortProc(std::function<bool()> proc) { abortProc_ = std::move(proc); }

}  // namespace platform
