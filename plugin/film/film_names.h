#pragma once

#include <string>
#include <vector>

#include "settings/stores/record_list.h"

/// A profile's name begins with its maker and its film line, where those are known. An empty maker or line
/// stands for all others.
struct NamedFilm {
  int id = 0;
  std::string maker, line, rest;
  bool operator==(const NamedFilm&) const = default;
};

/// The profiles of a source: the factory's, then the user's, each sorted by name.
std::vector<NamedFilm> listFilms(const TaggedRecordFile& store, const TaggedRecordFile& appStore);

/// Adds the film lines that another program's file knows.
void mergeFilmLines(const TaggedRecordFile& file, TaggedRecordFile& appStore);
