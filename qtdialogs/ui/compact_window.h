#pragma once

#include "interfaces/compact_window.h"
#include "widgets/dialog.h"

/// A small window that can stand in for the main window. It only tells its caller what the user does, and
/// shows what the caller tells it.
class marld : public CblDialog {
 public:
  enum Item {
    prescan = 1012,
    process = 1017,
    quit = 1018,
    productName = 1029,
    userMode = 1030,
    imageMode = 1031,
    filter = 1032,
    zoom = 1036,
    zoomValue = 1037,
    quality = 1043,
    outputWidth = 1044,
    outputHeight = 1045,
    widthUnit = 1190,
    heightUnit = 1191
  };

  explicit marld(const MarldSettingsBlock& settings);

  void initialise(const MarldSettingsBlock& settings);
  void take(const MarldMessage& message);

 private:
  static Node describe();
  void onCommand(int id) override;
  void closeEvent(QCloseEvent* event) override;
  void changeEvent(QEvent* event) override;

  void showUserMode();
  void showTable(Item box, const MarldItemTable& choices);
  void showZoom();
  void showSize();
  void showPrescanRunning(bool isRunning);
  void sendChoice(Item box);
  void moveZoom();
  void switchUnit();
  void send(const BridgeCallbackMessage& message) const;

  MarldSettingsBlock settings_;
};
