#pragma once

#include <array>
#include <optional>
#include <string>

#include "colormanagement/transforms/color_transform.h"
#include "qtdialogs/profiling/icc/icc_profile.h"

enum class GreyLevel { shadow, midtone, highlight };
constexpr std::array allGreyLevels{GreyLevel::shadow, GreyLevel::midtone, GreyLevel::highlight};

/// Tells the user why the editor can't take this profile; it is empty when it can.
std::string reasonAgainstEditing(std::span<const std::byte> profile);

/// Raises one channel of a colour and lowers the other two by half as much, so that its lightness stays.
Vector3 shiftedChannel(const Vector3& rgb, std::size_t channel, double amount);

/// The mending of a printer profile's greys, from the patches that look neutral on printed charts.
class NeutralityEdit {
 public:
  static constexpr int maxIndex = 4;

  /// The profile must be one that `reasonAgainstEditing` has nothing against. Corrections of the former one
  /// are forgotten.
  void setSource(std::vector<std::byte> profile);
  const std::vector<std::byte>& sourceProfile() const { return source_; }

  /// Without an intent all three tables are edited, and the perceptual one is shown.
  void setIntent(std::optional<RenderingIntent> intent);
  RenderingIntent shownIntent() const { return intent_.value_or(RenderingIntent::perceptual); }

  /// The difference between two patches of the midtone chart, in thousandths of full scale. A new step is for
  /// the next chart.
  int step() const { return step_; }
  void setStep(int step) { step_ = step; }
  /// Dark greys need larger steps to look different, and light ones smaller.
  double stepAt(GreyLevel level) const { return stepAt(level, step_); }

  int index(GreyLevel level, std::size_t channel) const { return indices_[std::size_t(level)][channel]; }
  /// An index that no chart has is refused. It counts with the step of the last chart that was printed. For a
  /// chart from an earlier day that is the step which is chosen now.
  bool setIndex(GreyLevel level, std::size_t channel, int index);
  /// A new chart has the corrections so far at its centre, and its indices count from there.
  void onTestchartPrinted();
  bool hasCorrections() const;

  /// The printer's RGB for the grey of a level, with the corrections.
  Vector3 levelColour(GreyLevel level) const;
  CblICCProfile editedProfile() const;

 private:
  using PerChannel = std::array<std::array<int, 3>, allGreyLevels.size()>;

  static double stepAt(GreyLevel level, int step);
  void findGreyAxis();
  PerChannel corrections() const;

  std::vector<std::byte> source_;
  std::optional<RenderingIntent> intent_;
  int step_ = 20;
  int indexStep_ = step_;  ///< that of the chart that the indices are from
  bool wasChartPrinted_ = false;
  std::array<Vector3, allGreyLevels.size()> greys_{};  ///< as the source prints them
  PerChannel indices_{}, baseCorrections_{};
};
