#include "platform/draw/fontface.h"

#include <cairo-ft.h>
#include <fontconfig/fontconfig.h>
#include <freetype/tttables.h>

#include <stdexcept>
#include <tuple>

#include "platform/draw/font.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr char sans[] = "Liberation Sans", serif[] = "Liberation Serif", mono[] = "Liberation Mono";
constexpr int bold = 600;  // this weight and all above

// Which family stands in for one that is not installed.
constexpr struct {
  const char *name, *family;
} standIns[] = {
    {"Arial", sans},     {"Helvetica", sans},          {"Helv", sans},    {"MS Sans Serif", sans},
    {"System", sans},    {"Times New Roman", serif},   {"Times", serif},  {"Tms Rmn", serif},
    {"MS Serif", serif}, {"Courier New", mono},        {"Courier", mono}, {"Fixedsys", mono},
    {"Terminal", mono},  {"Wingdings", "DejaVu Sans"},
};

std::string_view standInFor(const LogFont& description) {
  for (const auto& [name, family] : standIns) {
    if (CodePage::active().compareNoCase(description.faceName, name) == 0) return family;
  }
  constexpr int roman = 0x10, modern = 0x30, fixedPitch = 1;
  const int family = description.pitchAndFamily & 0xF0, pitch = description.pitchAndFamily & 3;
  return family == roman ? serif : family == modern || pitch == fixedPitch ? mono : sans;
}

FcConfig* installedFonts() {
  static const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> fonts(FcInitLoadConfigAndFonts(), FcConfigDestroy);
  return fonts.get();
}

struct FontFile {
  std::string path;
  int index = 0;
  bool isBold = false, isItalic = false;
};

// The file of a family that is nearest to what is wanted; no rules of the user or the system take part.
std::optional<FontFile> findFile(std::string_view family, bool wantBold, bool wantItalic) {
  if (family.empty()) return {};
  const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> wanted(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(std::string(family).c_str()));
  FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
  FcPatternAddBool(wanted.get(), FC_VARIABLE, FcFalse);
  const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> members(
      FcObjectSetBuild(FC_FILE, FC_INDEX, FC_WEIGHT, FC_SLANT, FC_WIDTH, nullptr), FcObjectSetDestroy);
  const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> found(FcFontList(installedFonts(), wanted.get(), members.get()),
                                                                      FcFontSetDestroy);
  if (!found) return {};

  std::optional<FontFile> best;
  std::tuple<int, int, int, std::string> least;
  for (FcPattern* font : std::span(found->fonts, std::size_t(found->nfont))) {
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN, width = FC_WIDTH_NORMAL, index = 0;
    FcChar8* path = nullptr;
    FcPatternGetInteger(font, FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(font, FC_SLANT, 0, &slant);
    FcPatternGetInteger(font, FC_WIDTH, 0, &width);
    FcPatternGetInteger(font, FC_INDEX, 0, &index);
    if (FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch) continue;
    const FontFile file{reinterpret_cast<const char*>(path), index, weight >= FC_WEIGHT_DEMIBOLD, slant != FC_SLANT_ROMAN};
    const std::tuple distance(std::abs(width - FC_WIDTH_NORMAL), int(file.isItalic != wantItalic),
                              std::abs(weight - (wantBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR)), file.path);
    if (best && distance >= least) continue;
    best = file;
    least = distance;
  }
  return best;
}

FT_Library freeType() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made) != 0) throw std::runtime_error("FreeType cannot be started");
    return made;
  }();
  return library;
}

FontFace openFace(const FontFile& source, bool wantBold, bool wantItalic) {
  FontFace face;
  if (FT_New_Face(freeType(), source.path.c_str(), source.index, &face.file) != 0) {
    throw std::runtime_error("The font file " + source.path + " cannot be read");
  }
  const FT_Face file = face.file;
  face.isSymbolFont = FT_Select_Charmap(file, FT_ENCODING_UNICODE) != 0 && FT_Select_Charmap(file, FT_ENCODING_MS_SYMBOL) == 0;
  face.unitsPerEm = file->units_per_EM;
  face.ascent = file->ascender;
  face.descent = -file->descender;
  face.underline = file->underline_position;
  face.thickness = std::max<int>(file->underline_thickness, face.unitsPerEm / 24);
  face.strikeOut = face.ascent / 3;
  if (const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(file, FT_SFNT_OS2));
      table && table->usWinAscent + table->usWinDescent > 0) {
    face.ascent = table->usWinAscent;
    face.descent = table->usWinDescent;
    if (table->yStrikeoutPosition > 0) face.strikeOut = table->yStrikeoutPosition;
  }
  if (const auto* table = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(file, FT_SFNT_HHEA))) {
    face.lineGap = std::max(0, table->Line_Gap - (face.ascent + face.descent - (table->Ascender - table->Descender)));
  }

  face.cairo = cairo_ft_font_face_create_for_ft_face(file, 0);
  unsigned missing = 0;
  if (wantBold && !source.isBold) missing |= CAIRO_FT_SYNTHESIZE_BOLD;
  if (wantItalic && !source.isItalic) missing |= CAIRO_FT_SYNTHESIZE_OBLIQUE;
  if (missing != 0) {
    cairo_ft_font_face_set_synthesize(face.cairo, missing);
    face.syntheticOverhang = (face.ascent + face.descent) / 4;
  }
  return face;
}

}  // namespace

std::uint32_t FontFace::glyph(char16_t character) const {
  constexpr int privateArea = 0xF000;  // where fonts of symbols keep them
  return FT_Get_Char_Index(file, isSymbolFont && character < 0x100 ? privateArea + character : character);
}

const FontFace::GlyphMetrics& FontFace::glyphMetrics(std::uint32_t glyph) const {
  const auto [found, isNew] = glyphMetrics_.try_emplace(glyph);
  if (isNew && FT_Load_Glyph(file, glyph, FT_LOAD_NO_SCALE) == 0) {
    const FT_Glyph_Metrics& metrics = file->glyph->metrics;
    const int left = int(metrics.horiBearingX), width = int(metrics.width);
    found->second = {int(metrics.horiAdvance), left - syntheticOverhang, left + width + syntheticOverhang};
  }
  return found->second;
}

const FontFace& fontFaceFor(const LogFont& description) {
  const bool wantBold = description.weight >= bold, wantItalic = description.italic != 0;
  auto source = findFile(CodePage::active().toUtf8(description.faceName), wantBold, wantItalic);
  if (!source) source = findFile(standInFor(description), wantBold, wantItalic);
  if (!source) source = findFile(sans, wantBold, wantItalic);
  if (!source) throw std::runtime_error("The fonts of the package fonts-liberation2 are not installed");

  // Never destroyed: fonts are in use until the last window has gone.
  static auto& faces = *new std::map<std::tuple<std::string, int, bool, bool>, FontFace>;
  const std::tuple key(source->path, source->index, wantBold, wantItalic);
  const auto found = faces.find(key);
  return found != faces.end() ? found->second : faces.emplace(key, openFace(*source, wantBold, wantItalic)).first->second;
}

}  // namespace platform
