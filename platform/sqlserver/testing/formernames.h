#pragma once
// Makes database files with names that only older versions of the server have allowed.

#include <string>
#include <string_view>

namespace platform::sqlserver {

// Renames a column in the file of a database of the local server, and also the columns of all views that have its name. The new name is in
// UTF-8, and may differ from that of another column only in the case of letters beyond ASCII.
void renameColumnInFile(std::string_view database, const std::string& table, const std::string& column, const std::string& newName);

}  // namespace platform::sqlserver
