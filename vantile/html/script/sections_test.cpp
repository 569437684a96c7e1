#include "vantile/html/script/sections.h"

#include <gtest/gtest.h>

using namespace vn::html;

TEST(ScriptSections, InsertsValuesAndFollowsSettings) {
  Settings settings;
  settings.objectName = "stock";
  ScriptArguments price;
  price.row = 4;
  price.column = 3;
  price.name = "price";
  price.a = "Update";
  price.d = "shown";
  price.e = "stored";
  price.numbers = {1, 2, -1, -1, -1};
  price.flags = {true, false, false};
  price.s = "'Y','N'";

  const struct {
    const char* section;
    bool flags;
    const char* expected;
  } cases[] = {
      {"ControlCreation", false,
       "// create our control object\r\n"
       "stock = new HTVN_VantileClass(\"stock\",document.stock_submitForm,document.stock_submitForm.stock_action,"
       "document.stock_submitForm.stock_context );\r\n\r\nstock.b4GLWeb = shown;\r\n\r\n"},
      {"ControlCreation", true,
       "// create our control object\r\nstock = new HTVN_VantileClass(\"stock\");\r\n\r\n"
       "// save state for scripting functions\r\nstock.rowCount = 1;\r\nstock.deletedCount = 2;\r\nstock.filteredCount = -1;\r\n"
       "stock.modifiedCount = -1;\r\nstock.sortString = \"Update\";\r\nstock.bStyleFormats = ;\r\nstock.b4GLWeb = shown;\r\n\r\n"},
      {"InputEventsCheckbox", false,
       " onFocus=\"{stock.itemGainFocus(4,3,this,stock.gobs.price);}\" onClick=\"{var ret; this.bChanged = true; "
       "stock.setCheckboxValue(this, 'Y','N'); stock.AcceptText();   return ret;}\" onBlur=\"{stock.itemLoseFocus (this);}\""},
      {"InputEvents", true,
       " onFocus=\"{stock.itemGainFocus(4,3,this,stock.gobs.price);this.select();}\" onClick=\"{var ret; ret= "
       "stock.itemClicked(4,3,'price'); "
       "this.select(); return ret;}\" onChange=\"{this.bChanged = true;}\" onBlur=\"{stock.itemLoseFocus (this);}\""},
      {"DefineColumnGob", false,
       "stock.gobs.price = new HTVN_ColumnGob('price',3, 1, 2, true, false, false, 'Y','N', shown, stored, stock.cols[3]);\r\n"},
      {"RowCreation", false, "stock.rows[4] = new HTVN_RowClass( "},
      {"NoSuchSection", false, ""},
  };
  for (const auto& [section, flags, expected] : cases) {
    settings.isEmbedded = settings.isScriptable = settings.raisesEvents = price.selectsText = flags;
    std::string out;
    appendSection(out, settings, section, price);
    EXPECT_EQ(out, expected) << section;
  }
}
