#include "captions/ui/iptc_editor.h"

#include <algorithm>

#include "captions/ui/iptc_page.h"
#include "captions/ui/iptc_parameters.h"
#include "document/frame_iptc.h"
#include "platform/text.h"
#include "settings/stores/record_store.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/image_file_preview.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

constexpr RecordType iptcEditorType = "IPTC";
constexpr int lastSectionId = 1, sectionCount = 6, iptcEditorTips = 1593, iptcEditorPosition = 40;
constexpr auto notSpreadText = "Was Sie eingeben, gilt nur für dieses Bild.";

std::span<const Accelerator> iptcEditorKeys() {
  static const std::vector<Accelerator> keys = [] {
    std::vector<Accelerator> table = {{Qt::CTRL | Qt::Key_Delete, CblIptcEditor::cancel},
                                      {Qt::CTRL | Qt::Key_Up, CblIptcEditor::previousSection},
                                      {Qt::CTRL | Qt::Key_Down, CblIptcEditor::nextSection},
                                      {Qt::CTRL | Qt::Key_PageUp, CblIptcEditor::previousImage},
                                      {Qt::CTRL | Qt::Key_PageDown, CblIptcEditor::nextImage}};
    for (int section = 0; section < sectionCount; ++section)
      table.push_back({Qt::CTRL | Qt::Key(Qt::Key_1 + section), CblIptcEditor::firstSectionKey + section});
    return table;
  }();
  return keys;
}

}  // namespace

bool runIptcEditor(QWidget* owner, std::vector<IptcImageRecord>& records, TaggedRecordFile& appStore) {
  if (records.empty()) return false;
  CblIptcEditor editor(owner, records, appStore);
  if (editor.runModal() != okCommand) return false;
  records = editor.records();
  return true;
}

bool runIptcEditor(QWidget* owner, CblIptcBlock& block, TaggedRecordFile& appStore) {
  std::vector<IptcImageRecord> records = {{{}, block}};
  if (!runIptcEditor(owner, records, appStore)) return false;
  block = records.front().block;
  return true;
}

CblIptcEditor::CblIptcEditor(QWidget* owner, std::vector<IptcImageRecord> records, TaggedRecordFile& appStore)
    : CblDialog(owner, stringText(Text::iptcFiles)),
      records_(std::move(records)),
      opening_(records_),
      given_(records_),
      appStore_(appStore) {
  setContent(content());
  if (findItem(spreadNote))
    item<IptcPage>(*this, page)->onEntry = [this] { setDlgItemText(*this, spreadNote, notSpreadText); };
  appStore_.readRecord(iptcEditorType, lastSectionId, section_);
  section_ = std::clamp(section_, 1, sectionCount);
  addAccelerators(iptcEditorKeys());
  registerDialogToolTips(*this, iptcEditorTips);
  showImage();
  placeDialogAtSavedPosition(*this, iptcEditorPosition);
}

Node CblIptcEditor::content() const {
  constexpr int pageWidth = 460, pageHeight = 300, spreadNoteHeight = 32;
  std::vector<std::string> sections;
  for (int section = 0; section < sectionCount; ++section)
    sections.push_back(stringText(textAfter(Text::iptcCaptionSection, section)));
  Nodes columns = {column({row({combo(sectionList, sections).stretched(), button(previousSection, "Voriger"),
                                button(nextSection, "Nächster")}),
                           separator(), control<IptcPage>(page).atLeast(pageWidth, pageHeight).stretched()})
                       .stretched()};
  if (records_.size() > 1) {
    columns.push_back(
        group(imageGroup, "Bild",
              {row({label(counter), spin(imageSpin, 1, int(records_.size())), space()}),
               row({label(stringText(Text::exifFile)), control<CblPathLabel>(filePath).stretched()}),
               control<ImageFilePreview>(preview).stretched(), button(addToAll, "Zu allen hinzufügen"),
               button(replaceInAll, "In allen ersetzen"),
               paragraph(spreadNote, notSpreadText).atLeast(0, spreadNoteHeight)}));
  } else if (!records_.front().path.empty()) {
    columns.push_back(control<ImageFilePreview>(preview));
  }
  return column({row(columns).stretched(), row({button(load, "Laden"), button(save, "Speichern"), space(),
                                                button(cancel, "Abbrechen"), defaultButton(accept, "OK")})});
}

