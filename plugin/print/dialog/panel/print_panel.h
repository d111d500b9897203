#pragma once

#include "print/dialog/panel/panel_part.h"

class PictureFields;
class SourceBrowser;

/// The three tabs beside the page, and the buttons that print.
class PrintPanel : public PanelPart {
  Q_OBJECT

 public:
  enum Item {
    // The parts have items of their own.
    browserPart = 1397,
    picturePart = 1401,
    printerPart = 1439,
    proofPart = 1526,
    templatesPart = 1414,

    pdf = 1312,
    pageSetup = 1407,
    print = 1408,
    close = 1409,
    pages = 1467,
    defaultProfile = 1525,
    gridSettings = 1528,
    welcome = 1529
  };

  explicit PrintPanel(PrintDesk* desk);

  SourceBrowser& browser() const;
  PictureFields& pictureFields() const;

 signals:
  void printRequested(bool asPdf);
  void closeRequested();

 protected:
  void onCommand(int id) override;

 private:
  Nodes optionControls();
};
