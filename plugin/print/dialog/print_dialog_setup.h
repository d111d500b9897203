#pragma once

#include <functional>
#include <string>
#include <vector>

#include "colormanagement/working_space.h"
#include "pipeline/run_settings.h"
#include "print/layout/layout.h"
#include "settings/stores/record_store.h"
#include "thumbnails/listed_picture.h"

class Proofing;
class QWidget;

/// Pictures that the one who opens the dialog offers beside folders and albums.
struct HostList {
  std::string name;
  ListedPictures pictures;
};

/// What the print dialog needs of the rest of the program.
struct PrintDialogSetup {
  TaggedRecordFile& appStore;
  RunSettings settings = {};
  EblMeasureUnit unit = EblMeasureUnit::centimeter;  ///< The dialog begins with it.
  std::string albumRoot = {};                        ///< The user keeps the albums there.
  WorkingSpace workingSpace = {};
  CblIcmProfile monitor = {};
  std::vector<HostList> hostLists = {};
  std::string folder = {};       ///< The browser begins here when it remembers no folder.
  std::string albumFolder = {};  ///< It is that of the current album.
  bool offersAlbums = true;
  Proofing* proofing = nullptr;  ///< Without it there are no proofs.
  /// It is asked before a proof is printed.
  std::function<bool(QWidget* owner)> confirmProof = {};

  // An empty function has no button.
  std::function<void(QWidget* owner)> showAbout = {};
  std::function<void(QWidget* owner)> showWelcome = {};
};

// The tables of tool tips, and the topics of help.
constexpr int printPanelTips = 1615, printPreviewTips = 1616;
constexpr int layoutMovieTopic = 1616, layoutManualTopic = 1615;
