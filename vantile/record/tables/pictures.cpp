// The properties of bitmaps and buttons.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnBitmap> bitmapRows[] = {
    {commonRows},
    {"filename", &VnBitmap::fileName},
    {positionRows, required},
    {"stretch", &VnBitmap::stretch, unlisted},
    {borderRows},
    {htmlRows, subrecord<&VnBitmap::html>},
    {"invert", &VnBitmap::invert, unwritten},
    {"transparentcolor", &VnBitmap::transparentColor, unwritten},
    {"rotation", &VnBitmap::rotation, unwritten},
    {"page", &VnBitmap::page, unwritten},
};

constexpr PropertyOf<VnButton> buttonRows[] = {
    {commonRows},
    {textualRows},
    {"filename", &VnButton::fileName},
    {"action", &VnButton::action},
    {"vtextalign", &VnButton::vTextAlign},
    {"htextalign", &VnButton::hTextAlign},
    {positionRows, required},
    {"color", &VnButton::color},
    {"text", &VnButton::text},
    {"defaultpicture", &VnButton::defaultPicture, alwaysWritten | blanksAround},
    {"suppresseventprocessing", &VnButton::suppressEventProcessing, alwaysWritten},
    {borderRows, unwritten},
    {"transparentcolor", &VnButton::transparentColor, unwritten},
    {"rotation", &VnButton::rotation, unwritten},
    {"page", &VnButton::page, unwritten},
};

PropertyList rowsOfBitmap() { return bitmapRows; }
PropertyList rowsOfButton() { return buttonRows; }

}  // namespace vn::tables
