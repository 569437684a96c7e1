// Doors open downwards only: a room includes headers of rooms below it, a part of a room those of parts named before it.
#include <fstream>
#include <regex>

namespace {

struct Room {
  std::string name;
  std::vector<std::string> parts;
};

// The list of rooms as ARCHITECTURE.md has it: rooms are indented by four blanks, their parts deeper or named behind a colon.
std::vector<Room> roomsOf(std::istream& page) {
  std::vector<Room> rooms;
  for (std::string line; std::getline(page, line) && !line.starts_with("Doors open");) {
    std::smatch found;
    if (std::regex_search(line, found, std::regex("^    (\\w+)/"))) {
      rooms.push_back({found[1], {}});
      if (const auto colon = line.find(": "); colon != std::string::npos && rooms.back().name == "platform") {
        std::istringstream parts(line.substr(colon + 2));
        for (std::string part; parts >> part;) rooms.back().parts.push_back(part);
      }
    } else if (!rooms.empty() && line.starts_with("      ")) {
      const std::regex part("(\\w+)/");
      for (std::sregex_iterator at(line.begin(), line.end(), part), end; at != end; ++at) rooms.back().parts.push_back((*at)[1]);
    }
  }
  return rooms;
}

// Where a path stands: room and part by their place in the list.
std::pair<int, int> placeOf(const std::vector<Room>& rooms, const std::string& path) {
  const auto slash = path.find('/');
  const auto room = std::find_if(rooms.begin(), rooms.end(), [&](const Room& r) { return r.name == path.substr(0, slash); });
  if (room == rooms.end()) return {-1, -1};
  const std::string inside = path.substr(slash + 1);
  const auto part = std::find(room->parts.begin(), room->parts.end(), inside.substr(0, inside.find('/')));
  return {int(room - rooms.begin()), part == room->parts.end() ? -1 : int(part - room->parts.begin())};
}

}  // namespace

TEST(Architecture, NoIncludeGoesUpwards) {
  const std::filesystem::path source = std::filesystem::current_path();
  std::ifstream page(source / "ARCHITECTURE.md");
  const std::vector<Room> rooms = roomsOf(page);
  ASSERT_GT(rooms.size(), 8u) << "the list of rooms in ARCHITECTURE.md cannot be read";

  int includes = 0;
  for (const Room& room : rooms) {
    if (!std::filesystem::exists(source / room.name)) continue;
    for (const auto& file : std::filesystem::recursive_directory_iterator(source / room.name)) {
      if (file.path().extension() != ".h" && file.path().extension() != ".cpp") continue;
      const std::string name = std::filesystem::relative(file.path(), source).generic_string();
      const auto [ownRoom, ownPart] = placeOf(rooms, name);
      std::ifstream text(file.path());
      for (std::string line; std::getline(text, line);) {
        if (!line.starts_with("#include \"")) continue;
        std::string included = line.substr(10, line.find('"', 10) - 10);
        if (included.find('/') == std::string::npos) included = name.substr(0, name.rfind('/') + 1) + included;  // a header beside this one
        const auto [otherRoom, otherPart] = placeOf(rooms, included);
        includes++;
        EXPECT_GE(otherRoom, ownRoom) << name << " includes " << included;
        if (otherRoom == ownRoom && ownPart >= 0) {
          EXPECT_LE(otherPart, ownPart) << name << " includes " << included;
        }
      }
    }
  }
  EXPECT_GT(includes, 0);
}
