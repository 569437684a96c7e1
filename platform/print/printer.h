#pragma once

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
class PrinterDc : public Dc {
 public:
  int startDoc(std::string_view name);  // above 0 when the job is open
  int startPage();
  int endPage();  // below 0 after a write error or a cancel
  int endDoc();
  int abortDoc();
  void setAbortProc(std::function<bool()> proc);  // asked at every endPage; false cancels
};
struct Printer {
  std::string driver, device, port;
  static std::optional<Printer> current();                                              // nothing when there is none
  static std::optional<Printer> named(std::string_view device);                         // an entry of the "devices" section
  static DevMode currentMode();                                                         // what the user has set for the current printer
  std::optional<DevMode> documentProperties(const DevMode& wanted, bool prompt) const;  // every member set; nothing when the user cancels
  Device deviceFor(const DevMode& mode) const;                     // CreateIC with GetDeviceCaps: metrics without a job
  std::unique_ptr<PrinterDc> createDC(const DevMode& mode) const;  // null when the printer cannot be reached
};

}  // namespace platform
