/* What the C fragments in the manual may use without declaring it. */
#include <kqrtc80.h>
#include <kqvm80.h>
#include <kqvne80.h>
#include <kqvne80_graph.h>
#include <kqvne80info.h>
#include <stdio.h>

extern VnWindow window, viewer, parent, frame;
extern VnStorage* storage;
extern const char *definition, *action, *context;

/* A fragment is compiled as the body of a function, where functions cannot be static. */
#define static
