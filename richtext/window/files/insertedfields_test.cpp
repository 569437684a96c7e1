// What a person reads after text with fields has gone from one document into another, on each of the ways that it can take.
#include <functional>

#include "richtext/edit/fields.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

std::string rtfFieldText(const std::string& name, const std::string& value) {
  return R"({\field{\*\fldinst )" + name + R"(}{\fldrslt )" + value + "}}";
}

class InsertedFields : public FileFixture {
 protected:
  struct Way {
    const char* name;
    std::function<void()> take;
    std::function<void()> insert;
  };

  void setRtf(const std::string& content) {
    send(window, msg::newDocument);
    const std::string rtf = R"({\rtf1 )" + content + "}";
    ASSERT_TRUE(send(window, msg::insertRtf, &rtf));
  }

  std::string valueOf(const std::string& name) const {
    const FieldTable& fields = *editor().document.fields;
    return std::string(fieldValue(fields, fieldIdForName(fields, name)));
  }

  std::string block;
  const Way ways[5] = {
      {"clipboard",
       [&] {
         send(window, msg::selectAll);
         window.sendMessage(platform::WM_COPY);
       },
       [&] { window.sendMessage(platform::WM_PASTE); }},
      {"native file", [&] { ASSERT_TRUE(send(window, msg::saveNative, createFile, path())); },
       [&] { ASSERT_TRUE(send(window, msg::insertNativeFile, 0, path())); }},
      {"native block", [&] { block = savedBlock(); }, [&] { ASSERT_TRUE(send(window, msg::insertNativeBlock, &block)); }},
      {"RTF file", [&] { ASSERT_TRUE(send(window, msg::saveRtf, createFile, path())); },
       [&] { ASSERT_TRUE(send(window, msg::insertRtfFile, path())); }},
      {"RTF text",
       [&] {
         send(window, msg::selectAll);
         block = *send(window, msg::selectedRtf);
       },
       [&] { ASSERT_TRUE(send(window, msg::insertRtf, &block)); }},
  };
};

TEST_F(InsertedFields, EveryWordStaysInBothTexts) {
  const std::string order = "Order at " + rtfFieldText("address", "one.example") + " before " + rtfFieldText("date", "31 May");
  const std::string read = "Order at one.example before 31 May";
  const struct {
    std::string target;
    std::string before;
  } cases[] = {
      {"", ""},
      {rtfFieldText("email", "bob@two.example") + rtfFieldText("price", "99 euros"), "bob@two.example99 euros"},
      {rtfFieldText("Address", "bob@two.example") + rtfFieldText("ADDRESS_COPY", "two") + rtfFieldText("date", "??"),
       "bob@two.exampletwo??"},
      {rtfFieldText("date", "31 May"), "31 May"},
  };
  for (const Way& way : ways) {
    for (const auto& [target, before] : cases) {
      SCOPED_TRACE(way.name + (" into " + before));
      setRtf(order);
      way.take();
      setRtf(target);
      ASSERT_EQ(plain(), before);

      // A field without a value takes that of its namesake.
      const std::string after = before.ends_with("??") ? before.substr(0, before.size() - 2) + "31 May" : before;
      send(window, msg::goToStart);
      way.insert();
      EXPECT_EQ(plain(), read + after);

      // What has been inserted once does not need further names.
      const std::size_t fieldCount = editor().document.fields->size();
      send(window, msg::goToStart);
      way.insert();
      EXPECT_EQ(plain(), read + read + after);
      EXPECT_EQ(editor().document.fields->size(), fieldCount);
    }
  }
}

TEST_F(InsertedFields, AnUnusedNameTakesTheNewValue) {
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    setRtf(rtfFieldText("name", "Ann"));
    way.take();
    send(window, msg::setFieldValue, editor().document.fields->front().id, "Bob");
    send(window, msg::selectAll);
    window.sendMessage(platform::WM_CLEAR);

    // A copy belongs to the field from which it was made.
    way.insert();
    EXPECT_EQ(plain(), way.name == std::string("clipboard") ? "Bob" : "Ann");
    EXPECT_EQ(valueOf("{name}"), plain());
  }
}

