/* The runtime library: what a program calls to start, to show windows and to reach a database. Readable from C and C++. */
#ifndef KQVM80_H
#define KQVM80_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A date, a time or both; also on disk. */
typedef struct VnDateTime {
  uint32_t microseconds;
  int16_t year;                      /* year - 1900; -32767: no date part */
  uint8_t month;                     /* from 0 */
  uint8_t day, hour, minute, second; /* hour 255: no time part */
  uint8_t pad;
} VnDateTime;

#ifdef __cplusplus
}
#endif
#endif
