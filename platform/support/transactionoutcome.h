#pragma once
// What has become of the changes made in a database transaction. Whoever needs to know it later keeps a pointer to the outcome.

namespace platform {

enum class TransactionOutcome { open, committed, rolledBack };

}  // namespace platform
