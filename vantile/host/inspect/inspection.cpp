#include "vantile/host/inspect/inspection.h"

namespace vn::inspect {

VnInfoList* newTextList(const std::vector<std::string>& texts) {
  auto list = std::make_unique<SelfContained<VnInfoList>>();
  static_cast<VnInfoList&>(*list) = list->memory.copyTexts(texts);
  return list.release();
}

VnInfoResultType exportedTypeOf(const Expression* expression) {
  if (!expression) return VNIR_NONE;
  if (expression->type() == ResultType::number) return VNIR_NUMBER;
  if (expression->type() == ResultType::date) return VNIR_DATETIME;
  return expression->type() == ResultType::time ? VNIR_TIME : VNIR_TEXT;
}

}  // namespace vn::inspect

using namespace vn;
using namespace vn::inspect;

void vnInfoBegin(VnVantile* vantile, VnInfoContext* context) { context->walk = new Inspection{*reinterpret_cast<VnInstance*>(vantile)}; }

void vnInfoEnd(VnInfoContext* context) { delete static_cast<Inspection*>(std::exchange(context->walk, nullptr)); }

void vnInfoFreeList(VnInfoList* list) { delete static_cast<SelfContained<VnInfoList>*>(list); }
