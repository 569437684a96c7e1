/* Two Vantiles in one window: a list of jobs, and below it the parts of the current job. Both are saved in one transaction.
   Build it with: cc main.c $(pkg-config --cflags --libs kqvne80)
   It takes the folder of its two definitions as an argument. */
#include <ctype.h>
#include <kqvne80.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

/* The columns that the program works with, by their numbers in the definitions. */
enum { JOB_ID = 1, JOB_CUSTOMER = 2, PART_JOB = 2, PART_NAME = 3 };

enum { KEEP_CHANGES = 1, REASON_SIZE = 1000, CONDITION_SIZE = 40, KEY_F6 = 117 };

static const char tables[] =
    "if not exists (select * from sysobjects where name = 'jobs') begin"
    "  create table jobs (id int identity primary key, customer varchar(40) not null, work varchar(80) null)"
    "  create table parts (id int identity primary key, job int not null references jobs, name varchar(60) not null, quantity int not null,"
    "    price decimal(9,2) null)"
    "  insert jobs values ('Anna Moser', 'New brakes') insert jobs values ('School of Graz', 'Spring check of two buses')"
    "  insert parts values (1, 'Brake disc', 2, 48.50) insert parts values (1, 'Set of pads', 1, 36) insert parts values (2, 'Oil filter', "
    "2, 9.90)"
    " end";

static VnWindow frame;
static VnWindow jobs;
static VnWindow parts;
static VmTransaction* database;
static int isSaving;
static int errorCode;
static int readingCount;

static int rowCount(VnWindow window) { return (int)vnSendMessage(window, VNM_ROWCOUNT, 0, 0); }

/* Returns 0 for a job that has not been saved yet. */
static double jobAt(int row) {
  double id = 0;
  return vnGetItemDouble(jobs, row, JOB_ID, &id, VNB_PRIMARY, 0) == VN_OK ? id : 0;
}

static double currentJob(void) { return jobAt((int)vnSendMessage(jobs, VNM_GETROW, 0, 0)); }

/* ---- Showing ---- */

/* Making a cell the current one does not scroll, and the row may lie outside the window. Returns 0 if there is no such cell. */
static int enterCell(VnWindow window, int row, int column) {
  if (vnSetCurrentRowCol(window, row, column) != VN_OK) return 0;
  vnSendMessage(window, VNM_SCROLLTOROW, 0, row);
  return 1;
}

static void showParts(void) {
  const double job = currentJob();
  const void* const value = &job;
  const VnArgument argument = {VNT_NUMBER, VN_SINGLE_VALUE, &value};
  const VnRetrieveArgs arguments = {1, &argument};
  if (vnRetrieve(parts, 0, &arguments) < 0) vnSendMessage(parts, VNM_RESET, 0, 0);
  vmCommit(database);
}

/* Returns 0 if the job has gone. */
static int enterJob(double id) {
  char condition[CONDITION_SIZE];
  snprintf(condition, sizeof condition, "id = %.0f", id);
  return enterCell(jobs, vnFind(jobs, condition, 1, rowCount(jobs)), JOB_CUSTOMER);
}

/* Reads everything again, which discards all changes, and makes a job the current one. Returns 0 if the job has gone. The one that is now
   in its place is the current one then. */
static int showJob(double id) {
  const int row = (int)vnSendMessage(jobs, VNM_GETROW, 0, 0);
  vnSendMessage(parts, VNM_RESET, 0, 0);
  vnSendMessage(jobs, VNM_RESET, 0, 0);
  vnRetrieve(jobs, 0, NULL);
  readingCount++;
  if (enterJob(id)) return 1;
  enterCell(jobs, row < rowCount(jobs) ? row : rowCount(jobs), JOB_CUSTOMER);
  return 0;
}

/* Nobody must take another job for the one that they have worked with. */
static void reportDeletedJob(void) {
  vmMessageBox(frame, "Somebody else has deleted this job. Check which one is marked now before you go on.", "Jobs", VM_BOX_PLAIN);
}

static void placeWindows(void* context, int width, int height) {
  const int jobsHeight = height * 2 / 5;
  vmMoveWindow(jobs, 0, 0, width, jobsHeight);
  vmMoveWindow(parts, 0, jobsHeight, width, height - jobsHeight);
  (void)context;
}

/* ---- Saving ---- */

/* A refused text stays in its cell. The user may be in the other list by now, where their correction would replace something else. */
static int acceptText(VnWindow window) {
  if (vnSendMessage(window, VNM_ACCEPTTEXT, 0, 0) >= 0) return 1;
  vmFocusWindow(window);
  return 0;
}

static int isAccepted(void) { return acceptText(parts) && acceptText(jobs); }

