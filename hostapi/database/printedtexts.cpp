#include "hostapi/database/printedtexts.h"

namespace vm {
namespace {

PrintedTexts* currentPrintedTexts = nullptr;

}  // namespace

PrintedTexts::PrintedTexts() : outer_(std::exchange(currentPrintedTexts, this)) {}
PrintedTexts::~PrintedTexts() { currentPrintedTexts = outer_; }

bool PrintedTexts::add(const std::string& text) {
  if (!currentPrintedTexts) return false;
  currentPrintedTexts->texts_.push_back(text);
  return true;
}

}  // namespace vm
