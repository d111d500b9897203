#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

/// Everything here throws this.
struct SqliteError {
  bool meansDamage = false;  ///< the file is no sound database of ours, as opposed to a lock or a full disk
};

/// A statement with its values. Texts are bound as bytes, since paths needn't be UTF-8; they must outlive it.
class SqliteQuery {
 public:
  template <class... Values>
  SqliteQuery(sqlite3* database, const char* sql, const Values&... values) {
    prepare(database, sql);
    (bind(values), ...);
  }

  /// Goes to the next row; false when there is none.
  bool next();
  std::int64_t number(int column) const;
  std::span<const std::byte> bytes(int column) const;
  std::string text(int column) const;

 private:
  void prepare(sqlite3* database, const char* sql);
  void bind(std::int64_t number);
  void bind(std::span<const std::byte> bytes);
  void bind(std::string_view text) { bind(std::as_bytes(std::span(text))); }

  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement_{nullptr, nullptr};
  int bound_ = 0;
};

/// One thread uses it at a time.
class SqliteConnection {
 public:
  /// Opens or makes the file, and runs the statements of `setup`.
  SqliteConnection(const std::string& path, const char* setup);

  template <class... Values>
  SqliteQuery query(const char* sql, const Values&... values) {
    return SqliteQuery(database_.get(), sql, values...);
  }
  template <class... Values>
  void run(const char* sql, const Values&... values) {
    for (SqliteQuery statement = query(sql, values...); statement.next();) {
    }
  }

 private:
  std::unique_ptr<sqlite3, int (*)(sqlite3*)> database_{nullptr, nullptr};
};
