#include "vantile/html/walk.h"

#include <algorithm>
#include <memory>

#include "vantile/html/placing.h"
#include "vantile/rows/store/groups.h"

namespace vn::html {

namespace {

class Walk {
 public:
  Walk(const View& view, RowRange rows, BandWriter& writer)
      : vantile_(view.vantile()),
        rows_(rows),
        rowCount_(view.rowCount()),
        groups_(vantile_.groups.empty() || view.criteria ? nullptr : view.groups().shared_from_this()),
        writer_(writer) {}

  void run() {
    writeHeaders();
    long lastLine = rows_.first;
    for (long row = rows_.first; row < rows_.end;) {
      const RowRange line{row, endOfLine(row)};
      writeLine(line);
      lastLine = row;
      row = line.end;
    }
    writeBandsBelow(lastLine);
  }

 private:
  int levelCount() const { return groups_ ? groups_->levelCount() : 0; }

  long endOfLine(long row) const {
    const long limit = std::min(row + std::max(vantile_.rowsPerDetail, 1), rows_.end);
    long end = row + 1;
    while (end < limit && (!groups_ || groups_->levelStartingAt(end) == levelCount())) end++;
    return end;
  }

  void writeHeaders() {
    writer_.beginEdge(rows_.first);
    for (const auto& header : vantile_.headers) writer_.writeBand(*header, {rows_.first, rows_.first + 1}, BandWriter::BandUse::once);
  }

  void writeLine(RowRange line) {
    writer_.beginLine(line);
    const auto writeRepeated = [&](const VnBand& band) { writer_.writeBand(band, line, BandWriter::BandUse::eachLine); };

    // Every page repeats the headers of all groups.
    const int firstLevel = line.first == rows_.first ? 0 : groups_ ? groups_->levelStartingAt(line.first) : levelCount();
    for (int level = firstLevel; level < levelCount(); level++) {
      const VnBand& header = vantile_.groups[std::size_t(level)]->header;
      if (header.height >= minimumBandHeight && !header.objects.empty()) writeRepeated(header);
    }

    writeRepeated(vantile_.detail);

    const int endingLevel = groups_ ? groups_->levelEndingAt(line.end - 1) : levelCount();
    for (int level = levelCount() - 1; level >= endingLevel; level--) writeRepeated(vantile_.groups[std::size_t(level)]->trailer);
  }

  void writeBandsBelow(long lastLine) {
    writer_.beginEdge(lastLine);
    const RowRange line{lastLine, lastLine + 1};
    if (rows_.end >= rowCount_ && !vantile_.summary.objects.empty()) writer_.writeBand(vantile_.summary, line, BandWriter::BandUse::once);
    if (!vantile_.footer.objects.empty()) writer_.writeBand(vantile_.footer, line, BandWriter::BandUse::once);
  }

  const VnInstance& vantile_;
  const RowRange rows_;
  const long rowCount_;

  // Null if there are no groups. It is shared because expressions can call the host, which may make the view drop its groups.
  const std::shared_ptr<const Groups> groups_;

  BandWriter& writer_;
};

}  // namespace

void walkBands(const View& view, RowRange rows, BandWriter& writer) { Walk(view, rows, writer).run(); }

}  // namespace vn::html
