#pragma once
// The fixture of all tests that need a letter: a Vantile whose window is a rich text control, in a frame of its own. It prints to a file.

#include <string>
#include <vector>

#include "richtext/control/testing/controlfixture.h"

namespace richtext::control {

// Returns an input field of a letter in RTF.
std::string rtfField(const std::string& name);

// Returns what a shell command writes.
std::string outputOf(const std::string& command);

class LetterFixture : public ControlFixture {
 public:
  LetterFixture() = default;
  ~LetterFixture() override { letterFrame.destroyWindow(); }

  Window createVantile(const std::string& definition);

  // Takes over a definition, and returns its window.
  Window createWindowOf(VnVantile* vantile) const;

  // Replaces the letter, and gives the new one the focus.
  void openLetter(const std::string& definition);
  void openLetter(VnVantile* vantile);

  // Calls a host method of a Vantile's window.
  std::string callMethod(Window vantile, VmFunction method, const std::vector<Argument>& arguments);

  // Returns the blob that a method such as VN_GetFullState stores in its argument.
  Argument takeBlob(Window vantile, VmFunction method);

  int modify(const std::string& statements) const { return vnModify(letter.id(), statements.c_str()); }
  Param print() const { return letter.sendMessage(VNM_PRINT, 1); }

  // Returns the printed text and removes the file. Lines end with "/" and pages with "|".
  std::string printed() const;

  const std::string pdfPath = std::string(std::getenv("VANTILE_DATA")) + "/letters.pdf";
  const Window letterFrame =
      platform::createWindow({.className = "static", .style = platform::WS_POPUP | platform::WS_VISIBLE, .width = 600, .height = 300});
  Window letter;
};

}  // namespace richtext::control
