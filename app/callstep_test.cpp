// The kinds of parameters that no method of a Vantile has, tested with a method of the test's own.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "app/failure.h"
#include "app/steps.h"
#include "hostapi/scripting/methodbinding.h"
#include "platform/files/file.h"

namespace {

constexpr vm::HostMethod doubleBlob{"testDouble", "source target moment copy any type",
                                    [](const vm::ScriptCall&, vm::Blob source, vm::Reference<vm::Blob> target, VnDateTime moment,
                                       vm::Reference<VnDateTime> copy, vm::HostValue any, vm::Reference<vm::Enumerated<>> type) {
                                      target.store({source.bytes + source.bytes});
                                      copy.store(moment);
                                      type.store({int(any.type)});
                                      return 0.5;
                                    }};

TEST(CallStep, PassesBlobsAsFiles) {
  for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
  vmStart();
  app::Session session;
  session.open("samples/definitions/products.vn");
  const VmMethod method = doubleBlob.describe([](VmCall* call, int count) { return vm::callMethod(doubleBlob, "test", call, count); });

  const std::string source = "samples/gallery/gallery.png";
  const std::string target = std::filesystem::path(std::getenv("VANTILE_DATA")) / "twice.bin";
  testing::internal::CaptureStdout();
  app::callMethod(session, method, std::vector<std::string>{"@" + source, "@" + target, "2025-12-31 18:30", "12x"});
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "0.5\n@" + target + "\n2025-12-31 18:30:00\n" + std::to_string(VMT_TEXT) + "\n");
  EXPECT_EQ(platform::readFile(target), *platform::readFile(source) + *platform::readFile(source));

  const std::vector<std::string> missingFile{"@nosuch", "@" + target, "18:30", "1"};
  EXPECT_THROW(app::callMethod(session, method, missingFile), app::Failure);
}

}  // namespace
