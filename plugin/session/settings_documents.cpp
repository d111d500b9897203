#include "session/settings_documents.h"

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "session/stored_preferences.h"

BackgroundDocument::BackgroundDocument(std::string path)
    : path_(std::move(path)), text_(readTextFile(path_).value_or("")) {}

bool BackgroundDocument::save(std::string text) {
  if (text == text_ && commits_.result().value_or(true)) return true;
  auto version = std::make_unique<NewFile>(path_);
  if (!version->write(text)) return false;
  text_ = std::move(text);
  commits_.start(std::move(version));
  return true;
}

SettingsDocuments::SettingsDocuments()
    : preferences(preferencesDocumentPath()),
      albumNote(albumNotePath()),
      currentImage(joinPath(getPrefsFolder(), "CurrentImage.xml")) {}

bool SettingsDocuments::wait() {
  bool areSaved = true;
  for (BackgroundDocument* document : {&preferences, &albumNote, &currentImage}) areSaved &= document->wait();
  return areSaved;
}
