#include "vantile/children/child.h"

#include <span>
#include <utility>

#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "vantile/record/labelsettings.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/connection.h"
#include "vantile/storage/definitions.h"

namespace vn {

namespace {

// The outcome of loadChild, in the state of the object that shows the child.
struct StoredChild {
  std::string name{};

  // The parent's host context gets a new address when its libraries change, which is a reason to search again.
  vm::HostReference host;

  std::unique_ptr<VnInstance> vantile{};
  ChildError error = ChildError::notFound;
};

class ChildOwner : public Owner {
 public:
  explicit ChildOwner(std::shared_ptr<Owner> next) : next_(std::move(next)) {}

  int onNotification(VnInstance& child, int code, std::span<const NotificationArg> arguments) override {
    if (code != VNN_DATABASEERROR) return next_ ? next_->onNotification(child, code, arguments) : 0;

    // The copy outlives a child that the parent's owner destroys.
    const ConnectionState failed = connectionOf(child);
    reportDatabaseError(childLinkOf(child)->parent, failed.errorCode, failed.errorText, failed.sql);

    constexpr int errorIsHandled = 1;
    return errorIsHandled;
  }

 private:
  std::shared_ptr<Owner> next_;
};

std::shared_ptr<StoredChild> loadNewChild(VnInstance& parent, const VnObject& shownBy, std::string_view name) {
  const auto deleteStored = [](StoredChild* stored) {
    if (stored->vantile) deleteChildren(*stored->vantile);
    delete stored;
  };
  std::shared_ptr<StoredChild> stored(new StoredChild{.name = std::string(name), .host = parent.host}, deleteStored);
  if (isNameOnChildChain(parent, name)) {
    stored->error = ChildError::recursion;
    return stored;
  }

  if (!name.empty()) stored->vantile = loadNamed(parent, name);
  if (stored->vantile) {
    applyLabelSettings(*stored->vantile);
    stored->vantile->state.set(std::make_shared<ChildLink>(ChildLink{parent, shownBy, stored->name}));
    setOwner(*stored->vantile, makeChildOwner(nullptr));
  }
  return stored;
}

}  // namespace

const ChildLink* childLinkOf(const VnInstance& vantile) { return vantile.state.find<ChildLink>(); }

VnInstance& rootOf(VnInstance& vantile) {
  const ChildLink* const link = childLinkOf(vantile);
  return link ? rootOf(link->parent) : vantile;
}

bool isNameOnChildChain(const VnInstance& vantile, std::string_view name) {
  const ChildLink* const link = childLinkOf(vantile);
  return link && (mbcs::compareNoCase(link->name, name) == 0 || isNameOnChildChain(link->parent, name));
}

std::variant<VnInstance*, ChildError> loadChild(VnInstance& parent, VnObject& shownBy, std::string_view name) {
  const StoredChild* stored = shownBy.state.find<StoredChild>();
  if (!stored || mbcs::compareNoCase(stored->name, name) != 0 || (!stored->vantile && stored->host != parent.host)) {
    shownBy.state.set(loadNewChild(parent, shownBy, name));
    stored = shownBy.state.find<StoredChild>();
  }

  if (stored->vantile) return stored->vantile.get();
  return stored->error;
}

VnInstance* childOf(const VnObject& shownBy) {
  const StoredChild* const stored = shownBy.state.find<StoredChild>();
  return stored ? stored->vantile.get() : nullptr;
}

std::unique_ptr<VnInstance> releaseChild(VnObject& shownBy) {
  StoredChild* const stored = shownBy.state.find<StoredChild>();
  std::unique_ptr<VnInstance> child = stored ? std::move(stored->vantile) : nullptr;
  shownBy.state.set<StoredChild>(nullptr);
  return child;
}

void deleteChildren(VnInstance& parent) {
  forEachObject(parent, [](VnObject& object) {
    if (const std::unique_ptr<VnInstance> child = releaseChild(object)) deleteChildren(*child);
  });
}

void callChild(const VnInstance& parent, const std::function<void()>& work) {
  callForeign(parent, [&] {
    try {
      work();
    } catch (const VantileGone&) {
      // callForeign throws again if the parent is gone too.
    }
  });
}

std::shared_ptr<Owner> makeChildOwner(std::shared_ptr<Owner> next) { return std::make_shared<ChildOwner>(std::move(next)); }

}  // namespace vn
