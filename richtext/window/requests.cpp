#include "richtext/window/requests.h"

namespace richtext {
namespace {

Requests& countRequest(Engine& engine) {
  Requests& requests = requestsOf(engine);
  requests.count++;
  return requests;
}

}  // namespace

void repaintView(Engine& engine) { countRequest(engine).repaints = true; }
void revealCaret(Engine& engine) { countRequest(engine).revealsCaret = true; }
void keepViewInPlace(Engine& engine) { countRequest(engine).revealsCaret = false; }
void requestNotification(Engine& engine, Notification notification) { countRequest(engine).pending.insert(notification); }
void scrollsByLines(Engine& engine) { requestsOf(engine).scrollsByLines = true; }
void acceptScrollX(Engine& engine) { countRequest(engine).acceptsScrollX = true; }
void acceptModified(Engine& engine) { requestsOf(engine).reportedModified = engine.editor.modified; }
void deferNotifications(Engine& engine) { requestsOf(engine).defers = true; }
void holdNotifications(Engine& engine) { requestsOf(engine).holds = true; }
void resumeNotifications(Engine& engine) { requestsOf(engine).holds = false; }
void expectCaretSettled(Engine& engine, bool expected) { requestsOf(engine).expectsCaretSettled = expected; }

}  // namespace richtext
