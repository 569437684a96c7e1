/* The Vantile engine: windows that show, edit and print rows. Readable from C and C++. */
#ifndef KQVNE80_H
#define KQVNE80_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct VnVantile VnVantile; /* a compiled definition with its rows */
typedef intptr_t VnWindow;          /* 0: none */
typedef intptr_t VnParam;           /* parameter or answer of a message: a number, a window, an address */

/* Texts are bytes of the active code page, rows and columns count from 1. */

/* The window owns the Vantile from now on; when there is none, it stays the caller's. Arguments without a name are not read. */
VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile);
VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile);

VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam); /* -1 also when the window has gone meanwhile */

/* While the window tells its parent what happens, with WM_COMMAND: the code stands in the high word of wParam. */
VnParam vnGetEventArg(VnWindow window, int slot);                      /* a number, or the address of a text; 0 for an object */
const char* vnGetEventText(VnWindow window, int slot);                 /* null: the slot holds none; of an object its name */
int vnSetRC(VnWindow window, int answer);                              /* 0, -5: no Vantile */
int vnSetEventFlags(VnWindow window, uint32_t first, uint32_t second); /* which of them are sent; 0, -5 */

int vnPaintDC(VnWindow window, void* dc, const void* rect); /* a platform::Dc and a platform::Rect; without one all that is due */

#ifdef __cplusplus
}
#endif
#endif
