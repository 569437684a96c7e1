#pragma once
// kqdb's connection to the driver: a request block, and functions that make a request and return its result. A request that fails throws
// a std::runtime_error with the driver's message. All texts are in the active code page.

#include <string>
#include <utility>

#include "hostapi/database/dbrequests.h"

namespace kqdb {

class Database {
 public:
  // The caller fills in the connection settings.
  DbTransaction block;

  // Connects without asking the user and without creating the tables of extended attributes.
  void connect();

  // Connects as a design environment does: the driver asks for whatever is missing, and creates the tables of extended attributes.
  void connectAsPainter();

  DbArgument request(DbOperation operation);

  // Makes a request with arguments, such as request(dbrequest::createTable, &table).
  template <typename... Parameters>
  DbArgument request(DbRequest<Parameters...> wanted, typename Parameters::Type... arguments) {
    setArguments(block, wanted, arguments...);
    return request(wanted.operation);
  }

  // Returns the text that the request returns.
  template <typename... Arguments>
  std::string requestText(Arguments... arguments) {
    const auto* text = reinterpret_cast<const char*>(request(arguments...));
    return text ? text : "";
  }

  // Returns the record or list that the request returns, or an empty one if it returns none.
  template <typename Object, typename... Arguments>
  Object requestObject(Arguments... arguments) {
    request(arguments...);
    Object* object = dbResult<Object>(block);
    return object ? std::move(*object) : Object();
  }

  // Returns whether the database has this one of the five tables of extended attributes.
  bool hasAttributeTable(const std::string& name);

  // Names the object that the following requests are about.
  void select(const std::string& owner, const std::string& name);
};

}  // namespace kqdb
