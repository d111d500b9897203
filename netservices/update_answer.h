#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// A newer version on the server. Only path and name are checked; the texts are a stranger's.
struct UpdateOffer {
  std::string path;      ///< It begins with one slash, so it can't lead to another host.
  std::string fileName;  ///< It is a plain name, and not a hidden one.
  std::string version, date;
  std::optional<std::int64_t> size;
  std::string user, password;
};

/// The text between the first "<KEY>" and the first "</KEY>". It is empty when one of them is missing, or the
/// closing one comes first.
std::string answerValue(std::string_view answer, std::string_view key);

/// There is no offer when the caller has the newest version, unless it `takesAnyVersion`. Throws `WorkFailed`
/// when the answer makes no sense.
std::optional<UpdateOffer> readUpdateOffer(std::string_view answer, bool takesAnyVersion);
