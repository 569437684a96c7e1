#pragma once
// The server's data types and its rule for names. A type has three codes: the TypeToken by which the server identifies it, the
// DbServerType by which the host does, and the DbValueType in which the host receives its values. This module maps between them.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

// Returns whether `name` can be used in a statement without quotes: it is an identifier and not a reserved word.
bool isPlainName(std::string_view name);

// Returns how a column of this type is declared, for example "numeric(10,2)", or an empty string for an unknown type. `length` is the
// precision of a decimal type. Types that have no length or no scale ignore these arguments.
std::string declarationOf(DbServerType type, int length, int scale);

// These lookups return `none` or false for a token or type that the driver does not know.
DbServerType serverTypeOfToken(int token);
DbServerType serverTypeFor(DbValueType valueType);
DbValueType valueTypeOf(DbServerType type);
bool takesLength(DbServerType type);

// Returns the type of an identity column that counts in `type`, or nullopt if `type` cannot count.
std::optional<DbServerType> identityVariantOf(DbServerType type);

inline bool isIdentityType(DbServerType type) { return type >= DbServerType::identityNumeric; }

// The server itself fills identity and timestamp columns.
inline bool canHaveDefault(DbServerType type) { return !isIdentityType(type) && type != DbServerType::timestamp; }

// Returns the keyword for a default as the server stores it, such as "CURRENT_TIMESTAMP" for "(getdate())". Other texts stay as they are.
std::string defaultKeywordOf(std::string_view storedText);

// ---- Request handlers; see the DbOperation of the same name ----

void typeOfToken(DbTransaction& block);
void maximumLength(DbTransaction& block);
void defaultLength(DbTransaction& block);
void valueTypeOfType(DbTransaction& block);
void typeDeclaration(DbTransaction& block);
void listTypes(DbTransaction& block);
void listDefaultKeywords(DbTransaction& block);
void checkName(DbTransaction& block);

}  // namespace mss
