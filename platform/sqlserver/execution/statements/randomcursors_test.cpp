// Scrolls a cursor, changes its rows and writes large values while another session inserts, changes and deletes rows, and compares each
// outcome with that of a plain model. platform/testing/seededruns.h explains how to repeat a run or ask for more runs.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/testing/seededruns.h"

namespace platform::sqlserver {
namespace {

class RandomCursorSteps {
 public:
  explicit RandomCursorSteps(RandomSource& random) : random_(random) {
    stranger_.run("delete notes");
    for (int i = 0; i < 3; i++) insert();
    open();
  }

  void step() {
    using Steps = RandomCursorSteps;
    constexpr void (Steps::*steps[])() = {&Steps::open,          &Steps::fetch,  &Steps::fetch,  &Steps::fetch,     &Steps::updateCurrent,
                                          &Steps::removeCurrent, &Steps::insert, &Steps::insert, &Steps::deleteRow, &Steps::writeText};
    (this->*random_.pick(steps))();

    std::vector<std::string> lines;
    for (const auto& [key, note] : notes_) lines.push_back(std::to_string(key) + "|" + note);
    ASSERT_EQ(stranger_.run("select k, note from notes order by k"), join(", ", lines));
  }

 private:
  // No two texts are the same, so a text identifies its row and its version.
  std::string newText() { return "t" + std::to_string(++textCount_); }

  // The key is one of the newest, and its row may be gone.
  int recentKey() { return lastKey_ - int(random_.below(3)); }

  void insert() {
    notes_[++lastKey_] = newText();
    stranger_.run("insert notes values (" + std::to_string(lastKey_) + ", '" + notes_[lastKey_] + "')");
  }

  void deleteRow() {
    const int key = recentKey();
    notes_.erase(key);
    stranger_.run("delete notes where k = " + std::to_string(key));
  }

  void writeText() {
    const int key = recentKey();
    const std::string text = newText() + "'\"";
    const LargeValuePlace place{"notes", "note", "where k = " + std::to_string(key)};
    EXPECT_EQ(stranger_.process().writeLargeValue(place, text), notes_.contains(key) ? rowRead : noMoreRows);
    if (notes_.contains(key)) notes_[key] = text;
  }

  void open() {
    constexpr CursorLock locks[] = {CursorLock::lock, CursorLock::timestamps, CursorLock::values};
    cursor_ = client_.process().openCursor("select note from notes order by k", {.lock = random_.pick(locks)});
    keys_.clear();
    for (const auto& [key, note] : notes_) keys_.push_back(key);
    position_ = -1;
    fetched_.reset();
  }

  void fetch() {
    constexpr Fetch directions[] = {Fetch::first, Fetch::next, Fetch::previous, Fetch::last};
    const Fetch direction = random_.pick(directions);
    const int stride = direction == Fetch::first || direction == Fetch::next ? 1 : -1;
    if (direction == Fetch::first) position_ = -1;
    if (direction == Fetch::last) position_ = std::ssize(keys_);

    const auto isInside = [&] { return position_ >= 0 && position_ < std::ssize(keys_); };
    do {
      position_ = std::clamp<std::ptrdiff_t>(position_ + stride, -1, std::ssize(keys_));
    } while (isInside() && !notes_.contains(keys_[position_]));
    fetched_ = isInside() ? std::optional(notes_[keys_[position_]]) : std::nullopt;

    ASSERT_EQ(cursor_->fetch(direction), fetched_ ? rowRead : noMoreRows);
    if (!fetched_) return;
    EXPECT_EQ(std::get<std::string>(cursor_->value(1)), *fetched_);
  }

  bool isCurrentRowAsFetched() const { return fetched_ && notes_.contains(keys_[position_]) && notes_.at(keys_[position_]) == *fetched_; }

  void updateCurrent() {
    const std::string text = newText();
    EXPECT_EQ(cursor_->update("update notes set note = '" + text + "'"), isCurrentRowAsFetched());
    if (isCurrentRowAsFetched()) fetched_ = notes_[keys_[position_]] = text;
  }

  void removeCurrent() {
    EXPECT_EQ(cursor_->remove("delete notes"), isCurrentRowAsFetched());
    if (isCurrentRowAsFetched()) notes_.erase(keys_[position_]);
  }

  RandomSource& random_;
  TestClient client_;
  TestClient stranger_;
  std::unique_ptr<ServerCursor> cursor_;

  // The model of the table.
  std::map<int, std::string> notes_;
  int lastKey_ = 0;
  int textCount_ = 0;

  // The model of the cursor: the keys that it found, its place among them, and the text that it has fetched there.
  std::vector<int> keys_;
  std::ptrdiff_t position_ = -1;
  std::optional<std::string> fetched_;
};

TEST(SqlRandom, CursorsAndLargeValuesAgreeWithTheModel) {
  constexpr long defaultRuns = 8;
  constexpr int stepsPerRun = 80;
  ASSERT_EQ(TestClient().run("create table notes (k int not null, note text null)"), "(-1)");

  forEachSeed(defaultRuns, [](RandomSource& random) {
    RandomCursorSteps steps(random);
    for (int i = 0; i < stepsPerRun && !testing::Test::HasFailure(); i++) steps.step();
  });
}

}  // namespace
}  // namespace platform::sqlserver
