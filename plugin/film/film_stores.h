#pragma once

#include <map>
#include <optional>
#include <string>

#include "film/film_catalogue.h"
#include "platform/outcome.h"
#include "settings/stores/record_store.h"

constexpr RecordType filmRecordType = "NgFm";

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
  /// The draft, if there is one. A missing or damaged profile gives the standard one.
  FilmCurveSet loadFilmCurveSet(const FilmChoice& film);
  /// Curves that are being edited stand in for the stored ones until `dropDraft`.
  void setDraft(const FilmChoice& film, FilmCurveSet curves) { drafts_ = {{film, std::move(curves)}}; }
  void dropDraft() { drafts_.clear(); }
  /// These curves count in place of the stored ones, until the user saves the profile anew.
  void setStandIns(FilmProfiles films) { standIns_ = std::move(films); }

  /// Replaces the user's profile of this name, `origin` before any other, or adds one of its source and kind.
  /// Gives the id. Throws `WorkFailed`.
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
  FilmProfiles drafts_, standIns_;
};
