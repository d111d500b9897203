#include "batch/ui/missing_file_dialog.h"

#include <gtest/gtest.h>

#include <QFileDialog>
#include <QLineEdit>

#include "platform/files/test_files.h"
#include "widgets/dialog_driver.h"

namespace {

class MissingFile : public FolderTest {};

TEST_F(MissingFile, EnterTakesThePictureThatWasJustFound) {
  const std::string found = put("new/a.jpg", "a");
  whenDialogOpens([&](CblDialog& dialog) {
    whenDialogOpens<QFileDialog>([&](QFileDialog& chooser) {
      chooser.findChild<QLineEdit*>()->setText(QString::fromStdString(found));
      QMetaObject::invokeMethod(&chooser, "accept");
    });
    clickText(dialog, "Suchen...");
    QTest::keyClick(&dialog, Qt::Key_Return);
  });
  const MissingFileAnswer answer = runMissingFileDialog(nullptr, at("old/a.jpg"));
  EXPECT_EQ(answer.kind, MissingFileAnswer::Kind::change);
  EXPECT_EQ(answer.newPath, found);
}

}  // namespace
