#pragma once

#include <map>
#include <optional>
#include <string>

#include "film/film_catalogue.h"
#include "platform/outcome.h"
#include "settings/stores/record_store.h"

/// A number stands for the same curves for ever, so a negative keeps its film. What the user deletes or
/// replaces only leaves the lists, and goes on as a former film. An import replaces films of the program
/// under their numbers; pictures bring their own along, see `CblFilmProfileSet::adoptFilm`.
constexpr RecordType filmRecordType = "NgFm", formerFilmType = "OldF";

/// A set that only reads takes no store away from the one that writes.
enum class FilmAccess { writing, reading };

/// The film profiles of all sources. Each source has a store of its own, which is opened, or made, when it is
/// first needed. No store and no profile of the user's is ever deleted here.
class CblFilmProfileSet {
 public:
  /// `appStore` keeps what the user chose last and the film lines.
  explicit CblFilmProfileSet(TaggedRecordFile& appStore, FilmAccess access = FilmAccess::writing)
      : appStore_(appStore), access_(access) {}

  /// It can only be read while another instance of the program has it, and is closed when it can't be had.
  TaggedRecordFile& storeForTypeCode(std::string_view code) { return entryStore(findEntryByTypeCode(code)); }
  /// The same, but taken over if the other instance has let go of it since.
  TaggedRecordFile& storeToChange(std::string_view code) { return takeStore(findEntryByTypeCode(code)); }
  /// Tells whether this is one of the stores that are open.
  bool hasStoreAt(const std::string& path) const;
  /// Waits until all is on the disk.
  bool closeAllEntryStores();

  /// False only when the profile is known to be gone.
  bool mayExist(const FilmChoice& film);
  /// The user has deleted it, or stored another over it.
  bool isFormer(const FilmChoice& film) {
    return storeForTypeCode(film.source).getRecordSize(formerFilmType, film.id).has_value();
  }
  /// Gives nothing when the profile is missing or damaged, or its store can't be read.
  std::optional<FilmCurveSet> findFilmCurveSet(const FilmChoice& film);
  /// The draft, if there is one. Without its profile a film has the standard one.
  FilmCurveSet loadFilmCurveSet(const FilmChoice& film);
  /// Curves that are being edited stand in for the stored ones until `dropDraft`.
  void setDraft(const FilmChoice& film, FilmCurveSet curves) { drafts_ = {{film, std::move(curves)}}; }
  void dropDraft() { drafts_.clear(); }
  /// For a film that comes with a picture, perhaps from another computer or from before an import: gives the
  /// number that it has here, which is a new one unless its curves are known.
  FilmChoice adoptFilm(const FilmChoice& film, const FilmCurveSet& curves);

  /// Takes the place of the user's profile of this name, `origin` before any other, or adds one of its source
  /// and kind. Gives the id, which is new unless these are the curves that it had. Throws `WorkFailed`.
  int saveUserFilmProfile(const FilmChoice& origin, const std::string& name, const FilmCurveSet& curves);
  /// Takes the profiles and film lines of another program's file; the user's own stay. A copy of one of the
  /// stores here doesn't say whose it is, so its profiles go to `source`. Gives how many profiles came.
  /// Throws `WorkFailed`.
  int importFilmProfiles(const TaggedRecordFile& file, std::string_view source);

  /// New frames get the source that the user chose last, or else that of the scanner.
  std::string sourceForScanner(int makerId, int modelNumber) const;
  void saveSourceFilmChoice(const FilmChoice& film);
  /// The profile that was used last with a source.
  FilmChoice loadSourceFilmChoice(std::string_view source);

 private:
  TaggedRecordFile& entryStore(const FilmCatalogueEntry& entry);
  TaggedRecordFile& takeStore(const FilmCatalogueEntry& entry);
  void installFactoryFilmProfiles(TaggedRecordFile& store, const FilmCatalogueEntry& entry);
  int importInto(const FilmCatalogueEntry& entry, const TaggedRecordFile& file);
  int importUserFilms(const FilmCatalogueEntry& entry, const TaggedRecordFile& file);

  TaggedRecordFile& appStore_;
  FilmAccess access_;
  std::map<int, TaggedRecordFile> stores_;  ///< by the key of their entry
  FilmProfiles drafts_, adopted_;           ///< The latter have found no place in a store.
};
