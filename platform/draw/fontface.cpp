#include "platform/draw/fontface.h"

#include <cairo-ft.h>
#include <fontconfig/fontconfig.h>
#include <freetype/tttables.h>

#include <algorithm>
#include <compare>
#include <cstdlib>
#include <map>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "platform/draw/cairohandles.h"
#include "platform/draw/font.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

// ---- Choosing a family ----

// The Liberation fonts lack many mathematical signs.
constexpr std::string_view signFamily = "DejaVu Sans";

// The values of LogFont::pitchAndFamily.
constexpr int romanFamily = 0x10;
constexpr int swissFamily = 0x20;
constexpr int modernFamily = 0x30;
constexpr int pitchMask = 3;
constexpr int fixedPitch = 1;
constexpr int variablePitch = 2;

// These families replace the faces that are not installed. Their letters are as wide as those of Arial, Times New Roman and Courier New.
constexpr std::string_view sansFamily = "Liberation Sans";
constexpr std::string_view serifFamily = "Liberation Serif";
constexpr std::string_view monoFamily = "Liberation Mono";

struct Substitution {
  std::string_view faceName;
  std::string_view family;
};
constexpr Substitution substitutions[] = {
    {"Arial", sansFamily},     {"Helvetica", sansFamily},        {"Helv", sansFamily},      {"MS Sans Serif", sansFamily},
    {"System", sansFamily},    {"Times New Roman", serifFamily}, {"Times", serifFamily},    {"Tms Rmn", serifFamily},
    {"MS Serif", serifFamily}, {"Courier New", monoFamily},      {"Courier", monoFamily},   {"Fixedsys", monoFamily},
    {"Terminal", monoFamily},  {"Symbol", signFamily},           {"Wingdings", signFamily},
};

// A name such as "Arial CE" stands for a script of the face "Arial", whose file holds all of its scripts.
std::string_view withoutScriptSuffix(std::string_view faceName) {
  const std::size_t blank = faceName.rfind(' ');
  if (blank == std::string_view::npos) return faceName;

  for (const std::string_view script : {"CE", "CYR", "Greek", "TUR"}) {
    if (CodePage::active().compareNoCase(faceName.substr(blank + 1), script) == 0) return faceName.substr(0, blank);
  }
  return faceName;
}

// ---- Choosing a file within the family ----

struct FontStyle {
  bool isBold = false;
  bool isItalic = false;

  auto operator<=>(const FontStyle&) const = default;
};

// An installed font, with its properties on fontconfig's scales.
struct FontFile {
  std::string path;

  // The number of the face within the file.
  int index = 0;

  int weight = FC_WEIGHT_REGULAR;
  int slant = FC_SLANT_ROMAN;
  int width = FC_WIDTH_NORMAL;

  FontStyle style() const { return {.isBold = weight >= FC_WEIGHT_DEMIBOLD, .isItalic = slant != FC_SLANT_ROMAN}; }

  // A smaller value is a better match. The path comes last, to make the choice the same on every run.
  auto distanceFrom(FontStyle wanted) const {
    const int wantedWeight = wanted.isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR;
    return std::tuple(std::abs(width - FC_WIDTH_NORMAL), style().isItalic != wanted.isItalic, std::abs(weight - wantedWeight), path);
  }
};

std::optional<FontFile> toFontFile(FcPattern* font) {
  constexpr int firstValue = 0;
  FcChar8* path = nullptr;
  if (FcPatternGetString(font, FC_FILE, firstValue, &path) != FcResultMatch) return std::nullopt;

  FontFile file{.path = reinterpret_cast<const char*>(path)};
  FcPatternGetInteger(font, FC_INDEX, firstValue, &file.index);
  FcPatternGetInteger(font, FC_WEIGHT, firstValue, &file.weight);
  FcPatternGetInteger(font, FC_SLANT, firstValue, &file.slant);
  FcPatternGetInteger(font, FC_WIDTH, firstValue, &file.width);
  return file;
}

FcConfig* installedFonts() {
  static const Owned<FcConfig, FcConfigDestroy> config(FcInitLoadConfigAndFonts());
  return config.get();
}

