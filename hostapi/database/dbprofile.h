#pragma once
// The records of ProfileControlInfo, through which a driver tells a design environment about the property pages of a database profile.
// A profile is a named set of connection settings and DBParm values.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A control on a page, and the setting that it edits.
struct ProfileControl {
  // The id of the page's dialog template, and the id of the control in it.
  int page = 0;
  int id = 0;

  // The name of the setting, such as "ServerName".
  std::string name{};

  // A code that tells the host how to edit the setting and where to store it.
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
