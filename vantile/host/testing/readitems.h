/* Reads a file through the exported import functions. The source is C, to show that a C program can use them. */
#ifndef VANTILE_READITEMS_H
#define VANTILE_READITEMS_H

#ifdef __cplusplus
extern "C" {
#endif

/* Appends the first three items of each row from `firstRow` on to `text`, which must be large enough: "a,b,!;" is a row with two items.
   Returns the code that has ended the reading. */
int readTextItems(const char* file, int firstRow, char* text);
int readDbaseItems(const char* file, int firstRow, char* text);

#ifdef __cplusplus
}
#endif

#endif
