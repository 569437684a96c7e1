// Somebody types into a form or a letter while the program and a partner work with its rows. The text must end up in its item, or nowhere.
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <functional>
#include <map>
#include <ostream>
#include <regex>
#include <string>
#include <utility>
#include <vector>

#include "platform/testing/seededruns.h"
#include "platform/window/testing/byclock.h"
#include "richtext/control/letters/testing/letterfixture.h"

namespace richtext::control {
namespace {

using platform::forEachSeed;
using platform::param;
using platform::RandomSource;

struct Customer {
  std::string name{};
  double amount = 0;

  bool operator==(const Customer&) const = default;
};

using Customers = std::map<int, Customer>;  // By id

const std::string customerTable =
    R"(table(column=(type=long name=id key=yes dbname="t.id") column=(type=char(40) update=yes name=name dbname="t.name")
  column=(type=decimal(2) update=yes name=amount dbname="t.amount") retrieve="SELECT id, name, amount FROM t ORDER BY id" update="t"
  updatewhere=0))";
const char* const createCustomers = "create table t (id int primary key, name varchar(40), amount decimal(9, 2))";
const char* const resetCustomers =
    "delete t insert t values (1, 'Anna', 10) insert t values (2, 'Bo', 20) insert t values (3, 'Cleo', 30) "
    "insert t values (4, 'Dan', 40)";
const std::string customerForm = "release 8; vantile(units=1) detail(height=20) " + customerTable +
                                 "column(id=2 name=name x='2' y='1' width='90' height='16' tabsequence=10) "
                                 "column(id=3 name=amount x='100' y='1' width='90' height='16' tabsequence=20)";
const std::string customerLetter = R"(release 8; vantile(units=3 processing=7) detail(text="{\rtf1\ansi Dear )" + rtfField("name") +
                                   ", you owe " + rtfField("amount") + R"(.}") )" + customerTable +
                                   "column(id=2 name=name tabsequence=10) column(id=3 name=amount tabsequence=20)";

class RandomTyping : public LetterFixture {
 public:
  RandomTyping() { EXPECT_EQ(vmExecute(database, ("create database typing use typing " + std::string(createCustomers)).c_str()), 0); }
  ~RandomTyping() override {
    letter.destroyWindow();
    vmDisconnect(database);
  }

 protected:
  using Action = void (RandomTyping::*)(RandomSource&);

  static constexpr int nameColumn = 2;
  static constexpr int amountColumn = 3;

  void openWindows(const std::string& definition) {
    for (Window* const window : {&partner, &neighbor}) window->destroyWindow();
    openLetter(definition);
    vnSetTrans(letter.id(), database);
    partner = createVantile(customerForm);

    // It shares the rows with the window in which somebody is typing.
    neighbor = createVantile(customerLetter);
    ASSERT_EQ(vnShareData(letter.id(), neighbor.id()), VN_OK);

    ASSERT_EQ(vmExecute(database, resetCustomers), 0);
    ASSERT_EQ(vnRetrieve(letter.id(), 0, nullptr), 4);
    informPartner();
    letter.setFocus();
    customers = savedCustomers = {{1, {"Anna", 10}}, {2, {"Bo", 20}}, {3, {"Cleo", 30}}, {4, {"Dan", 40}}};
  }

  void informPartner() { callMethod(partner, VN_SetFullState, {takeBlob(letter, VN_GetFullState)}); }

  static int rowOf(Window window, int id) { return vnFind(window.id(), ("id = " + std::to_string(id)).c_str(), 1, 9); }

  static Customers customersIn(Window window) {
    Customers found;
    for (const int buffer : {VNB_PRIMARY, VNB_FILTERED}) {
      const int count = int(window.sendMessage(buffer == VNB_PRIMARY ? VNM_ROWCOUNT : VNM_FILTEREDCOUNT));
      for (int row = 1; row <= count; row++) {
        double id = 0;
        Customer customer;
        std::array<char, 50> name{};
        vnGetItemDouble(window.id(), row, 1, &id, buffer, 0);
        vnGetItemString(window.id(), row, nameColumn, name.data(), int(name.size()), buffer, 0);
        vnGetItemDouble(window.id(), row, amountColumn, &customer.amount, buffer, 0);
        customer.name = name.data();
        found[int(id)] = customer;
      }
    }
    return found;
  }

