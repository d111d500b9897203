#include <span>

#include "qtdialogs/profiling/icc/profile_evaluation.h"
#include "qtdialogs/profiling/neutrality_edit.h"

// Whatever the editor takes must also be editable without an exception.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const auto bytes = std::as_bytes(std::span(data, size));
  try {
    evaluateProfile(CblICCProfile(bytes))({0.3, 1, 0});
  } catch (const DataError&) {
  }
  if (!reasonAgainstEditing(bytes).empty()) return 0;
  NeutralityEdit edit;
  edit.setSource({bytes.begin(), bytes.end()});
  edit.setIndex(GreyLevel::shadow, 0, NeutralityEdit::maxIndex);
  CblICCProfile(edit.editedProfile().serialize());
  return 0;
}
