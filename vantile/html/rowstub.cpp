#include "vantile/html/script/rows.h"
namespace vn::html {
void writeRowScript(PageWriter&, long) {}
}
