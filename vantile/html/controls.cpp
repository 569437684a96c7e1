#include "vantile/html/controls.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/text.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/formatting.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/record/buttonaction.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"

namespace vn::html {

namespace {

// What a page makes of a button's action. The default stands for the actions that no page can offer.
struct PageAction {
  ButtonAction action{};

  // The name that the page posts; empty if a page cannot offer the action, or if a click is left to the application.
  std::string_view name{};

  enum Availability { never, always, withInputControls };
  Availability availability = never;
};

PageAction pageActionOf(const VnButton& button, Evaluation& evaluation) {
  using enum PageAction::Availability;
  constexpr PageAction actions[] = {
      {ButtonAction::none, "", always},
      {ButtonAction::retrieveYielding, "Retrieve", always},
      {ButtonAction::retrieve, "Retrieve", always},
      {ButtonAction::nextPage, "PageNext", always},
      {ButtonAction::priorPage, "PagePrior", always},
      {ButtonAction::firstPage, "PageFirst", always},
      {ButtonAction::lastPage, "PageLast", always},
      {ButtonAction::deleteRow, "DeleteRow", withInputControls},
      {ButtonAction::appendRow, "AppendRow", withInputControls},
      {ButtonAction::insertRow, "InsertRow", withInputControls},
      {ButtonAction::update, "Update", withInputControls},
  };
  const auto* const found = std::ranges::find(actions, buttonActionOf(evalInt(button.action, evaluation)), &PageAction::action);
  return found != std::end(actions) ? *found : PageAction{};
}

// A click must not run a script that somebody has stored in a row.
bool isSafeLink(std::string_view address) {
  constexpr std::string_view safeSchemes[] = {"http", "https", "mailto", "ftp"};
  const std::size_t end = address.find_first_of(":/?#");
  const bool hasScheme = end != address.npos && address[end] == ':';
  return !hasScheme || std::ranges::any_of(safeSchemes, [&](std::string_view scheme) {
    return vm::equalsIgnoringAsciiCase(address.substr(0, end), scheme);
  });
}

bool canShow(const PageWriter& page, const VnObject& object, Evaluation& evaluation) {
  switch (object.type) {
    case VnObjectType::bitmap:
    case VnObjectType::compute:
    case VnObjectType::text:
      return true;
    case VnObjectType::column:
      return page.currentRow >= 0;
    case VnObjectType::button: {
      const PageAction::Availability availability = pageActionOf(static_cast<const VnButton&>(object), evaluation).availability;
      return availability == PageAction::always || (availability == PageAction::withInputControls && page.settings.isInputForm);
    }
    default:
      return false;
  }
}

// Appends "name=value" for each argument. `isFirst` says that no argument precedes them in the address.
void appendLinkArguments(std::string& address, const VnLinkArguments& arguments, Evaluation& evaluation, bool isFirst) {
  for (const VnLinkArgument& argument : arguments.values) {
    if (!isFirst) address += '&';
    isFirst = false;

    const Expression* const expression = argument.value->expression.get();
    const std::optional<std::string> value = expression ? textForPrograms(*expression, evaluation) : std::nullopt;
    address += argument.name + "=";
    appendUrl(address, value.value_or("NULL"));
  }
}

// Appends the arguments, and returns whether another one would be the first.
bool appendQuery(std::string& address, const VnLinkArguments& arguments, Evaluation& evaluation) {
  const bool isFirst = address.find('?') == std::string::npos;
  if (isFirst) address += '?';
  appendLinkArguments(address, arguments, evaluation, isFirst);
  return isFirst && arguments.values.empty();
}

// Appends a string literal of the script to an attribute.
void appendHandlerString(std::string& attribute, std::string_view text) {
  std::string literal = scriptString(text);
  for (std::size_t at = 0; (at = literal.find('\'', at)) != std::string::npos; at += 2) literal.insert(at, 1, '\\');
  attribute += "'";
  appendAttribute(attribute, literal);
  attribute += "'";
}

struct Choice {
  std::string display;
  std::string value;
};

struct Choices {
  std::vector<Choice> all;

