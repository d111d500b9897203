#pragma once

#include "film/ui/film_bench.h"
#include "widgets/dialog.h"
#include "widgets/windows/hints.h"

/// What the negative dialog and its pages have in common: each change can be undone and is shown in the end.
class FilmPanel : public CblDialog {
 protected:
  explicit FilmPanel(FilmBench& bench) : CblDialog(nullptr, ""), bench_(bench) {}

  FilmBench& bench() const { return bench_; }
  Workbench& workbench() const { return bench_.workbench(); }
  const FrameSettings& frame() const { return bench_.frame(); }
  Edit<FrameSettings>& edit() const { return bench_.edit(); }

  void onChangeSettled(int) override { bench_.settle(); }

 private:
  FilmBench& bench_;
};
