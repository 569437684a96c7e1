// What pictures add to a printed report, in time and in the size of the file. The baseline is the same report without them.
#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "platform/draw/pixels.h"
#include "platform/draw/testing/encodepicture.h"
#include "platform/testing/seededruns.h"
#include "vantile/render/printing/print.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr int invoiceRows = 45000;
constexpr int invoices = 205;

// Returns pixels that compress about as well as those of a photo.
platform::Bitmap makePicture(int side) {
  platform::Bitmap bitmap(side, side);
  platform::RandomSource random(1);
  int shade = 0;
  for (platform::Pixel& pixel : platform::pixelsOf(bitmap.surface())) {
    shade = (shade + random.between(-9, 9)) & 0xFF;
    pixel = platform::opaquePixel(platform::makeColor(unsigned(shade), unsigned(shade) / 2, 0x80));
  }
  return bitmap;
}

// A list of six columns, which is printed into a temporary file.
class Report {
 public:
  Report(const char* name, int rows, int rowHeight, const std::string& objects) : file_(temporaryFile(name)) {
    std::string table;
    std::string columns;
    for (int column = 1; column <= columnCount; column++) {
      const std::string id = std::to_string(column);
      table += " column=(type=char(40) name=c" + id + " dbname=\"c" + id + "\")";
      columns += "column(id=" + id + " x=\"" + std::to_string(column * 1000 - 800) +
                 "\" y=\"0\" width=\"980\" height=\"160\" font.face=\"Arial\" font.height=\"-9\") ";
    }
    vantile_ =
        makeVantile("release 8; vantile(units=2 print.filename=\"" + file_ +
                    "\" print.margin.top=1000 print.margin.bottom=1000) header(height=1000) detail(height=" + std::to_string(rowHeight) +
                    ") table(" + table + ") " + columns + objects);
    for (int row = 0; row < rows; row++) {
      std::array<std::string, columnCount> texts;
      std::array<Cell, columnCount> cells;
      for (int column = 0; column < columnCount; column++) {
        texts[column] = "item " + std::to_string(row * 7919 % (977 + column));
        cells[column] = Cell::text(texts[column]);
      }
      viewOf(*vantile_).rows->append(cells);
    }
  }

  void print(benchmark::State& state) const {
    for (auto _ : state) {
      if (printJob(*vantile_, PrintDialogs::suppressed) != 0) state.SkipWithError("the job failed");
    }
    std::remove(file_.c_str());
  }

  double fileSize() const {
    printJob(*vantile_, PrintDialogs::suppressed);
    const double size = double(std::filesystem::file_size(file_));
    std::remove(file_.c_str());
    return size;
  }

 private:
  static constexpr int columnCount = 6;

  std::string file_;
  std::unique_ptr<VnInstance> vantile_;
};

std::string pictureFile(const char* name, const std::string& contents) {
  const std::string file = temporaryFile(name);
  std::ofstream(file, std::ios::binary) << contents;
  return file;
}

std::string bitmapObject(const char* band, const std::string& file, int side) {
  const std::string size = std::to_string(side);
  return "bitmap(band=" + std::string(band) + " filename=\"" + file + "\" x=\"0\" y=\"0\" width=\"" + size + "\" height=\"" + size + "\")";
}

constexpr int lineHeight = 166;
constexpr int invoiceHeight = 8000;

const Report& plainList() {
  static const Report report("kqbench-plain.pdf", invoiceRows, lineHeight, "");
  return report;
}

const Report& listWithLogo() {
  static const std::string logo = pictureFile("kqbench-logo.png", makePicture(128).toPng());
  static const Report report("kqbench-logo.pdf", invoiceRows, lineHeight, bitmapObject("header", logo, 900));
  return report;
}

const Report& listWithIcons() {
  static const std::string icon = pictureFile("kqbench-icon.png", makePicture(16).toPng());
  static const std::string other = pictureFile("kqbench-other.png", platform::Bitmap(16, 16, 0).toPng());
  static const Report report("kqbench-icons.pdf", invoiceRows, lineHeight,
                             bitmapObject("detail", icon + "~tif(mod(id, 2) = 0, '" + icon + "', '" + other + "')", 160));
  return report;
}

double sizeWithLogo() { return listWithLogo().fileSize() / plainList().fileSize(); }

double sizeOfPhotos() {
  constexpr double oneMegabyte = 1e6;
  const std::string photo = pictureFile("kqbench-photo.jpeg", platform::encodeAs("jpeg", makePicture(480)));
  const Report plain("kqbench-invoices.pdf", invoices, invoiceHeight, "");
  const Report withPhoto("kqbench-photos.pdf", invoices, invoiceHeight, bitmapObject("header", photo, 900));
  return (withPhoto.fileSize() - plain.fileSize()) / oneMegabyte;
}

void printPlainList(benchmark::State& state) { plainList().print(state); }
void printWithLogo(benchmark::State& state) { listWithLogo().print(state); }
void printWithIcons(benchmark::State& state) { listWithIcons().print(state); }

const Compare logoTime({"pictures: print 45,000 rows, a logo on each page", "without the logo", 1.2, printWithLogo, printPlainList});
const Compare iconTime({"pictures: print 45,000 rows, an icon in each", "without the icons", 1.5, printWithIcons, printPlainList});
const Compare logoSize({"pictures: size of the file with a logo on each page", "without the logo", 1.1, sizeWithLogo});
const Compare photoSize({"pictures: what a photo adds to 205 invoices", "one megabyte", 1, sizeOfPhotos});

}  // namespace
