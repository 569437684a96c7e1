#pragma once
// Fills the exported records from rows that pair a member with a keyword:
//
//   const Members<VnInfoPen> penMembers = {{&VnInfoPen::style, "style"}, {&VnInfoPen::width, "width"}};
//   const Members<VnInfoLine> lineMembers = {{&VnInfoLine::x1, "x1"}, {&VnInfoLine::pen, "pen.", penMembers}};
//
// The type of the member decides whether it receives the text of the property, its number or its list.

#include <concepts>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvne80info.h"
#include "vantile/host/inspect/inspection.h"
#include "vantile/record/property.h"

namespace vn::inspect {

// Returns the value of a number, switch or enumeration, or 0 if it belongs to an edit style that the record does not have.
int numberOf(const PropertyEntry& property, const Record& record);

// Reads the properties of one statement. A keyword may have these forms:
//
//   "a b"   the first of these properties that exists in the record; for keywords of different edit styles
//   "a=b"   1 if the property has the value b, otherwise 0
//   "a?"    a property that not all statements with this row have
//
// Any other keyword that the statement does not have is a mistake in the rows, and throws std::logic_error.
struct PropertySource {
  Inspection& inspection;
  const PropertyTable& table;
  const Record& record;
  std::string prefix{};

  // These leave `out` unchanged if the property has no value.
  void read(std::string_view keyword, const char*& out) const;
  void read(std::string_view keyword, int& out) const;
  void read(std::string_view keyword, VnInfoList& out) const;
  void read(std::string_view keyword, VnInfoSort& out) const;
  void read(std::string_view keyword, VnSynArgList& out) const;
};

template <class Info>
struct Member;

template <class Info>
using Members = std::vector<Member<Info>>;

template <class Info>
void fill(const PropertySource& source, const Members<Info>& members, Info& info) {
  for (const Member<Info>& member : members) member.copy(source, info);
}

// One row for the exported record `Info`.
template <class Info>
struct Member {
  // A property.
  template <class T>
  Member(T Info::*member, const char* keyword)
      : copy([=](const PropertySource& source, Info& info) { source.read(keyword, info.*member); }) {}

  // A struct inside the record, whose keywords have a prefix.
  template <class Inner>
  Member(Inner Info::*member, const char* prefix, const Members<Inner>& rows)
      : copy([=](const PropertySource& source, Info& info) {
          fill({source.inspection, source.table, source.record, source.prefix + prefix}, rows, info.*member);
        }) {}

  // Rows that several records share.
  template <std::same_as<Members<Info>> Rows>
  Member(Rows rows) : copy([=](const PropertySource& source, Info& info) { fill(source, rows, info); }) {}

  std::function<void(const PropertySource& source, Info& info)> copy;
};

}  // namespace vn::inspect
