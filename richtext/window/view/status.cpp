#include "richtext/window/view/status.h"

#include <utility>

#include "platform/files/library.h"
#include "platform/window/input.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

struct StatusWindow {
  Window window{};

  // It belongs to the sender, who may change it at any time.
  const StatusLayout* layout = nullptr;
};

const StatusWindow* statusWindowOf(Engine& engine) {
  const StatusWindow& status = engine.state.get<StatusWindow>();
  return status.window.isWindow() && status.layout ? &status : nullptr;
}

void drawStatusField(Window window, const StatusLayout::Field& field, std::string_view text) {
  if (field.hidden) return;

  Dc dc = window.getDc();
  dc.fillRect(field.rect, window.getClass().background.value_or(platform::ltGrayBrush));
  dc.selectObject(field.font);
  dc.setBkMode(platform::TRANSPARENT);
  dc.textOut({field.rect.left, field.rect.top}, text, platform::ETO_CLIPPED, field.rect);
}

void showProgressText(Engine& engine, std::string_view text) {
  const StatusWindow* const status = statusWindowOf(engine);
  status ? drawStatusField(status->window, status->layout->progress, text) : notifyStatus(engine, text);
}

void setStatusWindow(Engine& engine, Window window, const StatusLayout* layout) {
  engine.state.get<StatusWindow>() = {window, layout};
  requestNotification(engine, Notification::caretMoved);
}

const MessageTable statusMessages{
    on(msg::setStatusWindow, Guard::none, Reach::routedPane, setStatusWindow),
};

}  // namespace

std::string loadLabel(Label label) { return platform::Library::loadLibrary("kqrtc80")->loadString(unsigned(label)); }

bool drawCaretPosition(Engine& engine) {
  const StatusWindow* const status = statusWindowOf(engine);
  if (!status) return false;

  const LinePosition caret = engine.editor.caretPlace();
  drawStatusField(status->window, status->layout->page, std::to_string(caretPage(engine.editor)));
  drawStatusField(status->window, status->layout->line, std::to_string(caret.line));
  drawStatusField(status->window, status->layout->column, std::to_string(caret.column));
  return true;
}

std::string fieldStatusText(const Editor& editor) {
  const Run* const object = editor.heldObject();
  if (!object || !object->field() || editor.options.showsFieldNames) return {};

  const FieldEntry* const entry = findField(*editor.document.fields, object->type);
  return entry && entry->name ? loadLabel(Label::field) + *entry->name : std::string();
}

void beepIfRefused(Outcome outcome) {
  if (outcome == Outcome::refused) platform::messageBeep();
}

Progress::Progress(Engine& engine, Label label, std::string_view text) : engine_(engine), label_(loadLabel(label)) { show(text); }

Progress::~Progress() { showProgressText(engine_, ""); }

void Progress::update(int percent) {
  if (std::exchange(percent_, percent) != percent) show(std::to_string(percent) + "%");
}

void Progress::show(std::string_view text) { showProgressText(engine_, label_ + std::string(text)); }

}  // namespace richtext
