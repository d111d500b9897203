#include "film/film_names.h"

#include "film/factory_films.h"
#include "film/film_stores.h"
#include "settings/stores/string_list_record.h"

namespace {

/// The id of the list of makers, as a text and as a record. The lists of their film lines follow it.
constexpr int makerList = 2270, makerCount = 9;

std::vector<std::string> readList(const TaggedRecordFile& appStore, int id) {
  const auto stored = readStringListRecord(appStore, id);
  return stored.empty() ? loadStringListFromStringTable(textWithId(id)) : stored;
}

/// Moves the longest item that `rest` begins with, before a blank, to `prefix`. Gives its number, from 1.
int matchNamePrefix(std::string& rest, std::string& prefix, const std::vector<std::string>& items) {
  int number = 0;
  for (std::size_t i = 0; i < items.size(); ++i) {
    if (items[i].size() > prefix.size() && rest.starts_with(items[i] + ' '))
      prefix = items[i], number = int(i) + 1;
  }
  if (number != 0) rest.erase(0, prefix.size() + 1);
  return number;
}

}  // namespace

std::vector<NamedFilm> listFilms(const TaggedRecordFile& store, const TaggedRecordFile& appStore) {
  auto records = listRecords(store, filmRecordType,
                             {.lowestId = 1, .secondGroupFrom = firstUserFilmId, .isSorted = true});
  if (records.empty())
    for (const FactoryFilm& film : factoryFilms()) records.push_back({film.id, film.name});

  const auto makers = readList(appStore, makerList);
  std::vector<NamedFilm> films;
  for (const ListedRecord& record : records) {
    NamedFilm& film = films.emplace_back(NamedFilm{record.id, {}, {}, record.name});
    const int maker = matchNamePrefix(film.rest, film.maker, makers);
    if (maker >= 1 && maker <= makerCount)
      matchNamePrefix(film.rest, film.line, readList(appStore, makerList + maker));
  }
  return films;
}

void mergeFilmLines(const TaggedRecordFile& file, TaggedRecordFile& appStore) {
  for (int id = makerList + 1; id <= makerList + makerCount; ++id) {
    if (readStringListRecord(file, id).empty()) continue;
    if (readStringListRecord(appStore, id).empty())
      writeStringListFromStringTable(appStore, textWithId(id), id);
    mergeStringListRecords(file, id, appStore, id);
  }
}
