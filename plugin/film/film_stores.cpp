/*
 * Keeps film curves in one store for each source and gives them back by source and number. Lookups
 * go through `entryStore`, which leaves a store as it was found, whereas saving and importing go
 * through `takeStore`, which tries again for one that another instance holds. Loading looks at
 * drafts, adopted films, current and former records, then the factory's films in memory, so a
 * closed store still yields curves. Saving changed curves gives a new number and retires the old
 * record.
 */
#include "film/film_stores.h"

#include <algorithm>
#include <limits>

#include "film/factory_films.h"
#include "film/film_names.h"
#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "settings/frames/frame_defaults.h"
#include "settings/stores/presets.h"

namespace {

// Record 128 holds the source chosen last, and 1000 plus a source's key its last film, so key 3
// would have record 1003.
constexpr RecordType choiceType = "NgF0";
constexpr int lastSourceId = 128, firstLastFilmId = 1000;
/// A frame has 16 bits for it.
constexpr int highestFilmId = std::numeric_limits<std::int16_t>::max();

std::optional<FilmCurveSet> readProfile(const TaggedRecordFile& store, RecordType type, int id) {
  const auto record = store.readRecord(type, id);
  return record ? readFilmCurveSet(*record) : std::nullopt;
}

bool holdsFilm(const TaggedRecordFile& store, int id) {
  return store.getRecordSize(filmRecordType, id).has_value();
}

// Colour films must stay below `firstMonochromeUserFilmId`, as the number alone tells the kind.
// Callers compare the number with `highestFilmId` before writing.
int nextUserFilmId(const TaggedRecordFile& store, bool isMonochrome) {
  if (isMonochrome) return store.nextRecordIdFrom(filmRecordType, firstMonochromeUserFilmId);
  return store.nextRecordIdFrom(filmRecordType, firstUserFilmId, firstMonochromeUserFilmId);
}

/// Negatives may name a film that isn't in the lists any more.
bool isIdFree(const TaggedRecordFile& store, int id, const FilmCurveSet& curves) {
  const auto former = readProfile(store, formerFilmType, id);
  return !holdsFilm(store, id) && (!former || former == curves);
}

[[noreturn]] void failToStore(const TaggedRecordFile& store, const FilmCatalogueEntry& entry) {
  throw WorkFailed(fillText(store.holder().empty() ? Text::filmsNotStored : Text::filmsInUse,
                            {getObvertaFolder() + std::string(entry.name)}));
}

}  // namespace

TaggedRecordFile& CblFilmProfileSet::entryStore(const FilmCatalogueEntry& entry) {
  return stores_.contains(entry.key) ? stores_[entry.key] : takeStore(entry);
}

TaggedRecordFile& CblFilmProfileSet::takeStore(const FilmCatalogueEntry& entry) {
  // The entry is made even if opening fails, so `entryStore` finds it from then on and doesn't try
  // again at each lookup. References into the map stay valid while other stores are added.
  TaggedRecordFile& store = stores_[entry.key];
  if (store.isOpen() && store.holder().empty()) return store;
  const std::string folder = getObvertaFolder();
  if (folder.empty()) return store;
  const std::string path = folder + std::string(entry.name);
  if (access_ == FilmAccess::writing && store.open(path) == StoreStatus::open)
    installFactoryFilmProfiles(store, entry);
  else
    store.openForReading(path);
  return store;
}

void CblFilmProfileSet::installFactoryFilmProfiles(TaggedRecordFile& store, const FilmCatalogueEntry& entry) {
  const auto isInstalled = [&](const FactoryFilm& film) { return holdsFilm(store, film.id); };
  // One missing film is enough to write them all again, and only then are old profiles fetched
  // from the application store.
  if (std::ranges::all_of(factoryFilms(), isInstalled)) return;
  TaggedRecordFile::Changes changes(store);
  for (const FactoryFilm& film : factoryFilms())
    store.writeRecord(filmRecordType, film.id, filmCurveSetRecord(film.curves), film.name);
  // Early versions kept all profiles in the application store.
  if (entry.typeCode == otherFilmSource) {
    for (const int id : appStore_.recordIds(filmRecordType)) {
      if (id >= firstUserFilmId && !holdsFilm(store, id))
        copyRecordsInIdRange(appStore_, store, filmRecordType, id, id);
    }
  }
  (void)changes.save();  // without it, the factory's profiles come from memory
}

