/*
 * Checks that documents survive the way from record to XML text and back, and that damaged,
 * partial or out-of-range input gives a defined result. The first tests pin down the text form,
 * numbers, parser limits and files; those after them take the records for preferences, hot
 * folders, the current image, templates and the print dialog. Most record tests send a tree
 * through reloaded, change single nodes found by findNode, and read the record again.
 */
#include <gmock/gmock.h>

#include <functional>
#include <limits>

#include "platform/files/files.h"
#include "platform/files/temporary_file.h"
#include "settings/documents/current_image_document.h"
#include "settings/documents/hot_folder_document.h"
#include "settings/documents/preferences_document.h"
#include "settings/documents/print_document.h"
#include "settings/documents/print_template_document.h"
#include "settings/preferences.h"

namespace {

// Goes through the text form rather than copying the tree, so a round trip covers writing,
// escaping and parsing too.
XmlDocument reloaded(const XmlDocument& document) {
  XmlDocument loaded;
  EXPECT_TRUE(loaded.parse(document.text()));
  return loaded;
}

// Searches depth first and gives the first match in document order, or null. The parent itself is
// not compared. Where a name occurs in several groups, the search has to start from the right
// group.
XmlNode* findNode(XmlNode& parent, const std::string& name) {
  for (XmlNode& child : parent.children) {
    if (child.name == name) return &child;
    if (XmlNode* found = findNode(child, name)) return found;
  }
  return nullptr;
}

TEST(XmlDocumentTest, HasItsForm) {
  XmlDocument document;
  document.root.name = "R";
  document.root.addChild("a").value = "C:\\Scans\\a;b";
  document.root.addChild("b").value = "";
  const std::string text = document.text();
  EXPECT_THAT(text, testing::StartsWith("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n\r\n"
                                        "<!DOCTYPE R>\r\n\r\n<!-- XML Preference file, written by "));
  EXPECT_THAT(text, testing::EndsWith("-->\r\n\r\n<R>\r\n\t<a>\r\n\t\tC%3A%5CScans%5Ca%3Bb\r\n\t</a>\r\n"
                                      "\t<b>\r\n\t\t\r\n\t</b>\r\n</R>\r\n"));
}

TEST(XmlDocumentTest, KeepsEveryText) {
  // Blanks at the ends, markup, percent signs and line breaks all have to come back unchanged. The
  // text "%41%2c" looks escaped already and must not turn into "A,", so the percent sign needs an
  // escape of its own.
  for (const std::string text :
       {"", " ", "\t two blanks  ", "50% & <b>{x}</b>, /:;\\\n", "Grüße", "%41%2c", "-->"}) {
    XmlDocument document;
    document.root.name = "R";
    document.root.addChild("a").value = text;
    // An empty text may come back as a node without a value; value_or treats both alike.
    EXPECT_EQ(reloaded(document).root.findChild("a")->value.value_or(""), text);
  }
}

TEST(XmlDocumentTest, KeepsEveryNumber) {
  // Numbers get at least two decimals, and more when reading would otherwise give a different
  // double: 3 becomes "3.00", while 0.1 + 0.2 needs all 17 decimals.
  const std::pair<double, const char*> numbers[] = {{3, "3.00"},
                                                    {2.2, "2.20"},
                                                    {-1, "-1.00"},
                                                    {0.00016, "0.00016"},
                                                    {4294967295.0, "4294967295.00"},
                                                    {0.1 + 0.2, "0.30000000000000004"}};
  for (const auto& [number, text] : numbers) {
    EXPECT_EQ(xmlNumberText(number), text);
    EXPECT_EQ((XmlNode{"n", text, {}}.number()), number);
  }
  // A float gets the digits that a float needs. Widened to double first, the same number would
  // show a long tail of further digits.
  EXPECT_EQ(xmlNumberText(0.00016f), "0.00016");
  // Infinity has no text form here and is written as zero; the text "inf" is likewise read as 0
  // below.
  EXPECT_EQ(xmlNumberText(std::numeric_limits<double>::infinity()), "0.00");
  // Truth words count as 1 and 0 in either case, a number may have a sign before it and a unit
  // after it, and text without a number gives 0.
  for (const auto& [text, number] : std::initializer_list<std::pair<const char*, double>>{
           {"true", 1}, {"FALSE", 0}, {"+12.75cm", 12.75}, {"inf", 0}, {"", 0}, {"x", 0}}) {
    EXPECT_EQ((XmlNode{"n", text, {}}.number()), number) << text;
  }
}

TEST(XmlDocumentTest, ReadsWhatItCan) {
  struct Case {
    std::string text;
    bool isComplete;
    std::string tree;  ///< name=value(children)
  };
  // Writes a tree on one line, so that a node without a value ("a") differs from one with an empty
  // value ("a=").
  const std::function<std::string(const XmlNode&)> describe = [&](const XmlNode& node) {
    std::string text = node.name + (node.value ? "=" + *node.value : "");
    for (const XmlNode& child : node.children) text.append("(").append(describe(child)).append(")");
    return text;
  };
  // Text after a child is dropped, as is the empty element <b/>, and what follows the closed root
  // is not looked at. Attributes stay part of the name, so "b x=1" finds no matching end tag and
  // the parse is incomplete. Even then the nodes read so far remain in the tree.
  const Case cases[] = {
      {"<a><b>1</b><b> 2 </b></a>", true, "a(b=1)(b=2)"},
      {"<a>x<b>y</b>z</a>", true, "a=x(b=y)"},
      {"<a><b/><c>1</c></a><d>", true, "a(c=1)"},
      {"text <!-- a > b --><!DOCTYPE a><a>1</a>", true, "a=1"},
      {"<a><b x=1>1</b></a>", false, "a(b x=1=1)"},
      {"<a><b>1</a>", false, "a(b=1)"},
      {"<a>1", false, "a=1"},
      {"<a><!-- never ends </a>", false, "a"},
      {"<a", false, ""},
      {"</a>", false, ""},
      {"", false, ""},
      {"<a>M\xFCller</a>", true, "a=Müller"},
  };
  for (const Case& example : cases) {
    XmlDocument document;
    EXPECT_EQ(document.parse(example.text), example.isComplete) << example.text;
    EXPECT_EQ(describe(document.root), example.tree);
  }
  std::string nested;
  // None of these elements is closed, so false is due in any case. What counts is that the parser
  // comes back at all from 100,000 levels.
  for (int depth = 0; depth < 100'000; ++depth) nested += "<a>";
  XmlDocument document;
  EXPECT_FALSE(document.parse(nested));
  std::string crowded = "<a>";
  // An element with 1280 children is still complete. One more makes parse answer false, and the
  // tree keeps the first 1280.
  for (int child = 0; child < 1280; ++child) crowded += "<b></b>";
  EXPECT_TRUE(document.parse(crowded + "</a>"));
  EXPECT_FALSE(document.parse(crowded + "<b></b></a>"));
  EXPECT_EQ(document.root.children.size(), 1280u);
}

TEST(XmlDocumentTest, IsKeptInAFile) {
  const TemporaryFile file("prefs.abc");
  // Takes the four characters of ".abc" off and puts ".xml" in their place, the name that
  // saveAsXml is expected to choose by itself.
  const std::string renamed = file.path().substr(0, file.path().size() - 4) + ".xml";
  XmlDocument document, loaded;
  document.root.name = "R";
  EXPECT_EQ(document.saveAsXml(file.path()), XmlResult::done);
  EXPECT_EQ(loaded.loadFile(renamed), XmlResult::done);
  EXPECT_EQ(loaded.root, document.root);
  // Nothing was written under the name that was passed in, so loading it fails until the next line
  // creates that file.
  EXPECT_EQ(loaded.loadFile(file.path()), XmlResult::notReadable);
  ASSERT_TRUE(writeTextFile(file.path(), "<R><cut>"));
  EXPECT_EQ(loaded.loadFile(file.path()), XmlResult::damaged);
  // The path leads through an ordinary file as if it were a folder, so it can't be created.
  EXPECT_EQ(document.save(file.path() + "/missing/prefs.xml"), XmlResult::notWritable);
  EXPECT_EQ(buildXmlPrefPath("/prefs/BLApp (KSTStudio).prf", "DFLT"), "/prefs/BLApp (KSTStudio)_DFLT.xpf");
}

// The pointers lead into the tree that was passed in. They stay good while values change, but not
// when children are added or removed.
std::vector<XmlNode*> valuesOf(XmlNode& node) {
  std::vector<XmlNode*> values;
  if (node.value) values.push_back(&node);
  for (XmlNode& child : node.children) {
    for (XmlNode* value : valuesOf(child)) values.push_back(value);
  }
  return values;
}

// Changes one value at a time, reads the tree into a fresh record and writes it again. A field
// that is missing from a list, or listed under another field's name, shows up as a difference in
// the whole tree.
TEST(Preferences, MakeTheRoundTripOneByOne) {
  const XmlDocument usual = putPreferences({});
  XmlDocument changed = usual;
  const std::vector<XmlNode*> values = valuesOf(changed.root);
  // Each number of a field with several numbers counts by itself. A field added to the preferences
  // lists changes this total.
  ASSERT_EQ(values.size(), 294u);
  for (XmlNode* node : values) {
    std::string& value = *node->value;
    const std::string old = value;
    if (value == "TRUE" || value == "FALSE") {
      value = value == "TRUE" ? "FALSE" : "TRUE";
    } else if (value.empty()) {
      value = "/profiles/Größe 1.icm";
    } else {
      // The replacement has to differ from the old value and still pass the checks in
      // getPreferences. For example, General_Q_Factor may go from 1.00 to 2.00, but a value above
      // 2.5 would be cut and the trees would differ.
      value = value == "2.00" ? "1.00" : "2.00";
    }
    PreferencesRecord preferences;
    EXPECT_TRUE(getPreferences(reloaded(changed), preferences));
    EXPECT_EQ(putPreferences(preferences).root, changed.root) << node->name;
    // Restores the tree, so that the next round again differs from the usual one in a single
    // value.
    value = old;
  }
}

TEST(Preferences, TakeOnlyWhatADocumentHas) {
  PreferencesRecord preferences;
  preferences.General_Scratch_Disk = "/scratch/";
  preferences.CMS_Profile_Printer = "printer.icm";
  preferences.Internal_Target = {1, 2};
  XmlDocument document;
  // A text element holding just a tab empties the field, whereas a number element without content
  // leaves the number alone. One Internal_Target value replaces the first of two, giving 7 and 2.
  // The unit 99 falls back to the usual one, the factor 0 is raised to 1, and a known name in the
  // wrong group is passed over.
  document.parse(
      "<Preferences><Prefs_Options><Opt_CMS><CMS_Profile_Printer>\t</CMS_Profile_Printer></Opt_CMS>"
      "<Opt_Internal><Internal_Target>7.00</Internal_Target><Unknown>1</Unknown></Opt_Internal>"
      "<Opt_General><General_Measure_Units>99</General_Measure_Units><General_Gamma_R></General_Gamma_R>"
      "<General_Q_Factor>0</General_Q_Factor>"
      "<CMS_Profile_Grey>wrong group</CMS_Profile_Grey></Opt_General></Prefs_Options></Preferences>");
  EXPECT_TRUE(getPreferences(document, preferences));
  EXPECT_EQ(preferences.CMS_Profile_Printer, "") << "the user emptied it";
  EXPECT_EQ(preferences.General_Scratch_Disk, "/scratch/");
  EXPECT_EQ(preferences.General_Gamma_R, 2.2);
  EXPECT_EQ(preferences.General_Q_Factor, 1);
  EXPECT_EQ(preferences.CMS_Profile_Grey, "");
  EXPECT_THAT(preferences.Internal_Target, testing::ElementsAre(7, 2));
  EXPECT_EQ(preferences.General_Measure_Units, MeasureUnit::centimeter);

  document.root.name = "Prefs";
  EXPECT_FALSE(getPreferences(document, preferences));
}

TEST(HotFolders, MakeTheRoundTrip) {
  std::vector<HotFolderRecord> folders(3);
  folders[1].name = "Web";
  folders[1].isActive = false;
  folders[1].inputFolder = "/in/";
  folders[1].sizeMode = 2;
  folders[2].jpeg2000Options.ratio = 33;
  XmlDocument document = reloaded(putHotFolders(folders));
  EXPECT_EQ(getHotFolders(document), folders);
  // The count can shorten the list but not lengthen it: two thousand million still gives the three
  // entries that are there.
  findNode(document.root, "HotFolder_count")->value = "2000000000";
  EXPECT_EQ(getHotFolders(document), folders);
  findNode(document.root, "HotFolder_count")->value = "2";
  EXPECT_EQ(getHotFolders(document).size(), 2u);
  // The first entry now has no fields at all, and such a folder must come out switched off.
  findNode(document.root, "HotFolder_Entry")->children.clear();
  EXPECT_FALSE(getHotFolders(document).front().isActive);
}

TEST(CurrentImage, MakesTheRoundTrip) {
  const CurrentImageRecord record{"/scans/a.tif", 2, "/in.icm", ""};
  XmlDocument document = reloaded(putCurrentImage(record));
  EXPECT_EQ(getCurrentImage(document), record);
  // An empty path leaves no element behind, yet the record compares equal after reading.
  EXPECT_EQ(findNode(document.root, "CurrentImage_internalProfile_path"), nullptr);
  findNode(document.root, "CurrentImage_VersionId")->value = "2.00";
  EXPECT_EQ(getCurrentImage(document), std::nullopt);
}

TEST(PrintTemplate, IsReadWhenItCanBeUsed) {
  TemplateElement element;
  element.box = {0.125, 1, 9.87654321, 4};
  element.type = 4;
  element.fontStyle = "bold";
  element.borders[4] = {true, 3, -2, 65535, 1, 2};
  const TemplateRecord record{"Zwei Bilder", 0, 3, 210, 297, {element, element}};
  const XmlDocument document = reloaded(putTemplate(record));
  EXPECT_EQ(getTemplate(document), record);

  // Works on a copy, so each case differs from the good document in one value. With two elements
  // in the template, it is the first one that changes.
  const auto with = [&](const char* name, const char* value) {
    XmlDocument changed = document;
    findNode(changed.root, name)->value = value;
    return getTemplate(changed);
  };
  EXPECT_EQ(with("Template_VersionId", "3"), std::nullopt);
  EXPECT_EQ(with("Template_type", "0"), std::nullopt);
  EXPECT_EQ(with("Template_nameStr", ""), std::nullopt);
  EXPECT_EQ(with("Element_box_v", "0"), std::nullopt);
  // Version 1 is still read, but its elements come out with type 1 and no font style although the
  // document says 4 and "bold".
  const auto old = with("Template_VersionId", "1");
  ASSERT_TRUE(old);
  EXPECT_EQ(old->elements[0].type, 1);
  EXPECT_EQ(old->elements[0].fontStyle, "");
}

// Holds values that a round trip could easily lose: a flag stored as a number, blanks and a line
// break in a text, an unused angle of 10 degrees without a quarter turn, and an empty second page.
PrintLayout sampleLayout() {
  PrintLayout layout;
  layout.currentPage = 2;
  layout.grid.red = 1;
  layout.grid.green = 200;
  layout.guides = {{true, false, 1, 12.3456}};
  PrintElement picture;
  picture.picture.path = "/img/a.tif";
  picture.picture.fileMark = "0f";
  picture.picture.angle = 10;
  picture.picture.isReadable = false;
  picture.borders[4] = {true, 5, 1, 2, 3};
  PrintElement text;
  text.isFreeText = true;
  text.text.text = " Grüße,\nzwei Zeilen ";
  text.text.font.name = "Sans";
  layout.pages = {{picture, text}, {}};
  return layout;
}

TEST(PrintDialog, MakesTheRoundTrip) {
  const PrintLayout layout = sampleLayout();
  XmlDocument document = reloaded(putPrintDialog(layout));
  EXPECT_EQ(getPrintDialog(document, "/out"), layout);
  EXPECT_EQ(findNode(document.root, "Force_lfHeight"), nullptr);

  // The text group has a Rotate too and comes earlier in the element, so the search starts at
  // Picture_Orientation. The quarter turn adds 90 to the angle of 10.
  findNode(*findNode(document.root, "Picture_Orientation"), "Rotate")->value = "TRUE";
  EXPECT_EQ(getPrintDialog(document, "/out")->pages[0][0].picture.angle, 100);
  document.root.name = "Print";
  EXPECT_EQ(getPrintDialog(document, "/out"), std::nullopt);
}

TEST(PrintDialog, FindsExportedPicturesBesideIt) {
  const PictureCopy copies[] = {{"/img/b.tif", "/out/b.tif"}, {"/img/a.tif", "/out/a_1.tif"}};
  // The document is read from another folder than the one it was exported to. The path keeps just
  // the name of the copy, a_1.tif, and is joined to the new folder, while saveName remembers the
  // source.
  const auto layout = getPrintDialog(reloaded(putExportedPrintDialog(sampleLayout(), copies)), "/moved/");
  ASSERT_TRUE(layout);
  EXPECT_EQ(layout->pages[0][0].picture.path, "/moved/a_1.tif");
  EXPECT_EQ(layout->pages[0][0].picture.saveName, "/img/a.tif");
}

}  // namespace
