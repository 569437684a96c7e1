#include "richtext/formats/rtf/import/reader.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <utility>

#include "platform/text/foreigntext.h"
#include "richtext/formats/rtf/characters.h"
#include "richtext/formats/rtf/state/groups.h"
#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

// Takes the tokens of a text one after the other.
class Reader {
 public:
  Reader(std::string_view source, Medium medium, const Listener& listener)
      : state_(source, listener), progressStep_(medium == Medium::file ? std::max<std::size_t>(source.size() / 20, 1) : 0) {
    if (medium == Medium::file) state_.group.chars.size = plainSize;
  }

  Ending run();

 private:
  void reportProgress();
  Token nextToken();
  void handle(const Token& token);
  void handleWord(const Token& token);

  bool takeCharacter(const Token& word);
  void addText(std::string_view text);
  bool isBullet(char symbol, Repertoire repertoire) const;
  void addSymbol(char symbol, Repertoire repertoire);
  void finishRun();

  ReaderState state_;

  // Texts and the words for single characters are one run until something else follows.
  std::string run_;

  // The previous token began a group.
  bool followsGroupBegin_ = false;

  // The number of bytes to 5 percent, or 0 if no progress is reported.
  const std::size_t progressStep_;
  int percent_ = 0;
};

Ending Reader::run() {
  if (state_.tokens.next().kind != Token::groupBegin) return Ending::notRtf;
  if (const Token first = state_.tokens.next(); first.kind != Token::word || first.bytes != "rtf") return Ending::notRtf;

  for (Token token = nextToken(); token.kind != Token::end; token = nextToken()) {
    reportProgress();
    handle(token);
    if (state_.isStopped) return Ending::stopped;
    if (state_.isComplete) return Ending::complete;
  }
  finishRun();
  return state_.isStopped ? Ending::stopped : Ending::early;
}

void Reader::reportProgress() {
  constexpr int percentPerStep = 5;
  while (progressStep_ > 0 && percent_ < 100 && state_.tokens.offset() > progressStep_ * (percent_ / percentPerStep + 1)) {
    percent_ += percentPerStep;
    state_.report(Report::progress, percent_);
  }
}

Token Reader::nextToken() {
  state_.tokens.setCodePage(*state_.encoding().source);
  return state_.tokens.next();
}

void Reader::handle(const Token& token) {
  if (token.kind == Token::text) addText(token.bytes);
  const bool isAtGroupBegin = std::exchange(followsGroupBegin_, token.kind == Token::groupBegin);
  if (token.kind == Token::text || (token.kind == Token::word && takeCharacter(token))) {
    state_.followsAsterisk = false;
    return;
  }
  finishRun();
  if (token.kind == Token::groupBegin) beginGroup(state_);
  if (token.kind == Token::groupEnd) endGroup(state_);

  // Elsewhere in a group, \* says only that the next word may be unknown.
  const bool isAsterisk = token.kind == Token::word && token.bytes == "*";
  if (token.kind == Token::word && (!isAsterisk || isAtGroupBegin)) handleWord(token);
  state_.followsAsterisk = isAsterisk && isAtGroupBegin;
}

void Reader::handleWord(const Token& token) {
  if (const WordAction* const action = findWord(token.bytes)) {
    (*action)(state_, token.number);
  } else if (state_.followsAsterisk) {
    skipGroup(state_);
  }
}

// ---- The characters of a run

// Returns false if the word does not stand for a character.
bool Reader::takeCharacter(const Token& word) {
  int& standInLength = state_.group.standInLength;
  if (word.bytes == "uc") {
    standInLength = word.number < 0 ? 1 : word.number;
    return true;
  }
  if (word.bytes != "u") {
    const std::string character = namedCharacter(word.bytes, *state_.encoding().target);
    run_ += character;
    return !character.empty();
  }

  // A character beyond U+FFFF has two words, and is read with the first one.
  if (isTrailSurrogate(word.number)) {
    state_.tokens.skipCharacters(standInLength);
    return true;
  }

  // The stand-in is read only if the code page lacks the character.
  const Encoding current = state_.encoding();
  if (const std::optional<char> symbol = symbolOfFont(word.number)) {
    addSymbol(*symbol, current.repertoire);
    state_.tokens.skipCharacters(standInLength);
  } else if (appendUnicodeCharacter(run_, word.number, *current.target)) {
    state_.tokens.skipCharacters(standInLength);
  } else if (standInLength == 0 || !state_.tokens.isAtText()) {
    run_ += '?';
  }
  return true;
}

// A character that the document's code page lacks becomes "?".
void Reader::addText(std::string_view text) {
  const auto [source, target, repertoire] = state_.encoding();
  if (repertoire == Repertoire::letters) {
    platform::convertForeignText(run_, text, *source, *target);
  } else {
    for (const char symbol : text) addSymbol(symbol, repertoire);
  }
}

// An ordinary font has no symbols, so that any one is taken for a bullet. The low bytes of Symbol are digits and letters, also in a list.
bool Reader::isBullet(char symbol, Repertoire repertoire) const {
  if (symbol == ' ') return false;
  if (repertoire == Repertoire::letters || (repertoire == Repertoire::wingdings && isBulletOfWingdings(symbol))) return true;
  return state_.group.isInNumberText && (repertoire != Repertoire::symbol || static_cast<unsigned char>(symbol) >= 0x80);
}

// A bullet does not need the font of its symbol, which may be missing.
void Reader::addSymbol(char symbol, Repertoire repertoire) {
  Group& group = state_.group;
  if (const std::string_view box = boxOfWingdings(symbol); repertoire == Repertoire::wingdings && !group.isInNumberText && !box.empty()) {
    run_ += box;
    group.chars.font = state_.fonts.defaultFont();
    return;
  }
  if (!isBullet(symbol, repertoire)) {
    run_ += symbol;
    return;
  }
  run_ += namedCharacter("bullet", platform::CodePage::active());
  if (repertoire != Repertoire::letters) group.chars.font = state_.fonts.defaultFont();
}

// A control character that is given by number is no text, but may stand between two words.
void Reader::finishRun() {
  constexpr std::string_view separators = "\t\r\n";
  const auto isControl = [&](char byte) { return static_cast<unsigned char>(byte) < ' ' && separators.find(byte) == separators.npos; };
  std::ranges::replace_if(run_, isControl, ' ');
  state_.followsText = !run_.empty();
  if (state_.followsText) takeText(state_, run_);
  run_.clear();
}

}  // namespace

Ending read(std::string_view text, Medium medium, const Listener& listener) {
  if (medium == Medium::memory) text = text.substr(0, text.find('\0'));
  return Reader(text, medium, listener).run();
}

}  // namespace richtext::rtf
