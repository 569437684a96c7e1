#include "vantile/html/escape.h"

#include <optional>
#include <utility>

#include "mbcs/mbcs.h"

namespace vn::html {

namespace {

constexpr std::string_view ampersandEntity = "&amp;";
constexpr std::string_view blankEntity = "&nbsp;";

bool isAsciiAlnum(char character) {
  return (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z');
}

// Copies the text, but asks `replace(rest)` at each ASCII character, with which `rest` begins, what to write in its place. The function
// returns nullopt to keep the character. It is not asked about digits and ordinary letters, which no notation changes.
// "?" replaces the first half of a character that lacks the other. A browser would join it to the backslash that escapes what follows.
template <class Replace>
void appendReplacing(std::string& out, std::string_view text, Replace replace) {
  std::size_t copied = 0;
  for (std::size_t offset = 0; offset < text.size();) {
    if (isAsciiAlnum(text[offset])) {
      offset++;
      continue;
    }
    const bool isAscii = static_cast<unsigned char>(text[offset]) < 0x80;
    const std::size_t size = isAscii ? 1 : mbcs::charSize(text, offset);
    if (isAscii) {
      if (const std::optional<std::string_view> replacement = replace(text.substr(offset))) {
        out.append(text, copied, offset - copied).append(*replacement);
        copied = offset + 1;
      }
    } else if (mbcs::endsWithLoneLeadByte(text.substr(offset, size))) {
      out.append(text, copied, offset - copied) += '?';
      copied = offset + 1;
    }
    offset += size;
  }
  out.append(text, copied);
}

std::optional<std::string_view> escapeMarkup(char character) {
  switch (character) {
    case '"':
      return "&quot;";
    case '<':
      return "&lt;";
    case '>':
      return "&gt;";
    case '&':
      return ampersandEntity;
    case '\r':
      return "";
    default:
      return std::nullopt;
  }
}

// The entities that browsers replace even if no semicolon follows.
constexpr std::string_view entitiesWithoutSemicolon =
    " AElig AMP Aacute Acirc Agrave Aring Atilde Auml COPY Ccedil ETH Eacute Ecirc Egrave Euml GT Iacute Icirc Igrave Iuml LT Ntilde Oacute"
    " Ocirc Ograve Oslash Otilde Ouml QUOT REG THORN Uacute Ucirc Ugrave Uuml Yacute aacute acirc acute aelig agrave amp aring atilde auml"
    " brvbar ccedil cedil cent copy curren deg divide eacute ecirc egrave eth euml frac12 frac14 frac34 gt iacute icirc iexcl igrave iquest"
    " iuml laquo lt macr micro middot nbsp not ntilde oacute ocirc ograve ordf ordm oslash otilde ouml para plusmn pound quot raquo reg"
    " sect shy sup1 sup2 sup3 szlig thorn times uacute ucirc ugrave uml uuml yacute yen yuml ";

// Returns whether a browser takes an ampersand in an attribute, and the text that follows it, for an entity.
bool readsAsEntity(std::string_view afterAmpersand) {
  std::size_t size = 0;
  while (size < afterAmpersand.size() && isAsciiAlnum(afterAmpersand[size])) size++;
  const std::string name(afterAmpersand.substr(0, size));
  const char next = size < afterAmpersand.size() ? afterAmpersand[size] : '\0';
  if (name.empty()) return next == '#';

  // An "=" marks an argument in an address, as in "?id=1&copy=2".
  return next == ';' || (next != '=' && entitiesWithoutSemicolon.find(" " + name + " ") != std::string_view::npos);
}

}  // namespace

void appendText(std::string& out, std::string_view text) {
  appendReplacing(out, text, [](std::string_view rest) -> std::optional<std::string_view> {
    if (rest.front() == '\n') return "<BR>";
    if (rest.front() == '&' && (rest.starts_with(ampersandEntity) || rest.starts_with(blankEntity))) return std::nullopt;
    return escapeMarkup(rest.front());
  });
}

void appendTextAreaContent(std::string& out, std::string_view text) {
  // Browsers drop a line end that directly follows the tag.
  if (text.starts_with('\n') || text.starts_with("\r\n")) out += "\r\n";
  appendReplacing(out, text, [](std::string_view rest) { return escapeMarkup(rest.front()); });
}

std::string labelText(std::string_view text) {
  std::string label;
  bool isSecondOfPair = false;
  appendReplacing(label, text, [&](std::string_view rest) -> std::optional<std::string_view> {
    if (std::exchange(isSecondOfPair, false)) return "";
    if (rest.starts_with("&&")) {
      isSecondOfPair = true;
      return ampersandEntity;
    }
    if (rest.starts_with('&') && !rest.starts_with(blankEntity)) return "";
    return std::nullopt;
  });
  return label;
}

void appendAttribute(std::string& out, std::string_view text) {
  appendReplacing(out, text, [](std::string_view rest) -> std::optional<std::string_view> {
    if (rest.front() == '"') return "&quot;";
    if (rest.front() == '&' && readsAsEntity(rest.substr(1))) return ampersandEntity;
    return std::nullopt;
  });
}

void appendLabelAttribute(std::string& out, std::string_view label) {
  appendReplacing(out, label, [](std::string_view rest) -> std::optional<std::string_view> {
    if (rest.front() == '"') return "&quot;";
    return std::nullopt;
  });
}

void appendScriptString(std::string& out, std::string_view text) {
  appendReplacing(out, text, [](std::string_view rest) -> std::optional<std::string_view> {
    switch (rest.front()) {
      case '\n':
        return "\\n";
      case '\r':
        return "\\r";
      case '"':
        return "\\\"";
      case '\\':
        return "\\\\";
      case '<':
        // "</SCRIPT>" would end the script, and "<!--" can make the browser ignore its end.
        if (rest.starts_with("</") || rest.starts_with("<!--")) return "<\\";
        return std::nullopt;
      default:
        return std::nullopt;
    }
  });
}

std::string scriptString(std::string_view text) {
  std::string escaped;
  appendScriptString(escaped, text);
  return escaped;
}

std::string scriptLiteral(std::string_view text) { return '"' + scriptString(text) + '"'; }

std::string scriptName(std::string_view name) {
  std::string allowed;
  for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
    const mbcs::Character character = mbcs::charAt(name, offset);
    const bool isAllowed = character < 0x80 || mbcs::isAlpha(character);
    const bool beginsWithDigit = mbcs::isDigit(character) && (allowed.empty() || allowed.back() == '.');
    if (!isAllowed || beginsWithDigit) allowed += '$';
    allowed += isAllowed ? std::string(name.substr(offset, mbcs::charSize(name, offset))) : std::to_string(character.code);
  }
  return allowed;
}

void appendContextString(std::string& out, std::string_view text) {
  constexpr std::string_view special = "\n\r\"'~";
  constexpr std::string_view replacements[] = {"~n", "~r", "~\"", "~'", "~~"};
  appendReplacing(out, text, [&](std::string_view rest) -> std::optional<std::string_view> {
    const std::size_t index = special.find(rest.front());
    if (index == special.npos) return std::nullopt;
    return replacements[index];
  });
}

void appendUrl(std::string& out, std::string_view text) {
  // The last three are not reserved, but browsers remove them from addresses.
  constexpr std::string_view reserved = " \"#%&+/:;<=>?@[\\]^`{|}~\t\r\n";
  constexpr char digits[] = "0123456789ABCDEF";

  char code[] = "%00";
  appendReplacing(out, text, [&](std::string_view rest) -> std::optional<std::string_view> {
    if (reserved.find(rest.front()) == std::string_view::npos) return std::nullopt;
    code[1] = digits[rest.front() >> 4];
    code[2] = digits[rest.front() & 15];
    return code;
  });
}

std::string onOneLine(std::string_view text) {
  std::string line;
  for (std::size_t index = 0; index < text.size(); index++) {
    const char c = text[index];
    const bool isLineBreak = c == '\r' || c == '\n';
    line += isLineBreak ? ' ' : c;

    const char otherHalf = c == '\r' ? '\n' : '\r';
    if (isLineBreak && index + 1 < text.size() && text[index + 1] == otherHalf) index++;
  }
  return line;
}

std::string keepBlanks(std::string_view text) {
  std::string kept;
  appendReplacing(kept, text, [](std::string_view rest) -> std::optional<std::string_view> {
    if (rest.front() == ' ') return blankEntity;
    return std::nullopt;
  });
  return kept;
}

}  // namespace vn::html
