#include "formats/Exports.h"

#include "formats/Document.h"
#include "formats/interchange/epub/Ebook.h"
#include "formats/interchange/html/PageWriter.h"
#include "foundation/core/EnumTable.h"

namespace {

void WriteWebPage(TDoc& doc, const std::u16string& file) { ExportWebPage(doc, file, ProposeWebInfo(doc)); }

void WriteEbook(TDoc& doc, const std::u16string& file) {
  ExportEbook(doc, file, ProposeEbookOptions(doc, doc.FileName, file));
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
static_assert(HasRowForEach(Exports, ExportCount));
