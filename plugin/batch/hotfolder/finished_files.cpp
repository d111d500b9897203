#include "batch/hotfolder/finished_files.h"

#include <unistd.h>

#include <algorithm>

#include "platform/files/disks.h"
#include "platform/files/folders.h"
#include "thumbnails/sqlite_connection.h"

namespace {

/// `disk` is the folder where the input folder's disk was mounted. The result's name, size and time stand
/// there until the original is settled.
constexpr char finishedTable[] = R"(
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  CREATE TABLE IF NOT EXISTS finished (folder BLOB, name BLOB, size INTEGER, changed INTEGER, since INTEGER,
                                       watched INTEGER, disk BLOB, result BLOB, resultSize INTEGER,
                                       resultChanged INTEGER, PRIMARY KEY (folder, name)) WITHOUT ROWID;
)";

std::string databasePath() {
  return getAppDataFolder() + "Pallantor.db";
}

std::int64_t numberOf(FinishedFiles::Time time) {
  return time.time_since_epoch().count();
}

void deleteFinished(SqliteConnection& connection, const std::string& folder, const std::string& name) {
  connection.run("DELETE FROM finished WHERE folder = ? AND name = ?", folder, name);
}

void forgetMissingResults(SqliteConnection& connection) {
  std::vector<std::pair<std::string, std::string>> missing;
  for (SqliteQuery row = connection.query(
           "SELECT folder, name, result, resultSize, resultChanged FROM finished WHERE result != x''");
       row.next();) {
    if (readFileStamp(row.text(2)) != FileStamp{row.number(3), row.number(4)})
      missing.emplace_back(row.text(0), row.text(1));
  }
  for (const auto& [folder, name] : missing) deleteFinished(connection, folder, name);
}

}  // namespace

FinishedFiles::FinishedFiles() = default;
FinishedFiles::~FinishedFiles() = default;

template <class Work>
void FinishedFiles::withConnection(const Work& work) {
  const std::lock_guard lock(mutex_);
  constexpr int attemptsAtFile = 2;
  for (int attempt = 0; attempt <= attemptsAtFile; ++attempt) {
    try {
      const std::string place = attempt < attemptsAtFile ? databasePath() : ":memory:";
      if (!connection_) connection_ = std::make_unique<SqliteConnection>(place, finishedTable);
      return work(*connection_);
    } catch (const SqliteError& error) {
      connection_.reset();
      if (!error.meansDamage) continue;
      for (const char* ending : {"", "-wal", "-shm"}) unlink((databasePath() + ending).c_str());
    }
  }
}

void FinishedFiles::start(const std::vector<std::string>& inputFolders, Time now) {
  constexpr std::chrono::days longestAbsence{366};
  withConnection([&](SqliteConnection& connection) {
    forgetMissingResults(connection);
    for (const std::string& folder : inputFolders)
      connection.run("UPDATE finished SET watched = ? WHERE folder = ?", numberOf(now), folder);
    connection.run("DELETE FROM finished WHERE watched < ?", numberOf(now - longestAbsence));
  });
}

void FinishedFiles::expectResult(const std::string& folder, const ArrivedFile& file,
                                 const std::string& hidden, const std::string& path, Time now) {
  const std::string disk = topOfDisk(folder);
  const FileStamp result = readFileStamp(hidden).value_or(FileStamp());
  withConnection([&](SqliteConnection& connection) {
    connection.run("INSERT OR REPLACE INTO finished VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", folder, file.name,
                   file.stamp.size, file.stamp.changed, numberOf(now), numberOf(now), disk, path, result.size,
                   result.changed);
  });
}

void FinishedFiles::noteSettled(const std::string& folder, const ArrivedFile& file) {
  withConnection([&](SqliteConnection& connection) {
    connection.run("UPDATE finished SET result = x'' WHERE folder = ? AND name = ?", folder, file.name);
  });
}

std::optional<FinishedFiles::Finished> FinishedFiles::find(const std::string& folder,
                                                           const ArrivedFile& file) {
  std::optional<Finished> found;
  withConnection([&](SqliteConnection& connection) {
    SqliteQuery row = connection.query(
        "SELECT since, result FROM finished WHERE folder = ? AND name = ? AND size = ? AND changed = ?",
        folder, file.name, file.stamp.size, file.stamp.changed);
    if (row.next()) found = {Time(Time::duration(row.number(0))), row.text(1).empty()};
  });
  return found;
}

void FinishedFiles::forget(const std::string& folder, const ArrivedFile& file) {
  withConnection([&](SqliteConnection& connection) { deleteFinished(connection, folder, file.name); });
}

void FinishedFiles::keepListed(const std::string& folder, const std::vector<ArrivedFile>& listed) {
  withConnection([&](SqliteConnection& connection) {
    std::vector<std::string> gone;
    std::string disk;
    for (SqliteQuery row = connection.query("SELECT name, disk FROM finished WHERE folder = ?", folder);
         row.next();) {
      if (std::ranges::binary_search(listed, row.text(0), {}, &ArrivedFile::name)) continue;
      if (disk.empty()) disk = topOfDisk(folder);
      if (row.text(1) == disk) gone.push_back(row.text(0));
    }
    for (const std::string& name : gone) deleteFinished(connection, folder, name);
  });
}
