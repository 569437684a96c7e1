// Parses dialog templates. The first line describes the dialog, and every further line describes one item:
//
//   dialog ["caption"] [noclose] [child] [hidden]
//     keyword [id] ["text"] [flag ...] [name=value ...]
//
// The tables below list the keywords and flags. The named values are w (width in characters), h (height in lines), limit (of an edit's
// text), label (the id of the label), class, style, and at=x,y,width,height (in dialog units).
// A "#" starts a comment, and two quotes inside a text stand for one.
#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/dialogdefinition.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr std::size_t spacesPerLevel = 2;
constexpr std::string_view tokenSeparators = " \t\r";

// For a keyword with a label position, the quoted text is the label. For the others it is the item's own text.
struct ItemKeyword {
  std::string_view name;
  std::string_view className;
  unsigned style;
  LabelPosition labelPosition = LabelPosition::none;
  DialogItemKind kind = DialogItemKind::control;
};

constexpr ItemKeyword itemKeywords[] = {
    {"row", "", 0, LabelPosition::none, DialogItemKind::row},
    {"column", "", 0, LabelPosition::none, DialogItemKind::column},
    {"group", "button", BS_GROUPBOX, LabelPosition::none, DialogItemKind::group},
    {"text", "static", SS_LEFT},
    {"value", "static", SS_LEFT | SS_NOPREFIX, LabelPosition::left},
    {"edit", "edit", WS_TABSTOP | dialogFieldStyle | ES_AUTOHSCROLL, LabelPosition::left},
    {"button", "button", WS_TABSTOP | BS_PUSHBUTTON},
    {"check", "button", WS_TABSTOP | BS_AUTOCHECKBOX},
    {"check3", "button", WS_TABSTOP | BS_AUTO3STATE},
    {"radio", "button", BS_AUTORADIOBUTTON},
    {"list", "listbox", WS_TABSTOP | dialogFieldStyle | WS_VSCROLL, LabelPosition::above},
    {"combo", "combobox", WS_TABSTOP | CBS_DROPDOWNLIST, LabelPosition::left},
    {"scroll", "scrollbar", WS_TABSTOP | SBS_HORZ, LabelPosition::left},
    {"control", "", WS_TABSTOP},
};

// A flag changes the style of an item. It is allowed after the given keyword only, or after any keyword if that is empty.
struct ItemFlag {
  std::string_view keyword;
  std::string_view name;
  unsigned addedStyle;
  unsigned removedStyle = 0;
};

constexpr ItemFlag itemFlags[] = {
    {"", "hidden", 0, WS_VISIBLE},
    {"", "disabled", WS_DISABLED},
    {"text", "center", SS_CENTER},
    {"text", "right", SS_RIGHT},
    {"text", "border", WS_BORDER},
    {"text", "frame", SS_BLACKFRAME},
    {"edit", "multiline", ES_MULTILINE | WS_VSCROLL, ES_AUTOHSCROLL},
    {"edit", "readonly", ES_READONLY},
    {"edit", "password", ES_PASSWORD},
    {"edit", "right", ES_RIGHT},
    {"edit", "center", ES_CENTER},
    {"button", "default", BS_DEFPUSHBUTTON},
    {"check", "manual", BS_CHECKBOX, BS_TYPEMASK},
    {"check3", "manual", BS_3STATE, BS_TYPEMASK},
    {"radio", "manual", BS_RADIOBUTTON, BS_TYPEMASK},
    {"list", "multi", LBS_MULTIPLESEL},
    {"list", "sort", LBS_SORT},
    {"list", "owner", LBS_OWNERDRAWFIXED},
    {"list", "columns", LBS_MULTICOLUMN | WS_HSCROLL, WS_VSCROLL},
    {"combo", "type", CBS_DROPDOWN, CBS_DROPDOWNLIST},
    {"combo", "sort", CBS_SORT},
    {"combo", "owner", CBS_OWNERDRAWFIXED},
    {"scroll", "vertical", SBS_VERT},
};

struct NumericAttribute {
  std::string_view name;
  int DialogItem::*member;
};

