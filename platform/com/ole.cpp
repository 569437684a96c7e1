#include "platform/com/ole.h"

#include <utility>

namespace platform {
namespace {

OleServerFactory& serverFactory() {
  static OleServerFactory factory;
  return factory;
}

}  // namespace

void setOleServerFactory(OleServerFactory factory) { serverFactory() = std::move(factory); }

std::shared_ptr<OleObject> OleObject::create(std::string name, std::string containerName, std::unique_ptr<OleSite> site) {
  return std::shared_ptr<OleObject>(new OleObject(std::move(name), std::move(containerName), std::move(site)));
}

OleObject::OleObject(std::string name, std::string containerName, std::unique_ptr<OleSite> site)
    : name(std::move(name)), containerName_(std::move(containerName)), site_(std::move(site)) {}

void OleObject::load(std::string contents) {
  setContents(std::move(contents));
  findServer();
}

void OleObject::createFromTemplate(std::string contents) {
  load(std::move(contents));
  site_->dataChanged();
}

void OleObject::createOfClass(std::string className) {
  className_ = std::move(className);
  load({});
  site_->dataChanged();
}

void OleObject::draw(Dc& dc, const Rect& rect) const {
  const bool wasDrawing = std::exchange(isDrawing_, true);
  const auto server = server_;
  const bool isDrawn = server && server->draw(dc, rect);
  isDrawing_ = wasDrawing;
  if (isDrawn) return;

  if (!picture_) picture_.emplace(contents());
  picture_->draw(dc, rect, name);
}

bool OleObject::activate(Window window, const Rect& rect) {
  const auto server = server_;
  return server && server->activate(window, rect);
}

OleDeactivation OleObject::deactivate() {
  const auto server = server_;
  return server ? server->deactivate() : OleDeactivation::failed;
}

const std::string& OleObject::contents() const {
  static const std::string none;
  return contents_ ? *contents_ : none;
}

void OleObject::save(std::string contents) {
  setContents(std::move(contents));
  site_->dataChanged();
}

void OleObject::setContents(std::string contents) {
  contents_ = std::move(contents);
  picture_.reset();
}

void OleObject::findServer() {
  if (server_ || !serverFactory()) return;
  const OleServerFactory factory = serverFactory();
  server_ = factory(*this);
}

}  // namespace platform
