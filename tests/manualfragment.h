/* What the fragments in the manual may use without declaring it. */
#include <kqrtc80.h>
#include <kqvm80.h>
#include <kqvne80.h>
#include <kqvne80_graph.h>
#include <kqvne80info.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#ifdef __cplusplus

#include "hostapi/database/transaction.h"
#include "platform/files/library.h"
#include "richtext/protocol.h"

using namespace platform;
using namespace richtext;

extern Window window, source, frame;
extern vm::Transaction database;
void use(const DbValue& output, const DbValue& status, long rows);
std::string drawChart(const std::string& lines);

#else

extern VnWindow window, viewer, parent, frame;
extern VnStorage* storage;
extern const char *definition, *action, *context;

/* A fragment is compiled as the body of a function, where functions cannot be static. */
#define static

#endif
