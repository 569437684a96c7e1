// Reads what a dialog consists of from its text.
#include <charconv>
#include <stdexcept>

#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/dialogitems.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

constexpr unsigned field = roomyStyle | WS_TABSTOP;

struct Kind {
  std::string_view word, className;
  unsigned style;
  Label labelled = Label::none;
  Arranged arranged = Arranged::control;
};
constexpr Kind kinds[] = {
    {"row", "", 0, Label::none, Arranged::row},
    {"column", "", 0, Label::none, Arranged::column},
    {"group", "button", BS_GROUPBOX, Label::none, Arranged::group},
    {"text", "static", SS_LEFT},
    {"edit", "edit", field | ES_AUTOHSCROLL, Label::left},
    {"button", "button", WS_TABSTOP | BS_PUSHBUTTON},
    {"check", "button", WS_TABSTOP | BS_AUTOCHECKBOX},
    {"check3", "button", WS_TABSTOP | BS_AUTO3STATE},
    {"radio", "button", BS_AUTORADIOBUTTON},
    {"list", "listbox", field | WS_VSCROLL, Label::above},
    {"scroll", "scrollbar", WS_TABSTOP | SBS_HORZ, Label::left},
    {"control", "", WS_TABSTOP},
};

struct Option {
  std::string_view kind, word;  // no kind: any
  unsigned set, clear = 0;
};
constexpr Option options[] = {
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
    {"check", "manual", BS_CHECKBOX, 0xF},
    {"check3", "manual", BS_3STATE, 0xF},
    {"radio", "manual", BS_RADIOBUTTON, 0xF},
    {"list", "multi", LBS_MULTIPLESEL},
    {"list", "sort", LBS_SORT},
    {"list", "columns", LBS_MULTICOLUMN | WS_HSCROLL, WS_VSCROLL},
    {"scroll", "vertical", SBS_VERT},
};