bool CblFilmProfileSet::hasStoreAt(const std::string& path) const {
  return std::ranges::any_of(stores_, [&](const auto& entry) { return entry.second.isAt(path); });
}

bool CblFilmProfileSet::closeAllEntryStores() {
  bool isSafe = true;
  // `&=` doesn't stop at a failure, so the other stores are closed too. Clearing the map ends all
  // references that were given out; the next use opens the stores afresh.
  for (auto& [key, store] : stores_) isSafe &= !store.isOpen() || store.close();
  stores_.clear();
  return isSafe;
}

bool CblFilmProfileSet::mayExist(const FilmChoice& film) {
  const TaggedRecordFile& store = storeForTypeCode(film.source);
  return !store.isOpen() || holdsFilm(store, film.id) || store.getRecordSize(formerFilmType, film.id) ||
         adopted_.contains(film);
}

std::optional<FilmCurveSet> CblFilmProfileSet::findFilmCurveSet(const FilmChoice& film) {
  // Adopted curves go first, as the store may hold a different film under the same number. A
  // current record goes before a former one.
  if (const auto adopted = adopted_.find(film); adopted != adopted_.end()) return adopted->second;
  for (const RecordType type : {filmRecordType, formerFilmType})
    if (auto stored = readProfile(storeForTypeCode(film.source), type, film.id)) return stored;
  return std::nullopt;
}

FilmCurveSet CblFilmProfileSet::loadFilmCurveSet(const FilmChoice& film) {
  if (const auto draft = drafts_.find(film); draft != drafts_.end()) return draft->second;
  if (const auto stored = findFilmCurveSet(film)) return *stored;
  const auto factory = std::ranges::find(factoryFilms(), film.id, &FactoryFilm::id);
  // An unknown number ends at the standard film of the same source. `standardFilmId` must be among
  // the factory's films, or this would call itself without end.
  return factory != factoryFilms().end() ? factory->curves : loadFilmCurveSet({film.source, standardFilmId});
}

int CblFilmProfileSet::saveUserFilmProfile(const FilmChoice& origin, const std::string& name,
                                           const FilmCurveSet& curves) {
  TaggedRecordFile& store = storeToChange(origin.source);
  // Imported films may have the name of another.
  const bool isOwnName =
      holdsFilm(store, origin.id) && store.getRecordName(filmRecordType, origin.id) == name;
  // Two films may share a name, so a search by name could retire the wrong one; an origin that
  // already has this name is taken itself.
  const auto taken = isOwnName ? origin.id : store.findRecordByName(filmRecordType, name);
  // Unchanged curves need no new number and no writing. Numbers below `firstUserFilmId` aren't
  // replaced, so saving under one of their names fails.
  if (taken && *taken >= firstUserFilmId && readProfile(store, filmRecordType, *taken) == curves)
    return *taken;
  TaggedRecordFile::Changes changes(store);
  // The number is drawn while the old film still has its record. Saving over film 2502 can thus
  // give 2503, and negatives with 2502 keep their curves.
  const int id = nextUserFilmId(store, isMonochromeFilmId(origin.id));
  const bool isNameFree =
      !taken || (*taken >= firstUserFilmId && retireRecord(store, filmRecordType, formerFilmType, *taken));
  if (!isNameFree || id > highestFilmId ||
      !store.writeRecord(filmRecordType, id, filmCurveSetRecord(curves), name) || !changes.save())
    failToStore(store, findEntryByTypeCode(origin.source));
  return id;
}

FilmChoice CblFilmProfileSet::adoptFilm(const FilmChoice& film, const FilmCurveSet& curves) {
  // `loadFilmCurveSet` falls back on the standard film, so equal curves alone don't prove that the
  // number is known here.
  if (mayExist(film) && loadFilmCurveSet(film) == curves) return film;
  TaggedRecordFile& store = storeForTypeCode(film.source);
  const bool isMonochrome = isMonochromeFilmId(film.id);
  // A film adopted before is found here by its curves, so a second picture with it gets the same
  // number.
  for (const int id : store.recordIds(formerFilmType))
    if (isMonochromeFilmId(id) == isMonochrome && readProfile(store, formerFilmType, id) == curves)
      return {film.source, id};
  TaggedRecordFile::Changes changes(store);
  const int id = nextUserFilmId(store, isMonochrome);
  const RecordBytes record = filmCurveSetRecord(curves);
  // A user's number may belong to a different film here, so only lower numbers lend their name.
  const std::string name = film.id < firstUserFilmId ? store.getRecordName(filmRecordType, film.id) : "";
  // The number is given as to any other film, so that it is never given again.
  if (id <= highestFilmId &&
      store.writeRecord(filmRecordType, id, record, name.empty() ? "Film eines anderen Rechners" : name) &&
      retireRecord(store, filmRecordType, formerFilmType, id) && changes.save())
    return {film.source, id};
  // Without a place in the store the film keeps its number, and its curves last only as long as
  // this set.
  adopted_[film] = curves;
  return film;
}

