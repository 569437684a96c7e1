#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/decimal.h"
#include "include/kqvm80.h"
#include "platform/draw/style.h"

namespace vm {

struct Formatted {
  std::string text;
  platform::Color color = 0;
};  // 0: none
class DisplayFormat {
 public:
  enum class Kind { text, number, dateTime };
  static std::optional<DisplayFormat> compile(Kind, std::string_view mask);  // nothing for an invalid mask: the caller takes its default
  Formatted number(double) const, decimal(const Decimal&) const, dateTime(VnDateTime) const, text(std::string_view) const, null() const;
  DisplayFormat editForm() const;  // dd mm yyyy, 24-hour hh, mm, ss; am/pm markers become a blank
  bool followsLocale() const;      // has [CURRENCY], [SHORTDATE] or [LONGDATE]: compile again at every use
};

}  // namespace vm
