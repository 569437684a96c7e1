#pragma once
// The server's data types as the host knows them.

#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

bool isPlainName(std::string_view name);                       // needs no quotes in a statement
std::string typeDeclaration(int code, int length, int scale);  // "numeric(10,2)"; empty for an unknown code

// Requests about the type with code arg1
void typeOfToken(DbTransaction& block);  // arg1 is the server's token
void maximumLength(DbTransaction& block);
void defaultLength(DbTransaction& block);
void valueTypeOf(DbTransaction& block);
void writeType(DbTransaction& block);  // arg2: length, and scale * 65536
void checkName(DbTransaction& block);  // the text at arg2; return code 1: not plain
void listTypes(DbTransaction& block);  // a std::vector<DbTypeListEntry>

}  // namespace mss
