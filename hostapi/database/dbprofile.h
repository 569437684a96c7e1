#pragma once
// The records of ProfileControlInfo, through which a driver tells a design environment about the property pages of a database profile.
// A profile is a named set of connection settings and DBParm values.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The requests of ProfileControlInfo. The first three are about the combo box of `controls[index]` in the window `dialog`.
enum ProfileRequestCode : int {
  // Adds the choices and selects the default.
  profileFillList = 0,
  // Shows the control's value.
  profileShowList = 1,
  // Stores the user's choice as the control's value. Returns 1 if that is a value to save, and 0 for the default.
  profileReadList = 2,
  // Fills in `controls` and `firstId` for page `index`, counted from 0, and stores the id of its template in `result`. Returns the index.
  profileDescribePage = 3,
  // Returns the id of the string that is the caption of the sheet.
  profileCaption = 4,
  // Fills in page, id, kind and `hasList` of `controls[0]` for the setting that it names. Returns -1, or 5 if there is no such setting.
  profileFindControl = 5,
  // Returns the id of the string that names the driver.
  profileDriverName = 6,
};

// A control on a page, and the setting that it edits.
struct ProfileControl {
  // A setting is a field of the connection or a key of DBParm. Flags are check boxes whose values are "1" and "0".
  enum Kind {
    profileName = 0,
    connectionText = 1,
    connectionFlag = 3,
    connectionTrueFalse = 5,
    // A check box that asks the host to trace the driver's requests.
    trace = 6,
    parmText = 11,
    parmNumber = 12,
    parmFlag = 13,
    parmYesNo = 14,
    parmBindFlag = 19,
    parmTextOrNumber = 23,
  };

  // The id of the page's dialog template, and the id of the control in it.
  int page = 0;
  int id = 0;

  // The name of the setting, such as "ServerName".
  std::string name{};

  // A Kind, which tells the host how to edit the setting and where to store it.
  int kind = 0;

  std::string defaultValue{};

  // The current value, or nullopt if the setting has its default.
  std::optional<std::string> value{};

  // Whether the control is a combo box that the driver fills and reads.
  bool hasList = false;
};

// The arguments and results of a call of ProfileControlInfo.
struct ProfileRequest {
  // The page, or the element of `controls`, that the request is about.
  int index = 0;

  // The results, whose meaning depends on the request.
  int result = 0;
  int secondResult = 0;

  // The id of the page's first control.
  int firstId = 0;

  // The window of the page.
  std::intptr_t dialog = 0;

  // The driver fills in the controls of a page. The host keeps them and passes them back with each request about that page.
  std::vector<ProfileControl> controls{};
};