  // Returns the text of a letter without that of its fields, and nothing for a form.
  static std::string wordsOf(Window window) {
    char* const description = vnDescribe(window.id(), "vantile.detail.text");
    const std::string text = description ? description : "";
    vnStgFree(window.id(), description);
    const std::size_t begin = text.find(R"(\pard)");
    return begin == text.npos ? "" : std::regex_replace(text.substr(begin), std::regex(R"(\\fldrslt\{[^}]*)"), "");
  }

  bool hasText(const Customer& customer, const std::string& text) const {
    return !text.empty() && (typedColumn == nameColumn ? customer.name == text : customer.amount == std::atof(text.c_str()));
  }

  // ---- What happens while somebody is typing

  void accept(RandomSource&) { letter.sendMessage(VNM_ACCEPTTEXT); }
  void readState(RandomSource&) { takeBlob(letter, VN_GetFullState); }
  void paint(RandomSource&) { picture(letterFrame, "typing"); }
  void printAll(RandomSource&) { print(); }

  // In place of a protected cell, the next one would become current.
  void chooseSameCell(RandomSource&) {
    if (!isSwitched && !isTypedRowGone) vnSetCurrentRowCol(letter.id(), rowOf(letter, typedId), typedColumn);
  }

  void sort(RandomSource& random) {
    const Window window = random.oneIn(2) ? letter : neighbor;
    window.sendMessage(VNM_SETSORT, 0, param(random.pick(std::array{"id A", "id D", "name A", "amount D"})));
    window.sendMessage(VNM_SORT);
  }

  void filter(RandomSource& random) {
    const Window window = random.oneIn(2) ? letter : neighbor;
    const int hiddenId = random.between(0, 4);
    window.sendMessage(VNM_SETFILTER, 0, param(("id <> " + std::to_string(hiddenId)).c_str()));
    window.sendMessage(VNM_FILTER);
    isTypedRowGone |= hiddenId == typedId;
  }

  void previewNeighbor(RandomSource& random) {
    vnModify(neighbor.id(), "vantile.print.preview=yes");
    if (random.oneIn(2)) picture(letterFrame, "typing");
    vnModify(neighbor.id(), "vantile.print.preview=no");
  }

  void save(RandomSource&) {
    ASSERT_EQ(letter.sendMessage(VNM_UPDATE), VN_OK);
    ASSERT_EQ(vmCommit(database), 0);
    savedCustomers = customersIn(letter);
    informPartner();
  }

  void saveAndReselect(RandomSource& random) {
    save(random);
    letter.sendMessage(VNM_RESELECTROW, 0, rowOf(letter, typedId));
  }

  void retrieve(RandomSource&) {
    vnRetrieve(letter.id(), 0, nullptr);
    customers = savedCustomers;

    // He may type on if the record has what he has typed so far. A letter refuses the rest.
    mayGoOn = !isTypedRowGone && customers.contains(typedId) && hasText(customers[typedId], typed);
    isTypedRowGone = true;
    informPartner();
  }

  void retrieveAndReturn(RandomSource& random) {
    if (isSwitched || isTypedRowGone) return;

    save(random);
    vnRetrieve(letter.id(), 0, nullptr);
    informPartner();
    chooseSameCell(random);
  }

  // The new customer leaves at once, because the others are known by their numbers.
  void insertForAWhile(RandomSource& random) {
    const long row = letter.sendMessage(VNM_INSERTROW, 0, random.between(0, 2));
    ASSERT_GT(row, 0);
    letter.sendMessage(VNM_DELETEROW, 0, row);
  }

  void changeAnotherRow(RandomSource& random) {
    const int id = random.between(1, 4);
    const int row = id == typedId ? 0 : rowOf(letter, id);
    if (row > 0 && vnSetItemString(letter.id(), row, nameColumn, "Zoe") == VN_DONE) customers[id].name = "Zoe";
  }

