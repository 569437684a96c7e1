#pragma once

#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/record/attr.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/stateslots.h"
#include "vantile/record/value.h"

namespace vn {

enum class VnValueType { none = 0, character = 1, number, dateTime, date, time, timestamp, blob, decimal = 10, real, long_, ulong };
struct VnColumnType {
  VnValueType type = VnValueType::none;
  int size{};  // characters of a text, places of a decimal
};

struct VnColumn : Record {
  std::string name, dbName, initial, values;
  VnColumnType type;
  AnyAttr compute, validationMessage;
  ConditionAttr validation;
  bool key{}, identity{}, update{}, updateWhereClause{true}, criteriaDialog{}, dropped{};
  int id{};                    // as written; the place in the list is what counts
  VnObject* object = nullptr;  // the first column or tableblob object that shows it
  StateSlots state;
};

struct VnSortKey {
  AnyAttr expression;
  bool descending{};
};

struct VnSortList {  // the finishing pass cuts the source into keys
  std::string source;
  std::vector<VnSortKey> keys;
};

struct VnRetrieveArgument {
  std::string name;
  int type = 1;  // string, then number, datetime, date, time
  bool isList{};
};

struct VnUpdateArgument {
  std::string name, source;
  int kind{}, direction{}, version{}, column{};
  AnyAttr expression;
};

struct VnUpdateMethod : Record {
  MethodType type = MethodType::sql;
  std::string name;
  std::vector<VnUpdateArgument> arguments;
};

struct VnTable : Record {
  std::vector<VnColumn> columns;  // column 1 is columns[0]
  std::string retrieve, procedure, unbound, language, updateTable, sortSequence;
  int updateWhere{};
  bool updateKeyInPlace{}, retrieveAsNeeded{};
  DataStorage dataStorage = DataStorage::memory;
  VnUpdateMethod insertMethod, deleteMethod, updateMethod;
  std::vector<VnRetrieveArgument> arguments;
  VnSortList sort;
  ConditionAttr filter;
  std::vector<std::string> crosstabData;
  std::vector<std::vector<DbValue>> data;  // of the data statement, row by row
};

}  // namespace vn
