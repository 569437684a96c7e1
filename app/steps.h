#pragma once
// The steps of a kqrun command line. `words` are the arguments that follow a step's name; main.cpp has checked their number.
// A step that cannot be done throws Failure.

#include <span>
#include <string>

#include "app/session.h"

namespace app {

using Words = std::span<const std::string>;

// generatestep.cpp
void generate(Session& session, Words words);

// databasesteps.cpp
void runSql(Session& session, Words words);
void runScript(Session& session, Words words);
void retrieve(Session& session);
void retrieveAllRows(Session& session);
void update(Session& session);

// Saves what the definition allows to be saved. `update` refuses to begin if that is not everything.
void saveChanges(Session& session);

// Returns a sentence for the user if changes in these columns are not saved, and an empty text if `columns` is empty.
std::string describeUnsavedColumns(const std::string& columns);

// Whether the rows of the open definition come from a database or a procedure.
bool hasSource(const Session& session);

// Lets the engine ask for the arguments if the command line gives none. Returns false if the user cancels.
bool retrieveWithUser(Session& session);

// rowsteps.cpp. The first function throws Failure unless the text is a whole number from 0.
int parseRowNumber(const std::string& text);
void sortRows(Session& session, Words words);
void filterRows(Session& session, Words words);
void setItem(Session& session, Words words);
void insertRow(Session& session, Words words);
void deleteRow(Session& session, Words words);

// importstep.cpp
void importFile(Session& session, Words words);

// propertysteps.cpp
void describe(Session& session, Words words);
void modify(Session& session, Words words);

// callstep.cpp. The first word of `call` and `checkCall` names the method; the latter only checks the words.
void call(Session& session, Words words);
void checkCall(Words words);
void callMethod(Session& session, const VmMethod& method, Words words);

// outputsteps.cpp
void writeRows(Session& session, Words words);
void writeHtml(Session& session, Words words);
void paint(Session& session, Words words);
void print(Session& session, Words words);
void save(Session& session, Words words);

// Writes the open letter into the file of its definition, with the rows that this had. A text file stays beside it as it was, under the
// first free name of letter.vn.old, letter.vn.old2 and so on.
void saveLetter(Session& session);

// Returns the extension of a file name, such as ".txt" for "DATA.TXT".
std::string lowerCaseExtension(const std::string& file);

// Throws Failure if anything written to standard output so far did not arrive.
void flushOutput();

}  // namespace app
