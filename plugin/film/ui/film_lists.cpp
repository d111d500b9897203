#include "film/ui/film_lists.h"

#include <map>

#include "film/factory_films.h"
#include "platform/string_table.h"
#include "settings/ui/record_lists.h"
#include "widgets/controls/combo_items.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "workbench/preset_list.h"

namespace {

/// The data of an entry is the id of the film that it leads to, or one of these.
enum Command { deleteEntry = -1, importEntry = -2 };

}  // namespace

Nodes FilmLists::rows() {
  return {row({label("Quelle:"), combo(sourceList)}), row({label("Hersteller:"), combo(makerList)}),
          row({label("Filmreihe:"), combo(lineList)}), row({label("Film:"), combo(filmList)})};
}

const NamedFilm& FilmLists::current() const {
  for (const int id : {shown_.id, standardFilmId})
    if (const auto found = std::ranges::find(films_, id, &NamedFilm::id); found != films_.end())
      return *found;
  return films_.front();
}

void FilmLists::show() {
  if (shown_ != filmChoiceOf(bench_.frame())) refill();
}

void FilmLists::refill() {
  shown_ = filmChoiceOf(bench_.frame());
  const TaggedRecordFile& store = bench_.films().storeForTypeCode(shown_.source);
  films_ = listFilms(store, bench_.workbench().appStore());
  if (const std::string former = store.getRecordName(formerFilmType, shown_.id); !former.empty())
    films_.push_back({shown_.id, {}, {}, former + " (früher)"});
  fillSourceList();
  fillNameList(makerList, &NamedFilm::maker);
  comboAddSeparator(dialog_, makerList);
  comboAddString(dialog_, makerList, '<' + stringText(Text::deleteEntry) + '>', deleteEntry);
  comboAddString(dialog_, makerList, '<' + stringText(Text::importEntry) + '>', importEntry);
  fillNameList(lineList, &NamedFilm::line);
  fillFilmList();
}

void FilmLists::fillSourceList() {
  const auto add = [this](const FilmCatalogueEntry& entry) {
    comboAddString(dialog_, sourceList, stringText(entry.displayText), entry.key);
  };
  if (comboGetCount(dialog_, sourceList) == 0) {
    for (const FilmCatalogueEntry* scanner : listFilmScanners()) add(*scanner);
    comboAddSeparator(dialog_, sourceList);
    add(filmCatalogue().back());
  }
  comboSelectText(dialog_, sourceList, stringText(findEntryByTypeCode(shown_.source).displayText));
}

/// Each maker, or each line of the current maker, leads to its first film.
void FilmLists::fillNameList(int list, std::string NamedFilm::*part) {
  std::map<std::string, int> firstFilms{{current().*part, current().id}};
  for (const NamedFilm& film : films_) {
    if (list == lineList && film.maker != current().maker) continue;
    const bool leadsToStandard = film.id == standardFilmId && film.*part != current().*part;
    if (leadsToStandard) firstFilms.erase(film.*part);
    firstFilms.try_emplace(film.*part, film.id);
  }
  comboClear(dialog_, list);
  for (const auto& [name, id] : firstFilms)
    if (!name.empty()) comboAddString(dialog_, list, name, id);
  if (firstFilms.contains("")) comboAddString(dialog_, list, stringText(Text::otherFilms), firstFilms[""]);
  comboSelectByData(dialog_, list, current().id);
}

void FilmLists::fillFilmList() {
  comboClear(dialog_, filmList);
  bool followsFactoryFilm = false;
  for (const NamedFilm& film : films_) {
    if (film.maker != current().maker || film.line != current().line) continue;
    const bool isUsers = film.id >= firstUserFilmId;
    if (std::exchange(followsFactoryFilm, !isUsers) && isUsers) comboAddSeparator(dialog_, filmList);
    comboAddString(dialog_, filmList, film.rest, film.id);
  }
  comboSelectByData(dialog_, filmList, current().id);
}

void FilmLists::onCommand(int id) {
  if (id != sourceList && id != makerList && id != lineList && id != filmList) return;
  const int data = comboGetItemData(dialog_, id, comboGetSelection(dialog_, id));
  if (id == sourceList) {
    chooseSource(data);
  } else if (data == deleteEntry) {
    deleteFilms();
  } else if (data == importEntry) {
    importFilms();
  } else if (data != shown_.id) {
    bench_.chooseFilm({shown_.source, data});
  }
  refill();
}

void FilmLists::chooseSource(int key) {
  const auto entry = std::ranges::find(filmCatalogue(), key, &FilmCatalogueEntry::key);
  if (entry->typeCode == shown_.source) return;
  bench_.films().saveSourceFilmChoice(shown_);
  bench_.chooseFilm(bench_.films().loadSourceFilmChoice(entry->typeCode));
}

void FilmLists::deleteFilms() {
  runDeleteRecordsDialog(&dialog_, stringText(Text::deleteFilmsTitle),
                         bench_.films().storeToChange(shown_.source),
                         {filmRecordType, {.lowestId = firstUserFilmId}, {}, formerFilmType});
}

void FilmLists::importFilms() {
  TaggedRecordFile file;
  const auto path =
      chooseForeignStore(&dialog_, bench_.workbench(), file, Text::chooseStoreFile,
                         [this](const std::string& at) { return bench_.films().hasStoreAt(at); });
  if (!path) return;
  const Outcome outcome = attempt([&] {
    if (bench_.importFilms(file, shown_.source) == 0)
      throw WorkFailed(fillText(Text::noFilmsInFile, {*path}));
  });
  bench_.settle();
  if (!outcome.isDone()) showError(outcome.reason, &dialog_);
}
