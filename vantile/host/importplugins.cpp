// The exported functions that read the items of a text file or a dBase file one by one.
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/rows/transfer/import/importsource.h"

namespace {

// What VnImportSource::state points to.
struct OpenImportFile {
  std::unique_ptr<vn::ImportSource> source;
  std::string item{};
};

OpenImportFile* importFileOf(VnImportSource* block) { return block ? static_cast<OpenImportFile*>(block->state) : nullptr; }

int beginImportFile(VnImportSource* block, vn::OpenedSource (*open)(std::string_view file)) {
  if (!block) return VNIE_CANNOTOPEN;
  block->item = nullptr;
  block->state = nullptr;

  vn::OpenedSource opened = open(platform::textOrEmpty(block->source));
  const int status = opened.source ? opened.source->startAt(block->firstRow) : opened.error;
  if (status == VN_OK) block->state = new OpenImportFile{std::move(opened.source)};
  return status;
}

int nextImportRow(VnImportSource* block) {
  OpenImportFile* const file = importFileOf(block);
  return file ? file->source->nextRow() : VNIE_NOROW;
}

int getImportItem(VnImportSource* block) {
  OpenImportFile* const file = importFileOf(block);
  if (!file) return VNIE_EMPTY;

  const auto item = file->source->nextItem();
  block->item = item ? file->item.assign(*item).c_str() : nullptr;
  if (!item) return VNIE_EMPTY;
  return VN_OK;
}

int endImportFile(VnImportSource* block) {
  if (!block) return VN_OK;
  delete importFileOf(block);
  block->item = nullptr;
  block->state = nullptr;
  return VN_OK;
}

}  // namespace

int txt_import_begin(VnImportSource* block) {
  return beginImportFile(block, [](std::string_view file) { return vn::openTextFile(file); });
}
int txt_import_next_row(VnImportSource* block) { return nextImportRow(block); }
int txt_import_get_item(VnImportSource* block) { return getImportItem(block); }
int txt_import_end(VnImportSource* block) { return endImportFile(block); }

int dbf_import_begin(VnImportSource* block) { return beginImportFile(block, vn::openDbaseFile); }
int dbf_import_next_row(VnImportSource* block) { return nextImportRow(block); }
int dbf_import_end(VnImportSource* block) { return endImportFile(block); }

int dbf_import_get_item(VnImportSource* block) {
  if (!importFileOf(block)) return VNIE_EMPTY;
  if (getImportItem(block) != VN_OK) block->item = "";
  return VN_OK;
}
