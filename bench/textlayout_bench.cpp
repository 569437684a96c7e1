// Breaking all lines of a rich text of a thousand pages, and the memory that such a text takes.
#include <malloc.h>

#include <utility>

#include "bench/bench.h"
#include "bench/longtext.h"
#include "richtext/layout/fit.h"

namespace {

void fillWithLongText(richtext::Document& document, const richtext::Options& options) {
  richtext::Fragment fragment;
  for (int number = 0; number < paragraphsOfThousandPages; number++) {
    richtext::append(fragment, richtext::textFragment(longTextParagraph(number), {}));
    richtext::append(fragment, richtext::paragraphEndFragment({}, {}));
  }
  document.text.replace({}, std::move(fragment), richtext::fitFor(document, options));
}

void breakAllLines(benchmark::State& state) {
  const richtext::Options options;
  richtext::Document document = richtext::newDocument(options);
  fillWithLongText(document, options);
  for (auto _ : state) richtext::fitAll(document, richtext::wrappingFit(document, options));
}

void measureAllBytes(benchmark::State& state) {
  const richtext::Options options;
  richtext::Document document = richtext::newDocument(options);
  fillWithLongText(document, options);
  const platform::Font font = document.tables.fonts.front().printer;
  for (auto _ : state) {
    for (int index = 0; index < document.text.paragraphs(); index++)
      benchmark::DoNotOptimize(font.getTextExtent(document.text[index].bytes));
  }
}

double heapBytesInUse() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd);
}

double bytesPerCharacter() {
  const richtext::Options options;
  richtext::Document document = richtext::newDocument(options);
  const double before = heapBytesInUse();
  fillWithLongText(document, options);

  // This fills the cache of sums, as a window does.
  benchmark::DoNotOptimize(document.text.totals());
  return (heapBytesInUse() - before) / double(paragraphsOfThousandPages * longTextParagraph(0).size());
}

const Compare breaking({"rich text: break the lines of 1,000 pages", "getTextExtent of the same bytes", 12, breakAllLines,
                        measureAllBytes});
const Compare textMemory({"rich text: memory of 1,000 pages", "one byte for each character", 4, bytesPerCharacter});

}  // namespace
