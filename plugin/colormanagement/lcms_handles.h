#pragma once

#include <lcms2.h>

#include <memory>

#include "colormanagement/profiles/color_profile.h"

/// Owns what LittleCMS hands out.
template <auto release>
struct LcmsRelease {
  template <class Handle>
  void operator()(Handle* handle) const {
    release(handle);
  }
};
using LcmsProfile = std::unique_ptr<void, LcmsRelease<cmsCloseProfile>>;
using LcmsTransform = std::unique_ptr<void, LcmsRelease<cmsDeleteTransform>>;
using LcmsCurve = std::unique_ptr<cmsToneCurve, LcmsRelease<cmsFreeToneCurve>>;
using LcmsPipeline = std::unique_ptr<cmsPipeline, LcmsRelease<cmsPipelineFree>>;
using LcmsText = std::unique_ptr<cmsMLU, LcmsRelease<cmsMLUfree>>;

/// The result is null when it can't be read.
LcmsProfile openColorProfile(const CblIcmProfile& profile);
std::vector<std::byte> bytesOfProfile(cmsHPROFILE profile);
/// The bytes of an element, empty when the profile hasn't got it.
std::vector<std::byte> readProfileElement(cmsHPROFILE profile, cmsTagSignature tag);
std::optional<RgbPrimaries> readPrimaries(cmsHPROFILE profile);
/// Adds the name of the profile and whose it is.
void describeProfile(cmsHPROFILE profile, const std::string& description);
