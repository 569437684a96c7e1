// Pictures, and the shapes that hold a picture or a text.
#include <cstdint>
#include <utility>

#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

void onPicture(ReaderState& reader, int) {
  reader.graphic.beginPicture();
  reader.graphic.picture.record.format = reader.group.chars;
  openContent(reader, Destination::picture, Report::pictureBegin, {GroupContent::picture});
}

// The same picture follows for programs that could not read the first form.
void onOlderPicture(ReaderState& reader, int) {
  if (std::exchange(reader.graphic.isRead, false)) skipGroup(reader);
}

void onEncodedPicture(ReaderState& reader, int) {
  reader.graphic.picture.kind = Report::bitmap;
  reader.graphic.picture.isEncoded = true;
}

WordAction setsKind(Report kind) {
  return [kind](ReaderState& reader, int) { reader.graphic.picture.kind = kind; };
}

template <class Record>
WordAction setsPicture(Record PictureData::*record, int Record::*member) {
  return [=](ReaderState& reader, int number) { reader.graphic.picture.record.*record.*member = number; };
}

WordAction setsBitmap(int PictureGroup::*member) {
  return [member](ReaderState& reader, int number) { reader.graphic.picture.*member = number; };
}

const WordTable pictureWords{
    {"jpegblip", onEncodedPicture},
    {"nonshppict", onOlderPicture},
    {"piccropb", setsPicture(&PictureData::crop, &Rect::bottom)},
    {"piccropl", setsPicture(&PictureData::crop, &Rect::left)},
    {"piccropr", setsPicture(&PictureData::crop, &Rect::right)},
    {"piccropt", setsPicture(&PictureData::crop, &Rect::top)},
    {"pich", setsPicture(&PictureData::size, &Size::cy)},
    {"pichGoal", setsPicture(&PictureData::goal, &Size::cy)},
    {"pichgoal", setsPicture(&PictureData::goal, &Size::cy)},
    {"picscalex", setsPicture(&PictureData::scale, &Size::cx)},
    {"picscaley", setsPicture(&PictureData::scale, &Size::cy)},
    {"pict", onPicture},
    {"picw", setsPicture(&PictureData::size, &Size::cx)},
    {"picwGoal", setsPicture(&PictureData::goal, &Size::cx)},
    {"picwgoal", setsPicture(&PictureData::goal, &Size::cx)},
    {"pngblip", onEncodedPicture},
    {"wbitmap", setsKind(Report::bitmap)},
    {"wbmbitspixel", setsBitmap(&PictureGroup::bitsPerPixel)},
    {"wbmplanes", setsBitmap(&PictureGroup::planes)},
    {"wbmwidthbytes", setsBitmap(&PictureGroup::bytesPerRow)},
    {"wmetafile", setsKind(Report::metafile)},
};

// ---- Shapes. Each has its properties, such as its picture, and its text. Older programs have a drawn object with a text in their place.

void onShape(ReaderState& reader, int) {
  reader.graphic.isRead = false;
  if (reader.group.isDeleted) skipGroup(reader);
}

void onShapeProperties(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  reader.group.destination = Destination::nowhere;
  reader.group.isInShape = true;
  reader.group.isInFootnote = false;
  reader.graphic.shape = {};
  reader.group.contents.push_back({GroupContent::shape});
}

void onDrawnObject(ReaderState& reader, int) {
  takeOptionalGroup(reader);
  if (reader.group.isDeleted) return skipGroup(reader);

  reader.group.destination = Destination::nowhere;
}

void onShapePropertyName(ReaderState& reader, int) {
  reader.graphic.shape.property.clear();
  reader.group.destination = Destination::shapeProperty;
}

void onShapePropertyValue(ReaderState& reader, int) {
  if (!reader.graphic.shape.isOnPicture()) return skipGroup(reader);
  reader.group.destination = Destination::shapeValue;
}

// The text does not have the format of the place at which the shape is anchored, which may even be hidden.
void onShapeText(ReaderState& reader, int) {
  reader.resetFormat();
  reader.group.isInShape = false;
  reader.group.isInPane = true;
  reader.group.isInFootnote = false;
  reader.graphic.isRead = true;
  openContent(reader, Destination::text, Report::frameBegin, {GroupContent::part, Report::frameEnd});
}

WordAction setsShape(int Rect::*side) {
  return [side](ReaderState& reader, int number) { reader.graphic.shape.place.*side = static_cast<std::int16_t>(number); };
}

const WordTable shapeWords{
    {"do", onDrawnObject},
    {"dptxbxtext", onShapeText},
    {"shp", onShape},
    {"shpbottom", setsShape(&Rect::bottom)},
    {"shpbxpage", [](ReaderState& reader, int) { reader.graphic.shape.isOnSheet = true; }},
    {"shpinst", onShapeProperties},
    {"shpleft", setsShape(&Rect::left)},
    {"shppict", [](ReaderState& reader, int) { takeOptionalGroup(reader); }},
    {"shpright", setsShape(&Rect::right)},
    {"shprslt", onOlderPicture},
    {"shptop", setsShape(&Rect::top)},
    {"shptxt", onShapeText},
    {"shpwr", [](ReaderState& reader, int number) { reader.graphic.shape.wrapping = number; }},
    {"sn", onShapePropertyName},
    {"sv", onShapePropertyValue},
};

}  // namespace
}  // namespace richtext::rtf