  void receiveDeletion(RandomSource& random) {
    const int row = rowOf(partner, random.between(1, 4));
    if (row <= 0) return;

    // A row that was deleted unmodified is not sent.
    vnSetItemString(partner.id(), row, nameColumn, "gone");
    partner.sendMessage(VNM_DELETEROW, 0, row);

    // The partner may not know of the latest changes yet. His deletions then come with a later call.
    if (callMethod(letter, VN_SetChanges, {takeBlob(partner, VN_GetChanges)}) != "0") return;
    std::erase_if(customers, [known = customersIn(partner)](const auto& entry) { return !known.contains(entry.first); });
    isTypedRowGone |= !customers.contains(typedId);
  }

  void switchForAWhile(RandomSource& random) {
    const std::string setting = random.pick(std::array{"vantile.readonly", "vantile.print.preview", "name.protect", "amount.protect"});
    steps += " " + setting + " (";
    const bool wasSwitched = std::exchange(isSwitched, true);
    modify(setting + "=1");
    if (random.oneIn(2)) act(random);
    modify(setting + "=0");
    isSwitched = wasSwitched;
    steps += ")";
  }

  void act(RandomSource& random) {
    struct NamedAction {
      const char* name;
      Action run;
    };
    constexpr NamedAction actions[] = {
        {"accept", &RandomTyping::accept},
        {"read state", &RandomTyping::readState},
        {"paint", &RandomTyping::paint},
        {"print", &RandomTyping::printAll},
        {"choose same cell", &RandomTyping::chooseSameCell},
        {"sort", &RandomTyping::sort},
        {"filter", &RandomTyping::filter},
        {"change another row", &RandomTyping::changeAnotherRow},
        {"receive deletion", &RandomTyping::receiveDeletion},
        {"preview of the neighbor", &RandomTyping::previewNeighbor},
        {"save", &RandomTyping::save},
        {"save and reselect", &RandomTyping::saveAndReselect},
        {"retrieve", &RandomTyping::retrieve},
        {"retrieve and return", &RandomTyping::retrieveAndReturn},
        {"insert for a while", &RandomTyping::insertForAWhile},
        {"switch", &RandomTyping::switchForAWhile},
    };
    const NamedAction& action = random.pick(actions);
    steps += std::string(", ") + action.name;
    (this->*action.run)(random);
  }

  // ---- Judging

  void typeText(RandomSource& random) {
    typedId = random.between(1, 4);
    typedColumn = random.oneIn(2) ? nameColumn : amountColumn;
    isTypedRowGone = false;
    const int row = rowOf(letter, typedId);
    if (row <= 0) return;

    // In a cell that is entered anew, the first key replaces the old text.
    for (const int column : {nameColumn + amountColumn - typedColumn, typedColumn})
      ASSERT_EQ(vnSetCurrentRowCol(letter.id(), row, column), VN_OK);
    steps = "customer " + std::to_string(typedId);
    const std::vector<std::string> pieces =
        typedColumn == nameColumn ? std::vector<std::string>{"Max", " M", "uster"} : std::vector<std::string>{"1", "2.", "0", "5"};
    typed.clear();
    mayGoOn = false;
    std::string wholeText;
    for (const std::string& piece : pieces) {
      steps += ", '" + piece + "'";
      person.type(piece);
      if (!isTypedRowGone) typed += piece;
      wholeText += piece;
      if (random.oneIn(2)) act(random);
    }
    letter.sendMessage(VNM_ACCEPTTEXT);

    // The text of a row that was hidden may have been stored before.
    const Customers stored = customersIn(letter);
    if (mayGoOn && stored.contains(typedId) && hasText(stored.at(typedId), wholeText)) typed = wholeText;
    if (customers.contains(typedId) && !(isTypedRowGone && stored.contains(typedId) && stored.at(typedId) == customers[typedId])) {
      if (typedColumn == nameColumn) {
        customers[typedId].name = typed;
      } else {
        customers[typedId].amount = std::atof(typed.c_str());
      }
    }
    EXPECT_EQ(stored, customers) << steps;
  }

