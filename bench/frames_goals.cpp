// How well "Alle Rahmen" finds the pictures on made scans. See photographs.h for what they show.

#include "autodetect/finder/picture_regions.h"
#include "autodetect/finder/test_made_scan.h"
#include "goal.h"
#include "photographs.h"

int main() {
  constexpr unsigned scansOfEachKind = 40;
  const std::vector<Bitmap> photographs = readPhotographs();
  double framed = 0, pictures = 0, scans = 0, withFalseFrame = 0, slowest = 0;
  for (std::size_t kind = 0; kind < MadeScan::kindNames.size(); ++kind) {
    const double framedBefore = framed, picturesBefore = pictures;
    for (unsigned seed = firstSeed(); seed < firstSeed() + scansOfEachKind; ++seed, ++scans) {
      const MadeScan scan(MadeScan::Kind(kind), seed, photographs);
      std::vector<Quad> frames;
      slowest = std::max(slowest, millisecondsOf([&] {
                           frames = detectPictureRegions(scan.bitmap, 29.7, 21, RegionMode::prints);
                         }));
      framed += scan.countFramed(frames);
      pictures += double(scan.pictures.size());
      withFalseFrame += scan.hasFalseFrame(frames);
    }
    showFigure(MadeScan::kindNames[kind], 100 * (framed - framedBefore) / (pictures - picturesBefore), "%");
  }
  goalAtLeast("pictures found within 0.3 degrees and 1 %", 100 * framed / pictures, 95, "%");
  goal("scans with a false frame", 100 * withFalseFrame / scans, 5, "%");
  goal("slowest search in two million pixels", slowest, 200, "ms");
  return goalsResult();
}
