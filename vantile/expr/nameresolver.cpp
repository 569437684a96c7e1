#include "vantile/expr/nameresolver.h"

#include <cstddef>
#include <string>
#include <unordered_map>
#include <vector>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/hostfunctions.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

class VantileNameResolver : public NameResolver {
 public:
  explicit VantileNameResolver(const VnInstance& vantile) : vantile_(vantile) {
    if (!vantile.table) return;
    for (const VnColumn& column : vantile.table->columns) {
      const int number = int(columns_.size()) + 1;
      columns_.push_back({number, column.type.type, column.name});
      if (!column.name.empty()) numberByName_.emplace(mbcs::lower(column.name), number);
    }
  }

  std::optional<Column> findColumn(std::string_view name) const override {
    const auto found = numberByName_.find(std::string(name));
    return found == numberByName_.end() ? std::nullopt : findColumn(found->second);
  }

  std::optional<Column> findColumn(int number) const override {
    if (number < 1 || number > int(columns_.size())) return std::nullopt;
    return columns_[number - 1];
  }

  ResultType computedFieldType(std::string_view name) const override {
    const ExpressionPtr field = computedFieldExpression(vantile_, name);
    return field ? field->type() : ResultType::unknown;
  }

  std::optional<Argument> findArgument(std::string_view name) const override {
    if (!vantile_.table) return std::nullopt;
    const auto& arguments = vantile_.table->arguments;
    for (std::size_t i = 0; i < arguments.size(); i++) {
      if (!arguments[i].isList && mbcs::lower(arguments[i].name) == name) return Argument{int(i), VnValueType(arguments[i].type)};
    }
    return std::nullopt;
  }

  int groupCount() const override { return int(vantile_.groups.size()); }

  const vm::HostContext* host() const override {
    noteUseOfHostFunctions(vantile_);
    return vantile_.host;
  }

 private:
  const VnInstance& vantile_;
  std::vector<Column> columns_;
  std::unordered_map<std::string, int> numberByName_;
};

}  // namespace

std::string columnReferenceText(std::string_view name, int number) {
  const bool beginsWithLetter = !name.empty() && (vm::isAsciiLetter(name.front()) || !vm::isAscii(name.front()));
  return beginsWithLetter ? std::string(name) : "#" + std::to_string(number);
}

std::unique_ptr<NameResolver> makeNameResolver(const VnInstance& vantile) { return std::make_unique<VantileNameResolver>(vantile); }

}  // namespace vn
