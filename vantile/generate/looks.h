#pragma once
// Writes the attributes that give a generated object its appearance: font, border, colors and alignment. They come from the style, from
// the caller's Appearance, or from an object that is copied.

#include <optional>
#include <string_view>

#include "vantile/generate/draft.h"

namespace vn::generator {

// Returns the font, the colors and the border of an object.
Appearance appearanceOf(const VnTextual& object);

// Writes that an emptied number, date or time is null, if the style asks for that.
void writeEmptyIsNull(Draft& draft, const Field& field);

// These write the appearance that the style and the caller give to columns, to totals, and to headings and labels.
void writeColumnLook(Draft& draft, const Field& field);
void writeBoldLook(Draft& draft);
void writeTextLook(Draft& draft, std::optional<int> alignment = {});

// These write what an Appearance has of a font in bold, or else the bold look; of a background and a color; and of a border.
void writeBoldFont(Draft& draft, const Appearance& appearance);
void writeColors(Draft& draft, const Appearance& appearance);
void writeBorder(Draft& draft, const Appearance& appearance);

// Writes the id, the place and the appearance of the object for a field that has a `look`. The caller begins the object and ends it with
// its name. `width` is the least that the object needs; the result is the width that was written.
int copyObject(Draft& draft, const Field& field, long x, int width);

// Writes the appearance of `look` in bold, for a total below it.
void copyLookForTotal(Draft& draft, const VnTextual& look);

// Returns the width of a text in the caller's font for texts, or 0 if the caller has given none.
int widthInCallersFont(const Draft& draft, std::string_view text);

}  // namespace vn::generator
