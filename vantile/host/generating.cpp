// The exported functions that generate definitions.
#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "platform/window/cursor.h"
#include "vantile/generate/described.h"
#include "vantile/generate/generate.h"
#include "vantile/generate/names.h"
#include "vantile/record/messages.h"
#include "vantile/rows/truncate.h"
#include "vantile/syntax/argumentreferences.h"

using namespace vn;

namespace {

constexpr int allArgumentsUsed = -1;
constexpr int argumentNotDeclared = -2;

using platform::textOrEmpty;

// Returns nullopt if an argument has no valid type.
std::optional<std::vector<VnRetrieveArgument>> declaredArguments(const VnSynArgList* list) {
  constexpr VnType types[] = {VNT_NUMBER, VNT_CHAR, VNT_DATETIME, VNT_DATE, VNT_TIME};
  std::vector<VnRetrieveArgument> arguments;
  for (int index = 0; list && index < list->count; index++) {
    const auto [name, type] = list->arguments[index];
    if (type < VNSA_NUMBER || type > VNSA_TIME + VNSA_LIST) return std::nullopt;
    arguments.push_back({.name = textOrEmpty(name), .type = types[(type - 1) / 2], .isList = type % 2 == 0});
  }
  return arguments;
}

generator::Appearance toAppearance(const VnSynAppearance& given) {
  generator::Appearance appearance{.backgroundMode = textOrEmpty(given.backgroundMode),
                                   .backgroundColor = textOrEmpty(given.backgroundColor),
                                   .color = textOrEmpty(given.color),
                                   .border = textOrEmpty(given.border),
                                   .height = given.height};
  if (const VnSynFont* font = given.font) {
    appearance.font = {textOrEmpty(font->face),    textOrEmpty(font->height), textOrEmpty(font->width),
                       textOrEmpty(font->weight),  textOrEmpty(font->italic), textOrEmpty(font->underline),
                       textOrEmpty(font->charset), textOrEmpty(font->pitch),  textOrEmpty(font->family)};
  }
  return appearance;
}

generator::Description toDescription(const VnSynDesc& given) {
  generator::Description description;
  if (given.header) {
    description.source = reinterpret_cast<const VnInstance*>(given.header->source);
    description.texts = toAppearance(given.header->texts);
    description.columns = toAppearance(given.header->columns);
  }
  for (const VnSynColumn& column : std::span(given.columns, std::size_t(std::max(given.count, 0)))) {
    description.givenColumns.push_back({.name = textOrEmpty(column.name),
                                        .heading = textOrEmpty(column.heading),
                                        .expression = textOrEmpty(column.expression),
                                        .type = {VnValueType(column.type), column.scale},
                                        .length = column.length,
                                        .width = column.width,
                                        .look = dynamic_cast<const VnTextual*>(static_cast<const VnObject*>(column.look))});
  }
  return description;
}

// `generate` takes a generator::Request.
template <class Generate>
char* exportGenerated(const char* select, const VnSynArgList* list, const char* style, char* error, Generate generate) {
  const std::optional<std::vector<VnRetrieveArgument>> arguments = declaredArguments(list);
  const generator::Generated generated = arguments ? generate({.statement = select ? std::optional<std::string>(select) : std::nullopt,
                                                               .arguments = *arguments,
                                                               .style = textOrEmpty(style)})
                                                   : generator::Generated{.error = message(Message::invalidSelectArguments)};
  if (error) copyToBuffer(generated.error, error, VN_ERROR_SIZE);
  return generated.syntax.empty() ? nullptr : strdup(generated.syntax.c_str());
}

}  // namespace

char* vnSyntaxFromSQL(VnParam, VnParam, VmTransaction* transaction, const char* select, const VnSynArgList* arguments, const char* style,
                      char* error) {
  const platform::WaitCursor waiting;
  auto* const database = reinterpret_cast<vm::Transaction*>(transaction);
  return exportGenerated(select, arguments, style, error, [&](const generator::Request& request) -> generator::Generated {
    if (!database || !database->connected()) return {.error = message(Message::notConnected)};
    return generator::fromSelect(*database, request);
  });
}

char* vnSyntaxFromDesc(VnParam, VnParam, const VnSynDesc* description, const char* select, const VnSynArgList* arguments, const char* style,
                       char* error) {
  return exportGenerated(select, arguments, style, error, [&](const generator::Request& request) -> generator::Generated {
    if (!description) return {.error = message(Message::invalidTableDefinition)};
    return generator::fromDescription(toDescription(*description), request);
  });
}

void vnSyntaxFree(VnParam, char* text) { std::free(text); }

char* vnDefaultArgs(VnParam, const char* sql, VmTransaction* transaction, const VnSynArgList* list, int* firstUnused) {
  if (firstUnused) *firstUnused = argumentNotDeclared;
  const std::optional<std::vector<VnRetrieveArgument>> arguments = declaredArguments(list);
  if (!sql || !transaction || !arguments) return nullptr;

  const std::optional<std::string> text =
      generator::withDefaultArguments(sql, *arguments, *reinterpret_cast<vm::Transaction*>(transaction));
  if (!text) return nullptr;

  const std::vector<ArgumentReference> references = *argumentReferences(sql, *arguments);
  int unused = 0;
  while (std::ranges::count(references, unused, &ArgumentReference::argument) > 0) unused++;
  if (firstUnused) *firstUnused = unused < std::ssize(*arguments) ? unused : allArgumentsUsed;
  return strdup(text->c_str());
}

void vnDefaultArgsFree(VnParam, char* text) { std::free(text); }

char* vnGenTableName(VnParam, VnParam, int heading, int index, int count, const char* name, const char* table, int computed, int tables,
                     int noPrefix, int number) {
  const generator::ColumnOrigin origin{textOrEmpty(name), tables > 1 && !noPrefix ? textOrEmpty(table) : "", number, computed != 0};
  const int pass = count != 1 && index >= 0 ? index + 1 : 0;
  return strdup(generatedName(origin, heading ? generator::NameOf::heading : generator::NameOf::column, pass).c_str());
}
