// Retrieving the documents of a blob column, the heap that this takes, and painting their pictures.
#include <malloc.h>

#include <array>
#include <cstddef>
#include <memory>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "platform/draw/bitmap.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

constexpr int documentCount = 2000;
constexpr std::size_t documentSize = 100'000;
constexpr std::size_t megabyte = 1 << 20;

vm::Transaction& documentDatabase() {
  static const bool isFilled = [] {
    vm::Transaction& database = ProductDatabase::instance().connection();
    database.run("create table photos (id int not null primary key, photo image null)");
    const std::string document(documentSize, 'x');
    for (int id = 1; id <= documentCount; id++) {
      const std::string number = std::to_string(id);
      database.run("insert photos values (" + number + ", null)");
      database.updateBlob("photos", "photo", "where id = " + number, document);
    }
    return database.commit();
  }();
  vm::Transaction& database = ProductDatabase::instance().connection();
  if (!isFilled) database.fail(dbFailed, "the documents cannot be written");
  return database;
}

std::unique_ptr<vn::VnInstance> makeAlbum() {
  auto album = vn::makeVantile(
      "release 8; vantile(units=1) table(column=(type=long key=yes name=id dbname='id') column=(type=blob name=photo dbname='photo') "
      "retrieve='select id from photos order by id') detail(height=100) "
      "tableblob(band=detail id=2 x='0' y='0' width='120' height='90' table='photos' keyclause='id = :id' template='t' clientname='id')");
  return album;
}

void retrieveDocuments(benchmark::State& state) {
  const auto album = makeAlbum();
  vn::connectionOf(*album).ownerTransaction = &documentDatabase();
  for (auto _ : state) {
    vn::discardRows(*album);
    vn::retrievalOf(*album).start({}, /*yields=*/false);
    const vn::Rows& rows = *vn::viewOf(*album).rows;
    const bool isComplete = rows.count() == documentCount && rows.blob(rows.row(documentCount - 1), 2).value_or("").size() == documentSize;
    if (!isComplete) state.SkipWithError("the documents were not retrieved");
  }
}

void selectDocuments(benchmark::State& state) {
  vm::Transaction& database = documentDatabase();
  for (auto _ : state) {
    for (int id = 1; id <= documentCount; id++) {
      const auto document = database.selectBlob("photo", "from photos where id = " + std::to_string(id));
      if (!document || document->size() != documentSize) state.SkipWithError("a document was not read");
    }
  }
}

double heapOfDocuments() {
  const auto album = makeAlbum();
  vn::connectionOf(*album).ownerTransaction = &documentDatabase();
  const auto heapSize = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
  const double before = heapSize();
  vn::retrievalOf(*album).start({}, /*yields=*/false);
  return (heapSize() - before) / double(20 * megabyte);
}

// Ten large pictures fill the window.
void paintPicturesAgain(benchmark::State& state) {
  const auto album = makeAlbum();
  const std::string photo = platform::Bitmap(2000, 1500).toPng();
  for (int row = 0; row < 10; row++) vn::viewOf(*album).rows->append(std::array{vn::Cell(row), vn::Cell::text(photo)});
  const vn::PaintedVantile first(*album, {200, 1000});
  for (auto _ : state) vn::PaintedVantile(*album, {200, 1000});
}

void drawReducedBitmaps(benchmark::State& state) {
  const platform::Bitmap photo(120, 90);
  for (auto _ : state) {
    platform::Bitmap window(200, 1000);
    platform::Dc dc(window);
    for (int row = 0; row < 10; row++) dc.bitBlt({0, row * 100, 120, row * 100 + 90}, photo, {0, 0, 120, 90});
  }
}

const Compare retrieval({"retrieve 2,000 documents of 100 KB", "selectBlob for each", 2, retrieveDocuments, selectDocuments});
const Compare heap({"heap taken by 2,000 documents of 100 KB", "20 MB", 1, heapOfDocuments});
const Compare repaint({"paint ten large pictures again", "drawing small bitmaps", 10, paintPicturesAgain, drawReducedBitmaps});

}  // namespace