  VmTransaction* const database = vmConnect(nullptr, nullptr, nullptr, nullptr);
  Window partner;
  Window neighbor;
  std::string typed;
  bool mayGoOn = false;
  Customers customers;
  Customers savedCustomers;
  int typedId = 0;
  int typedColumn = 0;
  bool isTypedRowGone = false;
  bool isSwitched = false;
  std::string steps;
};

void PrintTo(const Customer& customer, std::ostream* out) { *out << customer.name << " " << customer.amount; }

TEST_F(RandomTyping, ATextEndsUpInItsItemOrNowhere) {
  for (const std::string& definition : {customerForm, customerLetter}) {
    forEachSeed(40, [&](RandomSource& random) {
      openWindows(definition);
      const std::string words = wordsOf(letter);
      const std::string neighborWords = wordsOf(neighbor);
      for (int round = 0; round < 6 && !HasFailure(); round++) typeText(random);
      EXPECT_EQ(wordsOf(letter), words);
      EXPECT_EQ(wordsOf(neighbor), neighborWords);
    });
  }
}

// Whoever goes to a field means its row, also if the program retrieves before he types. A clock that retrieves answers no command.
TEST_F(RandomTyping, WhatIsTypedForAChosenFieldEntersNoRowThatReplacesItsOwn) {
  const auto retrieveRows = [&] { vnRetrieve(letter.id(), 0, nullptr); };
  const struct {
    bool isCommandGiven;
    bool isClock;
  } cases[] = {{false, false}, {true, false}, {true, true}};
  for (const auto& [isCommandGiven, isClock] : cases) {
    openWindows(customerLetter);
    ASSERT_EQ(vnSetCurrentRowCol(letter.id(), 2, nameColumn), VN_OK);
    person.press(platform::VK_TAB, platform::MK_CONTROL);
    if (isCommandGiven) person.press(platform::VK_F1 + 4);
    isClock ? doByClock(person, retrieveRows) : retrieveRows();
    if (!isCommandGiven) person.press(platform::VK_TAB, platform::MK_CONTROL);
    person.type("7");
    letter.sendMessage(VNM_ACCEPTTEXT);
    if (isCommandGiven && !isClock) customers[1].amount = 7;
    EXPECT_EQ(customersIn(letter), customers) << isCommandGiven << isClock;
  }
}

TEST_F(RandomTyping, WhatIsTypedForAChosenFieldEntersNoNeighborOfItsDeletedRow) {
  openWindows(customerLetter);
  ASSERT_EQ(vnSetCurrentRowCol(letter.id(), 2, nameColumn), VN_OK);
  person.press(platform::VK_TAB, platform::MK_CONTROL);
  doByClock(person, [&] { letter.sendMessage(VNM_DELETEROW); });
  person.type("7");
  letter.sendMessage(VNM_ACCEPTTEXT);
  customers.erase(2);
  EXPECT_EQ(customersIn(letter), customers);
}

// The program saves and retrieves the rows by a clock, and takes the user back to the customer into whose item he is typing.
TEST_F(RandomTyping, TypingGoesOnWhenTheProgramReturnsToTheRecord) {
  const auto chooseCell = [&](int row, int column) { EXPECT_EQ(vnSetCurrentRowCol(letter.id(), row, column), VN_OK); };
  const auto scroll = [&](int row, int) { EXPECT_EQ(letter.sendMessage(VNM_SCROLLTOROW, 0, row), 1); };
  for (const std::string& definition : {customerForm, customerLetter}) {
    for (const std::function<void(int, int)>& returnTo :
         {std::function<void(int, int)>(chooseCell), std::function<void(int, int)>(scroll)}) {
      for (const int id : {1, 3}) {
        openWindows(definition);
        chooseCell(id, nameColumn);
        for (const char* const text : {"Max", " M", "uster"}) {
          person.type(text);
          doByClock(person, [&] {
            letter.sendMessage(VNM_UPDATE);
            vmCommit(database);
            vnRetrieve(letter.id(), 0, nullptr);
            returnTo(id, nameColumn);
          });
        }
        customers[id].name = "Max Muster";
        EXPECT_EQ(customersIn(letter), customers) << definition;
      }
    }
  }
}

}  // namespace
}  // namespace richtext::control
