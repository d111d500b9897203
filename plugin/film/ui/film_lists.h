#pragma once

#include "film/film_names.h"
#include "film/ui/film_bench.h"
#include "widgets/dialog.h"

/// The four lists of a dialog that choose a frame's film: source, maker, film line and film.
class FilmLists {
 public:
  enum Item { sourceList = 1280, makerList = 1274, lineList = 1275, filmList = 1271 };
  static Nodes rows();

  FilmLists(CblDialog& dialog, FilmBench& bench) : dialog_(dialog), bench_(bench) {}
  /// Shows the current frame's film.
  void show();
  /// Answers the commands of the lists.
  void onCommand(int id);

 private:
  const NamedFilm& current() const;
  void refill();
  void fillSourceList();
  void fillNameList(int list, std::string NamedFilm::*part);
  void fillFilmList();
  void chooseSource(int key);
  void deleteFilms();
  void importFilms();

  CblDialog& dialog_;
  FilmBench& bench_;
  FilmChoice shown_;
  std::vector<NamedFilm> films_;
};
