#include "platform/draw/font.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <functional>
#include <unordered_map>

#include "platform/draw/fontrecord.h"
#include "platform/draw/textlines.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

struct FontKey {
  LogFont description;
  int characterExtra;

  bool operator==(const FontKey&) const = default;
};

struct FontKeyHash {
  std::size_t operator()(const FontKey& key) const {
    constexpr std::size_t prime = 1000003;
    const LogFont& font = key.description;
    const int flags = font.italic | font.underline << 8 | font.strikeOut << 16;
    const int family = font.charSet | font.pitchAndFamily << 8;

    std::size_t hash = std::hash<std::string_view>()(font.faceName);
    for (const int value : {font.height, font.width, font.escapement, font.weight, flags, family, key.characterExtra}) {
      hash = hash * prime + std::size_t(value);
    }
    return hash;
  }
};

struct FontCache {
  // A deque never moves its elements, so a Font can point at its record.
  std::deque<FontRecord> records;

  std::unordered_map<FontKey, const FontRecord*, FontKeyHash> recordsByKey;
};

// The cache is never destroyed, because windows may still use their fonts while static objects are destroyed.
FontCache& fontCache() {
  static FontCache& cache = *new FontCache;
  return cache;
}

const FontRecord& findOrCreateRecord(const LogFont& description, int characterExtra) {
  FontCache& cache = fontCache();
  const FontRecord*& record = cache.recordsByKey[{description, characterExtra}];
  if (!record) record = &cache.records.emplace_back(description, characterExtra, Param(cache.records.size()));
  return *record;
}

const FontRecord& systemFontRecord() {
  static const FontRecord& record = findOrCreateRecord({.height = 16, .weight = FW_BOLD, .faceName = "System"}, /*characterExtra=*/0);
  return record;
}

constexpr int LogFont::*logFontNumbers[] = {&LogFont::height, &LogFont::width, &LogFont::escapement, &LogFont::orientation,
                                            &LogFont::weight};
constexpr std::uint8_t LogFont::*logFontBytes[] = {&LogFont::italic,  &LogFont::underline,     &LogFont::strikeOut,
                                                   &LogFont::charSet, &LogFont::outPrecision,  &LogFont::clipPrecision,
                                                   &LogFont::quality, &LogFont::pitchAndFamily};

}  // namespace

LogFont LogFont::fromBytes(std::string_view bytes) {
  ByteReader reader(bytes.substr(0, byteSize - 1));
  LogFont font;
  for (const auto member : logFontNumbers) font.*member = reader.take<std::int32_t>();
  for (const auto member : logFontBytes) font.*member = reader.take<std::uint8_t>();
  const std::string_view name = reader.take(reader.left());
  font.faceName = name.substr(0, name.find('\0'));
  return font;
}

std::string LogFont::toBytes() const {
  std::string bytes;
  ByteWriter writer(bytes);
  for (const auto member : logFontNumbers) writer.put<std::int32_t>(this->*member);
  for (const auto member : logFontBytes) writer.put(this->*member);
  bytes += faceName;
  bytes.resize(byteSize - 1);
  return bytes + '\0';
}

Font::Font() : record_(&systemFontRecord()) {}
Font::Font(const LogFont& description, int characterExtra) : record_(&findOrCreateRecord(description, characterExtra)) {}

const LogFont& Font::logFont() const { return record_->logFont; }
const CodePage& Font::codePage() const { return record_->codePage; }
const TextMetrics& Font::getTextMetrics() const { return record_->metrics; }
const std::array<std::int16_t, 256>& Font::getCharWidth() const { return record_->widths; }

bool Font::canDraw(std::string_view text) const {
  bool hasAllGlyphs = true;
  record_->forEachCharacter(text, [&](const FontRecord::Character& character, std::size_t /*offset*/, std::size_t /*size*/) {
    hasAllGlyphs &= character.glyph != 0;
  });
  return hasAllGlyphs;
}

Size Font::getTextExtent(std::string_view text) const { return {record_->width(text), record_->metrics.height}; }

HorizontalExtent Font::getInkExtent(std::string_view text) const { return record_->inkExtent(text); }

Size Font::calcRect(std::string_view text, int width, unsigned format) const {
  const DrawnText drawn(text, format);
  Size size;
  for (const TextLine& line : breakIntoLines(*record_, drawn.text, width, format)) {
    size.cx = std::max(size.cx, line.width);
    size.cy += record_->metrics.height;
  }
  return size;
}

Param Font::handle() const { return record_ == &systemFontRecord() ? 0 : record_->index + 1; }

Font Font::fromHandle(Param handle) {
  Font font;
  const std::deque<FontRecord>& records = fontCache().records;
  if (handle > 0 && handle <= Param(records.size())) font.record_ = &records[std::size_t(handle - 1)];
  return font;
}

}  // namespace platform
