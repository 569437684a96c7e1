// Settings that last as long as the Vantile runs.
#include "vantile/props/runtimeproperty.h"

namespace vn {

namespace {

struct Session : Record {
  int helpCommand{};  // 1: by the number of a topic, 2: by its name, others: the contents
  std::string helpFile{}, helpTopic{};
  std::string ofImport{}, ofArguments{}, ofCriteria{}, ofSaveAs{}, ofCrosstab{}, ofFilter{}, ofSort{},
      ofSortExpression{};  // topics of dialogs
};

constexpr PropertyOf<Session> session[] = {
    {"help.command", &Session::helpCommand},
    {"help.file", &Session::helpFile},
    {"help.typeid", &Session::helpTopic},
    {"help.typeid.importfile", &Session::ofImport},
    {"help.typeid.retrieve.argument", &Session::ofArguments},
    {"help.typeid.retrieve.criteria", &Session::ofCriteria},
    {"help.typeid.saveas", &Session::ofSaveAs},
    {"help.typeid.setcrosstab", &Session::ofCrosstab},
    {"help.typeid.setfilter", &Session::ofFilter},
    {"help.typeid.setsort", &Session::ofSort},
    {"help.typeid.setsortexpr", &Session::ofSortExpression},
};

}  // namespace

const PropertyTable& sessionProperties() {
  static Session fresh;
  static const PropertyTable table(session, fresh, {});
  return table;
}

Record& sessionOf(VnInstance& vantile) { return vantile.state.get<Session>(); }

}  // namespace vn
