#include "thumbnails/sqlite_connection.h"

#include <sqlite3.h>

namespace {

int checkedSqlite(int result) {
  if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE) return result;
  // The statements are sound, so a plain error means that the tables aren't ours.
  throw SqliteError{result == SQLITE_CORRUPT || result == SQLITE_NOTADB || result == SQLITE_ERROR};
}

}  // namespace

void SqliteQuery::prepare(sqlite3* database, const char* sql) {
  sqlite3_stmt* statement = nullptr;
  checkedSqlite(sqlite3_prepare_v2(database, sql, -1, &statement, nullptr));
  statement_ = {statement, sqlite3_finalize};
}

void SqliteQuery::bind(std::int64_t number) {
  checkedSqlite(sqlite3_bind_int64(statement_.get(), ++bound_, number));
}

void SqliteQuery::bind(std::span<const std::byte> bytes) {
  const void* data = bytes.empty() ? static_cast<const void*>("") : bytes.data();
  checkedSqlite(sqlite3_bind_blob64(statement_.get(), ++bound_, data, bytes.size(), nullptr));
}

bool SqliteQuery::next() {
  return checkedSqlite(sqlite3_step(statement_.get())) == SQLITE_ROW;
}

std::int64_t SqliteQuery::number(int column) const {
  return sqlite3_column_int64(statement_.get(), column);
}

std::span<const std::byte> SqliteQuery::bytes(int column) const {
  const auto* data = static_cast<const std::byte*>(sqlite3_column_blob(statement_.get(), column));
  return {data, std::size_t(sqlite3_column_bytes(statement_.get(), column))};
}

std::string SqliteQuery::text(int column) const {
  const auto value = bytes(column);
  return value.empty() ? std::string()
                       : std::string(reinterpret_cast<const char*>(value.data()), value.size());
}

SqliteConnection::SqliteConnection(const std::string& path, const char* setup) {
  constexpr int patienceMilliseconds = 50;
  sqlite3* database = nullptr;
  const int result = sqlite3_open_v2(
      path.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
  database_ = {database, sqlite3_close};
  checkedSqlite(result);
  sqlite3_busy_timeout(database, patienceMilliseconds);
  checkedSqlite(sqlite3_exec(database, setup, nullptr, nullptr, nullptr));
}
