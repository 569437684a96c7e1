#pragma once
// The numbers of the protocol between a host and a database driver: the operations that the host can request, the return codes of a
// request, and the codes for data types. Drivers and hosts are built separately, so none of the values may change.

// What the host asks of the driver. Unless a comment says otherwise, the statement or name is passed in DbTransaction::argText and a
// value comes back in DbTransaction::result. A driver treats a code that it does not know as a successful request with result 0.
enum class DbOperation : int {
  none = 0,

  // ---- Connections ----

  connect = 35,
  // Selects the database and sets the isolation level and the text size.
  prepareSession = 3,
  disconnect = 4,
  // Applies the vm::DbParm that arg2 points at to the open connection.
  applyDbParm = 170,
  // Both codes store the login's name within the current database in DbTransaction::userName.
  findUserName = 171,
  findUserNameAlias = 268,
  // Connects in cursor mode, in the session of the block at arg2. Then executing a SELECT opens a cursor, and UPDATE and DELETE change its
  // current row.
  shareConnection = 116,

  // ---- Transactions ----

  begin = 58,
  commit = 1,
  rollback = 6,

  // ---- Statements ----

  // Both codes run the statements up to the first that has a result set.
  execute = 5,
  executeAlias = 88,
  // Works like `execute` unless arg1 is 0; then nothing is changed, and the result set can only be described.
  executeOrDescribe = 21,
  // Runs the statements up to result set number arg1, counted from 1.
  executeToResultSet = 75,
  // Has the server check the statements without running them.
  checkStatement = 76,
  // Discards the pending results, or interrupts the statement that is running.
  cancel = 71,
  // Returns the number of rows that the last statement affected.
  countRows = 38,
  // Stores the identity value of the row last inserted into the table named at arg3 in the DbValue at arg2.
  readIdentity = 276,
  // Returns the timestamp that the last UPDATE gave its row as a hexadecimal literal. The result is 0 unless it has changed one row, whose
  // former timestamp it compared with tsequal.
  readTimestamp = 99,
  // Calls the procedure whose name is the C string at arg3, and drops its rows. arg2 is the address of its std::vector<DbProcArg>, and arg4
  // that of a DbProcArg for the return status; each may be 0. countRows then counts the last INSERT, UPDATE or DELETE of the procedure.
  callProcedure = 248,
  // Skips to the next result set. The return code is dbNoMoreResults if there is none or a statement fails.
  nextProcedureResult = 96,
  // Reads the value of the column at arg3, a C string, in the one row that the FROM and WHERE clauses in argText select. The bytes are
  // returned in DbTransaction::resultText; the result is 0 if the value is null or there is no row.
  selectBlob = 120,
  // Writes the std::string at arg2 to the column at arg3 of the table at arg4, both C strings, in the row that the WHERE clause in argText
  // selects. Of several rows, a text or image is written to the first only.
  updateBlob = 121,
  // Returns a text with the plan of the statement in `argText`, which is not run.
  listPlan = 98,

  // ---- Result sets ----

  // Points DbTransaction::description at the columns of the pending result set. If arg1 is 0, the statement is cancelled afterwards.
  describeColumns = 22,
  // Makes the following fetches deliver each column in the value type that its description now has.
  bindColumns = 25,
  fetch = 23,
  // Works like `fetch`, but after the last row it moves on to the next result set.
  fetchOrAdvance = 117,

  // ---- Cursors; these deliver the rows of the cursor, or else of the pending result set, in DbTransaction::describedColumns ----

  cursorColumnCount = 53,
  cursorDescribe = 54,
  cursorBind = 55,
  // Without a row, the return code is dbNoMoreRows if another result set follows, and otherwise dbNoMoreResults.
  cursorFetchNext = 56,
  // These need a cursor. The absolute fetch goes before the first row, and the relative one reads the current row again.
  cursorFetchFirst = 164,
  cursorFetchPrevious = 165,
  cursorFetchAbsolute = 166,
  cursorFetchRelative = 167,
  cursorFetchLast = 168,

  // ---- SQL text ----

  // Returns the SQL literal for the VnDateTime at arg2.
  dateTimeLiteral = 49,
  // Sets the return code to dbNameNeedsQuotes unless the C string at arg2 can be used as a name without quotes.
  checkName = 19,
  // Returns the condition for the DbOuterJoin at arg2. The text is empty if the server wants outer joins in the FROM clause.
  outerJoinCondition = 84,
  // Returns the std::vector<DbCondition> of the DbClause in arg5, or 0 if that clause is missing or is no list of simple conditions.
  parseConditions = 238,
  // These return an array of C strings that ends with an empty string.
  listAggregates = 28,
  listFunctions = 29,
  listComputeKeywords = 184,
  listLockKeywords = 185,

  // ---- Data types; arg1 is a DbServerType ----

