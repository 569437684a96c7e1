#include "platform/sqlserver/functions/functions.h"

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

struct Call {
  CallContext& running;
  sqlite3_context* sqlite;
  int count;
  sqlite3_value** values;

  bool isNull(int i) const { return i >= count || sqlite3_value_type(values[i]) == SQLITE_NULL; }
  std::int64_t whole(int i) const { return sqlite3_value_int64(values[i]); }
  double real(int i) const { return sqlite3_value_double(values[i]); }
  Type type(int i) const { return unpackType(whole(i)); }
  std::string_view text(int i) const {
    const char* text = reinterpret_cast<const char*>(sqlite3_value_text(values[i]));
    return {text ? text : "", std::size_t(sqlite3_value_bytes(values[i]))};
  }
  std::string bytes(int i) const {
    const char* bytes = static_cast<const char*>(sqlite3_value_blob(values[i]));
    return bytes ? std::string(bytes, sqlite3_value_bytes(values[i])) : std::string();
  }
  Datum datum(int i) const {
    switch (sqlite3_value_type(values[i])) {
      case SQLITE_INTEGER:
        return whole(i);
      case SQLITE_FLOAT:
        return real(i);
      case SQLITE_TEXT:
        return std::string(text(i));
      case SQLITE_BLOB:
        return Bytes{bytes(i)};
      default:
        return {};
    }
  }
  ConnectionState& surroundings() const { return *running.surroundings; }
};

void answer(sqlite3_context* sqlite, const Datum& value) {
  if (const auto* number = std::get_if<std::int64_t>(&value)) return sqlite3_result_int64(sqlite, *number);
  if (const auto* real = std::get_if<double>(&value)) return sqlite3_result_double(sqlite, *real);
  if (const auto* text = std::get_if<std::string>(&value)) {
    return sqlite3_result_text64(sqlite, text->data(), text->size(), SQLITE_TRANSIENT, SQLITE_UTF8);
  }
  if (const auto* bytes = std::get_if<Bytes>(&value)) {
    return sqlite3_result_blob64(sqlite, bytes->value.data(), bytes->value.size(), SQLITE_TRANSIENT);
  }
  sqlite3_result_null(sqlite);
}

// Names

std::vector<std::string> pathOf(std::string_view text) {  // database, owner, name
  std::vector<std::string> parts(1);
  for (const char c : text) {
    if (c == '.') {
      parts.emplace_back();
    } else if (c != '[' && c != ']' && c != '"') {
      parts.back() += c;
    }
  }
  while (parts.size() < 3) parts.insert(parts.begin(), "");
  return {parts.end() - 3, parts.end()};
}

const std::string& orCurrent(const Call& call, const std::string& database) {
  return database.empty() ? call.surroundings().database : database;
}

Datum objectId(const Call& call) {
  const auto path = pathOf(call.text(0));
  const auto id = call.running.catalog->objectId(orCurrent(call, path[0]), path[1], path[2]);
  return id ? Datum(*id) : Datum();
}

const Table* tableNamed(const Call& call, int argument) {
  const auto path = pathOf(call.text(argument));
  return call.running.catalog->table(orCurrent(call, path[0]), path[1], path[2]);
}

Datum indexColumn(const Call& call) {
  const Table* table = tableNamed(call, 0);
  if (!table) return {};
  for (const Index& index : table->indexes) {
    if (index.number == call.whole(1) && call.whole(2) >= 1 && std::size_t(call.whole(2)) <= index.columns.size()) {
      return index.columns[call.whole(2) - 1];
    }
  }
  return {};
}

// One row of a system table, asked through the catalog's own handle.
Datum lookedUp(const Call& call, const std::string& sql) {
  Sqlite& sqlite = call.running.catalog->sqlite();
  PreparedStatement found = sqlite.query(sql, {call.datum(0)});
  if (!found.step() || found.isNull(0)) return {};
  return sqlite3_column_type(found.get(), 0) == SQLITE_INTEGER ? Datum(found.integer(0)) : Datum(found.text(0));
}
std::string ofDatabase(const Call& call, std::string_view sql) {
  std::string text(sql);
  return text.replace(text.find('$'), 1, schemaOf(call.surroundings().database));
}

