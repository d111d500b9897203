#pragma once

#include <QImage>
#include <QObject>
#include <map>

#include "print/dialog/canvas/page_canvas.h"
#include "print/ui/printer.h"
#include "print/ui/proof/proofing.h"

/// Shows the wedge and the legend of a proof on the canvas, while proofing is on.
class ProofMarks : public QObject {
 public:
  ProofMarks(const Proofing& proofing, const CblPrinter& printer, LayoutEditor& editor,
             ScreenPictures& pictures, CblPageCanvas& canvas, CblIcmProfile monitor);

 private:
  void update();
  void convertWedge();
  std::string profileNameOf(const std::string& path);

  const Proofing& proofing_;
  const CblPrinter& printer_;
  LayoutEditor& editor_;
  ScreenPictures& pictures_;
  CblPageCanvas& canvas_;
  CblIcmProfile monitor_;
  Page marks_;
  QImage wedge_;
  std::map<std::string, std::string> profileNames_;
  PagePainter painter_;
  TaskGroup tasks_;
};
