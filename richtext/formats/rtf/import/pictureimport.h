#pragma once
// Turns a picture of an RTF text into one of a document, in the size that it has on the page.

#include <optional>

#include "richtext/formats/rtf/events.h"
#include "richtext/model/paragraph.h"

namespace richtext::rtf {

// Returns nullopt if the data does not hold an image that can be drawn.
std::optional<Picture> pictureOf(const PictureData& data);

// The same for a picture that has a corner behind the text.
std::optional<Picture> pictureBehindText(const PictureData& data);

}  // namespace richtext::rtf