static int hasChanges(VnWindow window) {
  return vnSendMessage(window, VNM_MODIFIEDCOUNT, 0, 0) > 0 || vnSendMessage(window, VNM_DELETEDCOUNT, 0, 0) > 0;
}

/* New parts get the number of their job, which a new job has only now. */
static void assignPartsToJob(void) {
  const int32_t job = (int32_t)currentJob();
  for (int row = 1; row <= rowCount(parts); row++) {
    if (vnGetItemStatus(parts, row, 0, VNB_PRIMARY) == VNST_NEWMODIFIED) vnSetItemLong(parts, row, PART_JOB, &job);
  }
}

/* A job must be there before its parts, and a deleted job goes after them. */
static int sendChanges(void) {
  const int deletesJob = vnSendMessage(jobs, VNM_DELETEDCOUNT, 0, 0) > 0;
  if (vnSendMessage(deletesJob ? parts : jobs, VNM_UPDATE, 0, KEEP_CHANGES) != VN_OK) return 0;
  assignPartsToJob();
  return vnSendMessage(deletesJob ? jobs : parts, VNM_UPDATE, 0, KEEP_CHANGES) == VN_OK && vmCommit(database) == 0;
}

/* Saves the job and its parts, or nothing. Returns 0 if the user has to stay with the job. */
static int save(void) {
  char reason[REASON_SIZE];
  int isSaved;
  if (!isAccepted()) return 0;

  errorCode = 0;
  isSaving = 1;
  isSaved = sendChanges();
  isSaving = 0;
  if (isSaved) {
    vnClearOriginalValues(jobs);
    vnClearOriginalValues(parts);
    return 1;
  }

  /* Nobody must wait for the locks of the transaction while the user reads. */
  snprintf(reason, sizeof reason, "%s", vmErrorText(database));
  vmRollback(database);

  if (errorCode != VNE_ROWCHANGED) {
    vmMessageBox(frame, reason[0] ? reason : "The rows are still arriving. Please save again in a moment.", "Nothing was saved",
                 VM_BOX_ERROR);
  } else if (vmMessageBox(frame, "Somebody else has changed this job. Show it as it is now, without your changes?", "Nothing was saved",
                          VM_BOX_QUESTION) == VM_BUTTON_YES &&
             !showJob(currentJob())) {
    reportDeletedJob();
    return 1;
  }
  return 0;
}

/* Asks what to do with unsaved changes. A refused text is one of them, because users must be able to discard it. Returns 0 if the user wants
   to stay with them. */
static int mayLeaveJob(void* context) {
  const int areTextsAccepted = isAccepted();
  (void)context;
  if (areTextsAccepted && !hasChanges(jobs) && !hasChanges(parts)) return 1;

  switch (vmMessageBox(frame, "Save the changes to this job?", "Jobs", VM_BOX_QUESTION)) {
    case VM_BUTTON_YES:
      return areTextsAccepted && save();
    case VM_BUTTON_NO:
      showJob(currentJob());
      return 1;
    default:
      return 0;
  }
}

/* If the rows are read again before the user has left the old job, the row that they have clicked is gone, and the program itself goes to
   their job. Somebody else may have deleted it in between. */
static int mayGoToRow(int row) {
  const double job = jobAt(row);
  const int countBefore = readingCount;
  if (!isAccepted() || !mayLeaveJob(NULL)) return 0;
  if (readingCount == countBefore) return 1;
  if (!enterJob(job)) vmMessageBox(frame, "Somebody else has deleted the job that you want to go to.", "Jobs", VM_BOX_PLAIN);
  return 0;
}

/* ---- What the user does ---- */

static void addJob(void) {
  if (!mayLeaveJob(NULL)) return;
  enterCell(jobs, (int)vnSendMessage(jobs, VNM_INSERTROW, 0, 0), JOB_CUSTOMER);
  vmFocusWindow(jobs);
}

static void addPart(void) {
  if (rowCount(jobs) == 0) return;
  enterCell(parts, (int)vnSendMessage(parts, VNM_INSERTROW, 0, 0), PART_NAME);
  vmFocusWindow(parts);
}

/* Returns whether the user sees the current row. One that is scrolled out of sight comes into view, so that nobody deletes it unseen. */
static int isCurrentRowInSight(VnWindow window) {
  const int row = (int)vnSendMessage(window, VNM_GETROW, 0, 0);
  char* const visibleRows = vnDescribe(window, "vantile.firstrowonpage vantile.lastrowonpage");
  int first = 0;
  int last = 0;
  sscanf(visibleRows, "%d %d", &first, &last);
  vnStgFree(window, visibleRows);
  vnSendMessage(window, VNM_SCROLLTOROW, 0, row);
  return row >= first && row <= last;
}

