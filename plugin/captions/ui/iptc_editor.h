#pragma once

#include <string>
#include <vector>

#include "imagefiles/tags/iptc_block.h"
#include "widgets/dialog.h"

class IptcPage;
struct IptcField;
class TaggedRecordFile;

struct IptcImageRecord {
  std::string path;  ///< The file is only shown. Without one there is no preview.
  CblIptcBlock block;
};

/// Edits the blocks of one or more pictures, and writes nothing. After a cancel they are as they were.
bool runIptcEditor(QWidget* owner, std::vector<IptcImageRecord>& records, TaggedRecordFile& appStore);
/// The same for a block that belongs to no file.
bool runIptcEditor(QWidget* owner, CblIptcBlock& block, TaggedRecordFile& appStore);

class CblIptcEditor : public CblDialog {
 public:
  enum Item {
    accept = 1395,
    cancel = 1396,
    previousSection = 1398,
    nextSection = 1399,
    load = 1400,
    save = 1401,
    page = 1403,
    sectionList = 1404,
    addToAll = 1405,
    replaceInAll = 1406,
    counter = 1447,
    imageSpin = 1448,
    filePath = 1449,
    preview = 1450,
    imageGroup = 1451,
    spreadNote = 1452,
    // Only keys send these.
    previousImage = 1460,
    nextImage = 1461,
    firstSectionKey = 1471,
  };

  /// There is at least one record.
  CblIptcEditor(QWidget* owner, std::vector<IptcImageRecord> records, TaggedRecordFile& appStore);

  const std::vector<IptcImageRecord>& records() const { return records_; }

 private:
  Node content() const;
  void onCommand(int id) override;
  bool mayEscape() override;
  CblIptcBlock& block() { return records_[index_].block; }
  bool readPage();
  void showPage();
  void showImage();
  void goToSection(int section);
  void goToImage(int index);
  bool isForAll(const IptcField& field, const CblIptcBlock& added);
  void addToOthers();
  void replaceInOthers();
  void loadParameters();

  std::vector<IptcImageRecord> records_;
  const std::vector<IptcImageRecord> opening_;
  std::vector<IptcImageRecord> given_;  ///< The same with all that was spread since.
  TaggedRecordFile& appStore_;
  std::size_t index_ = 0;
  std::int32_t section_ = 1;
};
