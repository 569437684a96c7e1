#include "platform/draw/sheetdc.h"

namespace platform {

SheetDc::SheetDc(const Device& printer, Dc& target, Point origin, double scale) : Dc(printer) { setSheet(target, origin, scale); }

}  // namespace platform
