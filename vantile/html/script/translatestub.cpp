#include "vantile/html/script/translate.h"
namespace vn::html {
std::optional<Translation> translate(const VnInstance&, const AttrValue&, ClientType, bool) { return std::nullopt; }
std::string sourceComment(const AttrValue& v) { return "/* " + v.source + " */\r\n"; }
}
