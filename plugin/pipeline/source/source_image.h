#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "colormanagement/profiles/color_profile.h"
#include "imagefiles/image_reader.h"
#include "pipeline/run_settings.h"
#include "platform/files/file_stamp.h"
#include "settings/device_description.h"
#include "settings/picture_facts.h"

class Progress;

/// A picture file that could be opened, and what is known of it without reading its pixels.
struct SourceImage {
  std::string path;
  ImageInfoRecord info;
  ScanMode mode;  ///< decides whether the road takes it for film, and for a negative
  /// Describes its samples: the embedded one or the one that the user assigned. Invalid when there is none.
  CblIcmProfile profile;
  CblIcmProfile embeddedProfile;  ///< the file's own, or the one that its EXIF colour space stands for
  /// The file's own would count, but is damaged or made for other colours.
  bool hasUselessProfile = false;
  DeviceDescription device;
  bool isCameraRaw = false;
  RawPicture raw{};         ///< only of a camera file
  int exifOrientation = 1;  ///< see `orientationFromExifCode`; the road follows the frame alone
  /// The curves that a DT file brings along: one, or one for each channel.
  std::vector<std::uint16_t> transferFunction;
  std::optional<FileStamp> stamp{};  ///< at the moment of opening
  /// Some of its pixels can't be right. Its rows are read all the same, so whoever sees this tells the user
  /// or refuses the picture. Of a JPEG file it may only show when the preview is read.
  bool isDamaged = false;
};

/// Reads what the file says about itself and assigns it the profile that the settings ask for. Throws
/// `WorkFailed` with the file's name and the reason. A camera file is decoded into the cache, which
/// `progress` may watch and cancel.
SourceImage openSourceImage(const std::string& path, const RunSettings& settings, const ScanMode& mode = {},
                            Progress* progress = nullptr);
/// Reads only the head of the file and decodes nothing. The picture can be given a frame, but a camera file
/// can't go down the road so.
SourceImage glanceAtSourceImage(const std::string& path, const RunSettings& settings);
/// Tells whether opening will take long: it is a camera file that the cache doesn't hold.
bool needsRawConversion(const std::string& path, const RawCachePlace& cache);

/// Tells whether such a profile describes red, green and blue, or the greys of a grey picture.
bool fitsPicture(const ProfileKind& kind, const SourceImage& image);
/// The embedded profile, the input profile or none, as the user has chosen.
CblIcmProfile defaultAssignedProfile(const SourceImage& image, const ColorSettings& colors);

PictureFacts pictureFactsOf(const SourceImage& image, const GammaSettings& gammas);

/// The gamma that the corrections work in.
double activeGammaOf(const SourceImage& image, const GammaSettings& gammas);
/// The gamma of the samples as the file has them.
double sourceGammaOf(const SourceImage& image, const GammaSettings& gammas);

/// Throws `WorkFailed` when the file has been written to or replaced since it was opened. The corrections are
/// those of the old picture, and a run would mix the two.
void checkSourceIsUnchanged(const SourceImage& image);

/// A reader that has read the file's information and leaves the samples as they are stored. Throws as
/// `openSourceImage` does.
std::unique_ptr<CblImageReader> openSourceReader(const SourceImage& image, ImageReaderSettings settings = {});
