#include "richtext/window/files/converter.h"

#include <optional>
#include <string>
#include <string_view>

#include "platform/controls/control.h"
#include "platform/files/file.h"
#include "platform/support/cstring.h"
#include "richtext/formats/rtf/export/writer.h"
#include "richtext/formats/rtf/import/reader.h"

namespace richtext {
namespace {

class Converter {
 public:
  Converter(Window window, const platform::CreateStruct&) : window_(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  int report(const rtf::Event& event);
  int read(std::string_view text, rtf::Medium medium);
  int readFile(const char* name);
  bool write(rtf::Write request, Param sink, Param value);
  bool beginOutput(Param sink, const char* name);
  bool endOutput();

  const Window window_;
  Param reportValue_ = 0;

  // These exist from the beginning of an output to its end, the second only for a file.
  std::optional<rtf::Writer> writer_;
  std::optional<platform::FileWriter> file_;
};

Param Converter::handleMessage(unsigned message, Param wParam, Param lParam) {
  const unsigned number = platform::loWord(message);
  if (number == converter::reportValue.number) return reportValue_;
  if (number == converter::readFile.number) return readFile(unpack<const char*>(lParam));
  if (number == converter::readText.number) return read(platform::textOrEmpty(unpack<const char*>(lParam)), rtf::Medium::memory);
  if (!rtf::isWriteRequest(number)) return platform::defWindowProc(window_, message, wParam, lParam);

  if (write(rtf::Write(number), wParam, lParam)) return 1;
  report({rtf::Report::writeFailed});
  return 0;
}

int Converter::report(const rtf::Event& event) {
  reportValue_ = event.value.value_or(reportValue_);
  const int id = int(window_.getWindowLong(platform::GWL_ID));
  const Param reply = window_.getParent().sendMessage(platform::WM_COMMAND, platform::makeParam(id, int(event.report)), window_.id());
  return window_.isWindow() ? int(reply) : int(rtf::stopReading);
}

int Converter::read(std::string_view text, rtf::Medium medium) {
  const rtf::Ending ending = rtf::read(text, medium, [this](const rtf::Event& event) { return report(event); });
  if (ending == rtf::Ending::notRtf && medium == rtf::Medium::file) return report({rtf::Report::notRtf});
  return ending == rtf::Ending::stopped ? rtf::replyReadError : rtf::goOn;
}

int Converter::readFile(const char* name) {
  const std::optional<std::string> bytes = platform::readFile(platform::textOrEmpty(name));
  return bytes ? read(*bytes, rtf::Medium::file) : report({rtf::Report::cannotOpen});
}

bool Converter::write(rtf::Write request, Param sink, Param value) {
  if (request == rtf::Write::documentBegin && !beginOutput(sink, unpack<const char*>(value))) return false;
  if (!writer_ || !writer_->write(request, value)) return false;
  return request != rtf::Write::documentEnd || endOutput();
}

bool Converter::beginOutput(Param sink, const char* name) {
  writer_.reset();
  file_.reset();
  if (sink != memorySink && !file_.emplace(platform::textOrEmpty(name))) return false;

  writer_.emplace(file_ ? rtf::Medium::file : rtf::Medium::memory);
  return true;
}

bool Converter::endOutput() {
  const std::string text = writer_->take();
  writer_.reset();
  if (file_) return file_->write(text) && file_->commit();

  report({rtf::Report::output, pack(&text)});
  return true;
}

}  // namespace

Param converterProc(Window window, unsigned message, Param wParam, Param lParam) {
  return platform::controlProc<Converter>(window, message, wParam, lParam);
}

void registerConverter() { platform::registerClass({.name = converterClass, .proc = converterProc, .cursor = platform::IDC_NONE}); }

}  // namespace richtext
