#include <unordered_map>

#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace vm;

namespace {

class InstanceNames : public NameResolver {
 public:
  explicit InstanceNames(const VnInstance& vantile) : vantile_(vantile) {
    if (!vantile.table) return;
    for (const VnColumn& column : vantile.table->columns) {
      columns_.push_back({int(columns_.size()) + 1, column.type.type});
      if (!column.name.empty()) byName_.emplace(mbcs::lower(column.name), columns_.back().number);
    }
  }
  std::optional<Column> findColumn(std::string_view name) const override {
    const auto found = byName_.find(std::string(name));
    return found == byName_.end() ? std::nullopt : findColumn(found->second);
  }
  std::optional<Column> findColumn(int number) const override {
    return number >= 1 && number <= int(columns_.size()) ? std::optional(columns_[number - 1]) : std::nullopt;
  }
  ResultType computedFieldType(std::string_view name) const override {
    const auto* field = cast<VnCompute>(vantile_.findObject(name));
    return field && field->expression && field->expression->expression ? field->expression->expression->type() : ResultType::unknown;
  }
  std::optional<std::pair<int, int>> findArgument(std::string_view name) const override {
    if (!vantile_.table) return std::nullopt;
    const auto& arguments = vantile_.table->arguments;
    for (std::size_t i = 0; i < arguments.size(); i++)
      if (!arguments[i].isList && mbcs::lower(arguments[i].name) == name) return std::pair(int(i), arguments[i].type);
    return std::nullopt;
  }
  int groupCount() const override { return int(vantile_.groups.size()); }
  const HostContext* host() const override { return vantile_.host; }

 private:
  const VnInstance& vantile_;
  std::vector<Column> columns_;
  std::unordered_map<std::string, int> byName_;
};

}  // namespace

std::unique_ptr<NameResolver> makeNameResolver(const VnInstance& vantile) { return std::make_unique<InstanceNames>(vantile); }

}  // namespace vn