// Arithmetic on exact numbers. Arguments: both values with their types, the result's type.
Datum calculated(const Call& call, char sign) {
  if (call.isNull(0) || call.isNull(2)) return {};
  const Type first = call.type(1), second = call.type(3), result = call.type(4);
  if (result.isReal()) {
    const double a = toFloat(call.datum(0), first), b = toFloat(call.datum(2), second);
    if (sign == '/' && b == 0) throw ServerError(8134);
    const double value = sign == '*' ? a * b : sign == '/' ? a / b : sign == '+' ? a + b : a - b;
    if (!std::isfinite(value)) throw ServerError(8115, {typeName(result)});
    return value;
  }
  const Decimal a = toDecimal(call.datum(0), first), b = toDecimal(call.datum(2), second);
  if ((sign == '/' || sign == '%') && b.digits == 0) throw ServerError(8134);
  std::optional<Decimal> value;
  if (sign == '*') {
    value = product(a, b, result.scale);
  } else if (sign == '/') {
    value = quotient(a, b, result.scale);
  } else {
    const int scale = std::max(a.scale, b.scale);
    const auto x = rescaled(a, scale), y = rescaled(b, scale);
    if (x && y) value = Decimal{sign == '+' ? x->digits + y->digits : sign == '-' ? x->digits - y->digits : x->digits % y->digits, scale};
  }
  if (!value) throw ServerError(8115, {typeName(result)});
  return storeDecimal(*value, result, 8115);
}

Datum rounded(const Call& call, Rounding rounding, int toUpper) {  // toUpper: 1 ceiling, -1 floor, 0 neither
  const Type type = call.type(call.count - 1);
  const int places = call.count > 2 ? int(std::clamp<std::int64_t>(call.whole(1), -38, 38)) : 0;
  if (type.isReal()) {
    const double number = call.real(0), scale = std::pow(10.0, places);
    return toUpper > 0 ? std::ceil(number) : toUpper < 0 ? std::floor(number) : std::round(number * scale) / scale;
  }
  const Decimal number = toDecimal(call.datum(0), type);
  if (places >= number.scale) return call.datum(0);
  auto whole = rescaled({number.digits, number.scale - std::min(places, 0)}, std::max(places, 0), rounding);
  const bool cut = toUpper != 0 && rescaled(*whole, number.scale)->digits != number.digits;
  if (cut && (number.digits > 0) == (toUpper > 0)) whole->digits += toUpper;
  if (places < 0) whole = rescaled({whole->digits, 0}, -places);
  return storeDecimal({whole->digits, std::max(places, 0)}, type);
}

Datum stringOf(const Call& call) {  // str(number, length, decimals)
  const std::int64_t length = std::clamp<std::int64_t>(call.count > 1 ? call.whole(1) : 10, 1, 255);
  const int decimals = int(std::clamp<std::int64_t>(call.count > 2 ? call.whole(2) : 0, 0, 16));
  const auto number = fromDouble(call.real(0), decimals);
  std::string text = number ? formatDecimal(*number) : std::string();
  if (!number || text.size() > std::size_t(length)) return std::string(length, '*');
  return std::string(length - text.size(), ' ') + text;
}

Datum joined(const Call& call) {
  if (call.isNull(0)) return call.datum(1);
  if (call.isNull(1)) return call.datum(0);
  if (sqlite3_value_type(call.values[0]) == SQLITE_BLOB) return Bytes{call.bytes(0) + call.bytes(1)};
  return std::string(call.text(0)).append(call.text(1));
}

Datum padded(const Call& call) {
  std::string text(call.text(0));
  const std::size_t length = codePageLength(text);
  if (length < std::size_t(call.whole(1))) text.append(call.whole(1) - length, ' ');
  return text;
}

Datum like(const Call& call) {
  return std::int64_t(matchesPattern(call.text(0), call.text(1), call.count > 2 ? call.text(2) : std::string_view()));
}

Datum sameTimestamp(const Call& call) {
  if (call.bytes(0) != call.bytes(1)) throw ServerError(532);
  return 1;
}

Datum nextTimestamp(const Call& call) {
  const std::int64_t next = call.running.timestamp = call.running.catalog->nextTimestamp(call.running.writes);
  return convert(next, typeOf(TypeKind::money), lengthType(TypeKind::binary, 8));
}

Datum nextIdentity(const Call& call) {
  const std::int64_t next = call.running.catalog->nextIdentity(call.running.writes, int(call.whole(0)));
  call.surroundings().identity = next;
  return storeDecimal({next, 0}, call.type(1));
}

