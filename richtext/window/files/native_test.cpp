// Native documents of the present version.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/text/testing/scopedcodepage.h"
#include "richtext/formats/svd/stream.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

using NativeFiles = FileFixture;

constexpr Version presentVersion = Version::fromNumber(engineVersion);

TEST_F(NativeFiles, BytesOfASmallDocument) {
  window.setWindowText("Hi");
  ASSERT_TRUE(send(window, msg::saveNative, createFile, path()));
  const std::string file = fileContents();
  EXPECT_TRUE(
      file.starts_with(wordsOf({0xC001, 12, 1, 0, 0xDF, 4, 1, 0, 0xC022, 4, 600, 600, 0xC052, 4, 96, 96, 0xC027, 2, 2540, 0xC023, 10})));
  EXPECT_TRUE(file.ends_with(wordsOf({0xC042, 4, 0x14}) + "Hi" + wordsOf({0xC040, 8, 0, 2, 0, 0, 0xC01C, 0, 0xC002, 0})));
  EXPECT_NE(file.find(wordsOf({0xC012, 2, 1, 0xC013, 53, 40, -83, 0, 0, 0, 400}) + bytesOf({0, 0, 0, 1, 4, 0, 0, 0x12}) + "Tms Rmn"),
            file.npos);
  EXPECT_EQ(send(window, msg::savedSize), 0);

  const int size = int(savedBlock().size());
  EXPECT_EQ(send(window, msg::savedSize), size);
}