void CblIptcEditor::onCommand(int id) {
  if (id >= firstSectionKey && id < firstSectionKey + sectionCount)
    return goToSection(id - firstSectionKey + 1);
  switch (id) {
    case okCommand:
    case accept:
      if (!readPage()) return;
      appStore_.writeRecord(iptcEditorType, lastSectionId, section_, "");
      return endDialog(okCommand);
    case cancel:
      return endDialog(0);
    case previousSection:
      return goToSection(section_ == 1 ? sectionCount : section_ - 1);
    case nextSection:
      return goToSection(section_ % sectionCount + 1);
    case sectionList:
      return goToSection(comboGetSelection(*this, sectionList));
    case imageSpin:
      return goToImage(getSliderPos(*this, imageSpin) - 1);
    case previousImage:
    case nextImage:
      return goToImage(int(index_) + (id == nextImage ? 1 : -1));
    case addToAll:
      if (readPage()) addToOthers();
      return;
    case replaceInAll:
      if (readPage()) replaceInOthers();
      return;
    case load:
      return loadParameters();
    case save:
      if (readPage()) saveIptcParameters(this, withIptcFieldsOf(block()), appStore_);
      return;
    default:
      return CblDialog::onCommand(id);
  }
}

bool CblIptcEditor::mayEscape() {
  return !hasTypedText() ||
         askYesNo(Text::warningCaption, "Die eingegebenen Texte gehen verloren. Trotzdem abbrechen?", this) ==
             Answer::yes;
}

bool CblIptcEditor::readPage() {
  const auto read = item<IptcPage>(*this, page)->readBlock();
  if (!read) return false;
  block() = *read;
  showPage();  // A keyword that was only typed stands in the list from now on.
  return true;
}

void CblIptcEditor::showPage() {
  comboSetSelection(*this, sectionList, section_);
  item<IptcPage>(*this, page)->showSection(section_, block());
}

void CblIptcEditor::showImage() {
  showPage();
  const std::string& path = records_[index_].path;
  if (findItem(preview)) item<ImageFilePreview>(*this, preview)->showFile(QString::fromStdString(path));
  if (!findItem(imageGroup)) return;
  setSliderPos(*this, imageSpin, int(index_) + 1);
  setDlgItemText(*this, counter, "#" + std::to_string(index_ + 1) + "/#" + std::to_string(records_.size()));
  setDlgItemText(*this, filePath, textFromBytes(path));
  setDlgItemText(*this, spreadNote, notSpreadText);
}

void CblIptcEditor::goToSection(int section) {
  if (section == section_ || !readPage()) return comboSetSelection(*this, sectionList, section_);
  section_ = section;
  showPage();
}

void CblIptcEditor::goToImage(int index) {
  if (index < 0 || index >= std::ssize(records_)) return;
  if (!readPage()) return setSliderPos(*this, imageSpin, int(index_) + 1);
  index_ = std::size_t(index);
  showImage();
}

CblIptcBlock CblIptcEditor::changedFields() const {
  const CblIptcBlock &now = records_[index_].block, &before = given_[index_].block;
  CblIptcBlock changed;
  for (const IptcField& field : getIptcFieldTable()) {
    std::vector<std::string> values = now.values(field.key);
    if (values == before.values(field.key)) continue;
    std::erase_if(values, [former = before.values(field.key)](const std::string& value) {
      return std::ranges::count(former, value) > 0;
    });
    changed.setValues(field.key, values);
  }
  return changed;
}

/// Without a change the user means all that the picture says, unless it has got some of that from the others.
/// The other one has its own day and urgency.
CblIptcBlock CblIptcEditor::fieldsToAdd(const CblIptcBlock& other) const {
  CblIptcBlock changed = changedFields();
  if (!changed.isEmpty() || given_[index_].block != opening_[index_].block) return changed;
  CblIptcBlock all = withIptcFieldsOf(records_[index_].block);
  for (const IptcField& field : getIptcFieldTable()) {
    const bool hasOneValue = field.kind == IptcField::Kind::date || field.kind == IptcField::Kind::digit;
    if (hasOneValue && !other.values(field.key).empty()) all.setValues(field.key, {});
  }
  return all;
}

/// Where `former` is the whole text, or was added to it, `now` takes its place.
static void correctText(CblIptcBlock& block, IptcKey key, const std::string& former, const std::string& now) {
  std::string text = block.firstValue(key);
  if (former.empty() || (text != former && !text.ends_with("; " + former))) return;
  // One that came too long keeps its end.
  const std::size_t longest = std::max(text.size(), findIptcField(key)->longest);
  text.replace(text.size() - former.size(), text.npos, now);
  block.setFirstValue(key, std::string(fittingText(text, longest)));
}