constexpr NumericAttribute numericAttributes[] = {
    {"limit", &DialogItem::textLimit},
    {"w", &DialogItem::widthInCharacters},
    {"h", &DialogItem::heightInLines},
    {"label", &DialogItem::labelId},
};

// Removes the text up to the first of the separators from `rest` and returns it. The separator is removed too.
std::string_view takeUntil(std::string_view& rest, std::string_view separators) {
  const std::string_view taken = rest.substr(0, rest.find_first_of(separators));
  rest.remove_prefix(std::min(taken.size() + 1, rest.size()));
  return taken;
}

class TemplateParser {
 public:
  explicit TemplateParser(std::string_view text) : remainingText_(text) {}

  DialogDefinition parse() {
    if (!readLine()) fail("no dialog");
    DialogDefinition definition = parseDialogLine();

    // These are the lists that the next item can be added to, one for each level of indentation.
    std::vector<std::vector<DialogItem>*> openLists{&definition.items};
    while (readLine()) {
      const std::size_t level = indentation_ / spacesPerLevel;
      if (indentation_ % spacesPerLevel != 0 || level == 0 || level > openLists.size()) fail("indentation does not fit");
      openLists.resize(level);

      DialogItem& item = openLists.back()->emplace_back(parseItemLine());
      if (item.kind != DialogItemKind::control) openLists.push_back(&item.children);
    }
    return definition;
  }

 private:
  struct Token {
    std::string text;
    bool isQuoted = false;
  };

  [[noreturn]] void fail(const std::string& reason) const {
    throw std::invalid_argument("Dialog template, line " + std::to_string(lineNumber_) + ": " + reason);
  }

  // Advances to the next line that has tokens. Returns false at the end of the text.
  bool readLine() {
    while (!remainingText_.empty()) {
      const std::string_view line = takeUntil(remainingText_, "\n");
      lineNumber_++;
      indentation_ = line.find_first_not_of(' ');
      tokens_ = tokenize(line);
      if (!tokens_.empty()) return true;
    }
    return false;
  }

  std::vector<Token> tokenize(std::string_view rest) const {
    std::vector<Token> tokens;
    while (true) {
      rest.remove_prefix(std::min(rest.find_first_not_of(tokenSeparators), rest.size()));
      if (rest.empty() || rest.front() == '#') return tokens;
      tokens.push_back(rest.front() == '"' ? takeQuotedText(rest) : Token{std::string(takeUntil(rest, tokenSeparators))});
    }
  }

  // `rest` starts at the opening quote. The text is removed from it, together with its quotes.
  Token takeQuotedText(std::string_view& rest) const {
    std::string text;
    for (std::size_t i = 1; i < rest.size(); i++) {
      if (rest.substr(i).starts_with("\"\"")) {
        i++;
      } else if (rest[i] == '"') {
        rest.remove_prefix(i + 1);
        return {.text = std::move(text), .isQuoted = true};
      }
      text += rest[i];
    }
    fail("a text has no end");
  }

  DialogDefinition parseDialogLine() const {
    if (tokens_.front().text != "dialog") fail("a dialog begins with \"dialog\"");

    DialogDefinition definition;
    for (const Token& token : std::span(tokens_).subspan(1)) {
      if (token.isQuoted) {
        definition.caption = token.text;
      } else if (token.text == "noclose") {
        definition.noClose = true;
      } else if (token.text == "child") {
        definition.isChild = true;
      } else if (token.text == "hidden") {
        definition.hidden = true;
      } else {
        fail("unknown word " + token.text);
      }
    }
    return definition;
  }

