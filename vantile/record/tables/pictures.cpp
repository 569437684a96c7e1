// Bitmaps and buttons.
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnBitmap> bitmapProperties[] = {
    {commonProperties},
    {"filename", &VnBitmap::fileName},
    {placeProperties, required},
    {"stretch", &VnBitmap::stretch, unlisted},
    {borderProperties},
    {htmlProperties, part<&VnBitmap::html>},
    {"invert", &VnBitmap::invert, unwritten},
    {"transparentcolor", &VnBitmap::transparentColor, unwritten},
    {"rotation", &VnBitmap::rotation, unwritten},
    {"page", &VnBitmap::page, unwritten},
};

constexpr PropertyOf<VnButton> buttonProperties[] = {
    {commonProperties},
    {textualProperties},
    {"filename", &VnButton::fileName},
    {"action", &VnButton::action},
    {"vtextalign", &VnButton::vTextAlign},
    {"htextalign", &VnButton::hTextAlign},
    {placeProperties, required},
    {"color", &VnButton::color},
    {"text", &VnButton::text},
    {"defaultpicture", &VnButton::defaultPicture, always | as(" @=% ")},
    {"suppresseventprocessing", &VnButton::suppressEventProcessing, always},
    {borderProperties, unwritten},
    {"transparentcolor", &VnButton::transparentColor, unwritten},
    {"rotation", &VnButton::rotation, unwritten},
    {"page", &VnButton::page, unwritten},
};

PropertyList bitmapRows() { return bitmapProperties; }
PropertyList buttonRows() { return buttonProperties; }

}  // namespace vn
