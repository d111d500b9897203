#pragma once

#include <string>
#include <vector>

#include "film/film_curves.h"

constexpr int standardFilmId = 1, linearFilmId = 2, monochromeFilmId = 2000;
/// The profiles below it can't be changed or deleted.
constexpr int firstUserFilmId = 2501;
/// A profile's record has no place to say so: the id tells what the user has made of black-and-white film.
constexpr int firstMonochromeUserFilmId = 20000;

constexpr bool isMonochromeFilmId(int id) {
  return id == monochromeFilmId || id >= firstMonochromeUserFilmId;
}

struct FactoryFilm {
  int id;
  std::string name;
  FilmCurveSet curves;
};

/// The profiles that every film source begins with, the standard one first. They are computed from a model of
/// film and paper; none is measured from a real film.
const std::vector<FactoryFilm>& factoryFilms();

/// It is also true of what the user has made of such a profile. It says nothing of how the layers of a film
/// differ.
bool comesFromFilmModel(const FilmCurveSet& set);