TEST_F(InsertedFields, LeaveTheValuesThatUndoAndPasteBringBack) {
  const std::string letter = "Ship to " + rtfFieldText("customer", "Ann, Graz");
  const std::string shipTo = "Ship to Ann, Graz";
  const std::string invoice = "Invoice for Bob, Linz";
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    const bool isClipboard = &way == &ways[0];
    for (const bool isLargeStep : {false, true}) {
      setRtf("Invoice for " + rtfFieldText("customer", "Bob, Linz"));
      way.take();
      setRtf(letter);
      send(window, msg::selectAll);
      if (isLargeStep) send(window, msg::editsAsOneStep, true);
      if (!isClipboard) window.sendMessage(platform::WM_CUT);
      way.insert();
      if (isLargeStep) send(window, msg::editsAsOneStep, false);
      EXPECT_EQ(plain(), invoice);

      if (isClipboard || isLargeStep) {
        ASSERT_TRUE(send(window, msg::undo, 0));
        EXPECT_EQ(plain(), shipTo);
      } else {
        send(window, msg::goToStart);
        window.sendMessage(platform::WM_PASTE);
        EXPECT_EQ(plain(), shipTo + invoice);
      }
      EXPECT_EQ(valueOf("{customer}"), "Ann, Graz");
      EXPECT_EQ(valueOf("{customer_copy}"), "Bob, Linz");
    }
  }
}

// A sheet of labels has the same names on each label.
TEST_F(InsertedFields, OfOneNameKeepTheirOwnValues) {
  const struct {
    std::string rtf;
    const char* read;
  } cases[] = {
      {rtfFieldText("name", "Ann") + "/" + rtfFieldText("name", "Bob") + "/" + rtfFieldText("NAME", "Ann"), "Ann/Bob/Ann"},
      {rtfFieldText("flat", "Flat 3") + "/" + rtfFieldText("flat", "") + "/" + rtfFieldText("flat", "Flat 4"), "Flat 3//Flat 4"},
      {rtfFieldText("flat", "") + "/" + rtfFieldText("flat", "Flat 3") + "/" + rtfFieldText("flat", ""), "/Flat 3/"},
      {rtfFieldText("name", "Ann") + "/" + rtfFieldText("name", R"(Bob\line Linz\tab 4)"), "Ann/Bob\r\nLinz\t4"},

      // A field without a result has no value of its own.
      {R"({\field{\*\fldinst name}}/)" + rtfFieldText("name", "Ann") + R"(/{\field{\*\fldinst name}})", "Ann/Ann/Ann"},
  };
  for (const auto& [rtf, read] : cases) {
    setRtf(rtf);
    EXPECT_EQ(plain(), read) << rtf;
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, path()) && send(window, msg::openRtf, path()));
    EXPECT_EQ(plain(), read) << rtf;
  }
}

// A value that the text no longer shows is free, but only for one field of an insertion.
TEST_F(InsertedFields, DoNotTakeEachOthersValues) {
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    setRtf(rtfFieldText("name", "Huber") + " and " + rtfFieldText("name_copy", "Moser"));
    way.take();
    setRtf(rtfFieldText("name_copy", "Huber") + rtfFieldText("name", "Weber"));
    send(window, msg::goToStart);
    send(window, msg::select, 1, 0);
    window.sendMessage(platform::WM_CLEAR);
    send(window, msg::clearUndo);
    ASSERT_EQ(plain(), "Weber");
    way.insert();
    EXPECT_EQ(plain(), "Huber and MoserWeber");
  }
}

// Only the fields that the parent fills take the values of their namesakes.
TEST_F(InsertedFields, AnswerToTheRowsOfTheirNewDocument) {
  const FieldNames rowFields{"{name}", "{city_copy}"};
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    setRtf(rtfFieldText("name", "Ann") + " from " + rtfFieldText("city", "Rome"));
    way.take();
    setRtf(rtfFieldText("name", "Bob") + rtfFieldText("city", "Linz"));
    send(window, msg::goToStart);
    send(window, msg::setRowFields, &rowFields);
    way.insert();
    EXPECT_EQ(plain(), "Bob from RomeBobLinz");
    EXPECT_EQ(valueOf("{city_copy2}"), "Rome");
    send(window, msg::setRowFields, nullptr);
  }
}

