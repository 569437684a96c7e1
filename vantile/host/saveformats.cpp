// The table of the formats in which a Vantile can be saved.
#include <string_view>

#include "hostapi/tablewriter.h"
#include "include/kqvne80.h"
#include "vantile/html/savepage.h"
#include "vantile/render/painting/metafile.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/storage/whole.h"

namespace vn {

namespace {

template <vm::SaveType type>
bool saveTableAs(VnInstance& vantile, std::string_view file, vm::Headings headings) {
  return saveTable(vantile, file, type, headings);
}

template <bool (*save)(VnInstance& vantile, std::string_view file)>
bool saveWithoutHeadings(VnInstance& vantile, std::string_view file, vm::Headings) {
  return save(vantile, file);
}

constexpr bool offersHeadings = true;

constexpr SaveFormat formatTable[] = {
    {VNSAVE_CSV, saveTableAs<vm::SaveType::csv>, "CSV", "*.csv", offersHeadings},
    {VNSAVE_DBASE2, saveTableAs<vm::SaveType::dbase2>, "Dbase 2", "*.dbf"},
    {VNSAVE_DBASE3, saveTableAs<vm::SaveType::dbase3>, "Dbase 3", "*.dbf"},
    {VNSAVE_DIF, saveTableAs<vm::SaveType::dif>, "DIF", "*.dif"},
    {VNSAVE_EXCEL, saveTableAs<vm::SaveType::excel>, "Excel", "*.xls", offersHeadings},
    {VNSAVE_EXCEL5, saveTableAs<vm::SaveType::excel5>, "Excel5", "*.xls", offersHeadings},
    {VNSAVE_HTMLTABLE, saveWithoutHeadings<html::saveTablePage>, "HTML Table", "*.html;*.htm"},
    {VNSAVE_REPORT, saveWithoutHeadings<saveReport>, "Halvorn Report", "*.hvr"},
    {VNSAVE_SQL, saveTableAs<vm::SaveType::sql>, "SQL", "*.sql"},
    {VNSAVE_SYLK, saveTableAs<vm::SaveType::sylk>, "SYLK", "*.xls", offersHeadings},
    {VNSAVE_TEXT, saveTableAs<vm::SaveType::text>, "Text", "*.txt", offersHeadings},
    {VNSAVE_WKS, saveTableAs<vm::SaveType::wks>, "WKS", "*.wks", offersHeadings},
    {VNSAVE_WK1, saveTableAs<vm::SaveType::wk1>, "WK1", "*.wk1", offersHeadings},
    {VNSAVE_METAFILE, saveWithoutHeadings<saveMetafile>, "Windows Metafile", "*.wmf"},
    {VNSAVE_CLIPBOARD, saveTableAs<vm::SaveType::clipboard>},
    {VNSAVE_HTMLPAGE, saveWithoutHeadings<html::saveWholePage>},
};

struct SaveFormatsInstaller {
  SaveFormatsInstaller() { installSaveFormats(formatTable); }
};

const SaveFormatsInstaller saveFormatsInstaller;

}  // namespace

}  // namespace vn
