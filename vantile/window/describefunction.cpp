#include "vantile/window/describefunction.h"

namespace vn {

namespace {

DescribeFunction describeFunction = nullptr;

}  // namespace

void setDescribeFunction(DescribeFunction describe) { describeFunction = describe; }

std::optional<std::string> describeForExpression(VnInstance& vantile, std::string_view request) {
  return describeFunction ? describeFunction(vantile, request) : std::nullopt;
}

}  // namespace vn
