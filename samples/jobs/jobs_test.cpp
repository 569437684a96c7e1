// A person works with the jobs of the sample, while another user changes the same rows.
#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <optional>
#include <string>

#define main runJobs
#include "samples/jobs/main.c"
#undef main

#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/testing/person.h"
#include "platform/window/window.h"

namespace {

using platform::Point;
using platform::Window;

struct Jobs : testing::Test {
  Jobs() {
    vmStart();
    platform::setModalHandler(nullptr);
    person.emplace();
    database = vmConnect(nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(vmExecute(database, "create database shop use shop"), 0) << vmErrorText(database);
    EXPECT_EQ(vmExecute(database, tables), 0) << vmErrorText(database);
    vmCommit(database);
    otherUser = vmConnect(nullptr, "shop", nullptr, nullptr);
    EXPECT_TRUE(openJobs("samples/jobs"));
    person->wait(0);
  }
  ~Jobs() override {
    person.reset();
    vmDisconnect(otherUser);
    vmDisconnect(database);
  }

  // Presses a button below the parts.
  void press(const char* button) {
    const std::string place = std::string(button) + ".x " + button + ".y";
    char* const described = vnDescribe(parts, place.c_str());
    const int x = std::atoi(described);
    vnStgFree(parts, described);
    person->click(Window(parts), {x + 5, Window(parts).getClientRect().height() - 20});
  }

  void clickJob(int row) { person->click(Window(jobs), {60, 26 + 22 * row - 11}); }

  // Returns the rows that other users see, without their headings.
  std::string stored(const char* sql) const {
    std::string lines;
    const auto addLine = [](void* context, const char* line) { *static_cast<std::string*>(context) += std::string(line) + "\n"; };
    vmQuery(otherUser, sql, addLine, &lines);
    vmCommit(otherUser);
    return lines.substr(lines.find('\n') + 1);
  }

  void changeAsOtherUser(const char* sql) const {
    EXPECT_EQ(vmExecute(otherUser, sql), 0) << vmErrorText(otherUser);
    vmCommit(otherUser);
  }

  std::optional<platform::Person> person;
  VmTransaction* otherUser = nullptr;
};

constexpr const char* allJobs = "select id, customer, work from jobs order by id";
constexpr const char* allParts = "select job, name, quantity, price from parts order by id";

TEST_F(Jobs, PartsFollowTheJob) {
  EXPECT_EQ(rowCount(parts), 2);
  person->press(platform::VK_DOWN);
  EXPECT_EQ(rowCount(parts), 1);
}

// The user must not take the parts of another job for those of this one.
TEST_F(Jobs, AFailedRetrieveIsReportedAndShowsNoParts) {
  changeAsOtherUser("drop table parts");
  person->press(platform::VK_DOWN);
  EXPECT_EQ(person->modals.size(), 1u);
  EXPECT_EQ(currentJob(), 2);
  EXPECT_EQ(rowCount(parts), 0);
}

TEST_F(Jobs, ANewJobIsSavedWithItsParts) {
  press("new_job");
  person->type("Paul Dubois\tNew chain");
  press("new_part");
  person->type("Chain\t1\t25.5");
  press("new_part");
  person->type("Chain lock\t2\t1.2");
  EXPECT_EQ(stored(allParts).find("Chain"), std::string::npos);
  press("save");
  EXPECT_EQ(stored(allJobs), "1\tAnna Moser\tNew brakes\n2\tSchool of Graz\tSpring check of two buses\n3\tPaul Dubois\tNew chain\n");
  EXPECT_EQ(stored("select job, name, quantity, price from parts where job = 3 order by id"),
            "3\tChain\t1\t25.50\n3\tChain lock\t2\t1.20\n");
  EXPECT_TRUE(person->modals.empty());

  // The rows count as saved.
  clickJob(1);
  EXPECT_TRUE(person->modals.empty());
  EXPECT_EQ(currentJob(), 1);
}

TEST_F(Jobs, ANewJobIsInViewBelowALongList) {
  for (int job = 0; job < 40; job++) changeAsOtherUser("insert jobs (customer, work) values ('Anna Moser', 'New tyres')");
  showJob(1);
  press("new_job");
  EXPECT_EQ(rowCount(jobs), 43);
  char* const lastRow = vnDescribe(jobs, "vantile.lastrowonpage");
  EXPECT_STREQ(lastRow, "43");
  vnStgFree(jobs, lastRow);
}

TEST_F(Jobs, ARowOutOfSightComesIntoViewBeforeItIsDeleted) {
  for (int part = 0; part < 20; part++) changeAsOtherUser("insert parts (job, name, quantity) values (1, 'Bolt', 1)");
  for (int job = 0; job < 40; job++) changeAsOtherUser("insert jobs (customer, work) values ('Anna Moser', 'New tyres')");
  showJob(1);
  const struct {
    VnWindow window;
    const char* button;
  } cases[] = {{parts, "delete_part"}, {jobs, "delete_job"}};
  for (const auto& [window, button] : cases) {
    const int count = rowCount(window);
    vnModify(window, "vantile.verticalscrollposition=400");
    press(button);
    EXPECT_EQ(rowCount(window), count) << button;
    char* const firstRow = vnDescribe(window, "vantile.firstrowonpage");
    EXPECT_STREQ(firstRow, "1") << button;
    vnStgFree(window, firstRow);

    person->answer(VM_BUTTON_YES);
    press(button);
    EXPECT_EQ(rowCount(window), count - 1) << button;
  }
}

TEST_F(Jobs, ADeletedJobTakesItsPartsWithIt) {
  const auto deleteJob = [&](int job) {
    clickJob(job);
    person->answer(VM_BUTTON_YES);
    press("delete_job");
  };
  changeAsOtherUser("update jobs set work = 'Old brakes' where id = 1");
  person->answer(VM_BUTTON_YES);
  deleteJob(1);
  EXPECT_EQ(stored("select count(*) as parts from parts"), "3\n") << "Somebody else has changed the job.";
  EXPECT_EQ(rowCount(jobs), 2);

  deleteJob(1);
  EXPECT_EQ(stored("select count(*) as parts from parts"), "1\n");
  EXPECT_EQ(rowCount(parts), 1) << "These are the parts of the next job.";

  deleteJob(1);
  EXPECT_EQ(stored("select count(*) as jobs from jobs"), "0\n");
  EXPECT_EQ(person->modals.size(), 4u) << person->modals.back().text;
}

TEST_F(Jobs, UnsavedChangesAreAskedAboutBeforeMoving) {
  const auto changeFirstPart = [&] {
    clickJob(1);
    person->click(Window(parts), {60, 35});
    person->type("Drum");
  };
  changeFirstPart();
  person->answer(VM_BUTTON_CANCEL);
  clickJob(2);
  EXPECT_EQ(currentJob(), 1);
  EXPECT_EQ(vnSendMessage(parts, VNM_MODIFIEDCOUNT, 0, 0), 1);

  person->answer(VM_BUTTON_NO);
  clickJob(2);
  EXPECT_EQ(currentJob(), 2);
  EXPECT_EQ(rowCount(parts), 1);
  EXPECT_EQ(stored(allParts).find("Drum"), std::string::npos);

  changeFirstPart();
  person->answer(VM_BUTTON_YES);
  clickJob(2);
  EXPECT_EQ(currentJob(), 2);
  EXPECT_NE(stored(allParts).find("Drum"), std::string::npos);
}

// The user has left the cell, but the correction must not replace a text in the other list.
TEST_F(Jobs, ARefusedTextIsCorrectedInItsOwnCell) {
  const struct {
    const char* name;
    std::function<void()> leave;
    std::size_t questions;
  } cases[] = {
      {"click another job", [&] { clickJob(2); }, 0},
      {"click the current job",
       [&] {
         clickJob(1);
         person->press('S', platform::MK_ALT);
       },
       0},
      {"close the window",
       [&] {
         person->press(KEY_F6);
         person->answer(VM_BUTTON_OK);
         person->answer(VM_BUTTON_YES);
         vmSend(frame, platform::WM_CLOSE, 0, 0);
       },
       1},
  };
  int quantity = 3;
  for (const auto& [name, leave, questions] : cases) {
    SCOPED_TRACE(name);
    person->modals.clear();
    person->click(Window(parts), {280, 35});
    person->press('A', platform::MK_CONTROL);
    person->type("2x");
    leave();
    ASSERT_EQ(person->modals.size(), 1 + questions);
    EXPECT_EQ(person->modals[0].text, "Item '2x' does not pass validation test.");

    const std::string correction = std::to_string(quantity++);
    person->press('A', platform::MK_CONTROL);
    person->type(correction);
    press("save");
    EXPECT_EQ(person->modals.size(), 1 + questions);
    EXPECT_EQ(stored("select quantity from parts where id = 1"), correction + "\n");
    EXPECT_EQ(stored("select customer from jobs where id = 1"), "Anna Moser\n");
  }
}

TEST_F(Jobs, AClickLeadsToItsJobAlthoughAnotherOneHasBeenDeleted) {
  for (const char* const customer : {"Paul Dubois", "Eva Lang"})
    changeAsOtherUser((std::string("insert jobs (customer) values ('") + customer + "')").c_str());
  showJob(1);
  person->click(Window(parts), {60, 35});
  person->type("Drum");
  changeAsOtherUser("delete parts where job = 2 delete jobs where id = 2");

  person->answer(VM_BUTTON_NO);
  clickJob(3);
  EXPECT_EQ(currentJob(), 3);
  press("new_part");
  person->type("Chain\t1\t25.5");
  press("save");
  EXPECT_EQ(stored("select job from parts where name = 'Chain'"), "3\n");

  // The clicked job itself is gone.
  person->click(Window(parts), {60, 35});
  person->type("Drum");
  changeAsOtherUser("delete jobs where id = 4");
  person->answer(VM_BUTTON_NO);
  clickJob(3);
  EXPECT_EQ(rowCount(jobs), 2);
  EXPECT_EQ(person->modals.back().text, "Somebody else has deleted the job that you want to go to.");
  const std::string query = "select count(*) as n from parts where job = " + std::to_string(int(currentJob()));
  EXPECT_EQ(stored(query.c_str()), std::to_string(rowCount(parts)) + "\n");
}

// Whatever the user was doing with a job that somebody else has deleted, the next part must not go to a job that they have not chosen.
TEST_F(Jobs, AJobThatIsDeletedWhileItIsChangedIsNotTakenForAnother) {
  const struct {
    const char* name;
    std::function<void()> leave;
    std::size_t questions;
    int jobAfterwards;
  } cases[] = {
      {"Save", [&] { press("save"); }, 1, 4},
      {"go to another job", [&] { clickJob(5); }, 2, 5},
      {"delete it", [&] { press("delete_job"); }, 2, 4},
  };
  for (const auto& [name, leave, questions, jobAfterwards] : cases) {
    changeAsOtherUser("drop table parts drop table jobs");
    changeAsOtherUser(tables);
    for (const char* const customer : {"Paul Dubois", "Eva Lang", "Dan Weiss"})
      changeAsOtherUser((std::string("insert jobs (customer) values ('") + customer + "')").c_str());
    showJob(3);
    person->click(Window(jobs), {300, 26 + 22 * 3 - 11});
    person->type("New wheels");
    changeAsOtherUser("delete jobs where id = 3");

    person->modals.clear();
    for (std::size_t question = 0; question < questions; question++) person->answer(VM_BUTTON_YES);
    leave();
    ASSERT_EQ(person->modals.size(), questions + 1) << name;
    EXPECT_TRUE(person->modals.back().text.starts_with("Somebody else has deleted this job."))
        << name << ": " << person->modals.back().text;
    EXPECT_EQ(currentJob(), jobAfterwards) << name;
    EXPECT_EQ(hasChanges(jobs) + hasChanges(parts), 0) << name;
  }
}

TEST_F(Jobs, AFailedPartLeavesNothingOfTheJob) {
  press("new_job");
  person->type("Paul Dubois\t");
  press("new_part");
  person->type("Chain\t2\t9999999999");
  person->onNextModal([&](Window box) {
    changeAsOtherUser("update jobs set work = 'Old brakes' where id = 1");
    platform::closeUnanswered(box);
  });
  press("save");
  ASSERT_EQ(person->modals.size(), 1u);
  EXPECT_NE(person->modals[0].text.find("overflow"), std::string::npos) << person->modals[0].text;
  EXPECT_EQ(stored("select count(*) as jobs from jobs"), "2\n");

  // Nothing that was typed is lost, and the job gets a new number.
  person->click(Window(parts), {280, 35});
  person->type("\t3");
  press("save");
  EXPECT_EQ(person->modals.size(), 1u) << person->modals.back().text;
  EXPECT_EQ(stored("select customer, name, price from jobs, parts where job = jobs.id and job > 2"), "Paul Dubois\tChain\t3.00\n");
}

TEST_F(Jobs, ABrokenConstraintIsReportedAndTakesNothingFromWhatHasBeenTyped) {
  const char* const changesOfOthers[] = {"alter table parts add check (quantity > 0)",
                                         "delete parts where job = 1 delete jobs where id = 1"};
  for (const char* const change : changesOfOthers) {
    changeAsOtherUser("drop table parts drop table jobs");
    changeAsOtherUser(tables);
    showJob(1);
    changeAsOtherUser(change);
    person->modals.clear();
    press("new_part");
    person->type("Bolt\t-1");
    press("save");
    ASSERT_EQ(person->modals.size(), 1u) << change;
    EXPECT_NE(person->modals[0].text.find("constraint"), std::string::npos) << person->modals[0].text;

    char name[9] = "";
    vnGetItemString(parts, rowCount(parts), PART_NAME, name, sizeof name, VNB_PRIMARY, 0);
    EXPECT_STREQ(name, "Bolt");
  }
}

TEST_F(Jobs, AConflictEndsWithTheRowsOfTheOtherUserOrWithOnesOwn) {
  person->click(Window(jobs), {300, 35});
  person->type("New wheels");
  person->click(Window(parts), {60, 35});
  person->type("Drum");
  changeAsOtherUser("update parts set price = 50 where id = 1");

  person->answer(VM_BUTTON_NO);
  press("save");
  EXPECT_EQ(vnSendMessage(jobs, VNM_MODIFIEDCOUNT, 0, 0) + vnSendMessage(parts, VNM_MODIFIEDCOUNT, 0, 0), 2);
  EXPECT_NE(stored(allJobs).find("New brakes"), std::string::npos) << "The job was updated before its part was refused.";

  person->answer(VM_BUTTON_YES);
  press("save");
  EXPECT_EQ(vnSendMessage(jobs, VNM_MODIFIEDCOUNT, 0, 0) + vnSendMessage(parts, VNM_MODIFIEDCOUNT, 0, 0), 0);
  double price = 0;
  vnGetItemDouble(parts, 1, 5, &price, VNB_PRIMARY, 0);
  EXPECT_EQ(price, 50);
  for (const auto& box : person->modals) EXPECT_NE(box.text.find("Somebody else"), std::string::npos) << box.text;
}

TEST_F(Jobs, TabLeadsThroughBothLists) {
  person->press(platform::VK_DOWN);
  person->type("\t\t");
  EXPECT_TRUE(platform::getFocus() == Window(parts) || platform::getFocus().getParent() == Window(parts));
  person->type("\t\t\t");
  EXPECT_TRUE(platform::getFocus() == Window(jobs) || platform::getFocus().getParent() == Window(jobs));
}

TEST_F(Jobs, AJobAndItsFirstPartAreEnteredWithoutTheMouse) {
  const auto pressAccessKey = [&](char key) { person->press(key, platform::MK_ALT); };
  pressAccessKey('J');
  person->type("Paul Dubois");
  person->press(KEY_F6);
  pressAccessKey('P');
  person->type("Chain\t2\t25.5");
  person->press(KEY_F6);
  pressAccessKey('S');
  EXPECT_EQ(stored("select customer, name, quantity, price from jobs, parts where job = jobs.id and job > 2"),
            "Paul Dubois\tChain\t2\t25.50\n");
}

// Its customer is a required value, which the user does not know.
TEST_F(Jobs, AJobThatWasAddedByMistakeDoesNotKeepTheWindowOpen) {
  press("new_job");
  person->answer(VM_BUTTON_OK);
  person->answer(VM_BUTTON_NO);
  vmSend(frame, platform::WM_CLOSE, 0, 0);
  EXPECT_FALSE(Window(frame).isWindow());
  EXPECT_EQ(stored("select count(*) as jobs from jobs"), "2\n");
}

TEST_F(Jobs, ClosingAsksAboutUnsavedChanges) {
  person->type("X");
  person->answer(VM_BUTTON_CANCEL);
  vmSend(frame, platform::WM_CLOSE, 0, 0);
  EXPECT_TRUE(Window(frame).isWindow());
  person->answer(VM_BUTTON_YES);
  vmSend(frame, platform::WM_CLOSE, 0, 0);
  EXPECT_FALSE(Window(frame).isWindow());
  EXPECT_NE(stored(allJobs).find("X"), std::string::npos);
}

}  // namespace
