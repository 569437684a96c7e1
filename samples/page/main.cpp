// kqpage FILE.png: writes the sample page as a picture.
#include <cstdio>
#include <fstream>

#include "samples/page/page.h"

int main(int count, char** arguments) {
  if (count != 2) {
    fprintf(stderr, "kqpage FILE.png\n");
    return 2;
  }
  platform::Bitmap picture(samplePageSize.cx, samplePageSize.cy);
  platform::Dc dc(picture);
  drawSamplePage(dc);
  std::ofstream file(arguments[1], std::ios::binary);
  file << picture.toPng();
  file.close();
  if (file) return 0;
  fprintf(stderr, "%s cannot be written\n", arguments[1]);
  return 1;
}