Datum givenIdentity(const Call& call) {
  const std::int64_t given = call.whole(0);
  call.running.catalog->identityGiven(call.running.writes, int(call.whole(1)), given);
  call.surroundings().identity = given;
  return given;
}

Datum orphan(const Call& call) {
  Orphan found{int(call.whole(0)), {}};
  for (int i = 1; i < call.count; i++) found.key.push_back(call.datum(i));
  call.running.orphans.push_back(std::move(found));
  return {};
}

Datum conflict(const Call& call) { throw ServerError(547, {call.running.catalog->objectName(call.running.writes, int(call.whole(0)))}); }

Datum addedDate(const Call& call, int sign) {
  const auto ticks = [&](int i) {
    const Type type = call.type(i + 1);
    if (type.isDate()) return ticksOf(call.datum(i), type);
    const double days = toFloat(call.datum(i), type);
    if (std::abs(days) > 4e6) throw ServerError(242, {"datetime"});
    return std::int64_t(std::llround(days * double(ticksPerDay)));
  };
  return storeTicks(ticks(0) + sign * ticks(2), typeOf(TypeKind::dateTime));
}

// What types a function gives

Type wholeNumber(std::span<const Type>) { return typeOf(TypeKind::integer); }
Type real(std::span<const Type>) { return typeOf(TypeKind::floating); }
Type date(std::span<const Type>) { return typeOf(TypeKind::dateTime); }
Type objectName(std::span<const Type>) { return lengthType(TypeKind::varChars, 30); }
Type longText(std::span<const Type>) { return lengthType(TypeKind::varChars, 255); }
Type character(std::span<const Type>) { return lengthType(TypeKind::varChars, 1); }
Type sameNumber(std::span<const Type> arguments) { return arguments[0]; }
Type sameText(std::span<const Type> arguments) {
  Type type = arguments[0];
  if (type.kind == TypeKind::chars) type.kind = TypeKind::varChars;
  return type;
}

enum Nulls { nullGivesNull, nullsToo };
struct Implementation : Function {
  Datum (*work)(const Call&);
  Nulls nulls = nullGivesNull;
};

