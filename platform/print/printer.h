#pragma once
// Printers, their settings, and drawing on paper. Every job is written as PDF.
//
// "devices" of the user's settings lists printers as name=driver,port; an empty entry takes one away. "PDF" is there without an entry.
// The port says where a finished job goes: a file; "lp:queue", a queue of the machine's print service; nothing, a new file with the
// document's name in the folder that "Folder" of section "PDF" names, or else in ~/PDF.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/dc.h"
#include "platform/draw/device.h"

namespace platform {

struct DevMode {  // DEVMODE; a member that is set is a bit of the fields mask
  std::optional<int> orientation{}, paperSize{}, paperLength{}, paperWidth{}, scale{}, copies{}, defaultSource{}, printQuality{}, color{},
      duplex{};
  bool operator==(const DevMode&) const = default;
};

class PrinterDc : public Dc {  // measures until a job is open
 public:
  PrinterDc(const Device& device, const DevMode& mode, std::string_view port);
  ~PrinterDc();                         // a job that is still open is lost, and leaves nothing
  int startDoc(std::string_view name);  // above 0 when the job is open
  int startPage();                      // may be left out
  int endPage();                        // below 0 after a write error or a cancel
  int endDoc();                         // above 0 when the whole job is where it should go; a job without pages prints nothing
  int abortDoc();
  void setAbortProc(std::function<bool()> proc);  // asked at every endPage; false cancels

 private:
  struct Job;
  int copies_;
  double scale_;  // of what is drawn, on paper
  std::string port_;
  std::function<bool()> abortProc_;
  std::unique_ptr<Job> job_;
};

struct Printer {
  std::string driver, device, port;
  static std::optional<Printer> defaultPrinter();                 // nothing when there is none
  static std::optional<Printer> byName(std::string_view device);  // an entry of the "devices" section
  DevMode documentProperties(const DevMode& wanted) const;        // every member set; lengths of 0 leave the size to the paper's code
  Device deviceFor(const DevMode& mode) const;                    // CreateIC with GetDeviceCaps: metrics without a job
  std::unique_ptr<PrinterDc> createDC(const DevMode& mode) const;
};

}  // namespace platform
