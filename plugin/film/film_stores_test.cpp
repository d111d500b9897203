/*
 * Runs `CblFilmProfileSet` against real stores in a folder of the test's own. Most tests save or
 * import films, then check which numbers, names and curves come back, some after closing the
 * stores so that the answer must come from the disk. Two sets over one application store play two
 * instances of the program that compete for the same source.
 */
#include "film/film_stores.h"

#include <filesystem>
#include <set>

#include "film/factory_films.h"
#include "film/film_names.h"
#include "platform/files/folders.h"
#include "platform/files/test_files.h"
#include "settings/stores/presets.h"
#include "settings/stores/string_list_record.h"

namespace {

class FilmStores : public FolderTest {
 protected:
  FilmStores() {
    // Must come before a store is first needed, so that `getObvertaFolder` leads into the test's
    // folder and not the user's.
    setenv("XDG_DATA_HOME", folder_.path().c_str(), 1);
    appStore.open(at("application.prf"));
  }

  static FilmChoice other(int id) { return {std::string(otherFilmSource), id}; }

  // Declared before `films`, which keeps a reference to it and so must go first.
  TaggedRecordFile appStore;
  CblFilmProfileSet films{appStore};
  const FilmCurveSet mine{makeLinearFilmCurve(5)}, foreign{makeLinearFilmCurve(7)};
};

TEST_F(FilmStores, AUsersFilmSurvivesASecondInstanceANewStartAndAReinstallation) {
  EXPECT_TRUE(std::filesystem::is_empty(getObvertaFolder()));
  const int id = films.saveUserFilmProfile(other(standardFilmId), "Meiner", mine);
  EXPECT_EQ(id, 2502);
  ASSERT_TRUE(films.closeAllEntryStores());
  // Fails because the name is the factory's, yet it opens the store again, so `second` can only
  // read it below.
  EXPECT_THROW(films.saveUserFilmProfile(other(standardFilmId), "<Standard>", mine), WorkFailed);
  {
    CblFilmProfileSet second(appStore);
    EXPECT_EQ(second.loadFilmCurveSet(other(id)), mine);
    EXPECT_THROW(second.saveUserFilmProfile(other(standardFilmId), "Meiner", foreign), WorkFailed);
    ASSERT_TRUE(films.closeAllEntryStores());
    EXPECT_EQ(second.saveUserFilmProfile(other(standardFilmId), "Meiner", mine), id)
        << "once the first has ended";
  }
  // A missing factory film makes the next set install them all again, which also fetches old
  // profiles from the application store.
  films.storeForTypeCode(otherFilmSource).deleteRecord(filmRecordType, linearFilmId);
  ASSERT_TRUE(films.closeAllEntryStores());
  // This number is taken in the store, so `mine` must win there; the next one is free and gets
  // copied.
  appStore.writeRecord(filmRecordType, id, filmCurveSetRecord(foreign), "Älter");
  appStore.writeRecord(filmRecordType, id + 1, filmCurveSetRecord(foreign), "Vergessen");

  CblFilmProfileSet next(appStore);
  EXPECT_TRUE(next.mayExist(other(linearFilmId)));
  EXPECT_EQ(next.loadFilmCurveSet(other(id)), mine);
  EXPECT_EQ(next.loadFilmCurveSet(other(id + 1)), foreign);
  EXPECT_EQ(next.loadFilmCurveSet(other(id + 2)), factoryFilms().front().curves);
}

TEST_F(FilmStores, ANegativeKeepsAFilmThatIsStoredOverOrDeletedForOthers) {
  const FilmChoice first = other(films.saveUserFilmProfile(other(standardFilmId), "Meiner", mine));
  const FilmChoice second = other(films.saveUserFilmProfile(first, "Meiner", foreign));
  films.saveSourceFilmChoice(second);
  TaggedRecordFile& store = films.storeForTypeCode(otherFilmSource);
  EXPECT_EQ(listFilms(store, appStore).back(), (NamedFilm{second.id, "", "", "Meiner"}));
  ASSERT_TRUE(retireRecord(store, filmRecordType, formerFilmType, second.id));
  EXPECT_EQ(films.loadSourceFilmChoice(otherFilmSource).id, standardFilmId) << "for new negatives";
  // The origin is retired by now, so it only lends its source and kind, and the film gets a third
  // number although its curves equal the first's.
  const FilmChoice third = other(films.saveUserFilmProfile(second, "Neuer", mine));
  ASSERT_TRUE(films.closeAllEntryStores());

  EXPECT_EQ(std::set({first.id, second.id, third.id}).size(), 3U);
  for (const auto& [film, curves] : FilmProfiles{{first, mine}, {second, foreign}, {third, mine}}) {
    EXPECT_TRUE(films.mayExist(film));
    EXPECT_EQ(films.loadFilmCurveSet(film), curves) << film.id;
  }
}

TEST_F(FilmStores, AFilmIsStoredOverItselfAlsoWhenAnotherHasItsName) {
  TaggedRecordFile& store = films.storeForTypeCode(otherFilmSource);
  for (const int id : {2502, 2503})
    ASSERT_TRUE(store.writeRecord(filmRecordType, id, filmCurveSetRecord(mine), "Meiner"));
  // A search by name alone might find 2502; the origin's own name has to decide for 2503.
  films.saveUserFilmProfile(other(2503), "Meiner", foreign);
  EXPECT_FALSE(films.isFormer(other(2502)));
  EXPECT_TRUE(films.isFormer(other(2503)));
}

TEST_F(FilmStores, WhatIsMadeOfBlackAndWhiteFilmStaysBlackAndWhite) {
  const int grey = films.saveUserFilmProfile(other(monochromeFilmId), "Grau", mine);
  EXPECT_TRUE(isMonochromeFilmId(grey));
  EXPECT_EQ(films.saveUserFilmProfile(other(grey), "Grauer", mine), grey + 1);
  // The black-and-white films above use up no colour numbers, so this is still the first one.
  EXPECT_EQ(films.saveUserFilmProfile(other(standardFilmId), "Bunt", mine), 2502);
}

TEST_F(FilmStores, AStoreThatCannotBeOpenedStaysAndCostsNoFrameItsFilm) {
  // A folder in the place of the store's file keeps it from being opened, so the curves below come
  // from memory.
  std::filesystem::create_directory(getObvertaFolder() + "Others");
  EXPECT_TRUE(films.mayExist(other(2502)));
  EXPECT_EQ(films.loadFilmCurveSet(other(monochromeFilmId)), factoryFilms().back().curves);
  EXPECT_TRUE(std::filesystem::exists(getObvertaFolder() + "Others"));
}

TEST_F(FilmStores, AnImportFillsAllSourcesOfATypeAndKeepsTheUsersFilms) {
  films.saveUserFilmProfile({"NgFv", standardFilmId}, "Meiner", mine);
  TaggedRecordFile file;
  file.open(at("foreign.prf"));
  file.writeRecord("NgFc", 101, filmCurveSetRecord(foreign), "Agfa HDC Plus 200-110");
  file.writeRecord("NgFc", 102, filmCurveSetRecord(foreign), "Agfa HDC Plus Neu 50");
  file.writeRecord("NgFc", 103, std::int32_t(0), "Kaputt");
  // `NgFv` has a user's film under this number and must skip it, while `NgFy` has none and takes
  // it.
  file.writeRecord("NgFc", 2502, filmCurveSetRecord(foreign), "Fremd");
  // This film line lets the longer name be split as `HDC Plus Neu` and `50`, not after `HDC Plus`.
  writeStringListRecord(file, 2271, {"HDC Plus Neu"}, "");
  films.importFilmProfiles(file, otherFilmSource);

  EXPECT_EQ(films.loadFilmCurveSet({"NgFv", 2502}), mine);
  EXPECT_EQ(films.loadFilmCurveSet({"NgFy", 2502}), foreign);
  EXPECT_FALSE(films.mayExist({"NgFc", 103}));
  const auto listed = listFilms(films.storeForTypeCode("NgFv"), appStore);
  for (const NamedFilm& film :
       {NamedFilm{101, "Agfa", "HDC Plus", "200-110"}, NamedFilm{102, "Agfa", "HDC Plus Neu", "50"},
        NamedFilm{2502, "", "", "Meiner"}})
    EXPECT_EQ(std::ranges::count(listed, film), 1) << film.rest;
}

TEST_F(FilmStores, ACopyOfAStoreBringsItsUsersFilms) {
  films.saveUserFilmProfile({"NgFe", standardFilmId}, "Urlaub", foreign);
  films.saveUserFilmProfile({"NgFe", standardFilmId}, "Meiner", foreign);
  films.saveUserFilmProfile({"NgFe", monochromeFilmId}, "Grau", foreign);
  films.saveUserFilmProfile(other(standardFilmId), "Meiner", mine);
  const TaggedRecordFile& copy = films.storeForTypeCode("NgFe");
  // "Meiner" is skipped for its name. "Urlaub" comes with 2502, which is taken here, and gets a
  // new number; "Grau" makes the second. The next import finds all three names and brings nothing.
  EXPECT_EQ(films.importFilmProfiles(copy, otherFilmSource), 2);
  EXPECT_EQ(films.importFilmProfiles(copy, otherFilmSource), 0);
  EXPECT_EQ(films.loadFilmCurveSet(other(2502)), mine);
  const TaggedRecordFile& store = films.storeForTypeCode(otherFilmSource);
  for (const char* name : {"Urlaub", "Grau"}) {
    // A name that is missing gives 0, which loads the standard film and so fails the comparison.
    const int id = store.findRecordByName(filmRecordType, name).value_or(0);
    EXPECT_EQ(films.loadFilmCurveSet(other(id)), foreign) << name;
    EXPECT_EQ(isMonochromeFilmId(id), name == std::string("Grau"));
  }
}

TEST_F(FilmStores, TheUsersChoiceOfSourceGoesBeforeTheScanners) {
  EXPECT_EQ(films.sourceForScanner(8, 700), "Ng31");
  EXPECT_EQ(films.sourceForScanner(8, 1), "NgFa");
  EXPECT_EQ(films.sourceForScanner(70, 4010), "NgFz");
  films.saveSourceFilmChoice({"NgFe", linearFilmId});
  EXPECT_EQ(films.sourceForScanner(8, 700), "NgFe");
  EXPECT_EQ(films.loadSourceFilmChoice("NgFe").id, linearFilmId);
  // Type and number are spelled out to pin down the stored form, in which the last character comes
  // first.
  EXPECT_EQ(appStore.readRecord("NgF0", 128)->front(), std::byte('e'));
}

}  // namespace