static void deletePart(void) {
  if (isCurrentRowInSight(parts)) vnSendMessage(parts, VNM_DELETEROW, 0, 0);
}

static void deleteJob(void) {
  const double job = currentJob();
  if (rowCount(jobs) == 0 || !isCurrentRowInSight(jobs)) return;
  if (vmMessageBox(frame, "Delete this job with all its parts?", "Jobs", VM_BOX_QUESTION) != VM_BUTTON_YES) return;

  /* Another job can become the current one now, but there is nothing to ask, and the parts must stay until they are deleted. */
  isSaving = 1;
  while (rowCount(parts) > 0) vnSendMessage(parts, VNM_DELETEROW, 0, 1);
  vnSendMessage(jobs, VNM_DELETEROW, 0, 0);
  isSaving = 0;
  if (save()) {
    showParts();
  } else if (!showJob(job)) {
    reportDeletedJob();
  }
}

static void saveJob(void) { save(); }

static const struct Command {
  const char* button;
  int accessKey;
  void (*perform)(void);
} commands[] = {{"new_job", 'j', addJob},
                {"new_part", 'p', addPart},
                {"delete_part", 'd', deletePart},
                {"delete_job", 'e', deleteJob},
                {"save", 's', saveJob}};

/* Performs the command of a button or of an access key. Returns 0 if there is none. */
static int perform(const char* button, int accessKey) {
  for (size_t i = 0; i < sizeof commands / sizeof *commands; i++) {
    if (strcmp(commands[i].button, button) != 0 && commands[i].accessKey != accessKey) continue;
    commands[i].perform();
    return 1;
  }
  return 0;
}

static void focusOther(VnWindow window) { vmFocusWindow(window == jobs ? parts : jobs); }

static void onNotice(VnWindow window, int notice) {
  switch (notice) {
    case VNN_DATABASEERROR:
      /* `save` shows its message after the rollback. Other failures are left to the engine. */
      errorCode = (int)vnGetEventArg(window, 0);
      vnSetRC(window, isSaving);
      break;
    case VNN_ROWFOCUSCHANGING:
      if (window == jobs && !isSaving && !mayGoToRow((int)vnGetEventArg(window, 1))) vnSetRC(window, 1);
      break;
    case VNN_ROWFOCUSCHANGED:
      if (window == jobs && !isSaving) showParts();
      break;
    case VNN_KEYDOWN:
      if (vnGetEventArg(window, 0) != KEY_F6) break;
      focusOther(window);
      vnSetRC(window, 1);
      break;
    case VNN_TABOUT:
    case VNN_BACKTABOUT:
      focusOther(window);
      break;
    case VNN_BUTTONCLICKED:
      perform(vnGetEventText(window, 2), 0);
      break;
    case VNN_SYSCHAR:
      vnSetRC(window, perform("", tolower((int)vnSendMessage(window, VNM_GETSYSCHAR, 0, 0))));
      break;
  }
}

static VnWindow openVantile(const char* folder, const char* name) {
  VnVantile* const vantile = vnLoadLibrary(&folder, 1, name, NULL);
  const VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL, 0, 0, 0, 0, frame, 0, 0, vantile);
  vnSendMessage(window, VNM_CALLBACK, 0, (VnParam)onNotice);
  vnSetTrans(window, database);
  return window;
}

static int openJobs(const char* folder) {
  frame = vmFrame("Jobs", 500, 440);
  jobs = openVantile(folder, "jobs");
  parts = openVantile(folder, "parts");
  if (!jobs || !parts) return 0;

  vmSetResizeHandler(frame, placeWindows, NULL);
  vmSetCloseHandler(frame, mayLeaveJob, NULL);
  vnRetrieve(jobs, 0, NULL);
  vmFocusWindow(jobs);
  return 1;
}

int main(int count, char** words) {
  const int hasScreen = vmStart();
  database = vmConnect("build/samples", "shop", NULL, NULL);
  if (vmErrorText(database)[0] || vmExecute(database, tables) != 0 || vmCommit(database) != 0) {
    fprintf(stderr, "%s\n", vmErrorText(database));
    return 1;
  }
  char* const folder = vmFromUtf8(count > 1 ? words[1] : ".");
  const int isOpen = openJobs(folder);
  free(folder);
  if (!isOpen) {
    fputs("The definitions jobs.vn and parts.vn cannot be loaded.\n", stderr);
    return 1;
  }

  if (!hasScreen) fputs("The jobs need a screen.\n", stderr);
  const int result = hasScreen ? vmRun() : 1;
  vmDisconnect(database);
  return result;
}