  DialogItem parseItemLine() {
    const ItemKeyword& keyword = findKeyword(tokens_.front().text);
    DialogItem item{.kind = keyword.kind,
                    .className = std::string(keyword.className),
                    .style = keyword.style | WS_VISIBLE,
                    .labelPosition = keyword.labelPosition};

    std::span<const Token> arguments = std::span(tokens_).subspan(1);
    if (!arguments.empty() && !arguments.front().isQuoted && std::isdigit(std::uint8_t(arguments.front().text.front()))) {
      item.id = parseNumber(arguments.front().text);
      arguments = arguments.subspan(1);
    }

    for (const Token& token : arguments) {
      if (token.isQuoted) {
        std::string& target = keyword.labelPosition == LabelPosition::none ? item.text : item.label;
        target = token.text;
      } else if (const std::size_t equals = token.text.find('='); equals != std::string::npos) {
        applyAttribute(item, token.text.substr(0, equals), token.text.substr(equals + 1));
      } else {
        applyFlag(item, keyword.name, token.text);
      }
    }

    if (item.kind == DialogItemKind::control && item.className.empty()) fail("the class is missing");
    assignKeyboardGroup(item, keyword.name);
    return item;
  }

  const ItemKeyword& findKeyword(const std::string& name) const {
    for (const ItemKeyword& keyword : itemKeywords) {
      if (keyword.name == name) return keyword;
    }
    fail("unknown word " + name);
  }

  void applyFlag(DialogItem& item, std::string_view keyword, const std::string& name) const {
    for (const ItemFlag& flag : itemFlags) {
      if (flag.name == name && (flag.keyword.empty() || flag.keyword == keyword)) {
        item.style = (item.style & ~flag.removedStyle) | flag.addedStyle;
        return;
      }
    }
    fail("unknown word " + name);
  }

  void applyAttribute(DialogItem& item, const std::string& name, const std::string& value) const {
    const auto numeric = std::ranges::find(numericAttributes, name, &NumericAttribute::name);
    if (numeric != std::end(numericAttributes)) {
      item.*numeric->member = parseNumber(value);
    } else if (name == "class") {
      item.className = value;
    } else if (name == "style") {
      item.style |= unsigned(parseNumber(value));
    } else if (name == "at") {
      item.fixedPosition = parsePosition(value);
    } else {
      fail("unknown word " + name);
    }
  }

  DialogUnitRect parsePosition(std::string_view text) const {
    const auto nextNumber = [&] { return parseNumber(takeUntil(text, ",")); };
    return {.x = nextNumber(), .y = nextNumber(), .width = nextNumber(), .height = nextNumber()};
  }

  // Accepts decimal numbers without a sign, and hexadecimal numbers after "0x".
  int parseNumber(std::string_view text) const {
    const bool isHexadecimal = text.starts_with("0x");
    const std::string_view digits = isHexadecimal ? text.substr(2) : text;
    const char* const end = digits.data() + digits.size();
    unsigned value = 0;
    const auto [parsedEnd, error] = std::from_chars(digits.data(), end, value, isHexadecimal ? 16 : 10);
    if (error != std::errc() || parsedEnd != end) fail("not a number: " + std::string(text));
    return int(value);
  }

  // Consecutive radio buttons form one group for the arrow keys, and so do consecutive push buttons. Any other item starts a new group.
  void assignKeyboardGroup(DialogItem& item, std::string_view keyword) {
    if (item.kind == DialogItemKind::row || item.kind == DialogItemKind::column) return;
    const bool continuesGroup = keyword == previousKeyword_ && (keyword == "radio" || keyword == "button");
    previousKeyword_ = keyword;
    if (continuesGroup) return;

    item.style |= WS_GROUP;
    if (keyword == "radio") item.style |= WS_TABSTOP;
  }

  std::string_view remainingText_;
  std::string_view previousKeyword_;

  // These describe the current line.
  int lineNumber_ = 0;
  std::size_t indentation_ = 0;
  std::vector<Token> tokens_;
};

std::string_view findDialogResource(const Library& library, int id) {
  const std::string_view text = library.findResource("dialog", std::to_string(id));
  if (text.empty()) throw std::invalid_argument("There is no dialog " + std::to_string(id) + ".");
  return text;
}

}  // namespace

DialogTemplate::DialogTemplate(std::string_view text) {
  const std::string encodedText = CodePage::active().fromUtf8(text);
  definition_ = std::make_shared<DialogDefinition>(TemplateParser(encodedText).parse());
}

DialogTemplate::DialogTemplate(const Library& library, int id) : DialogTemplate(findDialogResource(library, id)) {}

const std::string& DialogTemplate::caption() const { return definition_->caption; }

}  // namespace platform
