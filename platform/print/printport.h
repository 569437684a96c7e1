#pragma once
// The way of a finished job to its port.

#include <memory>
#include <string>
#include <string_view>

namespace platform {

class PrintPort {  // nothing arrives anywhere until `deliver`
 public:
  virtual ~PrintPort() = default;
  virtual bool write(std::string_view bytes) = 0;
  virtual bool deliver() = 0;  // false also after any failed write
};
std::unique_ptr<PrintPort> openPort(std::string_view port, std::string_view document);  // null when the port cannot take a job

// The file that received the most recently delivered job. It is empty before the first job and after a job that went to a print queue.
const std::string& lastPrintedFile();

}  // namespace platform
