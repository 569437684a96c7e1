#pragma once
// Makes database files as only older versions of the server have written them.

#include <string>
#include <string_view>

namespace platform::sqlserver {

// Renames a column in the file of a database of the local server, and also the columns of all views that have its name. The new name is in
// UTF-8, and may differ from that of another column only in the case of letters beyond ASCII.
void renameColumnInFile(std::string_view database, const std::string& table, const std::string& column, const std::string& newName);

// Replaces the source text of all views and procedures in the file.
void replaceSourcesInFile(std::string_view database, const std::string& text);

}  // namespace platform::sqlserver
