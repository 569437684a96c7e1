#pragma once
// Places the image of a picture in the picture's box, according to its scaling and its offsets, and draws it. The placement is worked out
// in screen pixels and then enlarged with the box, so that the paper shows the same as the screen.

#include "richtext/model/image.h"

namespace richtext {

// Returns where the whole image lies, in screen pixels from the top left corner of the box. What lies outside the box is cropped.
Rect imageRectOf(const Picture& picture);

// `box` is the picture's box in the coordinates of the Dc, at whatever scale. Only the image is drawn; the rest of the box stays as it is.
void drawPicture(Dc& dc, const Picture& picture, const Rect& box);

// The same for a picture that lies behind the text. `box` is the place of its whole image.
void drawPictureBehindText(Dc& dc, Picture picture, const Rect& box);

// Draws an outline in place of the image, which is quicker.
void drawPictureOutline(Dc& dc, const Picture& picture, const Rect& box);

}  // namespace richtext