// clang-format off
const Implementation functions[] = {
    {{"abs", "n", sameNumber}, [](const Call& call) -> Datum {
       const Type type = call.type(1);
       if (type.isReal()) return std::abs(call.real(0));
       const Decimal number = toDecimal(call.datum(0), type);
       return storeDecimal({number.digits < 0 ? -number.digits : number.digits, number.scale}, type);
     }},
    {{"ceiling", "n", sameNumber}, [](const Call& call) { return rounded(call, Rounding::towardsZero, 1); }},
    {{"floor", "n", sameNumber}, [](const Call& call) { return rounded(call, Rounding::towardsZero, -1); }},
    {{"round", "ni", sameNumber}, [](const Call& call) { return rounded(call, Rounding::nearest, 0); }},
    {{"sign", "n", sameNumber}, [](const Call& call) -> Datum {
       const Type type = call.type(1);
       const double number = toFloat(call.datum(0), type);
       const int sign = (number > 0) - (number < 0);
       return type.isReal() ? Datum(double(sign)) : storeDecimal({sign, 0}, type);
     }},
    {{"sqrt", "f", real}, [](const Call& call) -> Datum {
       if (call.real(0) < 0) throw ServerError(8115, {"float"});
       return std::sqrt(call.real(0));
     }},
    {{"power", "nf", sameNumber}, [](const Call& call) -> Datum {
       const Type type = call.type(2);
       const double power = std::pow(toFloat(call.datum(0), type), call.real(1));
       if (!std::isfinite(power)) throw ServerError(8115, {typeName(type)});
       return convert(power, typeOf(TypeKind::floating), type);
     }},

    {{"ascii", "t", wholeNumber}, [](const Call& call) -> Datum {
       const std::string bytes = CodePage::active().fromUtf8(substring(call.text(0), 1, 1));
       return bytes.empty() ? Datum() : Datum(std::uint8_t(bytes[0]));
     }},
    {{"char", "i", character}, [](const Call& call) -> Datum {
       const std::int64_t code = call.whole(0);
       return code < 0 || code > 255 ? Datum() : Datum(CodePage::active().toUtf8(std::string(1, char(code))));
     }},
    {{"charindex", "tt", wholeNumber}, [](const Call& call) -> Datum {
       const std::string text = changeCase(call.text(1), false), wanted = changeCase(call.text(0), false);
       const std::size_t at = wanted.empty() ? std::string::npos : text.find(wanted);
       return at == std::string::npos ? 0 : characterCount(std::string_view(text).substr(0, at)) + 1;
     }},
    {{"lower", "t", sameText}, [](const Call& call) -> Datum { return changeCase(call.text(0), false); }},
    {{"upper", "t", sameText}, [](const Call& call) -> Datum { return changeCase(call.text(0), true); }},
    {{"ltrim", "t", sameText}, [](const Call& call) -> Datum {
       const std::string_view text = call.text(0);
       return std::string(text.substr(std::min(text.find_first_not_of(' '), text.size())));
     }},
    {{"rtrim", "t", sameText}, [](const Call& call) -> Datum {
       const std::string_view text = call.text(0);
       return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
     }},
    {{"substring", "tii", sameText}, [](const Call& call) -> Datum {
       return std::string(substring(call.text(0), call.whole(1), call.whole(2)));
     }},
    {{"right", "ti", sameText}, [](const Call& call) -> Datum {
       const std::int64_t size = characterCount(call.text(0));
       return std::string(substring(call.text(0), std::max<std::int64_t>(size - std::max<std::int64_t>(call.whole(1), 0), 0) + 1, size));
     }},
    {{"replicate", "ti", longText}, [](const Call& call) -> Datum {
       return call.whole(1) < 0 ? Datum() : Datum(repeated(call.text(0), call.whole(1)));
     }},
    {{"space", "i", longText}, [](const Call& call) -> Datum {
       return call.whole(0) < 0 ? Datum() : Datum(repeated(" ", call.whole(0)));
     }},
    {{"str", "f?ii", longText}, stringOf},
    {{"stuff", "tiit", longText}, [](const Call& call) -> Datum {
       const std::string_view text = call.text(0);
       const std::int64_t begin = call.whole(1), length = call.whole(2);
       if (begin < 1 || begin > characterCount(text) || length < 0) return {};
       const std::size_t from = characterOffset(text, begin - 1);
       std::string result(text);
       return result.replace(from, substring(text, begin, length).size(), call.text(3));
     }},
    {{"datalength", "a", wholeNumber}, [](const Call& call) -> Datum {
       const Type type = call.type(1);
       if (type.isText()) return std::int64_t(codePageLength(call.text(0)));
       return type.isBytes() ? std::int64_t(sqlite3_value_bytes(call.values[0])) : std::int64_t(type.length);
     }},

    {{"getdate", "", date}, [](const Call& call) -> Datum { return call.surroundings().now; }},
    {{"current_timestamp", "", date}, [](const Call& call) -> Datum { return call.surroundings().now; }},
    {{"datepart", "pd", wholeNumber}, [](const Call& call) -> Datum { return partOfDate(call.whole(1), call.text(0)); }},
    {{"datename", "pd", objectName}, [](const Call& call) -> Datum { return partName(call.whole(1), call.text(0)); }},
    {{"dateadd", "pid", date}, [](const Call& call) -> Datum {
       return storeTicks(addToDate(call.whole(2), call.text(0), call.whole(1)), typeOf(TypeKind::dateTime));
     }},
    {{"datediff", "pdd", wholeNumber}, [](const Call& call) -> Datum {
       return storeDecimal({dateDifference(call.whole(1), call.whole(2), call.text(0)), 0}, typeOf(TypeKind::integer));
     }},

    {{"object_id", "t", wholeNumber}, objectId},
    {{"object_name", "i", objectName}, [](const Call& call) -> Datum {
       const std::string name = call.running.catalog->objectName(call.surroundings().database, int(call.whole(0)));
       return name.empty() ? Datum() : Datum(name);
     }},
    {{"index_col", "tii", objectName}, indexColumn},
    {{"col_name", "ii", objectName}, [](const Call& call) {
       return lookedUp(call, ofDatabase(call, "SELECT name FROM $.syscolumns WHERE id = ?1 AND colid = ") + std::to_string(call.whole(1)));
     }},
    {{"db_id", "?t", wholeNumber}, [](const Call& call) -> Datum {
       const std::string name(call.count > 0 ? call.text(0) : call.surroundings().database);
       PreparedStatement found = call.running.catalog->sqlite().query("SELECT dbid FROM _master.sysdatabases WHERE name = ?", {name});
       return found.step() ? Datum(found.integer(0)) : Datum();
     }},
    {{"db_name", "?i", objectName}, [](const Call& call) -> Datum {
       return call.count > 0 ? lookedUp(call, "SELECT name FROM _master.sysdatabases WHERE dbid = ?") : Datum(call.surroundings().database);
     }},
    {{"user_id", "?t", wholeNumber}, [](const Call& call) -> Datum {
       return call.count > 0 ? lookedUp(call, ofDatabase(call, "SELECT uid FROM $.sysusers WHERE name = ?")) : Datum(1);
     }},
    {{"user_name", "?i", objectName}, [](const Call& call) -> Datum {
       return call.count > 0 ? lookedUp(call, ofDatabase(call, "SELECT name FROM $.sysusers WHERE uid = ?")) : Datum(call.surroundings().user);
     }},
    {{"user", "", objectName}, [](const Call& call) -> Datum { return call.surroundings().user; }},
    {{"suser_id", "?t", wholeNumber}, [](const Call& call) -> Datum {
       return call.count > 0 ? lookedUp(call, "SELECT suid FROM _master.syslogins WHERE name = ?") : Datum(call.surroundings().suid);
     }},
    {{"suser_name", "?i", objectName}, [](const Call& call) -> Datum {
       return call.count > 0 ? lookedUp(call, "SELECT name FROM _master.syslogins WHERE suid = ?") : Datum(call.surroundings().login);
     }},
    {{"system_user", "", objectName}, [](const Call& call) -> Datum { return call.surroundings().login; }},
    {{"host_name", "", objectName}, [](const Call& call) -> Datum { return call.surroundings().workstation; }},
    {{"host_id", "", objectName}, [](const Call&) -> Datum { return std::to_string(getpid()); }},

    // What a translated statement calls; a name with a blank cannot be written.
    {{" convert", "", nullptr}, [](const Call& call) -> Datum {  // value, from, to, style, column
       return convert(call.datum(0), call.type(1), call.type(2),
                      {call.surroundings().dateOrder, call.count > 3 ? int(call.whole(3)) : 0, call.count > 4 ? call.text(4) : std::string_view()});
     }},
    {{" +", "", nullptr}, [](const Call& call) { return calculated(call, '+'); }, nullsToo},
    {{" -", "", nullptr}, [](const Call& call) { return calculated(call, '-'); }, nullsToo},
    {{" *", "", nullptr}, [](const Call& call) { return calculated(call, '*'); }, nullsToo},
    {{" /", "", nullptr}, [](const Call& call) { return calculated(call, '/'); }, nullsToo},
    {{" %", "", nullptr}, [](const Call& call) { return calculated(call, '%'); }, nullsToo},
    {{" later", "", nullptr}, [](const Call& call) { return addedDate(call, 1); }},
    {{" earlier", "", nullptr}, [](const Call& call) { return addedDate(call, -1); }},
    {{" join", "", nullptr}, joined, nullsToo},
    {{" pad", "", nullptr}, padded},
    {{" like", "", nullptr}, like},
    {{" same timestamp", "", nullptr}, sameTimestamp},
    {{" next timestamp", "", nullptr}, nextTimestamp},
    {{" next identity", "", nullptr}, nextIdentity},
    {{" given identity", "", nullptr}, givenIdentity},
    {{" orphan", "", nullptr}, orphan, nullsToo},
    {{" conflict", "", nullptr}, conflict},
};
// clang-format on

