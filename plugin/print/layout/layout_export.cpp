#include "print/layout/layout_export.h"

#include <cstdio>
#include <filesystem>
#include <unordered_set>

#include "captions/captions.h"
#include "filing/filing.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "print/layout/layout_document.h"

namespace {

std::string exportedName(std::size_t page, std::size_t place, const std::string& source) {
  char name[64];
  std::snprintf(name, sizeof name, "PictureExport_%04zu%04zu", page + 1, place + 1);
  return name + splitPath(source).extension;
}

bool liesInFolder(const std::string& path, const std::string& folder) {
  std::error_code error;
  return std::filesystem::equivalent(splitPath(path).folder, folder, error) && fileExists(path);
}

struct ExportPlan {
  std::vector<FilingOrder> orders;
  std::vector<PictureCopy> inPlace;
};

ExportPlan planExport(const Layout& layout, const std::string& folder) {
  ExportPlan plan;
  std::unordered_set<std::string> known;
  for (std::size_t page = 0; page < layout.pages.size(); ++page) {
    const std::vector<LayoutElement>& elements = layout.pages[page].elements;
    for (std::size_t place = 0; place < elements.size(); ++place) {
      const std::string& source = elements[place].path;
      if (!elements[place].isPicture() || !known.insert(source).second) continue;
      if (liesInFolder(source, folder)) {
        plan.inPlace.push_back({source, source});
      } else {
        plan.orders.push_back({.source = source,
                               .target = joinPath(folder, exportedName(page, place, source)),
                               .ifTaken = IfTaken::numberBehind,
                               .sidecars = Sidecars::none});
      }
    }
  }
  return plan;
}

/// The pages show captions that stand in stores of this computer alone.
void captionCopies(std::span<const FiledPicture> copies, Progress& progress) {
  const CaptionFinder finder;
  std::vector<CaptionChange> changes;
  for (const FiledPicture& copy : copies) {
    CblIptcBlock shown;
    (void)attempt([&] { shown = finder.findForOutput(copy.source); });
    if (!shown.isEmpty()) changes.push_back({.path = copy.target, .before = {}, .after = shown});
  }
  CaptionReport report;
  writeCaptions(changes, progress, report);
  if (!report.failures.empty()) throw WorkFailed(describeCaptionFailures(report));
}

}  // namespace

void exportLayout(const Layout& layout, const std::string& path, Progress& progress) {
  const ProgressLevel level(progress, {.message = "Bilder exportieren..."});
  ExportPlan plan = planExport(layout, splitPath(path).folder);
  const std::vector<FiledPicture> results = filePictures(plan.orders, progress);
  try {
    progress.throwIfCancelled();
    if (const auto failures = failuresOf(results); !failures.empty()) {
      throw WorkFailed(describeFailures(failures, "kopiert werden") + "\n\nEs wurde nichts exportiert.");
    }
    captionCopies(results, progress);
    std::vector<PictureCopy> copies = std::move(plan.inPlace);
    for (const FiledPicture& result : results) copies.push_back({result.source, result.target});
    saveExportedLayoutDocument(layout, path, copies);
  } catch (...) {
    for (const FiledPicture& result : results) {
      std::error_code error;
      if (result.outcome.isDone() && result.target != result.source)
        std::filesystem::remove(result.target, error);
    }
    throw;
  }
}
