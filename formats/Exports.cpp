/*
 * Writes a document as a Web page or an e-book, with the settings that are proposed for it, and
 * offers both through the table Exports. Each writer passes through WriteUpToDate, which refreshes
 * the document first and then runs the export proper.
 */
#include "formats/Exports.h"

#include "editing/generated/StaleTables.h"
#include "formats/Document.h"
#include "formats/interchange/epub/Ebook.h"
#include "formats/interchange/html/Export.h"
#include "formats/interchange/html/PageWriter.h"
#include "foundation/core/EnumTable.h"

namespace {

// Tables of contents and fields suit the text, as on paper. A document that is open stays as it is.
template <class TWrite>
void WriteUpToDate(TDoc& doc, const TWrite& write) {
  // A document without a window is updated in place, so its caller must not count on finding it
  // unchanged. The copy lives until the export has returned.
  const std::unique_ptr<TDoc> copy = doc.Window ? html::MakeExportCopy(doc) : nullptr;
  TDoc& written = copy ? *copy : doc;
  UpdateAllForPrinting(written);
  write(written);
}

void WriteWebPage(TDoc& doc, const std::u16string& file) {
  WriteUpToDate(doc, [&](TDoc& written) { ExportWebPage(written, file, ProposeWebInfo(written)); });
}

void WriteEbook(TDoc& doc, const std::u16string& file) {
  WriteUpToDate(
      doc, [&](TDoc& written) { ExportEbook(written, file, ProposeEbookOptions(written, written.FileName, file)); });
}

}  // namespace

constexpr TExport Exports[ExportCount] = {
    {exWebPage, "HTML", "Page Web", u".htm", u".html", true, "Page Web (*.htm)|*.htm;*.html", WriteWebPage,
     "Pour en faire une page Web, utilisez la commande \"Fichier | Enregistrements spéciaux | Enregistrer comme page "
     "Web...\"."},
    {exEbook, "EPUB", "eBook", u".epub", u".mobi", false, "eBook (*.epub)|*.epub", WriteEbook,
     "Pour en faire un livre numérique, utilisez la commande \"Fichier | Enregistrements spéciaux | Enregistrer comme "
     "eBook...\"."},
};
// Rows belong in the order of TExportFormat.
static_assert(HasRowForEach(Exports, ExportCount));
