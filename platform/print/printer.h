#pragma once
// Printers, their settings, and the device context that draws on paper. Every job is written as PDF.
//
// The section [devices] of the user's settings lists the printers as name=driver,port; an empty value removes a printer. The printer "PDF"
// exists without an entry. The port says where a finished job goes:
//   - A file name: the job replaces that file.
//   - "lp:queue": the job goes to that queue of the system's print service.
//   - Empty: the job becomes a new file named after the document, in the folder that [PDF] Folder names, or else in ~/PDF.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/device.h"

namespace platform {

// The values of the members of DevMode, under their Windows names.
enum PaperOrientation { DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2 };
enum PaperSize {
  DMPAPER_LETTER = 1,
  DMPAPER_TABLOID = 3,
  DMPAPER_LEGAL = 5,
  DMPAPER_EXECUTIVE = 7,
  DMPAPER_A3 = 8,
  DMPAPER_A4 = 9,
  DMPAPER_A5 = 11,
  DMPAPER_ENV_10 = 20,
  DMPAPER_ENV_DL = 27,
  DMPAPER_ENV_C5 = 28,

  // From here on each printer has sizes of its own.
  DMPAPER_USER = 256,
};
enum PaperSource { DMBIN_AUTO = 7 };
enum PrintColor { DMCOLOR_MONOCHROME = 1, DMCOLOR_COLOR = 2 };
enum PrintDuplex { DMDUP_SIMPLEX = 1, DMDUP_VERTICAL = 2, DMDUP_HORIZONTAL = 3 };

// The settings of a print job, like DEVMODE in Windows. A member that is not set takes the printer's default.
struct DevMode {
  std::optional<int> orientation{};

  // The default is A4 or Letter, whichever is usual where the system's locale says that the user is. An unknown size is taken for it.
  std::optional<int> paperSize{};

  // In tenths of a millimetre. A positive value overrides that side of `paperSize`.
  std::optional<int> paperLength{};
  std::optional<int> paperWidth{};

  // In percent. At 50 everything is printed at half its size, so the page has twice as many pixels each way.
  std::optional<int> scale{};

  // Each page is repeated this many times in a row; the copies are not collated.
  std::optional<int> copies{};

  // The paper source and the quality are stored, but have no effect.
  std::optional<int> defaultSource{};
  std::optional<int> printQuality{};

  std::optional<int> color{};

  // Has an effect in a print queue, whose own setting is the default.
  std::optional<int> duplex{};

  // Whether the page reaches to the edges of the paper, as it must when the paper itself divides what is printed, such as a sheet of
  // labels.
  bool isBorderless = false;

  bool operator==(const DevMode&) const = default;
};

// A device context that prints. Call startDoc, then draw each page and call endPage, and finish with endDoc. Outside a job it can be used
// for measuring, and drawing has no effect. As in Windows, these functions return a positive number on success and a negative one on
// failure.
class PrinterDc : public Dc {
 public:
  PrinterDc(const Device& device, const DevMode& mode, std::string_view port);

  // Aborts a job that is still open.
  ~PrinterDc();

  // Fails if a job is already open or the port cannot be opened.
  int startDoc(std::string_view documentName);

  // Only checks that the job is still good, because a page begins automatically.
  int startPage();

  // Outputs the page, even if it is empty. After a write error or a cancel it fails for the rest of the job.
  int endPage();

  // Delivers the job to its port. Anything drawn since the last endPage is dropped, and a job without pages succeeds without any output.
  int endDoc();

  // Ends the job without any output.
  int abortDoc();

  // Installs a function that every endPage calls first. If it returns false, the job is cancelled. It may dispatch window messages.
  void setAbortProc(std::function<bool()> shouldContinue);

  // The settings with which the device was made.
  const DevMode& mode() const { return mode_; }

 private:
  class Job;

  const DevMode mode_;
  std::string port_;
  std::function<bool()> abortProc_;
  std::unique_ptr<Job> job_;
};

// A paper size or a paper source that a printer offers. `code` is its value in DevMode.
struct PrinterOption {
  int code = 0;
  std::string name{};
};

// A printer from the user's settings. All printers have the same capabilities and differ only in their port.
struct Printer {
  std::string driver;

  // The name of the printer.
  std::string device;

  std::string port;

  // Returns the printer of setCurrent, or else the first printer of the user's settings, or else "PDF". Returns nullopt if that has been
  // removed too.
  static std::optional<Printer> defaultPrinter();

  // Makes a printer the default of this process, together with the settings that the user chose for it.
  static void setCurrent(const Printer& printer, const DevMode& mode);

  // Undoes setCurrent.
  static void resetCurrent();

  // Returns the settings given to setCurrent. Until then no member is set, which stands for the printer's defaults.
  static DevMode currentMode();

  static std::optional<Printer> byName(std::string_view device);

  // Returns the printers of the user's settings in their order, and then "PDF".
  static std::vector<Printer> installedPrinters();

  // Return the values that DevMode::paperSize and DevMode::defaultSource can have.
  std::vector<PrinterOption> papers() const;
  std::vector<PrinterOption> bins() const;

  // Returns `wanted` with all members set except `duplex`; missing and invalid values are replaced by the defaults.
  DevMode documentProperties(const DevMode& wanted) const;

  // Returns the resolution and page size that a job with these settings would have.
  Device deviceFor(const DevMode& mode) const;

  std::unique_ptr<PrinterDc> createDC(const DevMode& mode) const;
};

}  // namespace platform