// Returns the file of the family that is closest to the style. The fonts are listed rather than matched, because matching would apply the
// substitution rules of this machine.
std::optional<FontFile> findFontFile(std::string_view family, FontStyle style) {
  if (family.empty()) return std::nullopt;

  const Owned<FcPattern, FcPatternDestroy> query(FcPatternCreate());
  FcPatternAddString(query.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(std::string(family).c_str()));
  FcPatternAddBool(query.get(), FC_SCALABLE, FcTrue);
  FcPatternAddBool(query.get(), FC_VARIABLE, FcFalse);
  const Owned<FcObjectSet, FcObjectSetDestroy> properties(FcObjectSetBuild(FC_FILE, FC_INDEX, FC_WEIGHT, FC_SLANT, FC_WIDTH, nullptr));
  const Owned<FcFontSet, FcFontSetDestroy> fonts(FcFontList(installedFonts(), query.get(), properties.get()));
  if (!fonts) return std::nullopt;

  std::optional<FontFile> best;
  for (FcPattern* font : std::span(fonts->fonts, std::size_t(fonts->nfont))) {
    const std::optional<FontFile> file = toFontFile(font);
    if (file && (!best || file->distanceFrom(style) < best->distanceFrom(style))) best = file;
  }
  return best;
}

// Returns nullopt for a family whose name the active code page cannot express, since no description could ask for it.
std::optional<LogFont> describeFamily(FcPattern* font) {
  constexpr int firstValue = 0;
  FcChar8* family = nullptr;
  if (FcPatternGetString(font, FC_FAMILY, firstValue, &family) != FcResultMatch) return std::nullopt;

  const std::string_view utf8Name = reinterpret_cast<const char*>(family);
  const std::string name = CodePage::active().fromUtf8(utf8Name);
  if (CodePage::active().toUtf8(name) != utf8Name) return std::nullopt;

  int spacing = FC_PROPORTIONAL;
  FcPatternGetInteger(font, FC_SPACING, firstValue, &spacing);
  return LogFont{.pitchAndFamily = std::uint8_t(spacing == FC_MONO ? modernFamily | fixedPitch : variablePitch), .faceName = name};
}

// ---- Choosing a family for a language ----

struct CodePageLanguage {
  int codePage;

  // This is fontconfig's name of the language.
  const char* language;
};
constexpr CodePageLanguage codePageLanguages[] = {{932, "ja"}, {936, "zh-cn"}, {949, "ko"}, {950, "zh-tw"}, {1361, "ko"}};

using CharacterSet = Owned<FcCharSet, FcCharSetDestroy>;

CharacterSet doubleByteCharacters(const CodePage& codePage) {
  CharacterSet characters(FcCharSetCreate());
  for (unsigned lead = 0; lead <= 0xFF; lead++) {
    for (unsigned trail = 0; trail <= 0xFF && codePage.isLeadByte(std::uint8_t(lead)); trail++) {
      const char16_t unicode = codePage.isTrailByte(std::uint8_t(trail)) ? codePage.toUnicode(lead << 8 | trail) : u'\0';
      if (unicode != 0) FcCharSetAddChar(characters.get(), unicode);
    }
  }
  return characters;
}

// Returns the name of the installed family that has the most double-byte characters of the code page, or an empty string.
std::string findFamilyForMostCharacters(const CodePage& codePage) {
  const Owned<FcPattern, FcPatternDestroy> query(FcPatternCreate());
  FcPatternAddBool(query.get(), FC_SCALABLE, FcTrue);
  FcPatternAddBool(query.get(), FC_VARIABLE, FcFalse);
  const Owned<FcObjectSet, FcObjectSetDestroy> properties(FcObjectSetBuild(FC_FAMILY, FC_CHARSET, nullptr));
  const Owned<FcFontSet, FcFontSetDestroy> fonts(FcFontList(installedFonts(), query.get(), properties.get()));
  if (!fonts) return {};

  const CharacterSet wanted = doubleByteCharacters(codePage);
  std::tuple<FcChar32, std::string> best;
  for (FcPattern* font : std::span(fonts->fonts, std::size_t(fonts->nfont))) {
    constexpr int firstValue = 0;
    FcCharSet* characters = nullptr;
    const std::optional<LogFont> family = describeFamily(font);
    if (family && FcPatternGetCharSet(font, FC_CHARSET, firstValue, &characters) == FcResultMatch)
      best = std::max(best, std::tuple(FcCharSetIntersectCount(characters, wanted.get()), family->faceName));
  }
  return std::get<std::string>(best);
}