int CblFilmProfileSet::importFilmProfiles(const TaggedRecordFile& file, std::string_view source) {
  int count = importUserFilms(findEntryByTypeCode(source), file);
  for (const FilmCatalogueEntry& entry : filmCatalogue()) count += importInto(entry, file);
  mergeFilmLines(file, appStore_);
  return count;
}

// Sources may share a resource type; a profile in the file then goes to each of them and is
// counted each time.
int CblFilmProfileSet::importInto(const FilmCatalogueEntry& entry, const TaggedRecordFile& file) {
  const RecordType type(entry.resourceType());
  if (file.countRecords(type) == 0) return 0;
  TaggedRecordFile& store = takeStore(entry);
  TaggedRecordFile::Changes changes(store);
  int count = 0;
  for (const int id : file.recordIds(type)) {
    const auto curves = readProfile(file, type, id);
    // Numbers below `firstUserFilmId` are simply written over; a higher one must be free, since a
    // user's film may have it.
    if (!curves || id < 1 || id > highestFilmId || (id >= firstUserFilmId && !isIdFree(store, id, *curves)))
      continue;
    if (!store.writeRecord(filmRecordType, id, filmCurveSetRecord(*curves), file.getRecordName(type, id)))
      failToStore(store, entry);
    ++count;
  }
  if (count > 0 && !changes.save()) failToStore(store, entry);
  return count;
}

/// Every store counts its user's films from the same id, so a film is known by its name.
int CblFilmProfileSet::importUserFilms(const FilmCatalogueEntry& entry, const TaggedRecordFile& file) {
  if (file.countRecords(filmRecordType) == 0) return 0;
  TaggedRecordFile& store = takeStore(entry);
  TaggedRecordFile::Changes changes(store);
  int count = 0;
  for (const int id : file.recordIds(filmRecordType)) {
    const auto curves = readProfile(file, filmRecordType, id);
    const std::string name = file.getRecordName(filmRecordType, id);
    // A name that is already here counts as the same film, so importing a file twice adds nothing
    // the second time.
    if (!curves || id < firstUserFilmId || store.findRecordByName(filmRecordType, name)) continue;
    const int newId = isIdFree(store, id, *curves) ? id : nextUserFilmId(store, isMonochromeFilmId(id));
    if (newId > highestFilmId || !store.writeRecord(filmRecordType, newId, filmCurveSetRecord(*curves), name))
      failToStore(store, entry);
    ++count;
  }
  if (count > 0 && !changes.save()) failToStore(store, entry);
  return count;
}

std::string CblFilmProfileSet::sourceForScanner(int makerId, int modelNumber) const {
  std::array<char, 4> stored{};
  if (!appStore_.readRecord(choiceType, lastSourceId, stored))
    return std::string(typeCodeForScanner(makerId, modelNumber));
  // The four characters are stored backwards, so `NgFe` lies there as `eFgN`.
  return std::string(findEntryByTypeCode(std::string(stored.rbegin(), stored.rend())).typeCode);
}

void CblFilmProfileSet::saveSourceFilmChoice(const FilmChoice& film) {
  TaggedRecordFile::Changes changes(appStore_);
  appStore_.writeRecord(choiceType, lastSourceId, storedFilmMaker(film.source), "Scanner type");
  appStore_.writeRecord(choiceType, firstLastFilmId + findEntryByTypeCode(film.source).key,
                        std::int16_t(film.id), "Curve id");
  (void)changes.save();  // only a convenience is lost
}

FilmChoice CblFilmProfileSet::loadSourceFilmChoice(std::string_view source) {
  std::int16_t id = standardFilmId;
  appStore_.readRecord(choiceType, firstLastFilmId + findEntryByTypeCode(source).key, id);
  const TaggedRecordFile& store = storeForTypeCode(source);
  // A retired or missing film gives way to the standard one for new frames, but while the store is
  // closed the remembered number stands, as it can't be checked.
  return {std::string(source), !store.isOpen() || holdsFilm(store, id) ? int(id) : standardFilmId};
}