struct Registered {
  CallContext* running;
  const Implementation* function;
};

template <typename Work>
void guarded(CallContext& running, sqlite3_context* sqlite, Work work) {
  try {
    work();
  } catch (const ServerError& error) {
    running.error = error;
    sqlite3_result_error(sqlite, error.text.c_str(), -1);
  } catch (const SqliteFailure& failure) {
    sqlite3_result_error(sqlite, failure.text.c_str(), -1);
  } catch (const std::bad_alloc&) {
    sqlite3_result_error_nomem(sqlite);
  }
}

void callFunction(sqlite3_context* sqlite, int count, sqlite3_value** values) {
  const auto& registered = *static_cast<const Registered*>(sqlite3_user_data(sqlite));
  const Call call{*registered.running, sqlite, count, values};
  guarded(call.running, sqlite, [&] {
    for (int i = 0; registered.function->nulls == nullGivesNull && i < count; i++) {
      if (call.isNull(i)) return sqlite3_result_null(sqlite);
    }
    answer(sqlite, registered.function->work(call));
  });
}

// Sums of decimals, which SQLite's own sum would turn into doubles. SQLite aligns its memory for 64 bits only.
struct Sum {
  std::int64_t high;
  std::uint64_t low;
  Int128 get() const { return Int128(high) << 64 | low; }
  void set(Int128 number) {
    high = std::int64_t(number >> 64);
    low = std::uint64_t(number);
  }
};
void addToSum(sqlite3_context* sqlite, int, sqlite3_value** values) {
  if (sqlite3_value_type(values[0]) == SQLITE_NULL) return;
  auto* sum = static_cast<Sum*>(sqlite3_aggregate_context(sqlite, sizeof(Sum)));
  if (!sum) return sqlite3_result_error_nomem(sqlite);
  const bool isNarrow = sqlite3_value_type(values[0]) == SQLITE_INTEGER;
  const Int128 number =
      isNarrow ? Int128(sqlite3_value_int64(values[0])) : decodeWideDecimal({static_cast<const char*>(sqlite3_value_blob(values[0])), 16});
  sum->set(sum->get() + number);
  if (!fitsDigits(sum->get(), 38)) {
    guarded(*static_cast<CallContext*>(sqlite3_user_data(sqlite)), sqlite, [] { throw ServerError(8115, {"decimal"}); });
  }
}
void giveSum(sqlite3_context* sqlite) {
  const auto* sum = static_cast<Sum*>(sqlite3_aggregate_context(sqlite, 0));
  sum ? answer(sqlite, Bytes{encodeWideDecimal(sum->get())}) : sqlite3_result_null(sqlite);
}