  // Returns a declaration such as "numeric(10,2)". The low 16 bits of arg2 are the length or precision, the next 16 the scale.
  typeDeclaration = 14,
  maximumLength = 17,
  defaultLength = 39,
  valueTypeOfType = 37,
  // Here arg1 is the server's own token for a type, and the result is the DbServerType.
  typeOfToken = 15,
  // Returns the address of a std::vector<DbTypeListEntry>.
  listTypes = 252,
  // Returns the keywords that can stand for the default of a column, such as "USER", as a std::vector<std::string>.
  listDefaultKeywords = 283,
  // These add the names of all types to the combo box with id arg5 in the window arg2, select a type, and return the selected one.
  typeBoxFill = 16,
  typeBoxSelect = 12,
  typeBoxSelection = 13,

  // ---- The catalog ----

  // Returns the id of the named object if arg2 is negative, otherwise the id of the named column of object arg2.
  findObjectId = 59,
  // The records are those of dbcatalog.h. A list is returned as a std::vector, or as 0 if it is empty; see dbResult().
  // These three return a list of DbTableInfo. The last two take a LIKE pattern for the name, and an owner in DbTransaction::ownerText;
  // an empty text does not filter. The third also reads the extended attributes of the first table.
  listAllTables = 7,
  listTables = 8,
  listTablesWithAttributes = 70,
  // Returns a list of DbColumnInfo for the DbTableInfo at arg2. Unless arg1 is 0, it also reads defaults and extended attributes.
  listColumns = 9,
  // Returns a list with a copy of the DbColumnInfo at arg2, which has the extended attributes of that column of the named table.
  lookUpColumn = 64,
  // Returns a list of DbIndexInfo for the DbTableInfo at arg2, which must have its columns. The indexes of constraints are left out.
  listIndexes = 10,
  // Returns a list of strings: the columns of the named table's primary key or, without one, those of its unique indexes.
  listKeyColumns = 61,
  // These return a list of strings and a list of DbProcInfo.
  listDatabases = 20,
  listProcedures = 73,
  // Returns 1 if the DbTableInfo at arg2 has a primary key.
  hasPrimaryKey = 182,
  // These return a DbPrimaryKeyInfo and a list of DbForeignKeyInfo for the named table, whose list of DbColumnInfo is at arg3. The
  // foreign keys get arg2 as their table.
  primaryKey = 199,
  listForeignKeys = 200,
  // Returns a list of DbTableInfo: the tables with a foreign key that refers to the named one.
  listReferencingTables = 210,
  // Sets `description` to the parameters of the DbProcInfo at arg2, or to null if it has none. With `procedureFlag` their names lose the @
  // and outputs are marked.
  describeProcedure = 30,
  // Returns the text that has created the procedure or view that the DbProcInfo at arg2 names. Its lines end with CR LF, unless
  // `procedureFlag` asks for it unchanged.
  procedureSource = 74,
  // Returns the query of the view named by `argText` and `ownerText`. Its lines end with CR LF.
  viewSource = 97,

  // ---- The tables that hold extended attributes, such as labels and formats ----

  // Returns the name of the user who owns these tables.
  catalogOwner = 94,
  // These return 1 if the C string at arg2 names one of the tables, or a column of the one named in DbTransaction::argText.
  isAttributeTable = 42,
  isAttributeColumn = 47,
  // These save or delete the attributes of the DbTableInfo at arg2 and of its columns.
  saveAttributes = 45,
  deleteAttributes = 60,
  deleteAttributesAlias = 150,
  // Deletes the attributes of tables that no longer exist.
  deleteOrphanedAttributes = 153,
  // These return a list of DbCatalogEntry, even if it is empty.
  listFormats = 89,
  listValidationRules = 90,
  listEditStyles = 215,
  // Replaces the rows of an edit style with the list of DbCatalogEntry at arg2, whose counters must be 0. DbTransaction::editStyleRows
  // points at what `listEditStyles` has returned.
  saveEditStyle = 217,
  deleteEditStyle = 218,

  // ---- Table design; DbTransaction::collectMode says whether the statements are run or kept ----

  // These take the DbTableInfo at arg2. Its columns are those to be created, renamed or given their default, or those of the new index.
  // The index is the first in its list.
  createTable = 139,
  createIndex = 140,
  renameTable = 141,
  renameColumn = 142,
  replaceDefaults = 143,
  dropIndex = 145,
  addColumns = 147,
  dropTable = 148,
  // These add the DbPrimaryKeyInfo or the list of DbForeignKeyInfo at arg2 to the last kept statement, which `createTable` has made.
  appendPrimaryKey = 205,
  appendForeignKeys = 208,
  // These replace the key or keys at arg5 with those at arg2. Either may be 0. If the server refuses a new key, the old ones stay.
  replacePrimaryKey = 206,
  replaceForeignKeys = 209,

  // ---- Administration ----

  // Connects and prepares the session as the DbPainterConnect at arg2 says, asks the user for what is missing or wrong, and creates the
  // tables for extended attributes. If the user cancels, the request fails without a message.
  interactiveConnect = 67,
  // Inserts an entry for each DbAdminCommand at the top of the platform::Menu at arg1, disabled if the user has no right to it.
  administrationMenu = 72,

  // Returns a std::shared_ptr<DbAdminObject> for the DbAdminKind in arg2, or 0 for any other value.
  createAdminObject = 298,

