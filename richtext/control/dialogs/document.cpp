#include "richtext/control/dialogs/document.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <string>

#include "richtext/control/dialogs/localtext.h"
#include "richtext/control/dialogs/resources.h"

namespace richtext::control {
namespace {

using namespace platform;

class DocumentFormatDialog : public RecordDialog {
 public:
  static constexpr int templateId = 1100;
  DocumentFormatDialog(Dialog dialog, Window engine) : RecordDialog(dialog), engine_(engine) {}

 private:
  static constexpr int excessiveMarginsText = 540;

  enum ItemId { widthId = 1101, heightId, topId, leftId, bottomId, rightId, printerValuesId, defaultTabId };

  void start() override {
    showPair(widthId, heightId, send(engine_, msg::paperSize));
    showPair(leftId, topId, send(engine_, msg::leftTopMargins));
    showPair(rightId, bottomId, send(engine_, msg::rightBottomMargins));
    setDlgItemThousandths(dialog, defaultTabId, send(engine_, msg::defaultTab));
  }

  void command(int id, int code) override {
    if (code == EN_KILLFOCUS) normalizeThousandths(dialog, id);
    if (id == printerValuesId) showPrinterValues();
    if (id != IDOK) return;
    if (spaceBetween(widthId, leftId, rightId) == 0 || spaceBetween(heightId, topId, bottomId) == 0) {
      messageBox(dialog, resourceText(excessiveMarginsText), dialog.getWindowText(), MB_ICONEXCLAMATION);
      return;
    }
    apply();
    dialog.endDialog(dialogAccepted);
  }

  void showPair(ItemId xId, ItemId yId, Pair values) const {
    setDlgItemThousandths(dialog, xId, values.x);
    setDlgItemThousandths(dialog, yId, values.y);
  }

  // The margins become the edges of the sheet that the printer cannot reach.
  void showPrinterValues() const {
    const Pair paper = send(engine_, msg::paperSize);
    const Pair offset = send(engine_, msg::printOffset);
    const Pair printable = send(engine_, msg::printableSize);
    showPair(widthId, heightId, paper);
    showPair(leftId, topId, offset);
    showPair(rightId, bottomId, {paper.x - printable.x - offset.x, paper.y - printable.y - offset.y});
  }

  // The engine takes lengths in 16 bits.
  int length(ItemId id) const { return std::clamp(getDlgItemThousandths(dialog, id), 0, int(UINT16_MAX)); }
  int spaceBetween(ItemId whole, ItemId before, ItemId after) const {
    return std::clamp(length(whole) - length(before) - length(after), 0, int(INT16_MAX));
  }

  void apply() const {
    const bool wraps = send(engine_, msg::wraps.isOn);
    send(engine_, msg::wraps.set, false);
    send(engine_, msg::setLeftTopMargins, Pair{length(leftId), length(topId)});
    send(engine_, msg::setDefaultTab, length(defaultTabId));
    send(engine_, msg::setTextArea, SignedPair{spaceBetween(widthId, leftId, rightId), spaceBetween(heightId, topId, bottomId)});
    send(engine_, msg::wraps.set, wraps);
  }

  const Window engine_;
};

// The version has its major number in the high word, and below that the minor number and a letter.
std::string engineVersionText(std::uint32_t version) {
  char text[16];
  std::snprintf(text, sizeof text, "%u.%02u%c", version >> 16, version >> 8 & 0xFF, int(version & 0xFF));
  return text;
}

class DocumentInfoDialog : public RecordDialog {
 public:
  static constexpr int templateId = 1500;
  DocumentInfoDialog(Dialog dialog, Window engine) : RecordDialog(dialog), engine_(engine) {}

 private:
  // The controls for the items of DocumentInfo have consecutive ids.
  enum ItemId { firstItemId = 1501, revisionId = 1510, versionId };

  void start() override {
    DocumentInfo info;
    send(engine_, msg::info, &info);
    for (int i = 0; i < int(info.items.size()); i++) {
      const std::string text = info.items[i].value_or("");
      dialog.setDlgItemText(firstItemId + i, i < DocumentInfo::created ? text : timeStampToText(text));
    }
    dialog.setDlgItemText(revisionId, std::to_string(info.revision));
    dialog.setDlgItemText(versionId, engineVersionText(info.version));
  }

  void command(int id, int /*code*/) override {
    if (id != IDOK) return;
    DocumentInfo info;
    for (int i = 0; i < DocumentInfo::created; i++) info.items[i] = dialog.getDlgItemText(firstItemId + i);
    send(engine_, msg::setInfo, &info);
    dialog.endDialog(dialogAccepted);
  }

  const Window engine_;
};

}  // namespace

bool documentFormatDialogBox(Window owner, Window engine) {
  return runDialog(DocumentFormatDialog::templateId, owner, recordDialogProc<DocumentFormatDialog, Window>, &engine);
}

bool documentInfoDialogBox(Window owner, Window engine) {
  return runDialog(DocumentInfoDialog::templateId, owner, recordDialogProc<DocumentInfoDialog, Window>, &engine);
}

}  // namespace richtext::control
