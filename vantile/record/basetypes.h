#pragma once
// The types of the platform and of the host runtime that the engine uses without their namespace. Most are only declared here; include a
// type's own header to use it. Functions and constants of those layers need their namespace, or a using-directive in the source file.

#include "platform/draw/geometry.h"
#include "platform/draw/style.h"

namespace platform {
class Brush;
class Cursor;
class Dc;
class Font;
class PrinterDc;
class Region;
class Window;
struct CreateStruct;
struct Device;
struct DevMode;
struct Pen;
struct Printer;
}  // namespace platform

namespace vm {
class DisplayFormat;
class Tokenizer;
class Transaction;
enum class TokenKind;
struct Decimal;
struct Token;
}  // namespace vm

namespace vn {

using platform::Brush;
using platform::Color;
using platform::CreateStruct;
using platform::Cursor;
using platform::Dc;
using platform::Device;
using platform::DevMode;
using platform::Font;
using platform::Param;
using platform::Pen;
using platform::Point;
using platform::Printer;
using platform::PrinterDc;
using platform::Rect;
using platform::Region;
using platform::Size;
using platform::Window;

using vm::Decimal;
using vm::DisplayFormat;
using vm::Token;
using vm::Tokenizer;
using vm::TokenKind;
using vm::Transaction;

}  // namespace vn