// Returns the name of an installed family that covers the language, or an empty string. Proportional families are preferred, as the usual
// ones are, and the name makes the choice the same on every run.
std::string findFamilyForLanguage(const char* language) {
  const Owned<FcPattern, FcPatternDestroy> query(FcPatternCreate());
  const Owned<FcLangSet, FcLangSetDestroy> languages(FcLangSetCreate());
  FcLangSetAdd(languages.get(), reinterpret_cast<const FcChar8*>(language));
  FcPatternAddLangSet(query.get(), FC_LANG, languages.get());
  FcPatternAddBool(query.get(), FC_SCALABLE, FcTrue);
  FcPatternAddBool(query.get(), FC_VARIABLE, FcFalse);

  const Owned<FcObjectSet, FcObjectSetDestroy> properties(FcObjectSetBuild(FC_FAMILY, FC_SPACING, nullptr));
  const Owned<FcFontSet, FcFontSetDestroy> fonts(FcFontList(installedFonts(), query.get(), properties.get()));
  if (!fonts) return {};

  std::vector<LogFont> families;
  for (FcPattern* font : std::span(fonts->fonts, std::size_t(fonts->nfont))) {
    if (const std::optional<LogFont> family = describeFamily(font)) families.push_back(*family);
  }
  const auto preference = [](const LogFont& family) { return std::tuple(family.pitchAndFamily != variablePitch, family.faceName); };
  const auto best = std::ranges::min_element(families, {}, preference);
  return best == families.end() ? std::string() : best->faceName;
}

// ---- Opening the file ----

FT_Library freeTypeLibrary() {
  static const FT_Library library = [] {
    FT_Library created = nullptr;
    if (FT_Init_FreeType(&created) != 0) throw std::runtime_error("FreeType cannot be started");
    return created;
  }();
  return library;
}

void readFaceMetrics(FontFace& face) {
  const FT_Face source = face.freeTypeFace;
  face.unitsPerEm = source->units_per_EM;
  face.ascent = source->ascender;
  face.descent = -source->descender;
  face.underlinePosition = source->underline_position;
  face.decorationThickness = std::max<int>(source->underline_thickness, face.unitsPerEm / 24);
  face.strikeOutPosition = face.ascent / 3;

  // Windows takes the height of a line from the OS/2 table, and layouts are designed for that.
  const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(source, FT_SFNT_OS2));
  if (os2 && os2->usWinAscent + os2->usWinDescent > 0) {
    face.ascent = os2->usWinAscent;
    face.descent = os2->usWinDescent;
    if (os2->yStrikeoutPosition > 0) face.strikeOutPosition = os2->yStrikeoutPosition;
  }

  // The gap in the horizontal header refers to that table's own line height, which may be lower.
  if (const auto* header = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(source, FT_SFNT_HHEA))) {
    const int lineSpacing = header->Ascender - header->Descender + header->Line_Gap;
    face.lineGap = std::max(0, lineSpacing - (face.ascent + face.descent));
  }
}

// Simulates bold or italic if the family has no file for it.
void synthesizeMissingStyle(FontFace& face, FontStyle available, FontStyle wanted) {
  const bool lacksBold = wanted.isBold && !available.isBold;
  const bool lacksItalic = wanted.isItalic && !available.isItalic;
  if (lacksBold) cairo_ft_font_face_set_synthesize(face.cairoFace, CAIRO_FT_SYNTHESIZE_BOLD);
  if (lacksItalic) face.syntheticSlant = 0.2;
  if (lacksBold || lacksItalic) face.syntheticOverhang = (face.ascent + face.descent) / 4;
}

FontFace openFace(const FontFile& file, FontStyle style) {
  FontFace face;
  if (FT_New_Face(freeTypeLibrary(), file.path.c_str(), file.index, &face.freeTypeFace) != 0) {
    throw std::runtime_error("The font file " + file.path + " cannot be read");
  }

  const auto selectEncoding = [&](FT_Encoding encoding) { return FT_Select_Charmap(face.freeTypeFace, encoding) == 0; };
  face.isSymbolFont = !selectEncoding(FT_ENCODING_UNICODE) && selectEncoding(FT_ENCODING_MS_SYMBOL);
  readFaceMetrics(face);

  face.cairoFace = cairo_ft_font_face_create_for_ft_face(face.freeTypeFace, /*load_flags=*/0);
  synthesizeMissingStyle(face, file.style(), style);
  return face;
}

// Returns the name of the family that is used if the described face is not installed.
std::string_view substituteFamily(const LogFont& description) {
  const std::string_view wanted = withoutScriptSuffix(description.faceName);
  for (const auto& [faceName, family] : substitutions) {
    if (CodePage::active().compareNoCase(wanted, faceName) == 0) return family;
  }

  const int family = description.pitchAndFamily & fontFamilyMask;
  if (family == romanFamily) return serifFamily;
  return family == modernFamily || (description.pitchAndFamily & pitchMask) == fixedPitch ? monoFamily : sansFamily;
}

}  // namespace