struct Word {
  std::string text;
  bool quoted = false;
};

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}

  DialogItems read() {
    std::vector<std::vector<DialogItem>*> open{&dialog_.items};  // by indentation
    while (nextLine()) {
      if (words_.empty()) continue;
      if (!begun_) {
        readDialog();
        continue;
      }
      if (indentation_ % 2 || indentation_ < 2 || indentation_ / 2 > open.size()) fail("indentation does not fit");
      open.resize(indentation_ / 2);
      open.back()->push_back(readItem());
      if (DialogItem& item = open.back()->back(); item.arranged != Arranged::control) open.push_back(&item.inside);
    }
    if (!begun_) fail("no dialog");
    return std::move(dialog_);
  }

 private:
  [[noreturn]] void fail(const std::string& reason) const {
    throw std::invalid_argument("Dialog template, line " + std::to_string(line_) + ": " + reason);
  }

  bool nextLine() {
    if (text_.empty()) return false;
    line_++;
    const std::size_t end = text_.find('\n');
    std::string_view rest = text_.substr(0, end);
    text_ = end == std::string_view::npos ? std::string_view() : text_.substr(end + 1);
    words_.clear();
    indentation_ = std::min(rest.find_first_not_of(' '), rest.size());
    while (true) {
      rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r"), rest.size()));
      if (rest.empty() || rest[0] == '#') return true;
      words_.push_back(rest[0] == '"' ? quoted(rest) : plain(rest));
    }
  }

  Word quoted(std::string_view& rest) const {
    Word word{{}, true};
    for (std::size_t at = 1; at < rest.size(); at++) {
      if (rest[at] == '"' && rest.substr(at + 1, 1) != "\"") {
        rest.remove_prefix(at + 1);
        return word;
      }
      if (rest[at] == '"') at++;
      word.text += rest[at];
    }
    fail("a text has no end");
  }

  static Word plain(std::string_view& rest) {
    const std::size_t end = std::min(rest.find_first_of(" \t\r"), rest.size());
    const Word word{std::string(rest.substr(0, end))};
    rest.remove_prefix(end);
    return word;
  }

  void readDialog() {
    if (words_[0].text != "dialog") fail("a dialog begins with \"dialog\"");
    begun_ = true;
    for (std::size_t at = 1; at < words_.size(); at++) {
      const Word& word = words_[at];
      if (word.quoted) {
        dialog_.caption = word.text;
      } else if (word.text == "noclose") {
        dialog_.noClose = true;
      } else if (word.text == "child") {
        dialog_.child = true;
      } else if (word.text == "hidden") {
        dialog_.hidden = true;
      } else {
        fail("unknown word " + word.text);
      }
    }
  }

  DialogItem readItem() {
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&](const Kind& kind) { return kind.word == words_[0].text; });
    if (kind == std::end(kinds)) fail("unknown word " + words_[0].text);
    DialogItem item{.arranged = kind->arranged,
                    .className = std::string(kind->className),
                    .style = kind->style | WS_VISIBLE,
                    .labelled = kind->labelled};
    std::size_t at = 1;
    if (at < words_.size() && !words_[at].quoted && isdigit(std::uint8_t(words_[at].text[0]))) item.id = number(words_[at++].text);
    for (; at < words_.size(); at++) {
      const Word& word = words_[at];
      if (word.quoted) {
        (kind->labelled == Label::none ? item.text : item.label) = word.text;
      } else if (const std::size_t sign = word.text.find('='); sign != std::string::npos) {
        readValue(item, word.text.substr(0, sign), word.text.substr(sign + 1));
      } else {
        readOption(item, kind->word, word.text);
      }
    }
    if (item.arranged == Arranged::control && item.className.empty()) fail("the class is missing");
    joinGroup(item, kind->word);
    return item;
  }

  void readOption(DialogItem& item, std::string_view kind, const std::string& word) const {
    for (const Option& option : options) {
      if (option.word != word || (!option.kind.empty() && option.kind != kind)) continue;
      item.style = (item.style & ~option.clear) | option.set;
      return;
    }
    fail("unknown word " + word);
  }

  void readValue(DialogItem& item, const std::string& name, const std::string& value) const {
    const std::pair<std::string_view, int*> numbers[] = {
        {"limit", &item.limit}, {"w", &item.characters}, {"h", &item.lines}, {"label", &item.labelId}};
    for (const auto& [of, into] : numbers) {
      if (name == of) {
        *into = number(value);
        return;
      }
    }
    if (name == "class") {
      item.className = value;
    } else if (name == "style") {
      item.style |= unsigned(number(value));
    } else if (name == "at") {
      item.at = readPlace(value);
    } else {
      fail("unknown word " + name);
    }
  }

  Rect readPlace(std::string_view value) const {
    int sides[4] = {};
    for (int& side : sides) {
      const std::size_t end = std::min(value.find(','), value.size());
      side = number(value.substr(0, end));
      value.remove_prefix(std::min(end + 1, value.size()));
    }
    return {sides[0], sides[1], sides[2], sides[3]};
  }

  int number(std::string_view text) const {
    const bool hexadecimal = text.starts_with("0x");
    unsigned value = 0;
    const auto [end, error] = std::from_chars(text.data() + (hexadecimal ? 2 : 0), text.data() + text.size(), value, hexadecimal ? 16 : 10);
    if (error != std::errc() || end != text.data() + text.size()) fail("not a number: " + std::string(text));
    return int(value);
  }

  // Arrows move among radio buttons, and among buttons, that follow each other.
  void joinGroup(DialogItem& item, std::string_view kind) {
    if (item.arranged == Arranged::row || item.arranged == Arranged::column) return;
    const bool joined = kind == lastKind_ && (kind == "radio" || kind == "button");
    lastKind_ = kind;
    if (!joined) item.style |= WS_GROUP;
    if (!joined && kind == "radio") item.style |= WS_TABSTOP;
  }

  std::string_view text_;
  int line_ = 0;
  std::size_t indentation_ = 0;
  std::vector<Word> words_;
  bool begun_ = false;
  std::string_view lastKind_;
  DialogItems dialog_;
};

std::string_view resource(const Library& library, int id) {
  const std::string_view text = library.findResource("dialog", std::to_string(id));
  if (text.empty()) throw std::invalid_argument("There is no dialog " + std::to_string(id) + ".");
  return text;
}

}  // namespace

DialogTemplate::DialogTemplate(std::string_view text)
    : items_(std::make_shared<DialogItems>(Reader(CodePage::active().fromUtf8(text)).read())) {}
DialogTemplate::DialogTemplate(const Library& library, int id) : DialogTemplate(resource(library, id)) {}
DialogTemplate::DialogTemplate(DialogItems items) : items_(std::make_shared<DialogItems>(std::move(items))) {}

}  // namespace platform
