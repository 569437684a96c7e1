// The rich text style. Its document has a line for each field, and is typed into a hidden rich text control.
#include <cstddef>
#include <string>
#include <vector>

#include "hostapi/text.h"
#include "include/kqrtc80.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/generate/layouts.h"
#include "vantile/generate/looks.h"
#include "vantile/generate/names.h"
#include "vantile/generate/objects.h"
#include "vantile/record/units.h"

namespace vn::generator {
namespace {

std::string labelInLetter(const Fields& fields, const Field& field) {
  return fields.areDescribed && !field.label.empty() ? textOfHeading(field.label) + " " : vm::textToHeading(field.name) + ": ";
}

// Returns an empty text if the control produces none.
std::string typeLetter(const Style& style, const Fields& fields) {
  using namespace platform;
  RtcCreateParams params{};
  params.unitsPerInch = richTextUnitsPerInch(style.units);
  const Scale scale = richTextScale(style.units);
  params.marginLeft = scale.toPixelsX(style.printMarginLeft);
  params.marginRight = scale.toPixelsX(style.printMarginRight);
  params.marginTop = scale.toPixelsY(style.printMarginTop);
  params.marginBottom = scale.toPixelsY(style.printMarginBottom);
  params.wordWrap = 1;
  params.keepWrapWidth = 1;
  const Window control = createWindow({.className = RTC_WINDOW_CLASS, .style = WS_POPUP | WS_BORDER, .parameter = param(&params)});

  for (const Field& field : fields.all) {
    control.sendMessage(EM_REPLACESEL, 0, param(labelInLetter(fields, field).c_str()));
    control.sendMessage(RTCM_INSERTFIELD, RTC_FIELD_VISIBLE, param(mbcs::upper(field.name).c_str()));
    control.sendMessage(EM_REPLACESEL, 0, param("\r\n"));
  }

  std::vector<char> rtf(std::size_t(control.sendMessage(RTCM_RTFSIZE)) + 1);
  control.sendMessage(RTCM_GETRTF, 0, param(rtf.data()));
  control.destroyWindow();
  return rtf.data();
}

// A letter shows all lines of a text, such as those of an address.
void writePlainLook(Draft& draft, const Field& field) {
  const bool hasLines = !field.isComputedField() && field.type.type == VnValueType::character;
  draft << R"( visible="1" lineremove=no multiline=)" << YesNo{hasLines} << R"( width.autosize=yes width="0" alignment="0" )";
}

void writeLetterEntry(Draft& draft, const Fields& fields, const Field& field) {
  if (field.isComputedField()) {
    draft << "\r\ncompute(name=" << field.name;
    writePlainLook(draft, field);
    draft << "expression=" << Quoted{field.expression} << " )";
    return;
  }

  const bool isInTabOrder = fields.areDescribed ? isEditable(draft, fields, field) : !draft.style.isReport;
  draft << "\r\ncolumn(name=" << field.name << " id=" << field.id;
  writePlainLook(draft, field);
  draft << "tabsequence=" << long(isInTabOrder) << " ";
  if (!field.format.empty()) draft << "format=" << Quoted{field.format} << " ";
  writeEmptyIsNull(draft, field);
  draft << ")";
}

}  // namespace

void layOutLetter(Draft& draft, Fields& fields) {
  if (const std::string rtf = typeLetter(draft.style, fields); !rtf.empty()) draft << "\r\ndetail(text=" << Quoted{rtf} << " )";
  for (const Field& field : fields.all) writeLetterEntry(draft, fields, field);
}

}  // namespace vn::generator
