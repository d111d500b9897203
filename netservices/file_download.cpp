/*
 * Writes the bytes of a transfer into a nameless file and gives it a name on request. A failed
 * transfer is told to the listener at once; a good one first goes through `bringToDisk`, whose
 * task flushes the file before the listener hears of the end. The owner calls one of the keeping
 * methods after that.
 */
#include "netservices/file_download.h"

#include <set>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/write_error.h"

FileDownload::FileDownload(const TransferOrder& order, const std::string& folder, Listener listener)
    : folder_(folder), listener_(std::move(listener)), file_(NewFile::InFolder{folder}) {
  requireGoodFile();
  // The call may destroy this object and `listener_` with it, so the function is copied.
  const auto ended = [this, tell = listener_.ended](const Outcome& outcome) {
    outcome.isDone() ? bringToDisk() : tell(outcome);
  };
  // The transfer starts sending in its constructor, so the file has been checked before.
  transfer_.emplace(order, Transfer::Listener{[this](const QByteArray& bytes) { write(bytes); }, ended});
}

void FileDownload::write(const QByteArray& bytes) {
  constexpr int keptBytes = 64;
  // After 40 bytes the next piece adds at most 24, and after 64 none.
  beginning_ += bytes.left(keptBytes - beginning_.size());
  file_.write(std::as_bytes(std::span(bytes)));
  requireGoodFile();
  listener_.progressed(transfer_->received(), transfer_->announced());
}

void FileDownload::bringToDisk() {
  disk_.start(
      [this](Progress&) {
        if (!file_.flush()) requireGoodFile();
      },
      listener_.ended);
}

void FileDownload::keepInPlaceOf(const std::string& name) {
  if (!file_.takeNameOver(joinPath(folder_, name))) requireGoodFile();
}

std::string FileDownload::keepUnderFreeName(const std::string& name) {
  const std::string wanted = joinPath(folder_, name);
  std::set<std::string> taken;
  std::string path = wanted;
  // A refusal means a taken name or a broken file; the check inside the loop tells them apart, or
  // a broken file would keep it going.
  while (!file_.takeFreeName(path)) {
    requireGoodFile();
    taken.insert(path);
    path = makeUniqueFileName(wanted, [&](const std::string& tried) { return taken.contains(tried); });
  }
  return path;
}

void FileDownload::requireGoodFile() const {
  if (!file_.isGood())
    throw WorkFailed("Die Datei konnte nicht angelegt werden: " + describeWriteError(file_.error()));
}
