// The exported function that writes files with the client script of web pages.

#include "include/kqvne80.h"
#include "platform/files/file.h"
#include "vantile/html/script/sections.h"

uint32_t vnGenJSFile(const char* file, const HtmlJSFileSettings* settings) {
  if (!file || !*file || !settings) return VNE_SCRIPTFILE_BADARGUMENT;

  vn::html::Settings options;
  options.isInputForm = true;
  options.raisesEvents = settings->clientEvents != 0;
  options.isScriptable = settings->clientScriptable != 0;
  options.hasModernScript = settings->javaScript40 != 0;

  platform::FileWriter writer(file);
  writer.write(vn::html::supportFile(options, {settings->common == 1, settings->date == 1, settings->number == 1, settings->string == 1}));
  return writer.commit() ? 0 : VNE_SCRIPTFILE_NOTWRITTEN;
}
