// Paints the documents in the cells of a blob column.
#include <algorithm>
#include <cstddef>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/com/olepicture.h"
#include "vantile/ole/celldocuments.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/textdrawing.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/sharing.h"

namespace vn {

namespace {

// The pictures that were painted last, so that painting the same cells again decodes nothing.
class DocumentPictures {
 public:
  // Returns the picture of the document with this number, for drawing it in this size. It is valid until the next call.
  const platform::OlePicture& get(double number, std::string_view document, Size size, bool isForScreen) {
    const auto found =
        std::ranges::find_if(pictures_, [&](const CachedPicture& cached) { return cached.number == number && cached.size == size; });
    if (found != pictures_.end()) {
      pictures_.splice(pictures_.begin(), pictures_, found);
      return pictures_.front().picture;
    }

    platform::OlePicture picture(document);
    picture.reduceTo(size, /*keepsJpegFile=*/!isForScreen);
    memorySize_ += picture.memorySize();
    pictures_.push_front({number, size, std::move(picture)});
    removeOldest();
    return pictures_.front().picture;
  }

 private:
  struct CachedPicture {
    double number;
    Size size;
    platform::OlePicture picture;
  };

  // Far more than a screen full of pictures needs. Documents that cannot be drawn need no memory, but are counted too.
  static constexpr std::size_t maxMemorySize = std::size_t(64) << 20;
  static constexpr std::size_t maxPictures = 1000;

  void removeOldest() {
    while (pictures_.size() > 1 && (memorySize_ > maxMemorySize || pictures_.size() > maxPictures)) {
      memorySize_ -= pictures_.back().picture.memorySize();
      pictures_.pop_back();
    }
  }

  // The one that was painted last comes first.
  std::list<CachedPicture> pictures_;
  std::size_t memorySize_ = 0;
};

void paintCellDocument(PaintContext& context, const VnTableBlob& blob, const Rect& rect) {
  const std::shared_ptr<Rows> rows = context.view.displayedRows();
  const long row = context.evaluation.row();
  if (rect.isRectEmpty() || !context.dirtyRegion.rectInRegion(rect)) return;

  // The name comes first, because functions of the host in its expression may change the rows.
  const std::string name = clientNameOf(blob, context.evaluation);
  if (row < 0 || row >= rows->count()) return;

  const std::optional<std::string_view> document = rows->blob(rows->row(row), blob.column.value);
  if (!document) return;

  context.dc.selectObject(documentNameFont(context));
  const OpenDocuments* const openDocuments = primaryVantile(context.vantile).state.find<OpenDocuments>();
  const auto open = openDocuments ? openDocuments->find({TrackedRow(*rows, row), blob.column.value}) : nullptr;

  // The cell has other contents than the open document if the row has been reselected meanwhile.
  if (open && open->server() && open->contents() == *document) {
    open->name = name;
    return callForeign(context.vantile, [&] { open->draw(context.dc, rect); });
  }

  const double number = rows->row(row).cells()[blob.column.value].number();
  auto& pictures = context.vantile.state.get<DocumentPictures>();
  pictures.get(number, *document, {rect.width(), rect.height()}, context.dc.isScreen()).draw(context.dc, rect, name);
}

}  // namespace

void paintTableBlob(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  paintCellDocument(context, static_cast<const VnTableBlob&>(object), rect);
  drawBorder(context.dc, context.target.scale, rect, appearance.border);
}

}  // namespace vn
