#pragma once
// The arguments of the requests with their types. vm::Transaction stores them with setArguments(), and a driver reads them with
// argumentsOf(), so that no other code casts addresses. Hosts of their own may fill in the block themselves; DbOperation says how.

#include <cstdint>
#include <tuple>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/dbcatalog.h"

namespace vm {
class DbParm;
}
namespace platform {
class Menu;
}

// One argument: a number, an enumeration or the address of an object, and its place in the block.
template <typename ArgumentType, DbArgument DbTransaction::*argumentPlace>
struct DbParameter {
  using Type = ArgumentType;
  static constexpr auto place = argumentPlace;
};

template <typename... Parameters>
struct DbRequest {
  DbOperation operation;
};

template <typename... Parameters>
void setArguments(DbTransaction& block, DbRequest<Parameters...> request, typename Parameters::Type... arguments) {
  block.operation = request.operation;
  ((block.*Parameters::place = DbArgument(arguments)), ...);
}

template <typename... Parameters>
std::tuple<typename Parameters::Type...> argumentsOf(const DbTransaction& block, DbRequest<Parameters...>) {
  return {typename Parameters::Type(block.*Parameters::place)...};
}

// Returns the only argument of a request.
template <typename Parameter>
typename Parameter::Type argumentOf(const DbTransaction& block, DbRequest<Parameter> request) {
  return std::get<0>(argumentsOf(block, request));
}

