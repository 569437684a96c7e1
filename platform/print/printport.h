#pragma once
// The way of a finished job to its port.

#include <memory>
#include <string_view>

namespace platform {

class PrintPort {  // nothing arrives anywhere until `deliver`
 public:
  virtual ~PrintPort() = default;
  virtual bool write(std::string_view bytes) = 0;
  virtual bool deliver() = 0;  // false also after any failed write
};
std::unique_ptr<PrintPort> openPort(std::string_view port, std::string_view document);  // null when the port cannot take a job

}  // namespace platform
