#include "vantile/html/markup.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

#include "platform/files/pagememory.h"
#include "vantile/html/escape.h"

namespace vn::html {

Markup::Markup(const VnInstance& vantile, const Settings& settings) : settings_(settings), styles_(vantile, settings) {}

void Markup::attribute(std::string_view prefix, std::string_view value) {
  raw(prefix);
  raw("\"");
  appendAttribute(text_, value);
  raw("\"");
}

void Markup::attribute(std::string_view prefix, long value) {
  raw(prefix);
  raw(std::to_string(value));
}

void Markup::labelAttribute(std::string_view prefix, std::string_view label) {
  raw(prefix);
  raw("\"");
  appendLabelAttribute(text_, label);
  raw("\"");
}

void Markup::style(const Element* element, Use use) {
  if (element) styles_.appendAttributes(text_, *element, use == Use::control);
}

// Netscape Navigator does not style its input controls.
void Markup::controlStyle(const Element& element) {
  if (settings_.browser != Browser::mozilla) style(&element, Use::control);
}

void Markup::raw(std::string_view markup) { text_ += markup; }

void Markup::newLine() { raw("\r\n"); }

void Markup::text(std::string_view text) { appendText(text_, text); }

void Markup::lineBreak() { raw("<BR>"); }

void Markup::beginTable(const TableAttributes& attributes, const Element* element) {
  raw("<TABLE");
  style(element, Use::display);
  if (attributes.noWrap) raw(" NOWRAP");
  if (attributes.cellSpacing != -1) attribute(" CELLSPACING=", attributes.cellSpacing);
  if (attributes.cellPadding != -1) attribute(" CELLPADDING=", attributes.cellPadding);

  const bool hasWidth = attributes.borderWidth != -1 && !(attributes.borderWidth == 0 && attributes.hasBorder);
  if (hasWidth)
    attribute(" BORDER=", attributes.borderWidth);
  else if (attributes.hasBorder)
    raw(" BORDER");
  if (attributes.width != -1) attribute(" WIDTH=", attributes.width);
  raw(">");
  newLine();
}

void Markup::endTable() {
  raw("</TABLE>");
  newLine();
}

void Markup::beginRow(const Element* element, std::string_view events) {
  raw("<TR");
  style(element, Use::display);
  raw(events);
  raw(">");
}

void Markup::endRow() { raw("</TR>"); }

void Markup::cell(std::string_view tag, std::string_view alignment, const CellAttributes& attributes, const Element* element) {
  raw(tag);
  style(element, Use::display);
  raw(alignment);
  if (attributes.columns > 1) attribute(" COLSPAN=", attributes.columns);
  if (attributes.rows > 1) attribute(" ROWSPAN=", attributes.rows);
  if (attributes.width > 0) attribute(" WIDTH=", attributes.width);
  raw(attributes.attributes);
  raw(">");
}

void Markup::beginCell(const CellAttributes& attributes, const Element* element) {
  constexpr std::string_view alignments[] = {"", " ALIGN=right", " ALIGN=center"};
  cell("<TD", element ? alignments[element->look.alignment] : "", attributes, element);
}

void Markup::endCell() { raw("</TD>"); }

// Browsers center a heading unless told otherwise.
void Markup::beginHeadingCell(const CellAttributes& attributes, const Element* element) {
  constexpr std::string_view alignments[] = {" ALIGN=left", " ALIGN=right", ""};
  cell("<TH", element ? alignments[element->look.alignment] : "", attributes, element);
}

void Markup::endHeadingCell() { raw("</TH>"); }

void Markup::beginSpan(std::string_view events, const Element* element, std::string_view attributes) {
  raw("<SPAN");
  style(element, Use::display);
  raw(events);
  raw(attributes);
  raw(">");
}

void Markup::endSpan() { raw("</SPAN>"); }

// Only Netscape Navigator itself knows this element and its color. To today's browsers it is one like any other.
void Markup::beginLayer(std::string_view backColor) {
  raw("<ILAYER");
  if (!backColor.empty()) {
    attribute(" BGCOLOR=", backColor);
    attribute(" STYLE=", "display:block;background-color:" + std::string(backColor));
  }
  raw(">");
  newLine();
}

void Markup::beginForm(std::string_view name, std::string_view method, std::string_view action, std::string_view attributes) {
  attribute("<FORM  NAME=", name);
  attribute(" METHOD=", method);
  attribute(" ACTION=", action);
  raw(attributes);
  raw(">");
  newLine();
}

void Markup::endForm() {
  raw("</FORM>");
  newLine();
}

void Markup::hiddenInput(std::string_view name, std::string_view value) {
  attribute("<INPUT TYPE=\"hidden\" NAME=", name);
  attribute(" VALUE=", value);
  raw(">");
}

void Markup::beginScript(std::string_view source) {
  raw("<SCRIPT LANGUAGE=\"JavaScript\"");
  if (!source.empty()) attribute(" SRC=", source);
  raw(">");
  if (source.empty()) newLine();
}

void Markup::endScript() {
  raw("</SCRIPT>");
  newLine();
}

void Markup::beginLink(std::string_view name, std::string_view address, std::string_view target, std::string_view attributes) {
  attribute("<A HREF=", address);
  attribute(" NAME=", name);
  raw(" ");
  if (!target.empty()) attribute("TARGET= ", target);
  raw(attributes);
  raw(">");
}

void Markup::endLink() { raw("</A>"); }

void Markup::picture(std::string_view source, std::optional<int> width, std::optional<int> height, const Element* element) {
  attribute("<IMG SRC=", source);
  if (height) attribute(" HEIGHT=", *height);
  if (width) attribute(" WIDTH=", *width);
  style(element, Use::control);
  raw(">");
}

void Markup::input(std::string_view type, const InputAttributes& attributes, const Element& element) {
  raw("<INPUT TYPE=\"");
  raw(type);
  attribute("\" NAME=", attributes.name);
  if (attributes.size > 0) attribute(" SIZE=", attributes.size);
  if (attributes.maxLength > 0) attribute(" MAXLENGTH=", attributes.maxLength);
  attribute(" VALUE=", attributes.value);
  controlStyle(element);
  raw(attributes.events);
  raw(attributes.attributes);
  raw(">");
}

// A browser would drop line breaks, and the words beside them would run together.
void Markup::textInput(const InputAttributes& attributes, const Element& element) {
  const std::string line = onOneLine(attributes.value);
  InputAttributes shown = attributes;
  shown.value = line;
  input("text", shown, element);
}

void Markup::passwordInput(const InputAttributes& attributes, const Element& element) { input("password", attributes, element); }

void Markup::textArea(const InputAttributes& attributes, const Element& element, bool wraps) {
  attribute("    <TEXTAREA NAME=", attributes.name);
  if (element.lines > 0) attribute(" ROWS=", element.lines);
  if (attributes.size > 0) attribute(" COLS=", attributes.size);
  raw(wraps ? " WRAP" : " WRAP=\"off\"");

  // In Netscape Navigator, a layer around the control has its position, and the area gets the same border as the other controls.
  Element area = element;
  if (settings_.browser == Browser::mozilla) {
    area.x = area.y = 0;
    area.look.border = -1;
  }
  style(&area, Use::control);

  // Browsers without "field-sizing" keep to the number of rows.
  if (element.growsWithText && settings_.styling == Styling::classes) raw(" STYLE=\"field-sizing:content\"");
  raw(attributes.events);
  raw(attributes.attributes);
  raw(">");
  appendTextAreaContent(text_, attributes.value);
  raw("</TEXTAREA>");
}

void Markup::mark(std::string_view type, const MarkAttributes& attributes) {
  raw("<INPUT TYPE=\"");
  raw(type);
  attribute("\" NAME=", attributes.name);
  if (attributes.isChecked) raw(" CHECKED");
  attribute(" VALUE=", attributes.value);
  if (attributes.tabIndex) attribute(" TABINDEX=", *attributes.tabIndex);

  const bool hasRuntime = settings_.isInteractive && settings_.hasScript;
  if (attributes.tabIndex && !attributes.isReadOnly)
    raw(attributes.events);
  else
    raw(hasRuntime ? " onClick=\"{if (HTVN_VantileClass.isNav4 == false) return false;}\"" : " onClick=\"{return false;}\"");
  raw(attributes.attributes);
  raw(">");
}

void Markup::checkBox(const MarkAttributes& attributes) { mark("checkbox", attributes); }

void Markup::radioButton(const MarkAttributes& attributes) { mark("radio", attributes); }

void Markup::beginSelect(std::string_view name, std::string_view events, const Element& element, std::string_view attributes) {
  attribute("<SELECT NAME=", name);
  controlStyle(element);
  raw(events);
  raw(attributes);
  raw(">");
}

void Markup::endSelect() { raw("</SELECT>"); }

void Markup::option(std::string_view value, bool isSelected) {
  attribute("<OPTION VALUE=", value);
  if (isSelected) raw(" SELECTED");
  raw(">");
}

void Markup::labelledButton(std::string_view type, std::string_view name, std::string_view label, std::string_view events,
                            const Element& element) {
  raw("<INPUT TYPE=\"");
  raw(type);
  attribute("\" NAME=", name);
  labelAttribute(" VALUE=", label);
  controlStyle(element);
  raw(events);
  raw(">");
}

void Markup::button(std::string_view name, std::string_view label, std::string_view events, const Element& element) {
  labelledButton("button", name, label, events, element);
}

void Markup::submitButton(std::string_view name, std::string_view label, const Element& element) {
  labelledButton("submit", name, label, {}, element);
}

void Markup::mozillaPictureButton(std::string_view name, std::string_view source, std::string_view label, std::string_view events,
                                  const Element& element) {
  raw("<DIV STYLE=\"DISPLAY:block;VISIBILITY:visible;BORDER-WIDTH:3px;BORDER-STYLE:outset;\"><A HREF=\"#\" ");
  raw(events);
  attribute("><IMG NAME=", name);
  attribute(" SRC=", source);
  labelAttribute(" ALT=", label);
  attribute(" WIDTH=", element.pictureSize.cx);
  attribute(" HEIGHT=", element.pictureSize.cy);
  raw("> </A></DIV>");
}

void Markup::pictureButton(std::string_view name, std::string_view source, std::string_view label, std::string_view events,
                           const Element& element) {
  constexpr int raisedBorder = 7;
  if (settings_.browser == Browser::mozilla) return mozillaPictureButton(name, source, label, events, element);

  attribute("<INPUT TYPE=\"image\" NAME=", name);
  attribute(" SRC=", source);
  labelAttribute(" ALT=", label);
  Element raised = element;
  if (raised.look.border == -1) raised.look.border = raisedBorder;
  style(&raised, Use::control);
  raw(events);
  raw(">");
}

void Markup::reserveTotal(double factor) {
  constexpr double margin = 1.1;
  constexpr double maximum = 1 << 30;
  platform::reserveWithHugePages(text_, std::size_t(std::min(double(text_.size()) * factor * margin, maximum)));
}

std::string Markup::finish() {
  const std::string styles = styles_.styleBlock();
  if (!styles.empty()) text_.insert(0, styles + "\r\n");
  return std::move(text_);
}

}  // namespace vn::html
