#include "session/ui/clear_cache.h"

#include "platform/files/folders.h"
#include "platform/files/raw_cache.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/standard/alerts.h"

namespace {

bool deleteIfWanted(QWidget* owner, const PreferencesRecord& preferences, auto remove) {
  const std::string question =
      stringText(Text::askDeleteFiles) +
      "\n\nDer Cache enthält nur umgerechnete Kameradateien. Ihre Bilder bleiben, wie sie sind.";
  if (askYesNo(Text::warningCaption, question, owner) != Answer::yes) return false;
  RawCache::Settings settings;
  settings.albumRoot = usableAlbumRoot(preferences.Special_Album_Folder);
  if (remove(RawCache(settings))) return true;
  showError(fillText(Text::folderNotEmptied, {getCacheFolder(settings.albumRoot)}), owner);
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
