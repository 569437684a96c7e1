#pragma once
// Expands a view: its query is translated in the place where a statement names the view.

#include <string>

#include "platform/sqlserver/storage/table.h"
#include "platform/sqlserver/translation/translationstate.h"

namespace platform::sqlserver {

// Returns an element of a FROM clause whose columns have the names and types of `view.columns`. Throws a ServerError if the view's tables
// no longer supply those columns, or if views are nested too deeply.
std::string translateView(TranslationState& state, const Table& view);

}  // namespace platform::sqlserver