TEST_F(InsertedFields, PageNumbersStayPageNumbers) {
  const int page = 10;
  const NewField field{page, visible, "{PAGE}"};
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    setRtf(rtfFieldText("PAGE", "1") + " of " + rtfFieldText("NUMPAGES", "3"));
    way.take();
    send(window, msg::newDocument);
    ASSERT_TRUE(send(window, msg::insertField, &field) && send(window, msg::setFieldValue, page, "front"));
    send(window, msg::goToStart);
    way.insert();
    EXPECT_NE(findPageNumber(*editor().document.fields, pageNumberName), nullptr);
    EXPECT_TRUE(plain().starts_with("1 of ") && plain().ends_with("front")) << plain();
  }
}

// Other programs compute the fields that are called like this.
TEST_F(InsertedFields, KeepTheirValuesInOtherProgramsWhateverTheirNames) {
  const struct {
    const char* name;
    const char* instruction;
  } cases[] = {
      {"{PAGE}", "MERGEFIELD PAGE"},
      {"{date}", "MERGEFIELD date"},
      {"{date of birth}", "MERGEFIELD \"date of birth\""},
      {"{Ref}", "MERGEFIELD Ref"},
      {"{NEXT}", "MERGEFIELD NEXT"},
      {"{customer}", "customer"},
      {"{MERGEFIELD customer}", "MERGEFIELD \"MERGEFIELD customer\""},

      // This has come from another program, which shall go on computing it.
      {"{DATE \\@ \"d MMMM\"}", "DATE \\\\@ \"d MMMM\""},

      // What these refer to has not been saved.
      {"{REF total}", "MERGEFIELD \"REF total\""},
      {R"({PAGEREF total \h})", R"(MERGEFIELD "PAGEREF total \\h")"},
      {R"({REF total \# "0.00" \h})", R"(MERGEFIELD "REF total \\# ""0.00"" \\h")"},
      {"{Symbol name}", "MERGEFIELD \"Symbol name\""},
  };
  for (const auto& [name, instruction] : cases) {
    SCOPED_TRACE(name);
    send(window, msg::newDocument);
    const NewField field{firstFieldId, visible, name};
    ASSERT_TRUE(send(window, msg::insertField, &field) && send(window, msg::setFieldValue, firstFieldId, "31 May"));
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, path()));
    EXPECT_NE(fileContents().find(" " + std::string(instruction) + "}}"), std::string::npos) << fileContents();

    ASSERT_TRUE(send(window, msg::openRtf, path()));
    EXPECT_EQ(plain(), "31 May");
    EXPECT_EQ(runAt(0, 0).field()->text, name);

    send(window, msg::setFieldValue, editor().document.fields->front().id, "");
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, path()) && send(window, msg::openRtf, path()));
    EXPECT_EQ(runAt(0, 0).field()->text + plain(), name);
  }
}

TEST_F(InsertedFields, OfAFormLetterHaveItsNamesAndStayThoseOfAFormLetter) {
  const struct {
    const char* instruction;
    const char* name;
    const char* saved;
  } cases[] = {
      {"MERGEFIELD customer", "{customer}", "MERGEFIELD customer"},
      {R"( MERGEFIELD  "first name"  )", "{first name}", R"(MERGEFIELD "first name")"},
      {R"(mergefield customer \\* MERGEFORMAT )", "{customer}", "MERGEFIELD customer"},

      // Word divides an instruction where it was corrected.
      {"MERGEFIELD }{cus}{tomer", "{customer}", "MERGEFIELD customer"},
      {"MERGEFIELD two names", "{MERGEFIELD two names}", R"(MERGEFIELD "MERGEFIELD two names")"},
  };
  for (const auto& [instruction, name, saved] : cases) {
    SCOPED_TRACE(instruction);
    setRtf(R"({\field{\*\fldinst {)" + std::string(instruction) + R"(}}{\fldrslt Ann}})");
    EXPECT_EQ(runAt(0, 0).field()->text + plain(), std::string(name) + "Ann");
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, path()));
    EXPECT_NE(fileContents().find(" " + std::string(saved) + "}}"), std::string::npos) << fileContents();
  }
}

}  // namespace
}  // namespace richtext
