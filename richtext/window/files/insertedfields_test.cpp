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

TEST_F(InsertedFields, AreFieldsOfTheirNameOrText) {
  const struct {
    std::string target;
    const char* after;
    int fieldCount;
  } cases[] = {
      {"", "", 2},
      {rtfFieldText("email", "bob@two.example") + rtfFieldText("price", "99"), "bob@two.example99", 4},  // These have the same ids.
      {rtfFieldText("DATE", "31 May"), "31 May", 2},
      {rtfFieldText("date", "??"), "31 May", 2},
      {rtfFieldText("Address", "two.example") + rtfFieldText("date", "1 June"), "two.example1 June", 2},
  };
  for (const Way& way : ways) {
    for (const auto& [target, after, fieldCount] : cases) {
      SCOPED_TRACE(way.name + (" into " + target));
      setRtf("Order at " + rtfFieldText("address", "one.example") + " before " + rtfFieldText("date", "31 May"));
      way.take();
      setRtf(target);
      send(window, msg::goToStart);
      way.insert();
      EXPECT_EQ(plain(), "Order at one.example before 31 May" + std::string(after));
      EXPECT_EQ(std::ssize(*editor().document.fields), fieldCount);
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

// Only the fields that the parent fills take the values of their namesakes.
TEST_F(InsertedFields, AnswerToTheRowsOfTheirNewDocument) {
  const FieldNames rowFields{"{name}"};
  for (const Way& way : ways) {
    SCOPED_TRACE(way.name);
    setRtf(rtfFieldText("name", "Ann") + " from " + rtfFieldText("city", "Rome"));
    way.take();
    setRtf(rtfFieldText("name", "Bob") + rtfFieldText("city", "Linz"));
    send(window, msg::goToStart);
    send(window, msg::setRowFields, &rowFields);
    way.insert();
    EXPECT_EQ(plain(), "Bob from RomeBobLinz");
    EXPECT_EQ(valueOf("{city}"), "Linz");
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

TEST_F(InsertedFields, HaveTheirValuesWhateverTheirNames) {
  for (const char* const name : {"{PAGE}", "{NUMPAGES}", "{page}", "{TOC}", "{EQ x(1)}", "{SYMBOL 65}", "{FORMTEXT a}", "{MERGEFIELD a}",
                                 "{MACROBUTTON a b}", "{date of birth}", R"({DATE \@ "d MMMM"})"}) {
    for (const Way& way : ways) {
      SCOPED_TRACE(name + std::string(" on the way through ") + way.name);
      send(window, msg::newDocument);
      const NewField field{firstFieldId, visible, name};
      ASSERT_TRUE(send(window, msg::insertField, &field) && send(window, msg::setFieldValue, firstFieldId, "31 May"));
      way.take();
      send(window, msg::newDocument);
      way.insert();
      ASSERT_TRUE(runAt(0, 0).field());
      EXPECT_EQ(runAt(0, 0).field()->text + plain(), name + std::string("31 May"));
    }
  }
}

// Other programs compute some fields that are called like this.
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
      {"{customer}", "MERGEFIELD customer"},
      {"{MERGEFIELD customer}", "MERGEFIELD \"MERGEFIELD customer\""},

      {R"({DATE \@ "d MMMM"})", R"(MERGEFIELD "DATE \\@ ""d MMMM""")"},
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

    // Some would hide the paragraph of an empty merge field.
    send(window, msg::setFieldValue, editor().document.fields->front().id, "");
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, path()));
    EXPECT_NE(fileContents().find("DOCVARIABLE"), std::string::npos);
    ASSERT_TRUE(send(window, msg::openRtf, path()));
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
