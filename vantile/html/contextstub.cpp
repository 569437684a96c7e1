#include "vantile/html/context.h"
namespace vn::html {
std::string contextText(VnInstance&, const Settings&) { return "( 0)"; }
}
