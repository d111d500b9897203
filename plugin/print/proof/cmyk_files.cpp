/*
 * Writes the separated pictures of a proof as TIFF files into a subfolder of the output folder.
 * Each finished file is noted in `written_`, from which both the report and the clean-up work.
 * `keep` has to be called before the object goes, or the files are deleted, also when an exception
 * ends the proof.
 */
#include "print/proof/cmyk_files.h"

#include <unistd.h>

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/output_file.h"
#include "imagefiles/tags/tag_numbers.h"
#include "pipeline/deliver_to_file.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

CmykFiles::CmykFiles(const ProofSetup& proof)
    : proof_(proof), folder_(joinPath(proof.settings.outputFolder, "Tessaly CMYK")) {
  // The folder is made before the test, since `access` fails for one that doesn't exist.
  if (folder_.empty() || !createFolderTree(folder_) || access(folder_.c_str(), W_OK) != 0)
    throw WorkFailed("In den Ordner \"" + folder_ + "\" können keine CMYK-Bilder geschrieben werden.");
}

// Only the files go; the folder stays.
CmykFiles::~CmykFiles() {
  if (isKept_) return;
  for (const std::string& path : written_) unlink(path.c_str());
}

void CmykFiles::write(const SourceImage& picture, RowSource& inks, Progress& progress) {
  OutputMetadata metadata = metadataOfSource(picture);
  metadata.sourceResources.clear();  // Their paths and thumbnail belong to the uncropped picture.
  // The inks were separated for the reference, so its profile takes the place of the picture's
  // own.
  metadata.profile = proof_.reference.readWholeProfile();
  const std::string path = uniqueFileNameIfExists(joinPath(folder_, splitPath(picture.path).name + ".tif"));
  OutputFile file(path);
  const Outcome outcome = runImageWriter(EblSaveType::tiff, inks, metadata, {}, file, progress);
  if (outcome.isCancelled()) throw WorkCancelled();
  if (outcome.hasFailed()) throw WorkFailed(outcome.reason);
  // This is reached only after success, so a failed or cancelled file is neither reported nor
  // deleted here.
  written_.push_back(path);
}

std::string CmykFiles::report() const {
  if (written_.empty()) return {};
  return "Die Tessaly CMYK-Bilder (mit dem Referenzproof-Profil " + proof_.settings.referenceName +
         ") sind in den Ordner " + folder_ + " geschrieben worden.";
}
