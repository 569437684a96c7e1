#include "richtext/formats/rtf/reader.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/text/foreigntext.h"
#include "richtext/formats/rtf/characters.h"
#include "richtext/formats/rtf/formfield.h"
#include "richtext/formats/rtf/picture.h"
#include "richtext/formats/rtf/shape.h"
#include "richtext/formats/rtf/tokens.h"
#include "richtext/model/fonts.h"

namespace richtext::rtf {
namespace {

// Where the text of a group goes.
enum class Destination {
  text,
  fontTable,
  colorTable,
  styleSheet,
  styleName,
  infoText,
  footnote,
  picture,
  shapeProperty,
  shapeValue,
  formName,
  formItem,
  nowhere
};

// Each group starts with the state of the one around it, which applies again when the group ends.
struct Group {
  CharState chars{};
  Destination destination = Destination::text;

  // The number of characters behind each \u that stand for it in programs without Unicode.
  int standInLength = 1;

  // The text belongs to a header, a footer or a box, which have no pages.
  bool isInPane = false;

  // The text is the number or the bullet of a list item.
  bool isInNumberText = false;

  // A picture belongs to the shape that is being read.
  bool isInShape = false;

  // A tracked change has deleted the text, or moved it to another place.
  bool isDeleted = false;

  // The size that Reader::endings had when the group began.
  std::size_t firstEnding = 0;
};

// What the bytes of a font stand for: letters, the Greek letters and signs of Symbol, the pictures of Wingdings, or what only the font
// knows, such as the bars of a bar code.
enum class Repertoire { letters, symbol, wingdings, unknown };

Repertoire repertoireOf(std::string_view face, int charSet) {
  if (mbcs::compareNoCase(face, symbolFace) == 0) return Repertoire::symbol;
  if (mbcs::compareNoCase(face, wingdingsFace) == 0) return Repertoire::wingdings;
  return charSet == symbolCharSet ? Repertoire::unknown : Repertoire::letters;
}

// Texts are converted from the code page of the file to that in which the document shows them.
struct Encoding {
  const platform::CodePage* source = &platform::CodePage::active();
  const platform::CodePage* target = source;
  Repertoire repertoire = Repertoire::letters;
};

struct Reader;

// What a control word does with its number.
using WordAction = std::function<void(Reader&, int number)>;

const WordAction* findWord(std::string_view name);

struct Reader {
  Reader(std::string_view source, Medium medium, const Listener& reportTo)
      : tokens(source), listener(reportTo), progressStep(medium == Medium::file ? std::max<std::size_t>(source.size() / 20, 1) : 0) {
    if (medium == Medium::file) group.chars.size = plainSize;
  }

  Ending run();
  void handle(const Token& token);
  bool takeCharacter(const Token& word);
  void finishRun();
  void handleWord(const Token& token);
  void handleText(std::string_view text);
  void beginGroup();
  void endGroup();
  void skipGroup();
  void reportProgress();
  void reportText(std::string_view text);
  void addToFontName(std::string_view text);
  void reportFont();
  Encoding encodingOfFont() const;
  void finishGroupWith(Report ending);
  void reportPicture(PictureGroup& finished);
  void reportFootnote();
  void reportFormField();

  void report(const Event& event);
  void report(Report code, std::optional<Param> value = {}) { report(Event{code, value}); }

  Token nextToken();
  Encoding encoding() const;
  void addText(std::string_view text);
  bool isBullet(char symbol, Repertoire repertoire) const;
  void addSymbol(char symbol, Repertoire repertoire);

  bool inStyleSheet() const { return group.destination == Destination::styleSheet || group.destination == Destination::styleName; }

  Tokenizer tokens;
  const Listener& listener;
  bool isStopped = false;

  Group group{};
  std::vector<Group> outerGroups{};
  bool isComplete = false;

  // The reports that are due when the open groups end, the innermost last. A picture, whose kind is not yet known, is noted as
  // pictureBegin, a shape as bitmap, and a form field as instructionBegin.
  std::vector<Report> endings{};

  // Texts and the words for single characters are one run until something else follows.
  std::string pendingText{};

  // The previous token belonged to a run, began a group, or was the word \* at the start of a group.
  bool followsText = false;
  bool followsGroupBegin = false;
  bool followsAsterisk = false;

  // The number of bytes to 5 percent, or 0 if no progress is reported.
  const std::size_t progressStep;
  int percent = 0;

  // The font of text after \plain.
  int defaultFont = CharState().font;

  // The records that are being filled. `name` collects the name of a font or a style, or an information text.
  std::string name{};
  FontName font{};

  // The code page of the font that is being filled, if its character set determines one.
  const platform::CodePage* codePageOfFont = nullptr;

  // The file names a version of this engine as its writer. Small capitals then mean lower case, and elsewhere only a look.
  bool isOfThisEngine = false;

  // That of all other texts. A file that does not name one is taken to be in the active code page.
  const platform::CodePage* codePageOfFile = &platform::CodePage::active();

  std::unordered_map<int, Encoding> fontEncodings{};

  // The first page of the section has a header and a footer of its own.
  bool hasFirstPage = false;

  // The text that follows belongs to another section, on a new page.
  bool beginsPage = false;