// The requests have the names of their operations, where the arguments are explained. Those that take no arguments are not listed.
namespace dbrequest {

template <typename Type>
using Arg1 = DbParameter<Type, &DbTransaction::arg1>;
template <typename Type>
using Arg2 = DbParameter<Type, &DbTransaction::arg2>;
template <typename Type>
using Arg3 = DbParameter<Type, &DbTransaction::arg3>;
template <typename Type>
using Arg4 = DbParameter<Type, &DbTransaction::arg4>;
template <typename Type>
using Arg5 = DbParameter<Type, &DbTransaction::arg5>;
template <typename Type>
using Arg6 = DbParameter<Type, &DbTransaction::arg6>;

using Columns = std::vector<DbColumnInfo>;
using ForeignKeys = std::vector<DbForeignKeyInfo>;

// ---- Connections and statements ----

inline constexpr DbRequest<Arg2<const DbPainterConnect*>> interactiveConnect{DbOperation::interactiveConnect};
inline constexpr DbRequest<Arg2<const DbTransaction*>> shareConnection{DbOperation::shareConnection};
inline constexpr DbRequest<Arg2<const vm::DbParm*>> applyDbParm{DbOperation::applyDbParm};

// The optional argument says that the statement is a single INSERT, UPDATE or DELETE. countRows is right then whatever a trigger or SET
// NOCOUNT does, at the cost of the server's @@rowcount, and the texts of triggers are no failure.
inline constexpr DbRequest<Arg6<bool>> execute{DbOperation::execute};
inline constexpr DbRequest<Arg1<bool>> executeOrDescribe{DbOperation::executeOrDescribe};
inline constexpr DbRequest<Arg1<DbArgument>> executeToResultSet{DbOperation::executeToResultSet};
inline constexpr DbRequest<Arg1<bool>> describeColumns{DbOperation::describeColumns};
inline constexpr DbRequest<Arg2<DbValue*>, Arg3<const char*>> readIdentity{DbOperation::readIdentity};
inline constexpr DbRequest<Arg2<const VnDateTime*>> dateTimeLiteral{DbOperation::dateTimeLiteral};
inline constexpr DbRequest<Arg5<DbClause>> parseConditions{DbOperation::parseConditions};
inline constexpr DbRequest<Arg2<const DbOuterJoin*>> outerJoinCondition{DbOperation::outerJoinCondition};

inline constexpr DbRequest<Arg3<const char*>> selectBlob{DbOperation::selectBlob};
inline constexpr DbRequest<Arg2<const std::string*>, Arg3<const char*>, Arg4<const char*>> updateBlob{DbOperation::updateBlob};

inline constexpr DbRequest<Arg2<std::vector<DbProcArg>*>, Arg3<const char*>, Arg4<DbProcArg*>> callProcedure{DbOperation::callProcedure};
inline constexpr DbRequest<Arg2<DbProcInfo*>> describeProcedure{DbOperation::describeProcedure};
inline constexpr DbRequest<Arg2<DbProcInfo*>> procedureSource{DbOperation::procedureSource};

// ---- Data types and names ----

inline constexpr DbRequest<Arg1<DbServerType>, Arg2<DbArgument>> typeDeclaration{DbOperation::typeDeclaration};
inline constexpr DbRequest<Arg1<int>> typeOfToken{DbOperation::typeOfToken};
inline constexpr DbRequest<Arg1<DbServerType>> maximumLength{DbOperation::maximumLength};
inline constexpr DbRequest<Arg1<DbServerType>> defaultLength{DbOperation::defaultLength};
inline constexpr DbRequest<Arg1<DbServerType>> valueTypeOfType{DbOperation::valueTypeOfType};
inline constexpr DbRequest<Arg2<const char*>> checkName{DbOperation::checkName};

// The window and the id of the control in it; `typeBoxSelect` also takes the code of the type.
inline constexpr DbRequest<Arg2<std::intptr_t>, Arg5<int>> typeBoxFill{DbOperation::typeBoxFill};
inline constexpr DbRequest<Arg2<std::intptr_t>, Arg5<int>, Arg1<int>> typeBoxSelect{DbOperation::typeBoxSelect};
inline constexpr DbRequest<Arg2<std::intptr_t>, Arg5<int>> typeBoxSelection{DbOperation::typeBoxSelection};

// ---- The catalog ----

inline constexpr DbRequest<Arg2<DbArgument>> findObjectId{DbOperation::findObjectId};
inline constexpr DbRequest<Arg2<DbTableInfo*>, Arg1<bool>> listColumns{DbOperation::listColumns};
inline constexpr DbRequest<Arg2<const DbColumnInfo*>> lookUpColumn{DbOperation::lookUpColumn};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> listIndexes{DbOperation::listIndexes};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> hasPrimaryKey{DbOperation::hasPrimaryKey};
inline constexpr DbRequest<Arg3<const Columns*>> primaryKey{DbOperation::primaryKey};
inline constexpr DbRequest<Arg3<const Columns*>, Arg2<const DbTableInfo*>> listForeignKeys{DbOperation::listForeignKeys};

inline constexpr DbRequest<Arg2<const char*>> isAttributeTable{DbOperation::isAttributeTable};
inline constexpr DbRequest<Arg2<const char*>> isAttributeColumn{DbOperation::isAttributeColumn};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> saveAttributes{DbOperation::saveAttributes};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> deleteAttributes{DbOperation::deleteAttributes};
inline constexpr DbRequest<Arg2<std::vector<DbCatalogEntry>*>> saveEditStyle{DbOperation::saveEditStyle};

// ---- Table design ----

inline constexpr DbRequest<Arg2<DbTableInfo*>> createTable{DbOperation::createTable};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> addColumns{DbOperation::addColumns};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> dropTable{DbOperation::dropTable};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> renameTable{DbOperation::renameTable};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> renameColumn{DbOperation::renameColumn};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> replaceDefaults{DbOperation::replaceDefaults};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> createIndex{DbOperation::createIndex};
inline constexpr DbRequest<Arg2<const DbTableInfo*>> dropIndex{DbOperation::dropIndex};
inline constexpr DbRequest<Arg2<const DbPrimaryKeyInfo*>> appendPrimaryKey{DbOperation::appendPrimaryKey};
inline constexpr DbRequest<Arg2<const DbPrimaryKeyInfo*>, Arg5<const DbPrimaryKeyInfo*>> replacePrimaryKey{DbOperation::replacePrimaryKey};
inline constexpr DbRequest<Arg2<const ForeignKeys*>> appendForeignKeys{DbOperation::appendForeignKeys};
inline constexpr DbRequest<Arg2<ForeignKeys*>, Arg5<const ForeignKeys*>> replaceForeignKeys{DbOperation::replaceForeignKeys};

// ---- Administration ----

inline constexpr DbRequest<Arg1<platform::Menu*>> administrationMenu{DbOperation::administrationMenu};
inline constexpr DbRequest<Arg2<int>> createAdminObject{DbOperation::createAdminObject};
inline constexpr DbRequest<Arg2<const char*>> listUsers{DbOperation::listUsers};
inline constexpr DbRequest<Arg2<const char*>> listGroups{DbOperation::listGroups};
inline constexpr DbRequest<Arg2<const char*>, Arg5<const DbAdminEntry*>> dropUser{DbOperation::dropUser};
inline constexpr DbRequest<Arg2<const char*>, Arg5<const DbAdminEntry*>> dropGroup{DbOperation::dropGroup};
inline constexpr DbRequest<Arg2<const char*>> dropLogin{DbOperation::dropLogin};
inline constexpr DbRequest<Arg2<std::intptr_t>> tableSecurityDialog{DbOperation::tableSecurityDialog};
inline constexpr DbRequest<Arg2<std::intptr_t>> commandSecurityDialog{DbOperation::commandSecurityDialog};

// ---- Capabilities ----

inline constexpr DbRequest<Arg2<std::int16_t*>> fillCapabilityRecord{DbOperation::fillCapabilityRecord};
inline constexpr DbRequest<Arg5<int>> isIgnorableMessage{DbOperation::isIgnorableMessage};
inline constexpr DbRequest<Arg2<DbArgument>> echo{DbOperation::echo};

}  // namespace dbrequest