  // The index of the choice that the item has, or a negative number.
  long selected = -1;
};

Choices codeTableChoices(const VnColumnObject& column, Evaluation& evaluation) {
  Choices choices;
  const CodeTable* codes = codeTableAt(evaluation.vantile(), column.column.value, evaluation.row());
  for (int index = 0; codes && index < codes->count(); index++) choices.all.push_back({codes->displayOf(index), codes->valueOf(index)});
  choices.selected = codeOfItem(column, evaluation).value_or(-1);
  return choices;
}

// `nullChoice` is the value of a row of the list that stands for null.
Choices lookupChoices(const VnColumnObject& column, const Evaluation& evaluation, std::string_view nullChoice) {
  Choices choices;
  const Lookup* lookup = lookupOf(column);
  if (!lookup) return choices;

  const long count = viewOf(lookup->list).rowCount();
  for (long row = 0; row < count; row++) {
    const bool isNull = lookup->data.value(row).isNull();
    choices.all.push_back({lookup->display.text(row), isNull ? std::string(nullChoice) : lookup->data.text(row)});
  }

  const std::size_t index = std::size_t(column.column.value);
  const Cell* cells = evaluation.rows().cells(evaluation.row());
  if (cells)
    choices.selected = lookup->data.rowOfValue(cells[index], evaluation.vantile().table->columns[index - 1].type.type).value_or(-1);
  return choices;
}

// What a column with a text input needs to know of its edit style.
struct TextInputOptions {
  int limit = 0;
  bool isPassword = false;
  bool wraps = true;
  bool selectsText = false;
  bool isMultiLine = false;
};

TextInputOptions textInputOptions(const VnEditStyle& style, const Element& element) {
  if (std::holds_alternative<VnEditMask>(style)) return {.selectsText = true};
  if (const auto* list = std::get_if<VnDropDownList>(&style)) return {.limit = list->limit, .isMultiLine = element.isMultiLine};

  const auto* edit = std::get_if<VnEdit>(&style);
  if (!edit) return {};
  return {.limit = edit->limit,
          .isPassword = edit->password,
          .wraps = !edit->autoHScroll,
          .selectsText = edit->autoSelect,
          .isMultiLine = element.isMultiLine};
}

// Returns whether the object is a check box or radio buttons on the current row.
bool hasMarksOn(const PageWriter& page, const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  if (!column) return false;
  const VnEditStyle& style = editStyleOf(page.settings, page.vantile, *column, page.currentRow);
  return std::holds_alternative<VnCheckBox>(style) || std::holds_alternative<VnRadioButtons>(style);
}

// Writes one object on one row.
class ObjectWriter {
 public:
  ObjectWriter(PageWriter& page, const VnObject& object, const Element& element, Evaluation& evaluation, bool wrapsElements)
      : page_(page), markup_(page.markup), object_(object), element_(element), evaluation_(evaluation), wrapsElements_(wrapsElements) {}

  void write();

 private:
  // The client object receives the events of the controls, and posts their values.
  bool hasClientObject() const { return page_.settings.isInteractive && page_.settings.hasScript; }
  bool isForMozilla() const { return page_.settings.browser == Browser::mozilla; }

  std::string events(std::string_view section, ScriptArguments arguments = {}) const;
  std::string appendedHtml() const;
  std::string controlHtml() const { return hasClientObject() ? appendedHtml() : ""; }

  // Returns the address with its arguments, or nullopt if the object has no link or only one that is not safe.
  std::optional<std::string> linkAddress() const;

  void writeColumn(const VnColumnObject& column);
  void writeCompute(const VnCompute& compute);
  void writeText(std::string_view text);
  void writePicture();

  // Netscape Navigator needs a layer and a form for each control in a layout of layers. `write` writes the control.
  template <class Write>
  void writeControl(Write write);

