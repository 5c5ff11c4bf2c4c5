#include "document/view/StatisticsReport.h"

#include <algorithm>

#include "document/layout/Statistics.h"
#include "document/view/DocView.h"
#include "foundation/settings/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Texts.h"

TStatisticsReport DescribeStatistics(TDocView& doc, const TStatisticsFile& file) {
  const TDocStats stats = ComputeStatistics(doc, sdFull, true);
  TStatisticsReport report;
  std::string& text = report.Text;
  const auto line = [&](std::string_view label, std::string_view value) {
    if (!text.empty()) text += "\n";
    text.append(label).append(" : ").append(value);
  };
  const auto count = [&](std::string_view label, int32_t value) { line(label, FormatGroupedNumber(value)); };
  if (doc.HasSelection()) line("Fragments sélectionnés", std::to_string(doc.Selection.Count()));
  if (doc.ViewMode == vmPageLayout) count("Pages", stats.Pages);
  count("Mots", stats.Words);
  count("Phrases", stats.Sentences);
  count("Car. (espaces non comprises)", stats.CharsNoSpaces);
  count("Car. (espaces comprises)", stats.CharsWithSpaces);
  count("Paragraphes", stats.Paragraphs);
  count("Lignes", stats.Lines);
  count("Notes de bas de page", stats.Footnotes);
  count("Notes de fin", stats.Endnotes);
  count("Tableaux", stats.Tables);
  count("Images", stats.Pictures);

  const bool saved = doc.StateFlags[sfClipNotesDoc] || (!doc.StateFlags[sfUntitled] && !doc.StateFlags[sfRecovered]);
  const int64_t size = std::max<int64_t>(0, file.Size.value_or(GetFileSizeByName(doc.FileName)));
  text += "\n\n";
  line("Taille du fichier", saved ? FormatGroupedNumber(size) + " octets" : "(document non enregistré)");
  std::string format = DocFormats[doc.Format].Name;
  if (doc.Format == dfTXT && !file.Encoding.empty()) format.append(" / ").append(file.Encoding);
  line("Format du fichier", format);

  const TAutoDocProps& props = doc.Props.Auto;
  const auto date = [&](std::string_view label, TDateTime value) {
    if (value != 0) line(label, WideToUtf8(ShortDateTimeText(value)));
  };
  text += "\n";
  date("Créé le", props.Created);
  if (props.LastSaved != props.Created) date("Dernier enreg.", props.LastSaved);
  const std::u16string& author = props.LastAuthor.empty() ? doc.Props.Author : props.LastAuthor;
  if (saved && !author.empty()) line("Auteur du dernier enreg.", WideToUtf8(author));
  date("Dernière impression", props.LastPrinted);
  if (doc.Format != dfTXT && props.Revision > 0) line("Numéro de révision", std::to_string(props.Revision));

  report.Caption = doc.HasSelection() ? "Statistiques sur la sélection"
                   : doc.EditedField  ? "Statistiques sur l'en-tête/pied de page"
                                      : "Statistiques sur le document";
  return report;
}