TEST_F(NativeFiles, EverythingComesBack) {
  for (const int codePage : {1252, 932}) {
    const platform::ScopedCodePage scoped(codePage);
    open();
    fillWithEverything(70'000);
    const std::string before = describeAll();
    ASSERT_TRUE(send(window, msg::saveNative, createFile, path()));
    EXPECT_FALSE(send(window, msg::modified.isOn));

    open();
    ASSERT_TRUE(send(window, msg::openNative, 0, path()));
    EXPECT_EQ(describeAll(), before);
    EXPECT_FALSE(send(window, msg::modified.isOn));
    EXPECT_EQ(takeNotifications().find("changed"), std::string::npos);
    picture("native document");
  }
}

TEST_F(NativeFiles, ConvertsToTheWindowsPrinterAndUnit) {
  fillWithEverything();
  const std::string block = savedBlock();
  send(window, msg::setUnits, 1000);
  usePrinterResolution(300);
  ASSERT_TRUE(openBytes(block));
  EXPECT_EQ(tables().page.width, (Length{3543, 1062}));
  EXPECT_EQ(text()[1].format.tabs->at(2), (TabStop{354, 1181, TabStop::decimal}));
  EXPECT_EQ(runAt(4, 0).field()->width, 300);
  EXPECT_EQ(runAt(4, 1).field()->width, 150);
  EXPECT_EQ(fontAt(4, 0).printer.logFont().height, -50);
}

TEST_F(NativeFiles, InsertionKeepsPageColorsAndPanes) {
  setText("one\ntwo\nthree");
  send(window, msg::selectAll);
  send(window, msg::setAlignment, Alignment::right);
  send(window, msg::setStyleAndColor, bold, 0xFF0000);
  send(window, msg::setTextWidth, 9000);
  send(engine().panes.header, msg::insertText, 0, "header");
  const std::string block = savedBlock();

  open();
  setText("abcdef");
  ColorTable& colors = editor().document.tables.colors;
  std::swap(colors[1], colors[9]);
  const ColorTable colorsBefore = colors;
  const Length width = tables().page.width;
  send(window, msg::goTo, 3, 0);
  ASSERT_TRUE(send(window, msg::insertNativeBlock, &block));
  EXPECT_EQ(plain(), "abcone\r\ntwo\r\nthreedef");
  EXPECT_EQ(text()[0].format.alignment, Alignment::left);
  EXPECT_EQ(text()[1].format.alignment, Alignment::right);
  EXPECT_EQ(tables().colors, colorsBefore);
  EXPECT_EQ(runAt(1, 0).format.color, 9);
  EXPECT_EQ(tables().page.width, width);
  EXPECT_EQ(engine().panes.header.getWindowText(), "");
  EXPECT_TRUE(send(window, msg::modified.isOn));
}

TEST_F(NativeFiles, OneInsertedLineLeavesTheAlignmentOfItsParagraph) {
  setText("one");
  const std::string block = savedBlock();
  send(window, msg::setAlignment, Alignment::centered);
  send(window, msg::goTo, 1, 0);
  ASSERT_TRUE(send(window, msg::insertNativeBlock, &block));
  EXPECT_EQ(plain(), "oonene");
  EXPECT_EQ(text()[0].format.alignment, Alignment::centered);
}

TEST_F(NativeFiles, LastLineIsShownAndItsMarkHasAColorOfTheTable) {
  const std::string run = nativeRecord(0xC040, wordsOf({0, 1, 0xFF01, 0}));
  ASSERT_TRUE(openBytes(nativeFile(presentVersion, nativeLine(0x414, "a") + nativeLine(0x414, "b", run))));
  EXPECT_EQ(caret(), (LinePosition{0, 1}));
  EXPECT_FALSE(text().line(1).line->marks.hidden);
  EXPECT_EQ(text()[1].runs.back().format, (CharFormat{.style = bold}));
}

TEST_F(NativeFiles, WriterOptionsAndAppending) {
  const auto savedWith = [&](int options) {
    setText(numberedLines(5));
    editor().changeMarks(3, 3, [](Marks& marks) { marks.kind = headingLine; });
    send(window, msg::goTo, 2, 1);
    send(window, msg::select, 1, 2);
    EXPECT_TRUE(send(window, msg::saveNativeWithOptions, options, path()));
    EXPECT_TRUE(send(window, msg::openNative, 0, path()));
    return plain();
  };
  EXPECT_EQ(savedWith(selectedLinesOnly), "line 1\r\nline 2");
  EXPECT_EQ(savedWith(selectedLinesOnly | fromFirstHeading), "");
  EXPECT_EQ(savedWith(fromFirstHeading | alternateHeader), "line 3\r\nline 4");
  EXPECT_TRUE(fileContents().starts_with(wordsOf({0xC010, 12, 2, 0})));

  send(window, msg::newDocument);
  window.setWindowText("more");
  EXPECT_TRUE(send(window, msg::saveNative, appendToFile, path()));
  EXPECT_TRUE(send(window, msg::openNative, 0, path()));
  EXPECT_EQ(plain(), "line 3\r\nline 4\r\nmore");
  EXPECT_EQ(fontAt(0, 0).face() + fontAt(2, 0).face(), "Courier NewTms Rmn");
}

// Their ids could be those of other fields in the file.
TEST_F(NativeFiles, ADocumentWithFieldsIsNotAppended) {
  const NewField field{11, visible | showsValue, "{city}"};
  send(window, msg::insertField, &field);
  send(window, msg::setFieldValue, 11, "Bonn");
  ASSERT_TRUE(send(window, msg::saveNative, createFile, path()));

  send(window, msg::setFieldValue, 11, "Rome");
  takeNotifications();
  EXPECT_FALSE(send(window, msg::saveNative, appendToFile, path()));
  EXPECT_EQ(takeErrors(), "writeError");
  ASSERT_TRUE(send(window, msg::openNative, 0, path()));
  EXPECT_EQ(plain(), "Bonn");
}

TEST_F(NativeFiles, FieldValuesAloneOrNotAtAll) {
  FieldTable& fields = *editor().document.fields;
  fields = {{11, "city", "Bonn"}, {12, "name", "Ann"}, {13, {}, "new"}};
  ASSERT_TRUE(send(window, msg::saveNative, createFile, path()));

  setText("");
  const NewField field{11, visible, "town"};
  fields = {{12, "who", "Bob"}};
  send(window, msg::insertField, &field);
  EXPECT_TRUE(send(window, msg::loadFieldValues, 0, path()));
  EXPECT_EQ(fields, (FieldTable{{12, "name", "Bob"}, {11, "city", "Bonn"}, {13, {}, "new"}}));
  EXPECT_EQ(plain(), "Bonn");

  EXPECT_TRUE(send(window, msg::openNative, skipsFields, path()));
  EXPECT_EQ(send(window, msg::fieldCount), 0);
}

TEST_F(NativeFiles, EachErrorHasItsNotification) {
  const std::string line = nativeLine(0x14, "text");
  const std::string picture = std::string(48, '\0') + longsOf({40});
  const struct {
    std::string file;
    const char* error;
  } cases[] = {
      {"\1\xC0", "readError"},
      {"plain text", "notADocument"},
      {nativeFile({5, 0}, line), "tooNew"},
      {nativeFile(presentVersion, line).substr(0, 30), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC025, wordsOf({0xFFFF}))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC019, wordsOf({0xFFFF}))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC012, wordsOf({0xFFFF}))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC013, std::string(53, '\0'))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC041, wordsOf({11, 0, 0, 1, 0xFFFF, 0, 1}))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC048, picture + platform::makeDib({9999, 999}, 24, "", ""))), "readError"},
      {nativeFile(presentVersion, line + nativeRecord(0xC049, std::string(0xFFFF, '\0')) + line), "readError"},
  };
  for (const auto& [file, error] : cases) {
    setFile(file);
    setText("kept");
    EXPECT_FALSE(send(window, msg::insertNativeFile, 0, path()));
    EXPECT_EQ(takeErrors() + plain(), error + std::string("kept"));
    EXPECT_FALSE(send(window, msg::openNative, 0, path()));
    EXPECT_EQ(takeErrors() + plain(), error);
  }
  EXPECT_FALSE(send(window, msg::loadFieldValues, 0, "no such file"));
  EXPECT_EQ(takeErrors(), "readError");

  editor().document.fields->push_back({11, "long", std::string(0x10000, 'x')});
  EXPECT_FALSE(send(window, msg::saveNative, createFile, path()));
  EXPECT_EQ(takeErrors(), "writeError");
}