  // The value of a list's option for the item itself.
  std::string ownChoice(const VnColumnObject& column) const {
    const int number = column.column.value;
    const Cell* const cells = evaluation_.rows().cells(evaluation_.row());
    return cells && !cells[number].isNull() ? rawText(cells[number], itemTypeOf(page_.vantile, number).type) : std::string(nullValueText);
  }

  // The width of a text input in characters. A part of a number or a date would read as another one.
  int inputSize() const {
    const int size = element_.charWidth ? element_.width.value_or(0) / element_.charWidth : 0;
    return element_.mustBeWhole ? std::max(size, int(element_.text.size())) : size;
  }
  void writeTextInput(const VnColumnObject& column);
  void writeList(const VnColumnObject& column, Choices choices);
  void writeCheckBox(const VnColumnObject& column, const VnCheckBox& style);
  void writeRadioButtons(const VnColumnObject& column, const VnRadioButtons& style);

  void writeButton(const VnButton& button);
  void writeScriptedButton(const VnButton& button, const std::string& label);
  void writeActionLink(std::string_view action, std::string_view label);

  PageWriter& page_;
  Markup& markup_;
  const VnObject& object_;
  const Element& element_;
  Evaluation& evaluation_;
  const bool wrapsElements_;
};

std::string ObjectWriter::events(std::string_view section, ScriptArguments arguments) const {
  std::string events;
  if (!hasClientObject()) return events;

  const std::string name = objectName(object_);
  arguments.row = page_.currentRow;
  arguments.name = name;
  page_.sections.expand(events, section, arguments);
  return events;
}

// The attributes that the definition adds to the tag.
std::string ObjectWriter::appendedHtml() const {
  if (!page_.settings.hasScript) return {};
  const std::string_view html = evalText(htmlOf(object_).appendedHtml, evaluation_);
  return html.empty() || html.starts_with(' ') ? std::string(html) : " " + std::string(html);
}

std::optional<std::string> ObjectWriter::linkAddress() const {
  const VnHtml& html = htmlOf(object_);
  std::string address(evalText(html.link, evaluation_));
  if (!html.link || (html.link->expression && !isSafeLink(address))) return std::nullopt;
  if (!address.empty() && !html.linkArguments.values.empty()) appendQuery(address, html.linkArguments, evaluation_);
  return address;
}

void ObjectWriter::write() {
  if (const auto* column = cast<VnColumnObject>(&object_)) return writeColumn(*column);
  if (const auto* compute = cast<VnCompute>(&object_)) return writeCompute(*compute);
  if (const auto* button = cast<VnButton>(&object_)) return writeButton(*button);
  if (object_.type == VnObjectType::bitmap) return writePicture();
  writeText(element_.text);
}

void ObjectWriter::writeText(std::string_view text) {
  const VnHtml& html = htmlOf(object_);
  const bool isLabel = object_.type == VnObjectType::text || object_.type == VnObjectType::button;
  if (wrapsElements_) markup_.beginSpan(events("TextEvents"), &element_, appendedHtml());

  const std::string address = linkAddress().value_or("");
  if (!address.empty()) markup_.beginLink(elementName(page_, object_), address, evalText(html.linkTarget, evaluation_));

  // Netscape Navigator joins the blanks in a layer. Texts of several lines need them to wrap, though, and so do the values of columns.
  const bool keepsBlanks = wrapsElements_ && isForMozilla() && object_.type != VnObjectType::column && !element_.isMultiLine;

  // Without a line, the border of an empty field would be a bar.
  if (text.empty() && wrapsElements_ && element_.look.border > 0)
    markup_.raw("&nbsp;");
  else if (evalBool(html.valueIsHtml, evaluation_))
    markup_.raw(text);
  else if (keepsBlanks)
    markup_.text(keepBlanks(isLabel ? labelText(text) : text));
  else if (isLabel)
    markup_.text(labelText(text));
  else
    markup_.text(text);

  if (!address.empty()) markup_.endLink();
  if (wrapsElements_) markup_.endSpan();
}

void ObjectWriter::writePicture() {
  if (element_.text.empty()) return;

  const VnHtml& html = htmlOf(object_);
  const std::optional<std::string> address = linkAddress();
  if (address) {
    const std::string attributes = events("AnchorEvents") + appendedHtml();
    markup_.beginLink(elementName(page_, object_), *address, evalText(html.linkTarget, evaluation_), attributes);
  }

  if (!isForMozilla()) {
    markup_.picture(element_.text, std::nullopt, std::nullopt, &element_);
  } else {
    const std::optional<int> height = element_.height ? std::optional(element_.pictureSize.cy) : std::nullopt;
    if (wrapsElements_) markup_.beginSpan({}, &element_);
    markup_.picture(element_.text, element_.pictureSize.cx, height, wrapsElements_ ? nullptr : &element_);
    if (wrapsElements_) markup_.endSpan();
  }
  if (address) markup_.endLink();
}

void ObjectWriter::writeColumn(const VnColumnObject& column) {
  if (column.bitmapName) return writePicture();
  const VnEditStyle& style = editStyleOf(page_.settings, page_.vantile, column, evaluation_.row());
  if (const auto* box = std::get_if<VnCheckBox>(&style)) return writeCheckBox(column, *box);
  if (const auto* buttons = std::get_if<VnRadioButtons>(&style)) return writeRadioButtons(column, *buttons);
  if (!hasOwnBorder(page_, column, element_)) return writeText(element_.text);

  if (std::holds_alternative<VnDropDownVantile>(style))
    return writeList(column, lookupChoices(column, evaluation_, hasClientObject() ? nullValueText : ""));
  if (std::holds_alternative<VnDropDownList>(style)) {
    Choices choices = codeTableChoices(column, evaluation_);
    if (!choices.all.empty()) return writeList(column, std::move(choices));
  }
  writeTextInput(column);
}

void ObjectWriter::writeCompute(const VnCompute& compute) {
  const bool isPicture =
      compute.expression && compute.expression->expression && compute.expression->expression->type() == ResultType::bitmap;
  if (isPicture && !page_.vantile.showDefinition) return writePicture();
  if (!hasOwnBorder(page_, compute, element_)) return writeText(element_.text);

  // The client computes the field anew whenever the user changes a column that it depends on.
  Element readOnly = element_;
  readOnly.isReadOnly = true;
  const std::string name = elementName(page_, object_), handlers = events("ComputeEvents");
  // The field gives the focus back when it gets it, so Tab could never pass it.
  const std::string appended = " TABINDEX=-1" + controlHtml();
  writeControl([&] {
    markup_.textInput({.name = name, .value = element_.text, .size = inputSize(), .events = handlers, .attributes = appended}, readOnly);
  });
}

template <class Write>
void ObjectWriter::writeControl(Write write) {
  // Without a client object, and on an embedded page, all controls must lie in the form that is posted.
  const bool needsForm = wrapsElements_ && isForMozilla() && page_.settings.isInteractive && !page_.settings.isEmbedded;
  const bool needsSpan = wrapsElements_ && (hasMarksOn(page_, object_) || isForMozilla());
  if (needsSpan) {
    Element place = element_;
    if (hasOwnBorder(page_, object_, element_)) place.look.border = -1;
    markup_.beginSpan({}, &place);
  }
  // Today's browsers would leave space below each form, which shows the background of the layer.
  if (needsForm) markup_.beginForm(page_.formName, "", "", " STYLE=\"margin:0\"");

  write();

  if (needsForm) markup_.endForm();
  if (needsForm && hasClientObject()) {
    std::string script;
    page_.sections.expand(script, "NSLayerFormCtrl", {.numbers = {-1, -1, -1, -1, page_.layerFormCount++}});
    markup_.beginScript();
    markup_.raw(script);
    markup_.endScript();
  }
  if (needsSpan) markup_.endSpan();
}

void ObjectWriter::writeTextInput(const VnColumnObject& column) {
  const TextInputOptions options = textInputOptions(editStyleOf(page_.settings, page_.vantile, column, evaluation_.row()), element_);
  const std::string name = elementName(page_, object_), appended = controlHtml();
  const std::string handlers = events("InputEvents", {.column = column.column.value, .selectsText = options.selectsText});

  // The text of a password is a row of asterisks.
  const std::string_view value = options.isPassword ? itemText(column, evaluation_).text : element_.text;

  // Only a text has several lines. A criterion can be longer than the values for which it searches, and the browser must not cut off a part
  // of a number or a date.
  const bool isText = itemTypeOf(page_.vantile, column.column.value).type == VnValueType::character;
  const int maxLength = isText && !page_.settings.holdsCriteria ? options.limit : 0;
  const InputAttributes input{
      .name = name, .value = value, .size = inputSize(), .maxLength = maxLength, .events = handlers, .attributes = appended};

  // A text input would lose the line breaks of a text. A field for one line has no space for a scroll bar below it, so its text is wrapped.
  const bool hasLineBreak = value.find_first_of("\r\n") != value.npos;
  const bool wraps = options.wraps || !options.isMultiLine;
  writeControl([&] {
    if (options.isPassword)
      markup_.passwordInput(input, element_);
    else if (isText && (options.isMultiLine || hasLineBreak))
      markup_.textArea(input, element_, wraps);
    else
      markup_.textInput(input, element_);
  });
}

void ObjectWriter::writeList(const VnColumnObject& column, Choices choices) {
  // The list must offer the item's own value too. The client object needs it without its format.
  if (choices.selected < 0) {
    choices.selected = std::ssize(choices.all);
    choices.all.push_back({std::string(element_.text), hasClientObject() ? ownChoice(column) : std::string(element_.text)});
  }

  writeControl([&] {
    markup_.beginSelect(elementName(page_, object_), events("InputEventsWithAcceptText", {.column = column.column.value}), element_,
                        controlHtml());
    for (long index = 0; index < std::ssize(choices.all); index++) {
      const Choice& choice = choices.all[std::size_t(index)];
      markup_.option(choice.value, index == choices.selected);
      markup_.text(choice.display);
      markup_.newLine();
    }
    markup_.endSelect();
  });
}

void ObjectWriter::writeCheckBox(const VnColumnObject& column, const VnCheckBox& style) {
  const VnColumnType type = columnOf(page_.vantile, column)->type;
  const std::string on = typedText(style.on, type);
  std::string values;
  appendHandlerString(values, on);
  values += ", ";
  appendHandlerString(values, typedText(style.off, type));
  const std::string name = elementName(page_, object_), appended = controlHtml();
  const std::string handlers = events("InputEventsCheckbox", {.column = column.column.value, .s = values});

  // The client object keeps the value up to date. A form without one posts it only if the box is checked.
  const bool hasItemValue = !style.leftText && hasClientObject();
  const MarkAttributes mark{.name = name,
                            .value = hasItemValue ? element_.text : std::string_view(on),
                            .isChecked = itemHasValue(column, style.on, evaluation_),
                            .tabIndex = element_.tabIndex,
                            .isReadOnly = element_.isReadOnly || !page_.settings.isInputForm,
                            .events = handlers,
                            .attributes = appended};
  writeControl([&] {
    if (style.leftText) markup_.text(labelText(style.text));
    markup_.checkBox(mark);
    if (!style.leftText) markup_.text(labelText(style.text));
  });
}

void ObjectWriter::writeRadioButtons(const VnColumnObject& column, const VnRadioButtons& style) {
  const std::string name = elementName(page_, object_), appended = controlHtml();
  const std::string handlers = events("InputEventsRadio", {.column = column.column.value});
  const Choices choices = codeTableChoices(column, evaluation_);
  writeControl([&] {
    for (long index = 0; index < std::ssize(choices.all); index++) {
      if (index > 0 && index % std::max(style.columns, 1) == 0) {
        markup_.lineBreak();
        markup_.newLine();
      }

      const Choice& choice = choices.all[std::size_t(index)];
      if (style.leftText) markup_.text(labelText(choice.display));
      markup_.radioButton({.name = name,
                           .value = choice.value,
                           .isChecked = index == choices.selected,
                           .tabIndex = element_.tabIndex,
                           .isReadOnly = element_.isReadOnly || !page_.settings.isInputForm,
                           .events = handlers,
                           .attributes = appended});
      if (!style.leftText) markup_.text(labelText(choice.display));
    }
  });
}

void ObjectWriter::writeButton(const VnButton& button) {
  const std::string label = labelText(element_.text);
  const std::string_view action = pageActionOf(button, evaluation_).name;
  if (hasClientObject()) return writeScriptedButton(button, label);
  if (page_.settings.isInteractive) return action.empty() ? void() : writeActionLink(action, label);
  if (!page_.settings.isInputForm) return writeText(element_.text);
  writeControl([&] { markup_.submitButton(button.name, label, element_); });
}

void ObjectWriter::writeScriptedButton(const VnButton& button, const std::string& label) {
  const std::string_view action = pageActionOf(button, evaluation_).name;
  const bool hasStandardPicture = button.defaultPicture && !action.empty();
  const std::string picture = hasStandardPicture ? std::string(action) + ".gif" : std::string(evalText(button.fileName, evaluation_));
  const std::string name = elementName(page_, object_);
  const std::string handlers = events(picture.empty() ? "ButtonEvents" : "ImageButtonEvents", {.a = action});
  writeControl([&] {
    if (picture.empty())
      markup_.button(name, label, handlers, element_);
    else
      markup_.pictureButton(name, resourceAddress(page_.settings, picture), label, handlers, element_);
  });
}

// Without a script, a button is a link to the page itself, which carries the action.
void ObjectWriter::writeActionLink(std::string_view action, std::string_view label) {
  static const VnHtmlGen noOptions;
  const VnHtmlGen& options = page_.vantile.htmlGen ? *page_.vantile.htmlGen : noOptions;
  const std::string& prefix = page_.settings.objectName;

  std::string address(options.selfLink ? evalText(options.selfLink, evaluation_) : missingSelfLink);
  if (!appendQuery(address, options.selfLinkArguments, evaluation_)) address += '&';
  address += prefix + "_action=";
  appendUrl(address, action);
  address += "&" + prefix + "_context=";
  appendUrl(address, contextText(page_.vantile, page_.settings));

  markup_.beginLink(elementName(page_, object_), address);
  markup_.text(label);
  markup_.endLink();
}

}  // namespace

const VnHtml& htmlOf(const VnObject& object) {
  static const VnHtml none;
  if (const auto* column = cast<VnColumnObject>(&object)) return column->html;
  if (const auto* compute = cast<VnCompute>(&object)) return compute->html;
  if (const auto* text = cast<VnText>(&object)) return text->html;
  if (const auto* bitmap = cast<VnBitmap>(&object)) return bitmap->html;
  return none;
}

bool hasOwnBorder(const PageWriter& page, const VnObject& object, const Element& element) {
  if (!page.settings.isInputForm || hasMarksOn(page, object)) return false;
  if (const auto* column = cast<VnColumnObject>(&object)) return !column->bitmapName && !element.isReadOnly;
  return page.scriptedObjects.contains(&object);
}

void writeObject(PageWriter& page, const VnObject& object, const Element& element, Evaluation& evaluation, bool wrapsElements) {
  if (!canShow(page, object, evaluation) || evalInt(object.visible, evaluation, 1) == 0) return;
  ObjectWriter(page, object, element, evaluation, wrapsElements).write();
}

}  // namespace vn::html
