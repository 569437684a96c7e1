#include "vantile/render/testing/printedwords.h"

#include <poppler-document.h>
#include <poppler-page.h>

#include <functional>
#include <memory>

#include "platform/draw/lengthunits.h"

namespace vn {
namespace {

std::string utf8Of(const poppler::ustring& text) {
  const poppler::byte_array bytes = text.to_utf8();
  return {bytes.begin(), bytes.end()};
}

void forEachSheet(const std::string& pdfPath, const std::function<void(int sheet, const poppler::page&)>& visit) {
  const std::unique_ptr<poppler::document> document(poppler::document::load_from_file(pdfPath));
  for (int sheet = 0; document && sheet < document->pages(); sheet++) {
    if (const std::unique_ptr<poppler::page> page(document->create_page(sheet)); page) visit(sheet, *page);
  }
}

}  // namespace

std::vector<PrintedWord> wordsOfDocument(const std::string& pdfPath) {
  constexpr int margin = 1000;
  const auto toUnits = [](double points) { return int(points * 1000 / platform::pointsPerInch) - margin; };

  std::vector<PrintedWord> words;
  forEachSheet(pdfPath, [&](int sheet, const poppler::page& page) {
    for (const poppler::text_box& word : page.text_list()) {
      const poppler::rectf box = word.bbox();
      words.push_back({utf8Of(word.text()), sheet, {toUnits(box.left()), toUnits(box.top()), toUnits(box.right()), toUnits(box.bottom())}});
    }
  });
  return words;
}

std::vector<std::string> sheetsOfDocument(const std::string& pdfPath) {
  std::vector<std::string> sheets;
  forEachSheet(pdfPath, [&](int, const poppler::page& page) {
    sheets.push_back(utf8Of(page.text({}, poppler::page::non_raw_non_physical_layout)));
  });
  return sheets;
}

}  // namespace vn
