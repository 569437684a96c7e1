// The exported function that carries out what a browser has posted.
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/host/withvantile.h"
#include "vantile/html/actions.h"

using namespace vn;

int vnSetHTMLAction(VnWindow window, const char* action, const char* context) {
  return withVantile(window, [&](VnInstance& vantile) {
    return html::performAction(vantile, platform::textOrEmpty(action), platform::textOrEmpty(context));
  });
}