  // These return 1 if DbTransaction::userName is "dbo".
  canManageUsers = 299,
  canManageGroups = 303,
  canManageLogins = 307,
  canManageSecurity = 313,

  // These return a list of DbAdminEntry, or 0 if it is empty. For users and groups, arg2 is the database's name as a C string.
  listUsers = 300,
  listGroups = 304,
  listLogins = 308,

  // The lists free themselves, so these do nothing.
  freeUserList = 302,
  freeGroupList = 306,
  freeLoginList = 310,

  // These ask the user before they drop the account whose name is the C string in arg2. For a user or group, arg5 is its DbAdminEntry.
  // The members of a group move to "public".
  dropUser = 301,
  dropGroup = 305,
  dropLogin = 309,

  // These show the modal dialogs for the privileges of tables and of statements in the current database. arg2 is the owner window.
  tableSecurityDialog = 314,
  commandSecurityDialog = 315,

  // ---- Capabilities; a yes-or-no question returns 1 or 0 ----

  // These two ask whether columns of the type must be left out of the WHERE clause of an update.
  excludesDateTimesFromWhere = 194,
  excludesTimesFromWhere = 232,
  quotesTimestampValue = 289,
  quotesTimestampName = 290,
  blobsNeedSecondConnection = 277,
  bindsStatically = 275,
  isVersion7OrLater = 183,
  isVersion7OrLaterAlias = 207,
  isBeforeVersion6 = 269,
  // Returns the greatest number of bytes that is fetched of a text value.
  textLimit = 169,
  // Fills the twelve 16-bit words at arg2.
  fillCapabilityRecord = 249,
  // Asks whether the server message with number arg5 leaves its request successful.
  isIgnorableMessage = 294,
  // Returns arg2.
  echo = 106,

  // ---- Requests that leave the return code, result and message of the previous request in the block ----

  releaseBoundStatement = 246,
  // No host in this project sends these two, and no driver acts on them.
  reserved241 = 241,
  reserved247 = 247,
};

// The outcome of a request. Every other value is the number of the message with which the server or its client library failed it.
enum DbReturnCode : int {
  dbSuccess = 0,
  dbNoMoreRows = 1,
  // The row was fetched, but one of its values was cut or rounded.
  dbValueConverted = 2,
  dbNoMoreResults = 3,
  // The request failed for a reason that has no number; the message text names it.
  dbFailed = 999,
  // The request for a large value names a column of another type, or selects several rows to read.
  dbBlobMisused = 9999,
  dbLoginNameMissing = 10002,
  dbConnectionLost = 10005,
  // Only DbOperation::checkName returns this code.
  dbNameNeedsQuotes = 1,
  // The host sets this code when an update or a reselect does not find exactly the row that was retrieved.
  dbRowChanged = -3,
  // The host sets this code when an update cannot write a document.
  dbBlobNotWritten = -4,
};

// The return code reduced to the three outcomes of embedded SQL.
enum DbSqlCode : int { dbSqlSuccess = 0, dbSqlNotFound = 100, dbSqlError = -1 };

// The form in which the host receives the values of a column. The comments name the alternative of DbValue that holds them.
enum class DbValueType : int {
  none = 0,
  character = 1,     // std::string
  varchar = 2,       // std::string
  float64 = 3,       // double
  decimal = 4,       // vm::Decimal
  int32 = 5,         // std::int64_t
  int16 = 6,         // std::int64_t
  date = 7,          // VnDateTime
  time = 8,          // VnDateTime
  dateTime = 9,      // VnDateTime
  uint8 = 11,        // std::int64_t
  longText = 14,     // std::string
  binary = 15,       // std::string of raw bytes
  bit = 16,          // std::int64_t
  money = 17,        // vm::Decimal
  timestamp = 18,    // std::string, "0x" and 16 hexadecimal digits
  uint16 = 19,       // std::int64_t
  uint32 = 20,       // std::int64_t
  float32 = 21,      // double
  longInteger = 22,  // std::int64_t
};

// The type with which a column is declared in the database.
enum class DbServerType : int {
  none = 0,
  character = 1,
  varchar = 2,
  integer = 3,
  smallInt = 4,
  tinyInt = 5,
  floatingPoint = 6,
  text = 7,
  binary = 8,
  varbinary = 9,
  image = 10,
  bit = 11,
  money = 12,
  dateTime = 13,
  timestamp = 14,
  real = 15,
  smallMoney = 16,
  smallDateTime = 17,
  decimal = 18,
  numeric = 19,
  identityNumeric = 20,
  identityDecimal = 21,
  identityInteger = 22,
  identitySmallInt = 23,
  identityTinyInt = 24,
};

// Whether the server allows a column of a result set to be updated.
enum class DbUpdateCode : int { unknown = 0, updatable = 20, readOnly = 21 };

// Whether a column of a table can hold null.
enum class DbNullSetting : int { unknown = 0, nullable = 20, notNull = 21 };

// The clauses that DbOperation::parseConditions can read.
enum DbClause : int { dbWhereClause = 3, dbHavingClause = 4 };

// The values of DbTransaction::collectMode.
enum DbCollectMode : int { dbRunStatements = 0, dbKeepStatements = 42 };
