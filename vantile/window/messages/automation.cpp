#include "vantile/window/messages/automation.h"

#include <cstddef>
#include <string>
#include <string_view>

#include "include/kqvne80.h"
#include "platform/files/file.h"
#include "platform/files/profile.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/transfer/saveas.h"

namespace vn {

namespace {

constexpr std::string_view automationSettingsFile = "hvqavni.ini";
constexpr std::size_t maxAutomationText = 512;

std::string automationText(std::string_view section, std::string_view key) {
  return platform::getProfileString(section, key, "", automationSettingsFile).substr(0, maxAutomationText);
}

int automationNumber(std::string_view section, std::string_view key) {
  return platform::getProfileInt(section, key, 0, automationSettingsFile);
}

struct AutomationAnswer {
  // A negative result is an error.
  long result = VN_OK;
  std::string text{};
};

AutomationAnswer answerDescribe(VnInstance& vantile) {
  const std::string requests = automationText("Describe", "Command");
  if (requests.empty()) return {.result = VNE_BADARGUMENT};
  return {.text = layoutInfoOf(vantile).describe(requests).value_or("")};
}

AutomationAnswer answerItem(VnInstance& vantile) {
  const int row = automationNumber("Item", "Row");
  const int column = automationNumber("Item", "Column");
  if (row == 0 || column == 0) return {.result = VNE_BADARGUMENT};

  char text[maxAutomationText] = "";
  const int result = callForeign(
      vantile, [&] { return vnGetItemString(windowOf(vantile).id(), row, column, text, sizeof text, VNB_PRIMARY, /*original=*/0); });
  return {.result = result, .text = text};
}

// The settings count the types from 0.
AutomationAnswer answerSave(VnInstance& vantile) {
  const std::string file = automationText("Save", "Filename");
  if (file.empty()) return {.result = VNE_FAILED};

  const long type = automationNumber("Save", "Type") + 1L;
  return {.result = saveAs(vantile, file, int(automationNumber("Save", "Headings") ? -type : type))};
}

AutomationAnswer answerAutomationRequest(VnInstance& vantile, int kind) {
  switch (kind) {
    case VNA_DESCRIBE:
      return answerDescribe(vantile);
    case VNA_ITEM:
      return answerItem(vantile);
    case VNA_SAVE:
      return answerSave(vantile);
    default:
      return {};
  }
}

}  // namespace

long runAutomationRequest(VnInstance& vantile, int kind) {
  const AutomationAnswer answer = answerAutomationRequest(vantile, kind);
  if (answer.result < 0) return answer.result;

  const std::string file = automationText("Output", "Filename");
  if (file.empty()) return VNE_FAILED;

  platform::FileWriter output(file);
  output.write(answer.text);
  return output.commit() ? VN_OK : VNE_FAILED;
}

}  // namespace vn