// The only value of a subquery.
void takeOnly(sqlite3_context* sqlite, int, sqlite3_value** values) {
  auto** only = static_cast<sqlite3_value**>(sqlite3_aggregate_context(sqlite, sizeof(sqlite3_value*)));
  if (!only) return sqlite3_result_error_nomem(sqlite);
  if (*only) return guarded(*static_cast<CallContext*>(sqlite3_user_data(sqlite)), sqlite, [] { throw ServerError(512); });
  *only = sqlite3_value_dup(values[0]);
}
void giveOnly(sqlite3_context* sqlite) {
  auto** only = static_cast<sqlite3_value**>(sqlite3_aggregate_context(sqlite, 0));
  if (!only || !*only) return sqlite3_result_null(sqlite);
  sqlite3_result_value(sqlite, *only);
  sqlite3_value_free(*only);
}

int compareForSqlite(void*, int sizeA, const void* a, int sizeB, const void* b) {
  return compareTexts({static_cast<const char*>(a), std::size_t(sizeA)}, {static_cast<const char*>(b), std::size_t(sizeB)});
}

}  // namespace

void registerCollation(Sqlite& sqlite) {
  sqlite3_create_collation_v2(sqlite.handle(), "tsql", SQLITE_UTF8, nullptr, compareForSqlite, nullptr);
}

void registerFunctions(Sqlite& sqlite, CallContext& running) {
  registerCollation(sqlite);
  for (const Implementation& function : functions) {
    const std::string name = "x" + std::string(function.name);
    sqlite3_create_function_v2(sqlite.handle(), name.c_str(), -1, SQLITE_UTF8, new Registered{&running, &function}, callFunction, nullptr,
                               nullptr, [](void* registered) { delete static_cast<Registered*>(registered); });
  }
  sqlite3_create_function_v2(sqlite.handle(), "x sum", 1, SQLITE_UTF8, &running, nullptr, addToSum, giveSum, nullptr);
  sqlite3_create_function_v2(sqlite.handle(), "x only", 1, SQLITE_UTF8, &running, nullptr, takeOnly, giveOnly, nullptr);
}

const Function* findFunction(std::string_view name) {
  for (const Implementation& function : functions) {
    if (function.result && function.name == name) return &function;
  }
  return nullptr;
}

}  // namespace platform::sqlserver
