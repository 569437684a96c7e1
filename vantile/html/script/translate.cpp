#include "vantile/html/script/translate.h"

namespace vn::html {

// Until the translator is finished, all expressions are left to the server.
std::optional<Translation> translate(const VnInstance&, const AttrValue&, ClientType, bool) { return std::nullopt; }

std::string sourceComment(const AttrValue& value) { return "/* " + value.source + " */\r\n"; }

}  // namespace vn::html
