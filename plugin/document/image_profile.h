#pragma once

#include <functional>
#include <optional>
#include <string>

#include "document/user_settings.h"
#include "pipeline/source/source_image.h"
#include "settings/stores/record_store.h"

/// Which profile describes the colours of a picture's file.
struct ProfileAssignment {
  enum class Kind { none = 0, embedded = 1, other = 2 };
  Kind kind = Kind::none;
  CblIcmProfile profile = {};
  /// The user has chosen it for this picture, or has corrected the picture with it. So that keeps it.
  bool isKept = false;
};

/// An assignment as a file can keep it.
struct KeptAssignment {
  ProfileAssignment::Kind kind = ProfileAssignment::Kind::none;
  std::string path = {};

  bool operator==(const KeptAssignment&) const = default;
};

/// The profile of a camera or scanner gets a copy that nobody changes: the next calibration may take its
/// place.
KeptAssignment keptAssignment(const ProfileAssignment& assignment, const SourceImage& image);
/// The profile may be gone.
ProfileAssignment assignmentFrom(const KeptAssignment& kept, const SourceImage& image);

/// What the settings assign to the picture. One that lacks its profile gets what the question for it
/// proposes.
ProfileAssignment applyProfileAssignment(const UserSettings& settings, const SourceImage& image);

/// What the user needs to know to assign a profile. Profiles that can't be used are invalid.
struct ProfileQuestion {
  std::string imagePath;
  CblIcmProfile embedded, input;
  ProfileAssignment::Kind lastKind = ProfileAssignment::Kind::none;
  CblIcmProfile lastChosen = {};
  bool isUsersWish = false;  ///< nothing is missing or unexpected
};
using AskForProfile = std::function<std::optional<ProfileAssignment>(const ProfileQuestion& question)>;

ProfileQuestion profileQuestionFor(const PreferencesRecord& preferences, const std::string& imagePath,
                                   const CblIcmProfile& embedded);
/// It gives nothing unless the profile is missing or isn't the input profile, and the user wants to be asked
/// then.
std::optional<ProfileQuestion> checkProfileAssignmentNeeded(const PreferencesRecord& preferences,
                                                            const std::string& imagePath,
                                                            const CblIcmProfile& embedded);
/// Where nobody can be asked, that question is answered as it was last. Tells whether the picture keeps its
/// own profile, though the settings name another.
bool keepsOwnProfile(const PreferencesRecord& preferences, const SourceImage& image);
/// The assignment that follows from that.
ProfileAssignment assignUnasked(const UserSettings& settings, const SourceImage& image);
/// Makes the answer the proposal of the next such question. Doing without a profile is meant for one picture.
void rememberProfileAnswer(PreferencesRecord& preferences, const ProfileAssignment& answer);

/// Notes the user's choice in the picture's store. What follows from the preferences isn't kept there, and
/// takes the place of a choice only when that could have been followed: its profile may come back.
bool saveChosenProfile(TaggedRecordFile& deviceStore, const SourceImage& image,
                       const ProfileAssignment& assignment);
/// It gives nothing without a choice, or when the chosen profile is gone.
std::optional<ProfileAssignment> loadChosenProfile(const TaggedRecordFile& deviceStore,
                                                   const SourceImage& image);

// The assignment of the picture that was open last outlasts the program, as the text of a document.

std::string writeCurrentImageXml(const std::string& imagePath, const ProfileAssignment& assignment,
                                 const std::string& workingProfile);
/// It gives nothing when the text is about another picture, or when its profile is gone.
std::optional<ProfileAssignment> readCurrentImageXml(std::string_view text, const SourceImage& image);
