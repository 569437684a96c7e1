#pragma once
// Delivers the PDF of a print job to its destination: a file or a print queue. A "port" is the text that names it; see printer.h.

#include <memory>
#include <string>
#include <string_view>

namespace platform {

struct DevMode;

// Receives the bytes of one job. Nothing reaches the destination before deliver(), so an abandoned job leaves no trace.
class PrintPort {
 public:
  virtual ~PrintPort() = default;

  // Returns false if the bytes cannot be stored, for example because the disk is full.
  virtual bool write(std::string_view bytes) = 0;

  // Returns false if the job cannot be delivered or an earlier write has failed.
  virtual bool deliver() = 0;
};

// Opens a port for one job, or returns null if that is not possible. `documentName` becomes the job's title in a print queue, or the
// file's name if the port is empty. A print queue obeys the `duplex` of `mode`.
std::unique_ptr<PrintPort> openPort(std::string_view port, std::string_view documentName, const DevMode& mode);

// The file that received the most recently delivered job. It is empty before the first job and after a job that went to a print queue.
const std::string& lastPrintedFile();

}  // namespace platform
