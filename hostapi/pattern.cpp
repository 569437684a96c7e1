#include "hostapi/pattern.h"

#include "mbcs/mbcs.h"

namespace vm {

std::optional<MatchPattern> MatchPattern::compile(std::string_view text) {
  std::size_t place = 0;
  const auto next = [&]() -> unsigned {
    const unsigned character = mbcs::charAt(text, place);
    place += mbcs::charSize(text, place);
    return character;
  };
  const auto plain = [&]() -> std::optional<unsigned> {  // a character, perhaps behind "\"
    const unsigned character = next();
    if (character != '\\') return character;
    return place < text.size() ? std::optional(next()) : std::nullopt;
  };

  MatchPattern pattern;
  if (text.starts_with('^')) {
    pattern.fromStart_ = true;
    place++;
  }
  bool repeatable = false;
  while (place < text.size()) {
    const char c = text[place];
    if (c == '$' && place + 1 == text.size()) {
      pattern.toEnd_ = true;
      break;
    }
    if (c == '*' || c == '+' || c == '?') {
      if (!repeatable) return std::nullopt;
      pattern.items_.back().optional = c != '+';
      pattern.items_.back().repeated = c != '?';
      repeatable = false;
      place++;
      continue;
    }

    Item item;
    if (c == '.') {
      item.negated = true;  // all but nothing
      place++;
    } else if (c == '[') {
      place++;
      item.negated = text.substr(place).starts_with('^');
      if (item.negated) place++;
      while (place < text.size() && text[place] != ']') {
        const auto low = plain();
        auto high = low;
        if (text.substr(place).starts_with('-') && !text.substr(place).starts_with("-]")) {
          place++;
          if (place == text.size()) return std::nullopt;
          high = plain();
        }
        if (!low || !high || *low > *high) return std::nullopt;
        item.ranges.emplace_back(*low, *high);
      }
      if (place == text.size() || item.ranges.empty()) return std::nullopt;
      place++;
    } else {
      const auto character = plain();
      if (!character) return std::nullopt;
      item.ranges.emplace_back(*character, *character);
    }
    pattern.items_.push_back(std::move(item));
    repeatable = true;
  }
  return pattern;
}

bool MatchPattern::Item::takes(unsigned character) const {
  const auto holds = [character](const auto& range) { return character >= range.first && character <= range.second; };
  return std::any_of(ranges.begin(), ranges.end(), holds) != negated;
}

// True when the end of the pattern is reached, too.
bool MatchPattern::reach(States& states, std::size_t item) const {
  while (!states[item]) {
    states[item] = 1;
    if (item == items_.size()) return true;
    if (!items_[item].optional) return false;
    item++;
  }
  return false;
}

bool MatchPattern::matches(std::string_view text) const {
  States now(items_.size() + 1), then(items_.size() + 1);
  bool found = reach(now, 0);
  for (std::size_t place = 0; place < text.size() && !(found && !toEnd_); place += mbcs::charSize(text, place)) {
    const unsigned character = mbcs::charAt(text, place);
    std::fill(then.begin(), then.end(), 0);
    found = false;
    for (std::size_t i = 0; i < items_.size(); i++) {
      if (!now[i] || !items_[i].takes(character)) continue;
      found |= reach(then, i + 1);
      if (items_[i].repeated) then[i] = 1;
    }
    if (!fromStart_) found |= reach(then, 0);
    now.swap(then);
  }
  return found;
}

}  // namespace vm