/// Who gives all pictures a keyword may have changed this one's description or date for itself alone.
std::vector<IptcKey> CblIptcEditor::askWhatToKeepHere() {
  constexpr std::size_t shownBytes = 200;
  const CblIptcBlock added = fieldsToAdd({}), changed = changedFields();
  std::vector<IptcKey> keys;
  for (const IptcField& field : getIptcFieldTable()) {
    const bool isText = field.kind == IptcField::Kind::text;
    const std::string entry = (isText ? added : changed).firstValue(field.key);
    const auto hasOther = [&](const IptcImageRecord& record) {
      const std::string own = record.block.firstValue(field.key);
      return &record != &records_[index_] && !own.empty() && own != entry;
    };
    if (field.kind == IptcField::Kind::list || entry.empty() || std::ranges::none_of(records_, hasOther))
      continue;
    const std::string shown = field.kind == IptcField::Kind::date
                                  ? formatIptcDate(entry)
                                  : std::string(fittingText(entry, shownBytes));
    const std::string ifYes = isText
                                  ? "kommt dieser dahinter; wo noch der frühere dieses Bildes steht, ersetzt "
                                    "er ihn"
                                  : "ersetzt er ihn";
    if (askYesNo(Text::warningCaption,
                 "Ist dieser Eintrag für alle Bilder?\n\n„" + shown +
                     "“\n\nManche haben dort schon einen anderen. Bei „Ja“ " + ifYes +
                     ". Bei „Nein“ bekommt ihn nur dieses Bild.",
                 this) != Answer::yes)
      keys.push_back(field.key);
  }
  return keys;
}

void CblIptcEditor::addToOthers() {
  const std::vector<IptcKey> kept = askWhatToKeepHere();
  const CblIptcBlock former = withMissingFields(given_[index_].block, opening_[index_].block);
  const auto withoutKept = [&](CblIptcBlock fields) {
    for (const IptcKey key : kept) fields.setValues(key, {});
    return fields;
  };
  const CblIptcBlock corrected = withoutKept(changedFields());
  const auto addTo = [&](CblIptcBlock& other) {
    for (const IptcDataset& text : corrected.datasets()) {
      if (findIptcField(text.key)->kind == IptcField::Kind::text)
        correctText(other, text.key, former.firstValue(text.key), text.value);
    }
    other = mergeIptcBlocks(other, withoutKept(fieldsToAdd(other)));
  };
  const CblIptcBlock added = withoutKept(fieldsToAdd({}));
  for (std::size_t other = 0; other < records_.size(); ++other) {
    if (other == index_) continue;
    addTo(records_[other].block);
    addTo(given_[other].block);
  }
  // What was kept here is asked about the next time, too.
  CblIptcBlock given = block();
  for (const IptcKey key : kept) given.setValues(key, given_[index_].block.values(key));
  given_[index_].block = given;
  // Who spreads keywords doesn't see the page on which each picture has a description of its own.
  setDlgItemText(*this, spreadNote,
                 added.isEmpty() ? "Es gibt nichts Neues hinzuzufügen."
                 : added.firstValue(Iptc::caption).empty()
                     ? "Hinzugefügt; OK schreibt die Dateien."
                     : "Auch Beschreibungen ergänzt; OK schreibt die Dateien.");
}

void CblIptcEditor::replaceInOthers() {
  // Who enters an author doesn't see the page on which each picture has a description of its own.
  const auto losesTexts = [&](const IptcImageRecord& record) {
    return losesIptcFields(record.block, block());
  };
  if (std::ranges::any_of(records_, losesTexts) &&
      askYesNo(Text::warningCaption,
               "Die anderen Bilder bekommen genau die Einträge dieses Bildes, auch die Beschreibung. Deren "
               "eigene gehen verloren. Trotzdem ersetzen?",
               this) != Answer::yes)
    return;
  for (std::size_t other = 0; other < records_.size(); ++other) {
    if (other == index_) continue;
    for (CblIptcBlock* each : {&records_[other].block, &given_[other].block})
      *each = withIptcFieldsOf(block(), *each);
  }
  given_[index_].block = block();
  setDlgItemText(*this, spreadNote, "Ersetzt; OK schreibt die Dateien.");
}

void CblIptcEditor::loadParameters() {
  if (!readPage()) return;
  if (block() != opening_[index_].block &&
      askYesNo(Text::warningCaption, Text::askDiscardIptcChanges, this) != Answer::yes)
    return;
  if (const auto loaded = loadIptcParameters(this, appStore_)) {
    // It counts as entered, also where the picture has said the same before.
    for (const IptcDataset& dataset : loaded->datasets()) given_[index_].block.setValues(dataset.key, {});
    // Texts that wait for the next pictures may be about the last ones.
    const CblIptcBlock own = records_[index_].path.empty() ? CblIptcBlock() : block();
    block() = withMissingFields(withIptcFieldsOf(*loaded), own);
    showImage();
  }
}
