#pragma once

#include "pipeline/run_settings.h"
#include "settings/preferences.h"

// These choices are kept with each picture; all others are the user's present ones. `use` gets each
// preference with what runs read of it. Whoever reads, copies or stores these choices goes through the lists,
// so a new one needs a line here and no other.

/// Entries of jobs keep these, whose files have room for them.
template <class Use>
void forKeptColors(const Use& use) {
  using P = PreferencesRecord;
  using C = ColorSettings;
  use(&P::CMS_Input_to_Internal, &C::inputMatching);
  use(&P::CMS_Profile_Scan_R, &C::inputProfile);
  // Only one of them is in use, as `Internal_Kodachrome` says.
  use(&P::CMS_Profile_Kodachrome, &C::filmProfile);
  use(&P::CMS_Profile_Scan_T, &C::filmProfile);
  use(&P::CMS_Individual_Profile, &C::calibration);
  use(&P::CMS_Profile_Internal, &C::workingProfile);
  use(&P::CMS_Internal_to_Output, &C::outputColor);
  use(&P::CMS_Profile_Printer, &C::outputProfile);
  use(&P::CMS_Plug_Play_CMYK, &C::separation);
}

/// Every picture keeps these, in a job or not. They are stored in this order, so a new one stands last; a
/// picture that was stored before begins with the last choice, as new ones do.
template <class Use>
void forPictureSettings(const Use& use) {
  using P = PreferencesRecord;
  using S = PictureSettings;
  use(&P::Special_Colour_Filter, &S::greyFilter);
  use(&P::General_Size_SoftMask, &S::softMaskWidth);
  use(&P::Special_iKPR_IR_GammaPositive, &S::infraredGammaPositive);
  use(&P::Special_iKPR_IR_GammaNegative, &S::infraredGammaNegative);
  use(&P::Internal_DSC_Expert_Mode_On, &S::isDustExpert);
  use(&P::Special_NegAuto_Highlight, &S::filmTolerance);
}
