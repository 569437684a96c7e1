#include "vantile/dialogs/criteria.h"

#include <vector>

#include "platform/controls/messagebox.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"

namespace vn {

namespace {

constexpr DialogDescription criteriaDialogDescription{
    .templateId = 16, .helpButtonId = 112, .helpTopic = &HelpSettings::criteriaTopic, .messageTitle = Message::vantileError};

class CriteriaDialog : public VantileDialog {
 public:
  explicit CriteriaDialog(const CriteriaRequest& request) : VantileDialog(criteriaDialogDescription), request_(request) {}

  const std::string& statement() const { return statement_; }

 private:
  void onStart(VnInstance& vantile) override {
    const std::string criteria = request_.criteria.value_or(rememberedCriteria(vantile));
    callForeign(vantile, [&] { grid_.create(vantile, dialog, request_.argumentNames, criteria); });
  }

  void onCommand(VnInstance& vantile, int id, int code) override {
    if (id == CriteriaGrid::controlId) return grid_.handleNotification(code, dialog);
    if (id != platform::IDOK || !callForeign(vantile, [&] { return grid_.validate(); })) return;

    statement_ = grid_.addCriteriaTo(request_.sql, vantile);
    rememberedCriteria(vantile) = grid_.criteriaText();
    accept();
  }

  const CriteriaRequest& request_;
  CriteriaGrid grid_;
  std::string statement_;
};

}  // namespace

std::optional<std::string> askForCriteria(VnInstance& vantile, const CriteriaRequest& request) {
  if (!takesCriteria(vantile)) {
    showMessageBox(vantile, message(Message::criteriaOnCompoundSelect));
    return std::nullopt;
  }

  CriteriaDialog dialog(request);
  return dialog.show(vantile) ? std::optional(dialog.statement()) : std::nullopt;
}

ArgumentNames toArgumentNames(const char* const* names) {
  if (!names) return std::nullopt;

  std::vector<std::string> copies;
  for (; *names; names++) copies.emplace_back(*names);
  return copies;
}

}  // namespace vn
