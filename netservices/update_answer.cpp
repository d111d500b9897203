#include "netservices/update_answer.h"

#include <QByteArray>
#include <algorithm>
#include <charconv>

#include "platform/files/paths.h"
#include "platform/outcome.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

std::string trimmedValue(std::string_view answer, std::string_view key) {
  return QByteArray::fromStdString(answerValue(answer, key)).trimmed().toStdString();
}

std::string fileNameInPath(std::string path) {
  path.resize(std::min(path.size(), path.find_first_of("?#")));
  const auto encoded = QByteArray::fromStdString(path.substr(path.find_last_of("/\\") + 1));
  return textFromBytes(QByteArray::fromPercentEncoding(encoded).toStdString());
}

std::optional<std::int64_t> sizeInAnswer(std::string_view answer) {
  const std::string text = trimmedValue(answer, "SIZE");
  if (text.empty()) return std::nullopt;
  std::int64_t size = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), size);
  if (error != std::errc() || end != text.data() + text.size() || size < 0)
    throw WorkFailed(stringText(Text::answerMakesNoSense));
  return size;
}

}  // namespace

std::string answerValue(std::string_view answer, std::string_view key) {
  const std::string opening = "<" + std::string(key) + ">", closing = "</" + std::string(key) + ">";
  const std::size_t start = answer.find(opening), end = answer.find(closing);
  if (start == std::string_view::npos || end == std::string_view::npos || end < start) return {};
  return textFromBytes(answer.substr(start + opening.size(), end - start - opening.size()));
}

std::optional<UpdateOffer> readUpdateOffer(std::string_view answer, bool takesAnyVersion) {
  const std::string verdict = trimmedValue(answer, "UPDATE");
  if (verdict.empty()) throw WorkFailed(stringText(Text::answerMakesNoSense));
  if (verdict.starts_with('F') && !takesAnyVersion) return std::nullopt;
  const std::string path = trimmedValue(answer, "URL"), fileName = fileNameInPath(path);
  if (!path.starts_with('/') || path.starts_with("//") || !isPlainFileName(fileName) ||
      fileName.starts_with('.'))
    throw WorkFailed("Der Server nennt keine zulässige Datei.");
  return UpdateOffer{path,
                     fileName,
                     answerValue(answer, "VERS"),
                     answerValue(answer, "DATE"),
                     sizeInAnswer(answer),
                     answerValue(answer, "USER"),
                     answerValue(answer, "PASS")};
}
