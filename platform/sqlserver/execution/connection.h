#pragma once
// The data of one client connection that outlast a batch. BatchRunner runs statements on a connection, by means of dml.h, ddl.h,
// databases.h and options.h.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>

#include "platform/sqlserver/execution/session.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

constexpr std::size_t maxTextSize = INT32_MAX;

struct ConnectionOptions {
  // SET FMTONLY: statements return their columns, but read and change nothing.
  bool formatOnly = false;

  // SET NOEXEC: statements are only translated, and have no results.
  bool noExecute = false;

  // Text and image values are cut to the smaller of these sizes: that of SET TEXTSIZE and that of the client library's option.
  std::size_t textSize = maxTextSize;
  std::size_t textLimit = SIZE_MAX;

  // SET IDENTITY_INSERT
  std::optional<Table> identityInsertTable{};

  bool runsStatements() const { return !formatOnly && !noExecute; }
};

struct Connection {
  std::shared_ptr<Session> session;
  ConnectionState state;
  ConnectionOptions options{};
  WaitCallback waitCallback{};

  StatementContext statementContext() const {
    return {session->catalog(), state, options.identityInsertTable ? &*options.identityInsertTable : nullptr};
  }
};

}  // namespace platform::sqlserver
