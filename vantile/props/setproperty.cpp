#include "hostapi/text.h"
#include "vantile/expr/parser.h"
#include "vantile/props/modification.h"
#include "vantile/props/props.h"
#include "vantile/syntax/member.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

using namespace vm;

namespace {

using Entry = PropertyTable::Entry;

// Whole expressions and pointers that are not there; a text without characters is one.
template <class T>
constexpr bool canBeTakenAway = std::is_same_v<T, std::string> || std::is_same_v<T, PointerAttr>;
template <AttrKind Kind>
constexpr bool canBeTakenAway<Attr<Kind>> = Kind >= AttrKind::number || Kind == AttrKind::pointer;

// An input method goes to the edit style that the column has; other keywords of a style choose it.
const Entry* inStyle(const Entry& property, const Record& record) {
  const auto* const column = static_cast<const VnColumnObject*>(&record);
  if (property.name == "edit.name") return std::holds_alternative<VnEdit>(column->style) ? &property : nullptr;
  if (!property.family || property.definition->name != "imemode" || property.holderIn(record)) return &property;
  for (const Entry& other : propertiesOf(VnObjectType::column).entries())
    if (other.family && other.definition->name == property.definition->name && other.holderIn(record)) return &other;
  return nullptr;
}

bool allRowsFit(const VnInstance& vantile) {  // into a detail band with several of them
  return std::ranges::all_of(vantile.columnObjects(), [&](const auto* column) { return column->rowInDetail <= vantile.rowsPerDetail; });
}

// Reads it as in a definition. An expression must compile now: nobody will try again.
bool read(VnInstance& vantile, const Entry& property, Record& record, const std::string& value) {
  const std::string source = isQuoted(property) ? quoteForStatement(value) : value;
  Tokenizer in(source);
  AttributePool values;
  SyntaxContext from{in, vantile, values, false};
  from.accept = [&] {
    return in.peek().kind == TokenKind::end && values.compilePending(*makeNameResolver(vantile)) != ParseOutcome::failed;
  };
  return parseProperty(from, property, &record);
}

bool store(VnInstance& vantile, const Entry& property, Record& record, const std::string& value) {
  return withMember(property, [&]<class T>(T Record::*member) {
    Record* const holder = property.holderIn(record, false);
    if (value.empty() && canBeTakenAway<T>) {
      if (property.options.is(options::required) && !std::is_same_v<T, std::string>) return false;
      if (holder) holder->*member = T{};
      return true;
    }
    if constexpr (std::is_base_of_v<VnAttr, T>)  // what is not given has this value already
      if (holder && !(holder->*member) && property.options.missing && property.options.missing == value) return true;
    const T before = holder ? holder->*member : T{};
    if (!read(vantile, property, record, value)) return false;
    T& now = property.holderIn(record, true)->*member;
    bool isSound = allRowsFit(vantile);
    if constexpr (std::is_same_v<T, int>)
      isSound &= now >= 0 || !hasAny(property.options.effects, Effects::bands);  // a band cannot be less than flat
    if (isSound) return true;
    now = before;
    return false;
  });
}

// A band owns its objects, and a column knows what shows it: an object that is to move is taken out and put back.
bool move(VnInstance& vantile, VnObject& object, const Entry& property, const std::string& value) {
  const auto changed = object.clone();
  if (!read(vantile, property, *changed, value)) return false;
  VnBand* const band = object.band;
  const auto place = std::ranges::find_if(band->objects, [&](const auto& other) { return other.get() == &object; }) - band->objects.begin();
  std::unique_ptr<VnObject> taken = vantile.removeObject(object);
  if (changed->band) {
    vantile.addObject(*changed->band, std::move(taken));
    return true;
  }
  if (auto* column = cast<VnColumnObject>(&object)) column->column = cast<VnColumnObject>(changed.get())->column;
  if (auto* blob = cast<VnTableBlob>(&object)) blob->column = cast<VnTableBlob>(changed.get())->column;
  vantile.addObject(*band, std::move(taken));
  std::rotate(band->objects.begin() + place, band->objects.end() - 1, band->objects.end());
  return true;
}

bool isPlace(const Entry& property) {
  return withMember(property, []<class T>(T Record::*) { return std::is_same_v<T, VnBand*> || std::is_same_v<T, VnColumnNumber>; });
}

bool setField(const ResolvedProperty& named, const std::string& value) {
  VnInstance& vantile = named.subject.vantile;
  const Entry* property = named.property;
  if (!named.record || property->options.is(options::fixed)) return false;
  if (property->options.is(options::inDocuments) && vantile.processing != richTextStyle) return false;
  if (property->options.is(options::ignored)) return true;
  VnObject* const object = named.record == named.subject.object ? named.subject.object : nullptr;
  if (object && isPlace(*property)) return move(vantile, *object, *property, value);
  auto* const column = cast<VnColumnObject>(object);
  if (column) property = inStyle(*property, *column);
  if (!property || !store(vantile, *property, *named.record, value)) return false;
  if (!column || !property->family) return true;
  if (auto* box = std::get_if<VnCheckBox>(&column->style); box && equalsIgnoringAsciiCase(property->definition->name, "other"))
    box->threeState = !value.empty();
  normalizeEditStyle(vantile, *column);
  return true;
}

}  // namespace

bool setProperty(Modification& changes, const ResolvedProperty& named, const std::string& value) {
  const RuntimeProperty* const running = named.running;
  const Effects touched = running ? running->touched : named.property->options.effects;
  const bool isDone = running ? running->set && running->set(named.subject, value) : setField(named, value);
  if (!isDone) return false;
  changes.touched = changes.touched | touched;
  if (running && !running->isDefinition) return true;
  changes.any = true;
  isModified(changes.vantile) = true;
  return true;
}

}  // namespace vn
