/*
 * Builds the text that reports the counts of words, pages and the like, for one document or
 * several. Both reports count through ComputeStatistics, which takes the selection where there is
 * one, and list the result through AddCounts. For several documents the selection is set aside
 * during the count, the counts are summed and the formats tallied. The text grows in the order of
 * the calls.
 */
#include "document/view/StatisticsReport.h"

#include <algorithm>
#include <map>

#include "document/layout/Statistics.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Texts.h"

namespace {

// Summing and listing both run through this table, so an entry added here reaches both. Pages stay
// outside, as they are shown only under a condition.
constexpr std::pair<const char*, int32_t TDocStats::*> Counts[] = {
    {"Mots", &TDocStats::Words},
    {"Phrases", &TDocStats::Sentences},
    {"Car. (espaces non comprises)", &TDocStats::CharsNoSpaces},
    {"Car. (espaces comprises)", &TDocStats::CharsWithSpaces},
    {"Paragraphes", &TDocStats::Paragraphs},
    {"Lignes", &TDocStats::Lines},
    {"Notes de bas de page", &TDocStats::Footnotes},
    {"Notes de fin", &TDocStats::Endnotes},
    {"Tableaux", &TDocStats::Tables},
    {"Images", &TDocStats::Pictures},
};

void AddLine(std::string& text, std::string_view label, std::string_view value) {
  // The break comes before the line: a first line has none, and a break added before a call leaves
  // an empty line.
  if (!text.empty()) text += "\n";
  text.append(label).append(" : ").append(value);
}

void AddCounts(std::string& text, const TDocStats& stats, bool pages) {
  if (pages) AddLine(text, "Pages", FormatGroupedNumber(stats.Pages));
  for (const auto& [label, count] : Counts) AddLine(text, label, FormatGroupedNumber(stats.*count));
  text += "\n\n";
}

bool IsSaved(const TDocView& doc) { return !doc.StateFlags[sfUntitled] && !doc.StateFlags[sfRecovered]; }
int64_t GetSize(const TDocView& doc) {
  // A size below 0 counts as 0, so it can't lower the total of several documents.
  return std::max<int64_t>(0, IsSaved(doc) ? GetFileSizeByName(doc.FileName) : 0);
}

}  // namespace

TDocStats ComputeStatistics(TDocView& doc) {
  const TCompoundFragment ranges =
      doc.HasSelection() ? GetTextToFormat(doc) : TCompoundFragment(GetTextAndNotesRange(doc));
  return ComputeStatistics(doc, ranges, sdFull, true);
}

TStatisticsReport DescribeStatistics(const std::vector<TDocView*>& docs) {
  TDocStats total;
  int64_t size = 0;
  std::map<TDocFormat, int> formats;
  for (TDocView* doc : docs) {
    // Empties the selection for this turn of the loop and puts it back at the end; otherwise only
    // the selected text would be counted.
    const TValueScope whole(doc->Selection, {});
    const TDocStats stats = ComputeStatistics(*doc);
    for (const auto& [label, count] : Counts) total.*count += stats.*count;
    // Documents outside page layout add no pages: 3 and 5 pages beside a document in another view
    // give 8. If the total stays 0, the line is left out.
    if (doc->ViewMode == vmPageLayout) total.Pages += stats.Pages;
    size += GetSize(*doc);
    formats[doc->Format]++;
  }
  std::string names;
  for (const auto& [format, count] : formats) {
    names.append(names.empty() ? "" : ", ").append(DocFormats[format].Name);
    // The number stands there only when formats differ: five documents of one format give just its
    // name.
    if (formats.size() > 1) names += " (" + std::to_string(count) + ")";
  }
  TStatisticsReport report{"Statistiques (documents sélectionnés)"};
  AddCounts(report.Text, total, total.Pages > 0);
  AddLine(report.Text, "Taille du fichier", FormatGroupedNumber(size) + " octets");
  AddLine(report.Text, "Format du fichier", names);
  return report;
}

TStatisticsReport DescribeStatistics(TDocView& doc, const TStatisticsFile& file) {
  TStatisticsReport report;
  std::string& text = report.Text;
  const auto line = [&](std::string_view label, std::string_view value) { AddLine(text, label, value); };
  if (doc.HasSelection()) line("Fragments sélectionnés", std::to_string(doc.Selection.Count()));
  AddCounts(text, ComputeStatistics(doc), doc.ViewMode == vmPageLayout);

  // A document with sfClipNotesDoc counts as saved even when it is untitled.
  const bool saved = doc.StateFlags[sfClipNotesDoc] || IsSaved(doc);
  const int64_t size = std::max<int64_t>(0, file.Size.value_or(GetSize(doc)));
  line("Taille du fichier", saved ? FormatGroupedNumber(size) + " octets" : "(document non enregistré)");
  std::string format = DocFormats[doc.Format].Name;
  if (IsPlainText(doc.Format) && !file.Encoding.empty()) format.append(" / ").append(file.Encoding);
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
  if (!IsPlainText(doc.Format) && props.Revision > 0) line("Numéro de révision", std::to_string(props.Revision));

  // The selection goes first: while a header is edited, selected text still gets the caption of a
  // selection.
  report.Caption = doc.HasSelection() ? "Statistiques sur la sélection"
                   : doc.EditedField  ? "Statistiques sur l'en-tête/pied de page"
                                      : "Statistiques sur le document";
  return report;
}