std::uint32_t FontFace::glyph(char16_t character) const {
  // A symbol font maps its bytes into the private use area.
  constexpr int symbolBase = 0xF000;
  return FT_Get_Char_Index(freeTypeFace, isSymbolFont && character <= 0xFF ? symbolBase + character : character);
}

const FontFace::GlyphMetrics& FontFace::glyphMetrics(std::uint32_t glyph) const {
  const auto [cached, isNew] = glyphMetricsCache_.try_emplace(glyph);
  if (isNew && FT_Load_Glyph(freeTypeFace, glyph, FT_LOAD_NO_SCALE) == 0) {
    const FT_Glyph_Metrics& loaded = freeTypeFace->glyph->metrics;
    cached->second = {.advance = int(loaded.horiAdvance),
                      .inkLeft = int(loaded.horiBearingX) - syntheticOverhang,
                      .inkRight = int(loaded.horiBearingX + loaded.width) + syntheticOverhang};
  }
  return cached->second;
}

std::vector<LogFont> Font::enumFonts() {
  std::vector<LogFont> faces = {{.pitchAndFamily = swissFamily | variablePitch, .faceName = "Arial"},
                                {.pitchAndFamily = modernFamily | fixedPitch, .faceName = "Courier New"},
                                {.pitchAndFamily = romanFamily | variablePitch, .faceName = "Times New Roman"}};

  const Owned<FcPattern, FcPatternDestroy> query(FcPatternCreate());
  FcPatternAddBool(query.get(), FC_SCALABLE, FcTrue);
  FcPatternAddBool(query.get(), FC_VARIABLE, FcFalse);
  const Owned<FcObjectSet, FcObjectSetDestroy> properties(FcObjectSetBuild(FC_FAMILY, FC_SPACING, nullptr));
  if (const Owned<FcFontSet, FcFontSetDestroy> fonts{FcFontList(installedFonts(), query.get(), properties.get())}) {
    for (FcPattern* font : std::span(fonts->fonts, std::size_t(fonts->nfont))) {
      if (const std::optional<LogFont> face = describeFamily(font)) faces.push_back(*face);
    }
  }

  std::ranges::stable_sort(faces,
                           [](const LogFont& a, const LogFont& b) { return CodePage::active().compare(a.faceName, b.faceName) < 0; });
  faces.erase(std::ranges::unique(faces, {}, &LogFont::faceName).begin(), faces.end());
  return faces;
}

const std::vector<std::string>& facesForMissingCharacters(const CodePage& codePage) {
  static auto& cache = *new std::map<int, std::vector<std::string>>;
  const auto [cached, isNew] = cache.try_emplace(codePage.number());
  const auto found = std::ranges::find(codePageLanguages, codePage.number(), &CodePageLanguage::codePage);
  if (isNew && found != std::end(codePageLanguages)) {
    // Many fonts lack a few rare characters of the language.
    std::string family = findFamilyForLanguage(found->language);
    if (family.empty()) family = findFamilyForMostCharacters(codePage);
    if (!family.empty()) cached->second.push_back(family);
    cached->second.emplace_back(signFamily);
  }
  return cached->second;
}

const FontFace& fontFaceFor(const LogFont& description) {
  const FontStyle style{.isBold = description.weight >= FW_SEMIBOLD, .isItalic = description.italic != 0};
  auto file = findFontFile(CodePage::active().toUtf8(description.faceName), style);
  if (!file) file = findFontFile(CodePage::active().toUtf8(withoutScriptSuffix(description.faceName)), style);
  if (!file) file = findFontFile(substituteFamily(description), style);
  if (!file) file = findFontFile(sansFamily, style);
  if (!file) throw std::runtime_error("The fonts of the package fonts-liberation2 are not installed");

  // The cache is never destroyed, because windows may still use their fonts while static objects are destroyed.
  using FaceKey = std::tuple<std::string, int, FontStyle>;
  static auto& cache = *new std::map<FaceKey, FontFace>;

  const FaceKey key(file->path, file->index, style);
  if (const auto cached = cache.find(key); cached != cache.end()) return cached->second;
  return cache.emplace(key, openFace(*file, style)).first->second;
}

}  // namespace platform