TEST_F(NativeFiles, MendsRunsAndMeasuresThatDoNotFit) {
  const std::string measures = nativeRecord(0xC027, wordsOf({0})) + nativeRecord(0xC022, wordsOf({0, 0}));
  const std::string page = nativeRecord(0xC023, wordsOf({0, 0, 2540, 2540, 0}));
  const auto run = [](int length) { return nativeRecord(0xC040, wordsOf({0, length, 0xFF01, 9})); };
  const std::string field = nativeRecord(0xC041, wordsOf({11, 0, 0, 1, 0, 0}) + '\1');
  const std::string lines = nativeLine(0x14, "long", run(0xFFFF) + field) + nativeLine(0x14, "short", run(1)) + wordsOf({0xC042, 0, 0x14});
  ASSERT_TRUE(openBytes(nativeFile(presentVersion, measures + page + lines)));
  EXPECT_EQ(plain(), "long\r\nshort\r\n");
  EXPECT_EQ(runAt(1, 4).format, (CharFormat{.style = bold}));
  EXPECT_EQ(tables().page.width, (Length{2540, 600}));
  EXPECT_EQ(tables().page.defaultTab.device, 1);
}

TEST_F(NativeFiles, DrawingsAndEmbeddedWindowsAreLeftOutWhole) {
  const std::string embedded = nativeRecord(0xC053, wordsOf({0, 0, 0, 30, 20, 0, 0, 0}));
  ASSERT_TRUE(openBytes(nativeFile(presentVersion, nativeLine(0x14, "\6a", embedded))));
  EXPECT_EQ(runAt(0, 0).type, embeddedRun);

  editor().insert(objectFragment(Drawing{}, drawingRun, {}), UndoKind::none);
  ASSERT_TRUE(openBytes(savedBlock()));
  EXPECT_EQ(lines(), std::vector<std::string>{"a"});

  const std::string runs = nativeRecord(0xC040, wordsOf({0, 1, 0, 0})) + nativeRecord(0xC041, wordsOf({drawingRun}));
  ASSERT_TRUE(openBytes(nativeFile(presentVersion, nativeLine(0x14, "a\5b", runs))));
  EXPECT_EQ(plain(), "ab");
}

TEST_F(NativeFiles, BlockForAPaneJoinsItsDocument) {
  setText("pane");
  const std::string block = savedBlock();
  const Window header = engine().panes.header;
  EXPECT_TRUE(send(header, msg::openBlock, &block));
  EXPECT_EQ(header.getWindowText(), "pane");

  // A file replaces the text of the pane, but not the field table that it shares.
  setFile(block);
  EXPECT_TRUE(send(header, msg::openNative, 0, path()));
  EXPECT_EQ(header.getWindowText(), "pane");
  EXPECT_EQ(engineOf(header)->editor.document.fields, editor().document.fields);
}

TEST(NativeRecords, LongPayloadsAreDividedIntoChunks) {
  const struct {
    std::size_t size;
    std::string firstHead;
    std::string end;
  } cases[] = {
      {0xFFFF, wordsOf({0xC048, 0xFFFF}), "xxxxx"},
      {0x10000, wordsOf({0xC049, 0xFFFF}), wordsOf({0xC049, 1}) + "x"},
      {2 * 0xFFFF, wordsOf({0xC049, 0xFFFF}), "x" + wordsOf({0xC049, 0})},
  };
  for (const auto& [size, firstHead, end] : cases) {
    const std::string payload(size, 'x');
    svd::RecordWriter writer;
    writer.write(svd::Tag::bitmap, [&](ByteWriter& bytes) { bytes.putBytes(payload); });
    const std::string bytes = writer.finish().value();
    EXPECT_TRUE(bytes.starts_with(firstHead) && bytes.ends_with(end)) << size;

    svd::RecordReader reader(bytes);
    EXPECT_TRUE(reader.next().value().payload == payload) << size;
    EXPECT_FALSE(reader.next());
  }
}

}  // namespace
}  // namespace richtext
