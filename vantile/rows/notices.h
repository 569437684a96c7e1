#pragma once
// The whole table of notifications, a line each

#include <string_view>

#include "platform/draw/geometry.h"
#include "vantile/record/value.h"
#include "vantile/rows/owner.h"

namespace vn {

inline constexpr Notice<Param, ObjectRef, std::string_view> itemChanged{0x100, {1, 28}}, itemError{0x200, {1, 27}},
    editChanged{0x90C, {1, 30}};
inline constexpr Notice<> retrieveStart{0x300, {1, 0}}, updateStart{0x400, {2, 24}}, transactionMissing{0x925};
inline constexpr Notice<Param> retrieveEnd{0x301, {1, 2}}, retrieveRow{0x302, {1, 1}}, rowFocusChanged{0x800, {1, 21}},
    printStart{0x913, {1, 8}};
inline constexpr Notice<Param, Param> rowFocusChanging{0x802, {2, 22}}, printPage{0x914, {1, 9}}, keyDown{0x916, {1, 18}};
inline constexpr Notice<Param, ObjectRef> itemFocusChanged{0x700, {1, 20}};

}  // namespace vn