  int colorIndex = 0;
  int red = 0;
  int green = 0;
  StyleEntry style{};
  DateTime time{};
  PictureGroup picture{};
  ShapeGroup shape{};
  FormField form{};

  // The last picture or shape could be read.
  bool hasReadPicture = false;
};

bool isContent(Report report) {
  using enum Report;
  return report == text || report == tab || report == lineBreak || report == paragraphEnd || report == pageBreak || report == bitmap ||
         report == metafile;
}

// Only the text of a footnote is taken, in which a blank stands between two paragraphs.
void Reader::report(const Event& event) {
  if (group.isDeleted && isContent(event.report)) return;

  if (group.destination != Destination::footnote || event.report == Report::optionalBegin || event.report == Report::optionalEnd) {
    isStopped = isStopped || listener(event) == stopReading;
  } else if (event.report == Report::paragraphEnd || event.report == Report::lineBreak || event.report == Report::tab) {
    name += ' ';
  }
}

// ---- Tokens and groups

Ending Reader::run() {
  if (tokens.next().kind != Token::groupBegin) return Ending::notRtf;
  if (const Token first = tokens.next(); first.kind != Token::word || first.bytes != "rtf") return Ending::notRtf;

  for (Token token = nextToken(); token.kind != Token::end; token = nextToken()) {
    reportProgress();
    handle(token);
    if (isStopped) return Ending::stopped;
    if (isComplete) return Ending::complete;
  }
  finishRun();
  return isStopped ? Ending::stopped : Ending::early;
}

Token Reader::nextToken() {
  tokens.setCodePage(*encoding().source);
  return tokens.next();
}

void Reader::handle(const Token& token) {
  if (token.kind == Token::text) addText(token.bytes);
  const bool isAtGroupBegin = std::exchange(followsGroupBegin, token.kind == Token::groupBegin);
  if (token.kind == Token::text || (token.kind == Token::word && takeCharacter(token))) {
    followsAsterisk = false;
    return;
  }
  finishRun();
  if (token.kind == Token::groupBegin) beginGroup();
  if (token.kind == Token::groupEnd) endGroup();

  // Elsewhere in a group, \* says only that the next word may be unknown.
  const bool isAsterisk = token.kind == Token::word && token.bytes == "*";
  if (token.kind == Token::word && (!isAsterisk || isAtGroupBegin)) handleWord(token);
  followsAsterisk = isAsterisk && isAtGroupBegin;
}

// Returns false if the word does not stand for a character.
bool Reader::takeCharacter(const Token& word) {
  if (word.bytes == "uc") {
    group.standInLength = word.number < 0 ? 1 : word.number;
    return true;
  }
  if (word.bytes != "u") {
    const std::string character = namedCharacter(word.bytes, *encoding().target);
    pendingText += character;
    return !character.empty();
  }

  // A character beyond U+FFFF has two words, and is read with the first one.
  if (isTrailSurrogate(word.number)) {
    tokens.skipCharacters(group.standInLength);
    return true;
  }

  // The stand-in is read only if the code page lacks the character.
  const Encoding current = encoding();
  if (const std::optional<char> symbol = symbolOfFont(word.number)) {
    addSymbol(*symbol, current.repertoire);
    tokens.skipCharacters(group.standInLength);
  } else if (appendUnicodeCharacter(pendingText, word.number, *current.target)) {
    tokens.skipCharacters(group.standInLength);
  } else if (group.standInLength == 0 || !tokens.isAtText()) {
    pendingText += '?';
  }
  return true;
}

Encoding Reader::encoding() const {
  if (group.destination == Destination::fontTable && codePageOfFont) return {codePageOfFont, &platform::CodePage::active()};

  const auto font = fontEncodings.find(group.chars.font);
  const bool isOfFont = group.destination == Destination::text && font != fontEncodings.end();
  return isOfFont ? font->second : Encoding{codePageOfFile, &platform::CodePage::active()};
}

// A character that the document's code page lacks becomes "?".
void Reader::addText(std::string_view text) {
  const auto [source, target, repertoire] = encoding();
  if (repertoire != Repertoire::letters) {
    for (const char symbol : text) addSymbol(symbol, repertoire);
  } else if (source->number() == target->number()) {
    pendingText += text;
  } else {
    platform::appendForeignText(pendingText, source->toUtf8(text), *target);
  }
}

// An ordinary font has no symbols, so that any one is taken for a bullet. The low bytes of Symbol are digits and letters, also in a list.
bool Reader::isBullet(char symbol, Repertoire repertoire) const {
  if (symbol == ' ') return false;
  if (repertoire == Repertoire::letters || (repertoire == Repertoire::wingdings && isBulletOfWingdings(symbol))) return true;
  return group.isInNumberText && (repertoire != Repertoire::symbol || static_cast<unsigned char>(symbol) >= 0x80);
}

// A bullet does not need the font of its symbol, which may be missing.
void Reader::addSymbol(char symbol, Repertoire repertoire) {
  if (const std::string_view box = boxOfWingdings(symbol); repertoire == Repertoire::wingdings && !group.isInNumberText && !box.empty()) {
    pendingText += box;
    group.chars.font = defaultFont;
    return;
  }
  if (!isBullet(symbol, repertoire)) {
    pendingText += symbol;
    return;
  }
  pendingText += namedCharacter("bullet", platform::CodePage::active());
  if (repertoire != Repertoire::letters) group.chars.font = defaultFont;
}

// A control character that is given by number is no text, but may stand between two words.
void Reader::finishRun() {
  constexpr std::string_view separators = "\t\r\n";
  const auto isControl = [&](char byte) { return static_cast<unsigned char>(byte) < ' ' && separators.find(byte) == separators.npos; };
  std::ranges::replace_if(pendingText, isControl, ' ');
  followsText = !pendingText.empty();
  if (followsText) handleText(pendingText);
  pendingText.clear();
}

void Reader::handleWord(const Token& token) {
  if (const WordAction* const action = findWord(token.bytes)) {
    (*action)(*this, token.number);
  } else if (followsAsterisk) {
    skipGroup();
  }
}

void Reader::handleText(std::string_view text) {
  switch (group.destination) {
    case Destination::text:
      return reportText(text);
    case Destination::fontTable:
      return addToFontName(text);
    case Destination::picture:
      return picture.addHexText(text);
    case Destination::colorTable:
      colorIndex += static_cast<int>(std::ranges::count(text, ';'));
      return;
    case Destination::shapeValue:
      return shape.setProperty(text);
    case Destination::shapeProperty:
      shape.property += text;
      return;
    case Destination::formName:
      form.name += text;
      return;
    case Destination::formItem:
      return form.addToItem(text);
    case Destination::styleName:
    case Destination::infoText:
      name += text;
      return;
    case Destination::footnote:
      if (!group.isDeleted) name += text;
      return;
    case Destination::styleSheet:
    case Destination::nowhere:
      return;
  }
}

void Reader::beginGroup() {
  if (std::ssize(outerGroups) + 1 >= maxOpenGroups) {
    isStopped = true;
    return;
  }
  outerGroups.push_back(group);
  group.firstEnding = endings.size();
  colorIndex = 0;

  if (group.destination == Destination::styleSheet) {
    group.destination = Destination::styleName;
    style = {.number = style.number, .language = style.language};
    name.clear();
    endings.push_back(Report::style);
  }
}

void Reader::endGroup() {
  // A font's name that lacks its ";" ends with its group, but not with an optional group within it.
  const bool isOptional = endings.size() > group.firstEnding && endings.back() == Report::optionalEnd;
  if (group.destination == Destination::fontTable && !isOptional) reportFont();

  while (endings.size() > group.firstEnding) {
    finishGroupWith(endings.back());
    endings.pop_back();
  }

  isComplete = outerGroups.empty();
  if (isComplete) return;

  group = outerGroups.back();
  outerGroups.pop_back();
}

void Reader::finishGroupWith(Report ending) {
  const std::string_view text = name;
  switch (ending) {
    case Report::pictureBegin:
      if (group.isInShape) {
        shape.picture = std::move(picture);
      } else {
        reportPicture(picture);
      }
      picture = {};
      return;
    case Report::bitmap:
      shape.fitPicture();
      reportPicture(shape.picture);
      shape = {};
      return;
    case Report::style:
      style.name = text;
      return report(ending, pack(&style));
    case Report::created:
    case Report::saved:
    case Report::printed:
      report(ending, pack(&time));
      time = {};
      return;
    case Report::text:
      return reportFootnote();
    case Report::instructionBegin:
      return reportFormField();
    case Report::instructionEnd:
    case Report::resultEnd:
      return report(ending, pack(&group.chars));
    default:
      if (ending >= Report::headerEnd && ending <= Report::firstFooterEnd) return report(ending, pack(&group.chars));
      if (ending >= Report::title && ending <= Report::comment) return report(ending, pack(&text));
      return report(ending);
  }
}

void Reader::reportPicture(PictureGroup& finished) {
  if (const std::optional<Event> event = finished.finish()) {
    report(*event);
    hasReadPicture = true;
  }
}

// A footnote stands in brackets where its mark was.
void Reader::reportFootnote() {
  const std::size_t start = std::min(name.find_first_not_of(' '), name.size());
  const std::string text = " [" + name.substr(start, name.find_last_not_of(' ') + 1 - start) + "]";
  group.destination = Destination::text;
  group.chars = outerGroups.back().chars;
  group.chars.raise = group.chars.lower = 0;
  if (start < name.size()) reportText(text);
}

// The instruction around the group goes on with the description.
void Reader::reportFormField() {
  group.destination = outerGroups.back().destination;
  group.chars = outerGroups.back().chars;
  if (const std::string text = " " + form.description(); group.destination == Destination::text) reportText(text);
}

// Passes over the rest of the current group. If the group is a style, that is not reported.
void Reader::skipGroup() {
  endings.erase(std::remove(endings.begin() + group.firstEnding, endings.end(), Report::style), endings.end());

  for (int depth = 1; depth > 0;) {
    const Token::Kind kind = tokens.next().kind;
    if (kind == Token::end) return;

    depth += (kind == Token::groupBegin) - (kind == Token::groupEnd);
    if (std::ssize(outerGroups) + depth > maxOpenGroups) {
      isStopped = true;
      return;
    }
  }
  endGroup();
}

void Reader::reportProgress() {
  constexpr int percentPerStep = 5;
  while (progressStep > 0 && percent < 100 && tokens.offset() > progressStep * (percent / percentPerStep + 1)) {
    percent += percentPerStep;
    report(Report::progress, percent);
  }
}

void Reader::reportText(std::string_view text) {
  if (!group.isInPane && std::exchange(beginsPage, false)) report(Report::pageBreak);

  CharState run = group.chars;
  run.text = text;

  std::string converted;
  if (!text.empty() && (run.flags & capsFlag)) run.text = converted = mbcs::upper(text);
  if (!text.empty() && (run.flags & smallCapsFlag) && isOfThisEngine) run.text = converted = mbcs::lower(text);
  report(Report::text, pack(&run));
}

void Reader::addToFontName(std::string_view text) {
  for (const char byte : text) {
    name += byte;
    if (byte == ';') reportFont();
  }
}

// Documents show a face such as "Arial CE" in the code page of its script, and any other one in the active code page.
Encoding Reader::encodingOfFont() const {
  const std::string_view face = std::string_view(name).substr(0, name.find_last_not_of(" ;") + 1);
  const platform::CodePage* const script = codePageOfCharSet(charSetOfFace(face));
  return {codePageOfFont ? codePageOfFont
          : script       ? script
                         : codePageOfFile,
          script ? script : &platform::CodePage::active(),
          repertoireOf(face.substr(std::min(face.find_first_not_of(' '), face.size())), font.charSet)};
}

void Reader::reportFont() {
  if (name.find_first_not_of(" ;") != name.npos) {
    font.name = name;
    report(Report::font, pack(&font));
    fontEncodings.try_emplace(font.number, encodingOfFont());
    font = {};
    codePageOfFont = nullptr;
  }
  name.clear();
}

// ---- The kinds of control word

void doNothing(Reader&, int) {}

WordAction reports(Report report) {
  return [report](Reader& reader, int) { reader.report(report); };
}

// The number is cut to the type `Width`.
template <class Width>
WordAction reportsNumber(Report report) {
  return [report](Reader& reader, int number) { reader.report(report, static_cast<Width>(number)); };
}

constexpr auto reportsSigned = reportsNumber<std::int16_t>;
constexpr auto reportsUnsigned = reportsNumber<std::uint16_t>;

// The rest of the group belongs to another destination.
WordAction opens(Destination destination, Report begin, Report end) {
  return [=](Reader& reader, int) {
    if (reader.group.isDeleted) return reader.skipGroup();

    if (reader.group.destination == Destination::footnote) {
      if (begin == Report::instructionBegin || begin == Report::pictureBegin) reader.skipGroup();
      return;
    }
    reader.group.destination = destination;
    reader.endings.push_back(end);
    reader.report(begin);
  };
}

WordAction opensPane(Report begin, Report end) {
  return [=](Reader& reader, int) {
    reader.group.isInPane = true;
    reader.group.destination = Destination::text;
    reader.endings.push_back(end);
    const bool isOfFirstPage = begin == Report::firstHeaderBegin || begin == Report::firstFooterBegin;
    reader.report({.report = begin, .isOnFirstPage = isOfFirstPage && reader.hasFirstPage});
  };
}

WordAction opensNumberText() {
  return [open = opens(Destination::text, Report::numberTextBegin, Report::numberTextEnd)](Reader& reader, int number) {
    reader.group.isInNumberText = true;
    open(reader, number);
  };
}

// The rest of the group fills a record, which is reported at the end.
WordAction collects(Destination destination, Report report) {
  return [=](Reader& reader, int) {
    reader.group.destination = destination;
    reader.name.clear();
    reader.endings.push_back(report);
  };
}

WordAction setsChars(int CharState::*member) {
  return [member](Reader& reader, int number) { reader.group.chars.*member = number; };
}

WordAction setsStyle(int StyleEntry::*member) {
  return [member](Reader& reader, int number) { reader.style.*member = number; };
}

WordAction setsTime(int DateTime::*member) {
  return [member](Reader& reader, int number) { reader.time.*member = number; };
}

template <class Record>
WordAction setsPicture(Record PictureData::*record, int Record::*member) {
  return [=](Reader& reader, int number) { reader.picture.record.*record.*member = number; };
}

WordAction setsBitmap(int PictureGroup::*member) {
  return [member](Reader& reader, int number) { reader.picture.*member = number; };
}

WordAction setsFamily(Family family) {
  return [family](Reader& reader, int) { reader.font.family = family; };
}

WordAction setsCharSet(CharSetKind kind) {
  return [kind](Reader& reader, int) {
    reader.group.chars.charSetKind = kind;
    if (kind != lowCharSet) reader.group.chars.doubleByte = kind == doubleByteCharSet;
  };
}

// The word has another meaning in the style sheet.
WordAction orInStyle(WordAction outside, WordAction inside) {
  return [=](Reader& reader, int number) { (reader.inStyleSheet() ? inside : outside)(reader, number); };
}

WordAction switchesFlag(CharFlag flag) {
  const auto inText = [flag](Reader& reader, int number) {
    int& flags = reader.group.chars.flags;
    flags = number == 0 ? flags & ~flag : flags | flag;
  };
  return orInStyle(inText, [flag](Reader& reader, int) { reader.style.flags |= flag; });
}

WordAction reportsOrAligns(Report report, StyleAlignment alignment) {
  return orInStyle(reports(report), [alignment](Reader& reader, int) { reader.style.alignment = alignment; });
}

// Text is either raised or lowered.
void shift(CharState& chars, int CharState::*direction, int distance) {
  if (distance != 0) chars.raise = chars.lower = 0;
  chars.*direction = distance;
}

WordAction shiftsByNumber(int CharState::*direction) {
  return [direction](Reader& reader, int number) { shift(reader.group.chars, direction, number); };
}

// A text in memory has no size until it names one, and must be shifted all the same.
WordAction shiftsBySize(int CharState::*direction) {
  return [direction](Reader& reader, int) { shift(reader.group.chars, direction, std::max(reader.group.chars.size / 3, 1)); };
}

// ---- Words that are one of a kind

void onAsterisk(Reader& reader, int) {
  reader.endings.push_back(Report::optionalEnd);
  reader.report(Report::optionalBegin);
}

// These groups are marked as optional, but hold something that belongs to the text.
void takeOptionalGroup(Reader& reader, int) {
  if (reader.endings.size() <= reader.group.firstEnding || reader.endings.back() != Report::optionalEnd) return;

  reader.endings.pop_back();
  reader.report(Report::optionalEnd);
}

void onFootnote(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  if (reader.group.isDeleted) return reader.skipGroup();
  if (reader.group.destination == Destination::text && !reader.outerGroups.empty())
    collects(Destination::footnote, Report::text)(reader, number);
}

// A style sheet marks the character styles as optional, and some programs do so where they use one.
void onCharacterStyle(Reader& reader, int number) {
  if (!reader.inStyleSheet()) {
    takeOptionalGroup(reader, number);
  } else if (reader.followsAsterisk) {
    reader.skipGroup();
  }
}

void onBookmark(Reader& reader, int) { reader.group.destination = Destination::nowhere; }

void onFontTable(Reader& reader, int number) {
  reader.name.clear();
  opens(Destination::fontTable, Report::fontTableBegin, Report::fontTableEnd)(reader, number);
}

void onFontCharSet(Reader& reader, int number) {
  reader.font.charSet = number;
  reader.codePageOfFont = codePageOfCharSet(number);
}

void onCodePage(Reader& reader, int number) {
  if (const platform::CodePage* const codePage = codePageOfNumber(number)) reader.codePageOfFile = codePage;
}

WordAction namesCodePage(int codePage) {
  return [codePage](Reader& reader, int) { onCodePage(reader, codePage); };
}

void onDeleted(Reader& reader, int number) { reader.group.isDeleted = number != 0; }

void onFont(Reader& reader, int number) {
  (reader.group.destination == Destination::fontTable ? reader.font.number : reader.group.chars.font) = number;
}

void onDefaultFont(Reader& reader, int number) {
  reader.defaultFont = number;
  reader.group.chars.font = number;
  reader.report(Report::defaultFont, static_cast<std::uint16_t>(number));
}

void onBlue(Reader& reader, int blue) {
  const ColorEntry entry{reader.colorIndex, Color((reader.red & 0xFF) | (reader.green & 0xFF) << 8 | (blue & 0xFF) << 16)};
  reader.report(Report::color, pack(&entry));
}

void onProgramVersion(Reader& reader, int number) {
  reader.isOfThisEngine = number >= firstEngineVersion;
  reader.report(Report::programVersion, number);
}

void onPlain(Reader& reader, int) {
  reader.group.isDeleted = false;
  CharState& chars = reader.group.chars;
  chars = {.font = reader.defaultFont, .size = plainSize, .doubleByte = chars.doubleByte, .charSetKind = chars.charSetKind};
}

void onParagraphDefaults(Reader& reader, int) {
  reader.style.left = 0;
  reader.style.right = 0;
  reader.group.chars.flags &= ~hiddenFlag;
  reader.report(Report::lineSpacing, 0);
  reader.report(Report::alignLeft);
  reader.report(Report::paragraphDefaults);
}

void onRightIndent(Reader& reader, int number) {
  if (reader.inStyleSheet()) {
    reader.style.right = std::abs(number);
  } else {
    reader.report(Report::rightIndent, static_cast<std::int16_t>(std::abs(number)));
  }
}

// Unless a text has just told the listener the format, an empty run does.
void reportInFormat(Reader& reader, Report report) {
  if (!reader.followsText && reader.group.destination == Destination::text) reader.reportText({});
  reader.report(report);
}

void onLineBreak(Reader& reader, int) {
  if (reader.inStyleSheet()) {
    reader.style.alignment = styleLeft;
  } else {
    reader.report({.report = Report::lineBreak, .format = &reader.group.chars});
  }
}

void onColumnEnd(Reader& reader, int) { reader.report({.report = Report::lineBreak, .format = &reader.group.chars, .endsColumn = true}); }

void onTab(Reader& reader, int) {
  if (reader.group.destination == Destination::infoText) {
    reader.name += '\t';
  } else if (reader.group.destination != Destination::picture) {
    reportInFormat(reader, Report::tab);
  }
}

// A page number without a field around it.
void onPageNumber(Reader& reader, int) {
  if (reader.group.destination != Destination::text) return;

  const auto reportPart = [&](Report begin, std::string_view text, Report end) {
    reader.report(begin);
    reader.reportText(text);
    reader.report(end, pack(&reader.group.chars));
  };
  reader.report(Report::fieldBegin);
  reportPart(Report::instructionBegin, "PAGE", Report::instructionEnd);
  reportPart(Report::resultBegin, "1", Report::resultEnd);
  reader.report(Report::fieldEnd);
}

// The next section begins a page, unless it says otherwise before its first text.
void onSectionEnd(Reader& reader, int) {
  if (reader.group.isDeleted) return;
  if (reader.group.isInPane) return reader.report(Report::paragraphEnd);

  reader.report({.report = Report::paragraphEnd, .endsSection = true});
  reader.beginsPage = true;
  reader.hasFirstPage = false;
}

void continuesPage(Reader& reader, int) { reader.beginsPage = false; }

void onPicture(Reader& reader, int number) {
  reader.picture = {};
  reader.hasReadPicture = false;
  opens(Destination::picture, Report::pictureBegin, Report::pictureBegin)(reader, number);
}

// Some programs mark the result as optional, too.
void onFieldResult(Reader& reader, int number) {
  static const WordAction open = opens(Destination::text, Report::resultBegin, Report::resultEnd);
  takeOptionalGroup(reader, number);
  open(reader, number);
}

// ---- Fields of forms

void onFormField(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  if (reader.outerGroups.empty()) return;

  reader.group.destination = Destination::nowhere;
  reader.form = {};
  reader.endings.push_back(Report::instructionBegin);
}

void onFormName(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  reader.group.destination = Destination::formName;
}

void onFormItem(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  reader.form.items.emplace_back();
  reader.group.destination = Destination::formItem;
}

WordAction setsForm(int FormField::*member) {
  return [member](Reader& reader, int number) { reader.form.*member = number; };
}

// ---- Shapes. Each has its properties, such as its picture, and its text. Older programs have a drawn object with a text in their place.

void onShape(Reader& reader, int) {
  reader.hasReadPicture = false;
  if (reader.group.isDeleted) reader.skipGroup();
}

void onShapeProperties(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  reader.group.destination = Destination::nowhere;
  reader.group.isInShape = true;
  reader.shape = {};
  reader.endings.push_back(Report::bitmap);
}

void onDrawnObject(Reader& reader, int number) {
  takeOptionalGroup(reader, number);
  if (reader.group.isDeleted) return reader.skipGroup();

  reader.group.destination = Destination::nowhere;
}

void onShapePropertyName(Reader& reader, int) {
  reader.shape.property.clear();
  reader.group.destination = Destination::shapeProperty;
}

void onShapePropertyValue(Reader& reader, int) {
  if (!reader.shape.isOnPicture()) return reader.skipGroup();
  reader.group.destination = Destination::shapeValue;
}

// The text does not have the format of the place at which the shape is anchored, which may even be hidden.
void onShapeText(Reader& reader, int number) {
  onPlain(reader, number);
  reader.group.isInShape = false;
  reader.group.isInPane = true;
  reader.hasReadPicture = true;
  opens(Destination::text, Report::frameBegin, Report::frameEnd)(reader, number);
}

WordAction setsShape(int Rect::*side) {
  return [side](Reader& reader, int number) { reader.shape.place.*side = static_cast<std::int16_t>(number); };
}

// The same picture follows for programs that could not read the first form.
void onOlderPicture(Reader& reader, int) {
  if (std::exchange(reader.hasReadPicture, false)) reader.skipGroup();
}

void onEncodedPicture(Reader& reader, int) {
  reader.picture.kind = Report::bitmap;
  reader.picture.isEncoded = true;
}

std::unordered_map<std::string_view, WordAction> makeWords() {
  using enum Report;
  constexpr Destination flowing = Destination::text;
  return {
      {"*", onAsterisk},
      {"-", doNothing},
      {"absw", reportsSigned(frameWidth)},
      {"af", doNothing},  // This is the font of text in another script. The font of this text is always given by \f.
      {"ansicpg", onCodePage},
      {"author", collects(Destination::infoText, author)},
      {"b", switchesFlag(boldFlag)},
      {"bkmkend", onBookmark},
      {"bkmkstart", onBookmark},
      {"blue", onBlue},
      {"break", doNothing},
      {"caps", switchesFlag(capsFlag)},
      {"cell", reports(cellEnd)},
      {"cellx", reportsSigned(cellEdge)},
      {"cf", setsChars(&CharState::color)},
      {"chpgn", onPageNumber},
      {"colortbl", opens(Destination::colorTable, colorTableBegin, colorTableEnd)},
      {"column", onColumnEnd},
      {"comment", doNothing},
      {"creatim", collects(Destination::nowhere, created)},
      {"cs", onCharacterStyle},
      {"dbch", setsCharSet(doubleByteCharSet)},
      {"deff", onDefaultFont},
      {"deftab", reportsUnsigned(defaultTab)},
      {"deleted", onDeleted},
      {"dn", shiftsByNumber(&CharState::lower)},
      {"do", onDrawnObject},
      {"doccomm", collects(Destination::infoText, comment)},
      {"dptxbxtext", onShapeText},
      {"dy", setsTime(&DateTime::day)},
      {"f", onFont},
      {"facingp", doNothing},
      {"fcharset", onFontCharSet},
      {"fdecor", setsFamily(decorativeFamily)},
      {"ffdefres", setsForm(&FormField::defaultChoice)},
      {"ffl", onFormItem},
      {"ffname", onFormName},
      {"ffres", setsForm(&FormField::choice)},
      {"fftype", setsForm(&FormField::type)},
      {"fi", orInStyle(reportsSigned(firstIndent), setsStyle(&StyleEntry::left))},
      {"field", opens(flowing, fieldBegin, fieldEnd)},
      {"flddirty", reports(fieldDirty)},
      {"fldedit", doNothing},
      {"fldinst", opens(flowing, instructionBegin, instructionEnd)},
      {"fldlock", reports(fieldLocked)},
      {"fldmuli", [](Reader& reader, int number) { reader.report(multiLineField, number != 0); }},
      {"fldrslt", onFieldResult},
      {"fldwidth", reportsSigned(fieldWidth)},
      {"fmodern", setsFamily(modernFamily)},
      {"fnil", setsFamily(unknownFamily)},
      {"fonttbl", onFontTable},
      {"footer", opensPane(footerBegin, footerEnd)},
      {"footerf", opensPane(firstFooterBegin, firstFooterEnd)},
      {"footerl", opensPane(leftFooterBegin, leftFooterEnd)},
      {"footerr", opensPane(rightFooterBegin, rightFooterEnd)},
      {"footery", reportsUnsigned(footerDistance)},
      {"footnote", onFootnote},
      {"fprq", doNothing},
      {"formfield", onFormField},
      {"froman", setsFamily(romanFamily)},
      {"fs", orInStyle(setsChars(&CharState::size), setsStyle(&StyleEntry::size))},
      {"fscript", setsFamily(scriptFamily)},
      {"fswiss", setsFamily(swissFamily)},
      {"ftech", setsFamily(technicalFamily)},
      {"green", [](Reader& reader, int number) { reader.green = number; }},
      {"gutter", doNothing},
      {"header", opensPane(headerBegin, headerEnd)},
      {"headerf", opensPane(firstHeaderBegin, firstHeaderEnd)},
      {"headerl", opensPane(leftHeaderBegin, leftHeaderEnd)},
      {"headerr", opensPane(rightHeaderBegin, rightHeaderEnd)},
      {"headery", reportsUnsigned(headerDistance)},
      {"hich", setsCharSet(highCharSet)},
      {"hr", setsTime(&DateTime::hour)},
      {"i", switchesFlag(italicFlag)},
      {"info", opens(Destination::nowhere, infoBegin, infoEnd)},
      {"intbl", reports(inTable)},
      {"jpegblip", onEncodedPicture},
      {"keywords", collects(Destination::infoText, keywords)},
      {"landscape", [](Reader& reader, int) { reader.report(landscape, 0); }},
      {"lang", orInStyle(reports(language), setsStyle(&StyleEntry::language))},
      {"li", orInStyle(reportsSigned(leftIndent), setsStyle(&StyleEntry::left))},
      {"line", onLineBreak},
      {"listtext", opensNumberText()},
      {"loch", setsCharSet(lowCharSet)},
      {"mac", namesCodePage(macintoshCodePage)},
      {"margb", reportsSigned(bottomMargin)},
      {"margbsxn", reportsSigned(bottomMargin)},
      {"margl", reportsSigned(leftMargin)},
      {"marglsxn", reportsSigned(leftMargin)},
      {"margr", reportsSigned(rightMargin)},
      {"margrsxn", reportsSigned(rightMargin)},
      {"margt", reportsSigned(topMargin)},
      {"margtsxn", reportsSigned(topMargin)},
      {"min", setsTime(&DateTime::minute)},
      {"mo", setsTime(&DateTime::month)},
      {"mvf", onDeleted},
      {"nestcell", reports(cellEnd)},
      {"nestrow", reports(rowEnd)},
      {"nesttableprops", takeOptionalGroup},
      {"nextfile", doNothing},
      {"nonesttables", [](Reader& reader, int) { reader.skipGroup(); }},
      {"nonshppict", onOlderPicture},
      {"nosupersub", [](Reader& reader, int) { reader.group.chars.raise = reader.group.chars.lower = 0; }},
      {"ogutter", doNothing},
      {"operator", collects(Destination::infoText, operatorName)},
      {"page", reportsOrAligns(pageBreak, styleLeft)},
      {"pagebb", reportsOrAligns(pageBreakBefore, styleLeft)},
      {"paperh", reportsUnsigned(paperHeight)},
      {"paperw", reportsUnsigned(paperWidth)},
      {"par", [](Reader& reader, int) { reportInFormat(reader, paragraphEnd); }},
      {"pard", onParagraphDefaults},
      {"pc", namesCodePage(437)},
      {"pca", namesCodePage(850)},
      {"pghsxn", reportsUnsigned(paperHeight)},
      {"pgnstart", reportsUnsigned(firstPageNumber)},
      {"pgwsxn", reportsUnsigned(paperWidth)},
      {"piccropb", setsPicture(&PictureData::crop, &Rect::bottom)},
      {"piccropl", setsPicture(&PictureData::crop, &Rect::left)},
      {"piccropr", setsPicture(&PictureData::crop, &Rect::right)},
      {"piccropt", setsPicture(&PictureData::crop, &Rect::top)},
      {"pich", setsPicture(&PictureData::size, &Size::cy)},
      {"pichGoal", setsPicture(&PictureData::goal, &Size::cy)},
      {"pichgoal", setsPicture(&PictureData::goal, &Size::cy)},
      {"picscalex", setsPicture(&PictureData::scale, &Size::cx)},
      {"picscaley", setsPicture(&PictureData::scale, &Size::cy)},
      {"pict", onPicture},
      {"picw", setsPicture(&PictureData::size, &Size::cx)},
      {"picwGoal", setsPicture(&PictureData::goal, &Size::cx)},
      {"picwgoal", setsPicture(&PictureData::goal, &Size::cx)},
      {"pindtabqc", onTab},  // These six are tabs that need no stop, but align with the middle or an edge of the text area.
      {"pindtabql", onTab},
      {"pindtabqr", onTab},
      {"plain", onPlain},
      {"pmartabqc", onTab},
      {"pmartabql", onTab},
      {"pmartabqr", onTab},
      {"pngblip", onEncodedPicture},
      {"pntext", opensNumberText()},
      {"printim", collects(Destination::nowhere, printed)},
      {"qc", reportsOrAligns(alignCentered, styleCentered)},
      {"qj", reportsOrAligns(alignJustified, styleJustified)},
      {"ql", reportsOrAligns(alignLeft, styleLeft)},
      {"qr", reportsOrAligns(alignRight, styleRight)},
      {"red", [](Reader& reader, int number) { reader.red = number; }},
      {"revtim", collects(Destination::nowhere, saved)},
      {"ri", onRightIndent},
      {"row", reports(rowEnd)},
      {"rtf", doNothing},
      {"s", setsStyle(&StyleEntry::number)},
      {"sbkcol", continuesPage},
      {"sbknone", continuesPage},
      {"sbasedon", setsStyle(&StyleEntry::basedOn)},
      {"scaps", switchesFlag(smallCapsFlag)},
      {"sec", setsTime(&DateTime::second)},
      {"sect", onSectionEnd},
      {"shp", onShape},
      {"shpbottom", setsShape(&Rect::bottom)},
      {"shpbxpage", [](Reader& reader, int) { reader.shape.isOnSheet = true; }},
      {"shpinst", onShapeProperties},
      {"shpleft", setsShape(&Rect::left)},
      {"shppict", takeOptionalGroup},
      {"shpright", setsShape(&Rect::right)},
      {"shprslt", onOlderPicture},
      {"shptop", setsShape(&Rect::top)},
      {"shpwr", [](Reader& reader, int number) { reader.shape.wrapping = number; }},
      {"shptxt", onShapeText},
      {"sl", reportsSigned(lineSpacing)},
      {"sn", onShapePropertyName},
      {"snext", setsStyle(&StyleEntry::next)},
      {"strike", switchesFlag(strikeFlag)},
      {"striked", switchesFlag(strikeFlag)},
      {"stylesheet", opens(Destination::styleSheet, styleSheetBegin, styleSheetEnd)},
      {"sub", shiftsBySize(&CharState::lower)},
      {"subject", collects(Destination::infoText, subject)},
      {"super", shiftsBySize(&CharState::raise)},
      {"sv", onShapePropertyValue},
      {"tab", onTab},
      {"title", collects(Destination::infoText, title)},
      {"titlepg", [](Reader& reader, int) { reader.hasFirstPage = true; }},
      {"tqc", reports(centeredTab)},
      {"tqdec", reports(decimalTab)},
      {"tqr", reports(rightTab)},
      {"trgaph", reportsSigned(cellGap)},
      {"trleft", reportsSigned(rowLeft)},
      {"trowd", reports(rowBegin)},
      {"tx", reportsSigned(tabStop)},
      {"ul", switchesFlag(underlineFlag)},
      {"uld", switchesFlag(underlineFlag)},
      {"uldash", switchesFlag(underlineFlag)},
      {"uldb", switchesFlag(underlineFlag)},
      {"ulnone", [](Reader& reader, int) { reader.group.chars.flags &= ~underlineFlag; }},
      {"ulth", switchesFlag(underlineFlag)},
      {"ulw", switchesFlag(underlineFlag)},
      {"ulwave", switchesFlag(underlineFlag)},
      {"up", shiftsByNumber(&CharState::raise)},
      {"v", switchesFlag(hiddenFlag)},
      {"vern", onProgramVersion},
      {"version", reportsNumber<int>(revision)},
      {"wbitmap", [](Reader& reader, int) { reader.picture.kind = bitmap; }},
      {"wbmbitspixel", setsBitmap(&PictureGroup::bitsPerPixel)},
      {"wbmplanes", setsBitmap(&PictureGroup::planes)},
      {"wbmwidthbytes", setsBitmap(&PictureGroup::bytesPerRow)},
      {"wmetafile", [](Reader& reader, int) { reader.picture.kind = metafile; }},
      {"yr", setsTime(&DateTime::year)},
  };
}

const WordAction* findWord(std::string_view name) {
  static const auto words = makeWords();
  const auto found = words.find(name);
  return found == words.end() ? nullptr : &found->second;
}

}  // namespace

Ending read(std::string_view text, Medium medium, const Listener& listener) {
  if (medium == Medium::memory) text = text.substr(0, text.find('\0'));
  return Reader(text, medium, listener).run();
}

}  // namespace richtext::rtf
