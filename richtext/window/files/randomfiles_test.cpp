// Seeded random tests of cut and damaged text files, native documents and blocks. What is read must bear being painted, edited and saved
// again; what is refused must be reported, and must leave the document as it was.
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

using platform::RandomSource;

class RandomTextFiles : public FileFixture {
 public:
  static std::string damaged(std::string bytes, RandomSource& random) {
    constexpr int extremes[] = {0, 1, 0x7FFF, 0x8000, 0xFFFF, 0xC042, 0xC040, 0xC019};
    for (int count = random.between(1, 3); count > 0 && !bytes.empty(); count--) {
      // The lines, which have the most kinds of record, are at the end.
      const std::size_t offset = bytes.size() - 1 - random.below(random.oneIn(2) ? bytes.size() : bytes.size() / 3 + 1);
      const std::size_t kind = random.below(12);
      if (kind == 0) {
        bytes.resize(offset);
      } else if (kind == 1) {
        bytes.erase(offset, random.below(20));
      } else if (kind < 7) {
        bytes.replace(offset, 2, wordsOf({random.pick(extremes)}));
      } else {
        bytes[offset] = char(random.below(256));
      }
    }
    return bytes;
  }

  void expectReadOrRefused(const std::function<bool()>& insert) {
    send(window, msg::newDocument);
    setText("one\ntwo");
    editor().select({0, 1}, {1, 1});
    const std::string before = describeAll();
    if (insert()) return expectUsable();

    EXPECT_NE(takeErrors(), "");
    EXPECT_EQ(describeAll(), before);
    EXPECT_TRUE(engine().usable && editor().hasSelection() && !editor().modified);
  }

  void expectUsable() {
    person.wait(0);
    send(window, msg::goToEnd);
    send(window, msg::insertText, 0, "x");
    EXPECT_TRUE(openBytes(savedBlock()));
  }

  void readDamagedCopies(const std::string& document) {
    open(defaultStyle, smallWindow);
    platform::forEachSeed(runs, [&](RandomSource& random) {
      const std::string bytes = damaged(document, random);
      if (random.oneIn(2)) return expectReadOrRefused([&] { return send(window, msg::insertNativeBlock, &bytes); });

      takeNotifications();
      if (openBytes(bytes)) return expectUsable();
      EXPECT_NE(takeErrors(), "");
    });
  }

  void pasteDamagedCopies(const Blocks& original) {
    open(defaultStyle, smallWindow);
    platform::forEachSeed(runs, [&](RandomSource& random) {
      Blocks blocks = original;
      std::string& victim = random.oneIn(8) ? blocks.text : blocks.native;
      victim = damaged(victim, random);
      expectReadOrRefused([&] { return paste(blocks); });
    });
  }

  static constexpr int runs = 700;
  static constexpr Size smallWindow{120, 200};
};

// The sample has the lead bytes of double-byte characters before tabs, line ends and its own end.
TEST_F(RandomTextFiles, PlainText) {
  const platform::ScopedCodePage codePage(932);
  open(defaultStyle, smallWindow);
  platform::forEachSeed(runs / 2, [&](RandomSource& random) {
    setFile(damaged("\fone\r\n\f\x95\x5C\x95\ttwo\x95\n\2\3\f\r\r\n\x95", random));
    expectReadOrRefused([&] { return send(window, msg::insertTextFile, path()); });
  });
}

TEST_F(RandomTextFiles, PresentDocuments) {
  fillWithEverything();
  readDamagedCopies(savedBlock());
}

TEST_F(RandomTextFiles, OldDocuments) { readDamagedCopies(sampleOldDocument()); }

TEST_F(RandomTextFiles, PresentBlocks) {
  fillWithEverything();
  Blocks blocks;
  send(window, msg::selectAll);
  ASSERT_TRUE(send(window, msg::selectedBlocks, &blocks));
  pasteDamagedCopies(blocks);
}

TEST_F(RandomTextFiles, OlderBlocks) { pasteDamagedCopies(sampleOlderBlocks()); }

}  // namespace
}  // namespace richtext
