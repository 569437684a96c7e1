#include "hostapi/pages/environmenthelp.h"

#include "platform/files/library.h"

namespace vm {

bool showEnvironmentHelp(platform::Param context, int helpId) {
  const platform::Library* const library = platform::Library::loadLibrary("kqsys80.dll");
  if (!library) return false;

  using HelpEntry = void (*)(platform::Param context, int helpId);
  if (const auto entry = reinterpret_cast<HelpEntry>(library->getProcAddress("KQ_HelpForDialogEx"))) entry(context, helpId);
  return true;
}

}  // namespace vm
