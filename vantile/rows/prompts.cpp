#include "vantile/rows/prompts.h"

#include "vantile/rows/owner.h"

namespace vn {

namespace {

Prompts* installedPrompts = nullptr;

}  // namespace

void installPrompts(Prompts& prompts) { installedPrompts = &prompts; }

Prompts* promptsFor(const VnInstance& vantile) { return mayShowMessageBox(vantile) ? installedPrompts : nullptr; }

}  // namespace vn
