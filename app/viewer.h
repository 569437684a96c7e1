#pragma once
// What kqrun adds to the Vantile's window when a user works in it.

#include <optional>
#include <set>
#include <string>

#include "app/rowplaces.h"
#include "app/session.h"

namespace app {

// While a Viewer exists, the session's window has the document's name as its title. The user learns what the Save and Print buttons have
// done, and is asked about unsaved changes before the window closes or retrieves other rows.
class Viewer {
 public:
  explicit Viewer(Session& session);
  Viewer(const Viewer&) = delete;
  ~Viewer();

  // Gives the window the size that suits the definition and its rows, unless the user has changed its size. Call this once, after the first
  // retrieve. Until then, a failure of the database is left to the caller, except where a button has met it.
  void fitWindow();

 private:
  void onResize(int width, int height);
  void onNotification(int notice);
  void noteLostConnection(VnParam errorCode, bool isCommitting);
  void replaceLostConnection();
  bool connectToSave() const;
  std::string adviceAfterFailure() const;
  void showDatabaseError();
  bool noteRefusedRow();
  bool refreshChangedRow(const std::string& refusal);
  void discardRow(VnParam row) const;
  void returnUndeletedRow();
  void reportButtonResult();
  bool mayClose();
  bool mayDiscardChanges();
  bool saveChanges();
  bool acceptFieldText();
  bool mayCloseLetter();

  // Shows a message box of a VmBoxKind and returns the VmButton. `text` is UTF-8.
  int showBox(const std::string& text, VmBoxKind kind) const;

  Session& session_;
  RowPlaces places_;

  // The text that was typed last does not suit its column.
  bool isTextRefused_ = false;

  // The title, in the active code page.
  std::string title_;

  // What the Vantile has reported since a button was clicked.
  enum class Activity { none, saving, savingNothing, printing };
  Activity activity_ = Activity::none;

  bool isPrinting_ = false;

  // The user has closed the window while the Print button was printing.
  bool closesAfterPrinting_ = false;

  // The columns whose changes the running or last update does not save.
  std::string unsavedColumns_;

  bool hasLostConnection_ = false;

  // The connection was lost during a commit, so the database may have the changes that are still here.
  bool hasLostCommit_ = false;

  // A row that somebody else has changed or deleted since it was retrieved, so that the database has refused the changes made here.
  struct ChangedRow {
    VnParam row;
    VnParam buffer;
  };
  std::optional<ChangedRow> changedRow_;

  // A row in the delete buffer that the database does not delete, for example because others refer to it.
  struct RefusedDeletion {
    VnParam row;

    // What the user should know besides the error.
    const char* advice;
  };
  std::optional<RefusedDeletion> refusedDeletion_;

  // True while a function runs that reports errors of the database itself.
  bool reportsErrorsLater_ = false;

  // True until fitWindow is called.
  bool isOpening_ = true;

  bool isButtonActive_ = false;

  // The errors of the database that the user has read since the active button was clicked.
  std::set<std::string> shownErrors_;

  struct FrameSize {
    int width;
    int height;
    bool operator==(const FrameSize&) const = default;
  };
  std::optional<FrameSize> initialSize_;
  bool isResizedByUser_ = false;
};

}  // namespace app
