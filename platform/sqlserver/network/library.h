#pragma once
// The functions of libsybdb, the DB-Library of FreeTDS. The library is loaded when a program first connects to a server on the network, so
// that everything else works without it. Only the files of this folder may include this header, because sybdb.h defines many macros.

// sybfront.h has to come first.
#include <sybdb.h>
#include <syberror.h>
#include <sybfront.h>

namespace platform::sqlserver {

// The library must have the function.
void* findSybDbFunction(void* library, const char* name);

// A function of the library, which is called like any other.
template <typename Signature>
class SybDbFunction {
 public:
  SybDbFunction(void* library, const char* name) : function_(reinterpret_cast<Signature*>(findSybDbFunction(library, name))) {}
  operator Signature*() const { return function_; }

 private:
  Signature* function_;
};

struct SybDb {
  void* library;

  SybDbFunction<decltype(::dbcancel)> dbcancel{library, "dbcancel"};
  SybDbFunction<decltype(::dbcanquery)> dbcanquery{library, "dbcanquery"};
  SybDbFunction<decltype(::dbclose)> dbclose{library, "dbclose"};
  SybDbFunction<decltype(::dbcmd)> dbcmd{library, "dbcmd"};
  SybDbFunction<decltype(::dbcolinfo)> dbcolinfo{library, "dbcolinfo"};
  SybDbFunction<decltype(::dbcollen)> dbcollen{library, "dbcollen"};
  SybDbFunction<decltype(::dbcoltype)> dbcoltype{library, "dbcoltype"};
  SybDbFunction<decltype(::dbconvert)> dbconvert{library, "dbconvert"};
  SybDbFunction<decltype(::dbcount)> dbcount{library, "dbcount"};
  SybDbFunction<decltype(::dbdata)> dbdata{library, "dbdata"};
  SybDbFunction<decltype(::dbdatlen)> dbdatlen{library, "dbdatlen"};
  SybDbFunction<decltype(::dbdead)> dbdead{library, "dbdead"};
  SybDbFunction<decltype(::dberrhandle)> dberrhandle{library, "dberrhandle"};
  SybDbFunction<decltype(::dbfreebuf)> dbfreebuf{library, "dbfreebuf"};
  SybDbFunction<decltype(::dbgetuserdata)> dbgetuserdata{library, "dbgetuserdata"};
  SybDbFunction<decltype(::dbhasretstat)> dbhasretstat{library, "dbhasretstat"};
  SybDbFunction<decltype(::dbinit)> dbinit{library, "dbinit"};
  SybDbFunction<decltype(::dbiordesc)> dbiordesc{library, "dbiordesc"};
  SybDbFunction<decltype(::dbiscount)> dbiscount{library, "dbiscount"};
  SybDbFunction<decltype(::dblogin)> dblogin{library, "dblogin"};
  SybDbFunction<decltype(::dbloginfree)> dbloginfree{library, "dbloginfree"};
  SybDbFunction<decltype(::dbmsghandle)> dbmsghandle{library, "dbmsghandle"};
  SybDbFunction<decltype(::dbnextrow)> dbnextrow{library, "dbnextrow"};
  SybDbFunction<decltype(::dbnumcols)> dbnumcols{library, "dbnumcols"};
  SybDbFunction<decltype(::dbnumrets)> dbnumrets{library, "dbnumrets"};
  SybDbFunction<decltype(::dbresults)> dbresults{library, "dbresults"};
  SybDbFunction<decltype(::dbretdata)> dbretdata{library, "dbretdata"};
  SybDbFunction<decltype(::dbretlen)> dbretlen{library, "dbretlen"};
  SybDbFunction<decltype(::dbrows)> dbrows{library, "dbrows"};
  SybDbFunction<decltype(::dbrpcinit)> dbrpcinit{library, "dbrpcinit"};
  SybDbFunction<decltype(::dbrpcparam)> dbrpcparam{library, "dbrpcparam"};
  SybDbFunction<decltype(::dbrpcsend)> dbrpcsend{library, "dbrpcsend"};
  SybDbFunction<decltype(::dbsetinterrupt)> dbsetinterrupt{library, "dbsetinterrupt"};
  SybDbFunction<decltype(::dbsetlbool)> dbsetlbool{library, "dbsetlbool"};
  SybDbFunction<decltype(::dbsetlname)> dbsetlname{library, "dbsetlname"};
  SybDbFunction<decltype(::dbsetlogintime)> dbsetlogintime{library, "dbsetlogintime"};
  SybDbFunction<decltype(::dbsetlversion)> dbsetlversion{library, "dbsetlversion"};
  SybDbFunction<decltype(::dbsetmaxprocs)> dbsetmaxprocs{library, "dbsetmaxprocs"};
  SybDbFunction<decltype(::dbsetuserdata)> dbsetuserdata{library, "dbsetuserdata"};
  SybDbFunction<decltype(::dbsqlok)> dbsqlok{library, "dbsqlok"};
  SybDbFunction<decltype(::dbsqlsend)> dbsqlsend{library, "dbsqlsend"};
  SybDbFunction<decltype(::tdsdbopen)> tdsdbopen{library, "tdsdbopen"};
};

// Loads and initializes the library at the first call. Returns null if it is not installed.
const SybDb* loadSybDb();

// The same functions, once loadSybDb has succeeded.
const SybDb& sybDb();

}  // namespace platform::sqlserver
