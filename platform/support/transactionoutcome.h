#pragma once
// What has become of the changes made in a database transaction. Whoever needs to know it later keeps a pointer to the outcome.

namespace platform {

// `unknown` is left behind by a connection that was lost during a COMMIT or a procedure, which may contain one.
enum class TransactionOutcome { open, committed, rolledBack, unknown };

}  // namespace platform
