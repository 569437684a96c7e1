#pragma once
// What a run can be told to do, by subject. `words` follow the name of the step.

#include <span>
#include <string>

#include "app/session.h"

namespace app {

using Words = std::span<const std::string>;

// the database
void runSql(Session& session, Words words);
void retrieve(Session& session);
void update(Session& session);

// rows
void sortRows(Session& session, Words words);
void filterRows(Session& session, Words words);
void setItem(Session& session, Words words);
void insertRow(Session& session, Words words);
void deleteRow(Session& session, Words words);
void writeRows(Session& session, Words words);

// properties, pictures, paper
void describe(Session& session, Words words);
void modify(Session& session, Words words);
void paint(Session& session, Words words);
void print(Session& session, Words words);

}  // namespace app
