#pragma once

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "colormanagement/lcms_handles.h"

/// An RGB profile with the primaries of sRGB and one tone curve; it takes the curve. Only version 4 stores
/// formulas.
inline CblIcmProfile rgbProfile(cmsToneCurve* curve, double version = 2.1) {
  const LcmsCurve owner(curve);
  const std::array<cmsToneCurve*, 3> curves{curve, curve, curve};
  const cmsCIExyY white{0.3127, 0.3290, 1};
  const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
  const LcmsProfile profile(cmsCreateRGBProfile(&white, &primaries, curves.data()));
  cmsSetProfileVersion(profile.get(), version);
  return CblIcmProfile(bytesOfProfile(profile.get()));
}

/// sRGB as version 4 stores it: its curve is a formula.
inline CblIcmProfile sRgbByFormula() {
  constexpr std::array<double, 5> curve{2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
  return rgbProfile(cmsBuildParametricToneCurve(nullptr, 4, curve.data()), 4.3);
}

/// A printer whose inks take away exactly their colour: RGB = (1 - CMY) x (1 - K) of sRGB. Its paper never
/// gets darker than `black`, and one table serves all intents.
inline CblIcmProfile inkProfile(double black = 0, cmsProfileClassSignature kind = cmsSigOutputClass) {
  struct Printer {
    double black;
    LcmsProfile rgb{cmsCreate_sRGBProfile()}, lab{cmsCreateLab4Profile(nullptr)};
    LcmsTransform toLab{cmsCreateTransform(rgb.get(), TYPE_RGB_DBL, lab.get(), TYPE_LabV2_16,
                                           INTENT_RELATIVE_COLORIMETRIC, 0)};
    LcmsTransform toRgb{cmsCreateTransform(lab.get(), TYPE_LabV2_16, rgb.get(), TYPE_RGB_DBL,
                                           INTENT_RELATIVE_COLORIMETRIC, 0)};
  } printer{black};

  const auto inkToLab = [](const cmsUInt16Number in[], cmsUInt16Number out[], void* cargo) {
    std::array<double, 3> rgb;
    const Printer& used = *static_cast<Printer*>(cargo);
    for (std::size_t i = 0; i < 3; ++i)
      rgb[i] = used.black + (1 - used.black) * (1 - in[i] / 65535.0) * (1 - in[3] / 65535.0);
    cmsDoTransform(used.toLab.get(), rgb.data(), out, 1);
    return 1;
  };
  const auto labToInk = [](const cmsUInt16Number in[], cmsUInt16Number out[], void* cargo) {
    std::array<double, 3> rgb;
    const Printer& used = *static_cast<Printer*>(cargo);
    cmsDoTransform(used.toRgb.get(), in, rgb.data(), 1);
    for (std::size_t i = 0; i < 3; ++i) {
      const double light = (rgb[i] - used.black) / (1 - used.black);
      out[i] = cmsUInt16Number(std::lround((1 - std::clamp(light, 0.0, 1.0)) * 65535));
    }
    out[3] = 0;
    return 1;
  };
  const auto pipeline = [&](int from, int to, int nodes, cmsSAMPLER16 sampler) {
    LcmsPipeline made(cmsPipelineAlloc(nullptr, from, to));
    cmsStage* grid = cmsStageAllocCLut16bit(nullptr, nodes, from, to, nullptr);
    cmsStageSampleCLut16bit(grid, sampler, &printer, 0);
    cmsPipelineInsertStage(made.get(), cmsAT_END, grid);
    return made;
  };

  const LcmsProfile profile(cmsCreateProfilePlaceholder(nullptr));
  cmsSetProfileVersion(profile.get(), 2.1);
  cmsSetDeviceClass(profile.get(), kind);
  cmsSetColorSpace(profile.get(), cmsSigCmykData);
  cmsSetPCS(profile.get(), cmsSigLabData);
  describeProfile(profile.get(), "Pure inks");
  cmsWriteTag(profile.get(), cmsSigAToB0Tag, pipeline(4, 3, 9, inkToLab).get());
  cmsWriteTag(profile.get(), cmsSigBToA0Tag, pipeline(3, 4, 33, labToInk).get());
  for (const cmsTagSignature sameTable : {cmsSigBToA1Tag, cmsSigBToA2Tag})
    cmsLinkTag(profile.get(), sameTable, cmsSigBToA0Tag);
  return CblIcmProfile(bytesOfProfile(profile.get()));
}
