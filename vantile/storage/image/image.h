#pragma once
// An image is the binary form of a definition. It also holds most of the properties that the written syntax leaves out, and the rows of a
// data statement. The writer stores every record and every expression node as a block. The reader turns the records back into a definition
// text and compiles that, so a hostile image can do no more harm than a hostile text.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "platform/files/bytes.h"
#include "vantile/record/instance.h"

namespace vn {

// Returns whether the bytes begin like an image.
bool isImage(std::string_view bytes);

// Returns nullopt if a number of the definition does not fit its field, such as a tab sequence that needs more than 16 bits.
std::optional<std::string> writeImage(const VnInstance& vantile, platform::ByteOrder order = platform::ByteOrder::little);

// Returns null if the image is damaged. `companion` holds the contents of the OLE objects, each preceded by its length in four bytes; an
// object's "binaryindex" says which is its own.
std::unique_ptr<VnInstance> readImage(std::string_view image, const vm::HostReference& host, std::string_view companion = {});

}  // namespace vn
