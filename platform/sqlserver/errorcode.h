#pragma once
// The numbers of all messages that the embedded server and its client library send. The handlers of dblib.h receive them as plain
// integers; compare with `ErrorCode(number)`. This header depends on nothing, so a driver can include it beside dblib.h.

namespace platform::sqlserver {

enum class ErrorCode : int {
  // Messages of the server.
  printed = 0,
  unclosedQuote = 105,
  definitionNotFirst = 111,
  positionalAfterNamedArgument = 119,
  variableDeclaredTwice = 134,
  undeclaredVariable = 137,
  sortKeyNotSelected = 145,
  syntaxError = 170,
  wrongArgumentCount = 174,
  returnValueOutsideProcedure = 178,
  outputToConstant = 179,
  unknownFunction = 195,
  missingArgument = 201,
  columnCountMismatch = 205,
  invalidColumnName = 207,
  invalidObjectName = 208,
  ambiguousColumnName = 209,
  valueCountMismatch = 213,
  nestedTooDeeply = 217,
  valueOutOfRange = 220,
  permissionDenied = 229,
  invalidDateText = 241,
  dateOutOfRange = 242,
  invalidNumberText = 245,
  incompatibleTypes = 257,
  systemTableIsReadOnly = 259,
  statementDenied = 262,
  invalidOuterJoin = 301,
  subqueryHasSeveralRows = 512,
  nullNotAllowed = 515,
  timestampChanged = 532,
  identityValueNotAllowed = 544,
  constraintConflict = 547,
  unknownDatabase = 911,
  noUserInDatabase = 916,
  deadlock = 1205,
  duplicateKeyInIndex = 2601,
  duplicateKeyInConstraint = 2627,
  duplicateColumnName = 2705,
  duplicateObjectName = 2714,
  secondTimestampColumn = 2738,
  secondIdentityColumn = 2744,
  unknownProcedure = 2812,
  nothingToDrop = 3701,
  databaseInUse = 3702,
  tableIsReferenced = 3726,
  commitWithoutBegin = 3902,
  rollbackWithoutBegin = 3903,
  loginFailed = 4002,
  unknownGrantee = 4604,
  privilegeDoesNotApply = 4606,
  unnamedViewColumn = 4511,
  firstPlanLine = 6201,
  lastPlanLine = 6299,
  unknownSavepoint = 6401,
  secondPrimaryKey = 8110,
  arithmeticOverflow = 8115,
  columnNotGrouped = 8120,
  divisionByZero = 8134,
  argumentGivenTwice = 8143,
  surplusArgument = 8144,
  textTooLong = 8152,
  notAnOutput = 8162,
  unknownLogin = 15007,
  unknownUser = 15008,
  unknownGroup = 15014,
  duplicateUserOrGroup = 15023,
  duplicateLogin = 15025,
  loginHasUser = 15063,
  groupHasMembers = 15144,
  accountCannotBeDropped = 15181,
  userOwnsObjects = 15183,
  wrongPassword = 15211,
  notSupported = 40000,
  engineFailure = 50000,
  raisedByUser = 50000,

  // Errors of the client library.
  loginRefused = 10003,
  unknownServer = 10004,
  timedOut = 10024,
  resultsPending = 10038,
  valueDidNotFit = 10050,

  // Numbers that the embedded server never sends, but that a driver's handlers treat specially.
  overflowWarning = 3606,
  divisionByZeroWarning = 3607,
  backupProgress = 4035,
  libraryOutOfMemory = 10000,
  loginNameMissing = 10002,
  tooManyConnections = 10029,
  cannotOpenConnection = 10040,
};

// True for the errors of the client library, which go to the error handler. All other numbers go to the message handler.
constexpr bool isLibraryError(ErrorCode code) {
  constexpr ErrorCode lastLibraryError{10999};
  return code >= ErrorCode::libraryOutOfMemory && code <= lastLibraryError;
}

}  // namespace platform::sqlserver
