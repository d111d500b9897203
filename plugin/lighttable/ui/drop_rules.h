#pragma once

#include "browser/picture_drag.h"
#include "lighttable/light_table_layout.h"

enum class DropPlace { none, albumPane, albumButton, albumRow, folderRow, navigator, deleteButton };

enum class DropEffect {
  refused,
  copyIntoAlbum,
  moveWithinAlbum,
  copyIntoFolder,
  moveIntoFolder,
  showFolder,
  trash,
  copyNotOffered
};

struct DropCase {
  EblDragSourceKind kind;
  DropPlace place;
  EblPreviewMode mode = EblPreviewMode::off;
  bool hasShift = false;
  bool isOneFolder = false;
};

/// Says what a drop on the light table would do.
inline DropEffect hitTestLightTableDrop(const DropCase& drop) {
  using enum EblDragSourceKind;
  const bool hasAlbum = drop.mode != EblPreviewMode::inAlbum,
             hasOverview = drop.mode != EblPreviewMode::inOverview;
  const bool isNewToAlbum = drop.kind == files || drop.kind == overview || drop.kind == outside;
  const bool isFromPane = drop.kind == overview || drop.kind == albumPane;
  const auto effectIf = [](bool isAccepted, DropEffect effect) {
    return isAccepted ? effect : DropEffect::refused;
  };
  switch (drop.place) {
    case DropPlace::albumPane:
      if (drop.kind == albumPane) return effectIf(hasAlbum, DropEffect::moveWithinAlbum);
      [[fallthrough]];
    case DropPlace::albumButton:
      return effectIf(hasAlbum && isNewToAlbum, DropEffect::copyIntoAlbum);
    case DropPlace::albumRow:
      return effectIf(drop.kind == overview || drop.kind == outside || (drop.kind == albumPane && hasAlbum),
                      DropEffect::copyIntoAlbum);
    case DropPlace::folderRow:
      if (isFromPane)
        return effectIf(hasOverview, drop.hasShift ? DropEffect::moveIntoFolder : DropEffect::copyIntoFolder);
      [[fallthrough]];
    case DropPlace::navigator:
      return effectIf(hasOverview && drop.kind == outside && drop.isOneFolder, DropEffect::showFolder);
    case DropPlace::deleteButton:
      return effectIf(isFromPane || drop.kind == files || drop.kind == album, DropEffect::trash);
    default:
      return DropEffect::refused;
  }
}
