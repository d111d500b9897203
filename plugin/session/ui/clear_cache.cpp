#include "session/ui/clear_cache.h"

#include "platform/files/folders.h"
#include "platform/files/raw_cache.h"
#include "platform/string_table.h"
#include "widgets/standard/alerts.h"

namespace {

enum Text { errorCaption = 100, warningCaption = 500, askToDelete = 7039, notDeleted = 79003 };
constexpr int answerYes = 6;

bool deleteIfWanted(QWidget* owner, const PreferencesRecord& preferences, auto remove) {
  if (showAlertByIds(warningCaption, askToDelete, true, owner) != answerYes) return false;
  RawCache::Settings settings;
  settings.albumRoot = preferences.Special_Album_Folder;
  if (remove(RawCache(settings))) return true;
  showAlertWithText(errorCaption, fillText(stringText(notDeleted), {getCacheFolder(settings.albumRoot)}),
                    false, owner);
  return false;
}

}  // namespace

bool clearCacheFolder(QWidget* owner, const PreferencesRecord& preferences, const std::string& album) {
  return deleteIfWanted(owner, preferences,
                        [&](const RawCache& cache) { return cache.clearCacheFolder(album); });
}

bool deleteCacheFolder(QWidget* owner, const PreferencesRecord& preferences) {
  return deleteIfWanted(owner, preferences, [](const RawCache& cache) { return cache.deleteCacheFolder(); });
}
