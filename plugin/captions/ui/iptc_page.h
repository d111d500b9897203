#pragma once

#include <functional>
#include <map>
#include <string>

#include "imagefiles/tags/iptc_fields.h"
#include "widgets/dialog.h"

/// Shows the fields of one section of the IPTC editor.
class IptcPage : public CblDialog {
 public:
  enum Item {
    keywordEntry = 1413,
    keywordList = 1414,
    addKeyword = 1415,
    replaceKeyword = 1416,
    removeKeyword = 1417,
    categoryEntry = 1421,
    categoryList = 1422,
    addCategory = 1423,
    removeCategory = 1424,
    replaceCategory = 1425,
    urgency = 1427,
    date = 1439,
    today = 1440,
  };

  IptcPage();

  void showSection(int section, CblIptcBlock block);
  /// Only what the user has changed differs from the block that was shown. After a wrong date, which the user
  /// is told, there is no answer.
  std::optional<CblIptcBlock> readBlock();

  std::function<void()> onEntry;  ///< The user has typed or chosen something.

 private:
  struct ListItems {
    int entry, list, add, replace, remove;
  };
  static ListItems itemsOfList(const IptcField& field);
  static Nodes rowsOf(const IptcField& field);

  void onCommand(int id) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void showField(const IptcField& field);
  void showText(int id, const std::string& text);
  void keepWithin(int id, std::size_t longest);
  void changeList(const IptcField& field, int id);
  std::vector<std::string> listedValues(const IptcField& field);

  int section_ = 0;
  std::vector<IptcField> fields_;
  CblIptcBlock block_;
  std::map<int, std::string> shownTexts_, acceptedTexts_;
};
