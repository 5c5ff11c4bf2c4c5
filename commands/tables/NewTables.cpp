/*
 * Makes new tables, empty or out of the selected text, and gives them the look of a table kept in
 * a template document. InsertTable gathers a proposal, lets the host ask the user, and then edits
 * the template, converts the text or inserts an empty table. ConvertToTable asks nothing and takes
 * its design from the file it is given. For text, both first let FindConvertibleText approve a
 * range and then have DescribeConversion work out separator and columns from it. The counts in
 * LastChoices are read for each proposal but stored only for empty tables.
 */
#include "commands/tables/NewTables.h"

#include <algorithm>
#include <optional>

#include "commands/tables/TableQuestions.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/tables/QuotedLists.h"
#include "editing/tables/TextForTable.h"
#include "editing/text/CaretScope.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Text.h"

namespace {

void Inform(std::string_view text) { Host().ShowMessageBox(text, bkInformation, bbOk); }

// Found by comparing file names, so a document counts as the template only under exactly that
// path. Null also when the host offers no list of documents.
TDoc* FindOpenTemplate() {
  if (!CommandHost.Documents) return nullptr;
  const std::u16string path = GetDefaultTableTemplatePath();
  const TList<TDoc*>& docs = CommandHost.Documents();
  const auto found = std::find_if(docs.begin(), docs.end(), [&](const TDoc* doc) { return doc->FileName == path; });
  return found == docs.end() ? nullptr : *found;
}

void EditDefaultTable() {
  constexpr int SampleSize = 10;
  const std::u16string path = GetDefaultTableTemplatePath();
  // On first use there is no file yet, and OpenFile needs one, so an empty document is saved under
  // the path.
  if (!GetFileInfo(path).Exists) {
    TDoc empty;
    empty.InitNewDocument();
    empty.SaveCopy(path, dfRTF);
  }
  // OpenFile only tells whether it succeeded; the document itself has to be looked up afterwards.
  TDoc* doc = CommandHost.OpenFile(path) ? FindOpenTemplate() : nullptr;
  if (!doc) return;
  doc->ClearSelection();
  // Properties can only be set on a table, so a template without one gets a sample of 10 by 10.
  if (doc->TableRows.Count() == 0) doc->Do.InsertTable(SampleSize, SampleSize);
  // The caret goes to the first paragraph that lies in a table, so that the properties command
  // named in the message finds a table there.
  for (int par = 0; par <= doc->GetStoryEnd(stMainText); par++) {
    if (!doc->IsInTable(par)) continue;
    doc->SetCaretAt(par, 0);
    break;
  }
  Inform(
      "Utilisez la commande \"Tableau | Propriétés du tableau...\" pour spécifier les propriétés par défaut des "
      "nouveaux tableaux (bordures, marges, alignement, arrière-plan, etc.).\r\rUtilisez la commande \"Fichier | "
      "Enregistrer\" pour enregistrer les nouvelles propriétés par défaut des tableaux.");
}

// "1,20 €" is one value; "1,2,3" and "1999,37884" are several.
bool IsDecimalComma(std::u16string_view text, int32_t at) {
  // Places outside the text count as no digit, so a comma at either end of a paragraph never
  // passes as a decimal one.
  const auto isDigit = [&](int32_t i) {
    return i >= 0 && i < std::ssize(text) && IsDigit(text[static_cast<size_t>(i)]);
  };
  // In "1,20" nothing stands three places after the comma, so it is decimal. In "1999,37884" an 8
  // stands there, and in "1,2,3" the first comma has the 3 there, so these separate.
  return text[static_cast<size_t>(at)] == u',' && isDigit(at - 1) && isDigit(at + 1) && !isDigit(at + 3);
}

// Proposes the first of the usual separators that every paragraph with text has.
void DescribeConversion(const TDoc& doc, const TFragment& range, TNewTable& table) {
  std::vector<std::u16string> texts;
  // A range that ends at offset 0 doesn't include that last paragraph: from paragraph 3 to the
  // start of 6, only 3, 4 and 5 count.
  for (int par = range.Start.Par; par <= range.End.Par - (range.End.Offset == 0); par++) {
    const int32_t mark = doc.GetParLength(par) - 1,
                  end = par == range.End.Par ? std::min(range.End.Offset, mark) : mark;
    // The tail is cut before the head, because both offsets count from the start of the paragraph.
    // The paragraph mark is left out in any case.
    texts.push_back(doc.Pars[par]
                        ->GetText()
                        .substr(0, static_cast<size_t>(end))
                        .substr(static_cast<size_t>(par == range.Start.Par ? range.Start.Offset : 0)));
  }
  const auto cellsIn = [](const std::u16string& text, char16_t separator, bool quoted = false) {
    return 1 + static_cast<int>(FindSeparators(text, separator, quoted).size());
  };
  table.Converts = true;
  // The function is kept in the table and called after this one has returned, so it captures
  // copies of the texts. The paragraph with the most cells decides, between 1 and MaxCells;
  // whether quotes count is settled for the whole list, not for each paragraph.
  table.CountColumns = [=](char16_t separator) {
    int most = 1;
    const bool quoted = IsQuotedList(texts, separator);
    for (const std::u16string& text : texts) most = std::max(most, cellsIn(text, separator, quoted));
    return std::min(most, TRowFormat::MaxCells);
  };
  // With paragraphs as cells, the rows are filled one after the other and the last may stay short:
  // 7 paragraphs in 3 columns give (7 + 2) / 3 = 3 rows. With any other separator each paragraph
  // is a row.
  table.CountRows = [count = static_cast<int>(texts.size())](char16_t separator, int columns) {
    return separator == ParagraphSeparator ? (count + columns - 1) / columns : count;
  };
  // A tab in just one paragraph is enough; the stricter test for all paragraphs applies to the
  // semicolon and the comma.
  table.Separator = table.CountColumns(u'\t') > 1 ? u'\t' : ParagraphSeparator;
  for (const char16_t separator : {u';', u','}) {
    const auto separates = [&](const std::u16string& text) {
      const std::vector<int32_t> places = FindSeparators(text, separator, false);
      // Empty paragraphs don't count against a separator. One without the separator does, as
      // all_of is true for an empty list, and so does one whose commas are all decimal, such as
      // "1,20 €".
      return text.empty() || !std::ranges::all_of(places, [&](int32_t at) { return IsDecimalComma(text, at); });
    };
    // Once a separator is chosen this no longer holds, so the semicolon goes before the comma and
    // a tab before both.
    if (table.Separator == ParagraphSeparator && table.CountColumns(separator) > 1 &&
        std::all_of(texts.begin(), texts.end(), separates))
      table.Separator = separator;
  }
  table.Columns = table.CountColumns(table.Separator);
}

// What would become a table: whole paragraphs, where more than one is selected. Says why not.
std::optional<TFragment> FindConvertibleText(TDoc& doc) {
  if (!IsSingleRangeSelection(doc)) {
    Inform(
        "Un certain nombre de fragments non contigus sont actuellement sélectionnés dans ce document. La "
        "commande utilisée ne peut pas s'appliquer à une sélection multiple.\r\rVeuillez sélectionner un "
        "fragment unique et recommencer.");
    return std::nullopt;
  }
  // Normalized before its first range is read, and only after the test for a single one.
  doc.NormalizeSelection(doc.Selection);
  const TFragment text = FindTextForTable(doc, doc.Selection[0]);
  if (!TouchesMarkRange(doc, text, false)) return text;
  Inform(
      "Cette action ne peut pas s'appliquer à une sélection qui comprend des signets ou des champs de structure "
      "complexe.");
  return std::nullopt;
}

TTableTemplate LoadTemplate(const std::u16string& path) {
  // A missing or unreadable file gives a template without rows, which ConvertToTable takes as no
  // design at all.
  if (!GetFileInfo(path).Exists) return {};
  TDoc stored;
  // Both flags must be in place before LoadFile, which is the step they are meant for.
  stored.StateFlags.set(sfQuietLoad);
  stored.StateFlags.set(sfOffscreen);
  return stored.LoadFile(path) ? stored.GetTableTemplate() : TTableTemplate();
}

// The design with so many rows. Its first two below the header take turns.
TTableTemplate Lengthen(const TTableTemplate& design, int rows) {
  const int last = static_cast<int>(design.Rows.size()) - 1;
  // Taking turns needs a header, two rows and a last one. A design with fewer than four rows is
  // returned as it is, and FormatLikeDesign then repeats its last row.
  if (last < 3) return design;
  TTableTemplate longer;
  for (int r = 0; r < rows; r++) {
    // Five rows take the design's rows 0, 1, 2, 1 and then its last.
    const TTableTemplate::TRow& turn = design.Rows[static_cast<size_t>(r == 0 ? 0 : 1 + (r - 1) % 2)];
    // The r > 0 keeps a table of one row from getting the last row instead of the header.
    longer.Rows.push_back(r > 0 && r == rows - 1 ? design.Rows.back() : turn);
    std::vector<TTableCell>& cells = longer.Rows.back().Format.Cells;
    // The last row keeps its own format, such as borders, but takes the shading of the row whose
    // turn it would be, so that the stripes go on. The shorter of the two rows limits the loop,
    // since their cell counts may differ.
    for (size_t c = 0; c < std::min(cells.size(), turn.Format.Cells.size()); c++)
      cells[c].Shading = turn.Format.Cells[c].Shading;
  }
  return longer;
}

// What a design says of the text in its cells, such as white on a dark ground. All else stays as it was.
void FormatLikeDesign(TDoc& doc, const TTableTemplate& design) {
  // The caret must be in the new table, and the design must have rows, or size() - 1 below would
  // wrap around. The table is held as a copy, because the loop formats the document while it walks
  // the cells.
  const TTable table = doc.GetTable(doc.Caret.Par);
  for (const TTable::TCell& cell : table.Cells) {
    // Rows and cells beyond the design take its last one: with 4 rows in the design, the table's
    // row 6 uses row 3.
    const auto& cells = design.Rows[std::min(static_cast<size_t>(cell.Row), design.Rows.size() - 1)].Cells;
    if (doc.IsRowEnd(cell.First) || cells.empty()) continue;
    // These are copies, so clearing properties below leaves the design intact for the next cell.
    auto [par, chars] = cells[std::min(static_cast<size_t>(cell.Index), cells.size() - 1)];
    // A value equal to the default says nothing about the design. Unset keeps it from overwriting
    // what the text already has.
    for (int i = 0; i < ParPropCount; i++) {
      if (par[TParProp(i)] == DefaultParFormat()[TParProp(i)]) par.Set(TParProp(i), Unset);
    }
    for (int i = 0; i < CharPropCount; i++) {
      if (chars[TCharProp(i)] == DefaultCharFormat()[TCharProp(i)]) chars[TCharProp(i)] = Unset;
    }
    // These belong to the text and not to the look of a table, so they are dropped even where the
    // design differs from the default.
    for (const TParProp prop : {ppInTable, ppStyle, ppOutlineLevel, ppList, ppListLevel, ppTabs}) par.Set(prop, Unset);
    for (const TCharProp prop : {cpFont, cpSize, cpCharStyle, cpLanguage}) chars[prop] = Unset;
    const TFragment text{{cell.First, 0}, doc.GetParEndPos(cell.Last)};
    doc.FormatParagraphs(text, par);
    doc.FormatFont(text, chars);
  }
}

}  // namespace

TTableTemplate LoadTableTemplates() {
  // An open template goes before the stored file, so changes that haven't been saved yet already
  // show in new tables.
  if (TDoc* open = FindOpenTemplate()) return open->GetTableTemplate();
  return LoadTemplate(GetDefaultTableTemplatePath());
}

void ConvertToTable(TDoc& doc, const std::u16string& design) {
  TNewTable table;
  const std::optional<TFragment> text = FindConvertibleText(doc);
  if (!text) return;
  DescribeConversion(doc, *text, table);
  // The design is stretched to the row count of the proposal, so DescribeConversion must have
  // filled in separator and columns before.
  const TTableTemplate pattern = Lengthen(LoadTemplate(design), table.CountRows(table.Separator, table.Columns));
  // Conversion and formatting run inside a single daTextToTable action, rather than as two
  // separate ones.
  doc.Do.Run(daTextToTable, [&] {
    doc.TextToTable(table.Columns, table.Separator, pattern);
    // Set up after the conversion, so that it holds the caret as TextToTable left it;
    // FormatLikeDesign finds the table by that caret.
    const TCaretScope kept(doc);
    if (!pattern.Rows.empty()) FormatLikeDesign(doc, pattern);
  });
  doc.ScrollCaretIntoView(spWithContext);
}

TDisabledReason CanInsertTable(const TCommandCall& call) {
  const TDisabledReason reason = With<&TCommandHost::AskNewTable, NeedsText>(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  TCompoundFragment whole = doc.Selection;
  doc.ExtendOverFollowingCollapsed(whole);
  // The copy has grown only if the selection is followed by collapsed text that belongs to it.
  // Converting would then reach text that the user can't see.
  if (doc.HasSelection() && whole != doc.Selection) return drCollapsedText;
  for (const TFragment& range : NewSelectionFragment(doc)) {
    // Without any table in the document the loop ends at once, which spares a walk over a long
    // selection.
    for (int par = range.Start.Par; par <= range.End.Par && doc.TableRows.Count() > 0; par++) {
      if (doc.IsInTable(par)) return drTables;
    }
  }
  return SelectionSpansTwoNotes(doc) ? drNoteEnd : Enabled;
}

void InsertTable(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TNewTable table{LastChoices.InsTableRows, LastChoices.InsTableCols};
  // The defaults can't be edited from within the template itself, nor when the host can't open
  // files.
  table.CanEditDefaults = CommandHost.OpenFile && FindOpenTemplate() != &doc;
  if (doc.HasSelection()) {
    const std::optional<TFragment> text = FindConvertibleText(doc);
    if (!text) return;
    DescribeConversion(doc, *text, table);
  }
  // The host changes the proposal in place; a refusal ends the command before anything is stored
  // or inserted.
  if (!CommandHost.AskNewTable(table)) return;
  if (table.EditDefaults) return EditDefaultTable();
  const TTableTemplate pattern = LoadTableTemplates();
  // A conversion returns before the counts are stored, so its size, which comes from the text,
  // doesn't become the next proposal for an empty table.
  if (table.Converts) return doc.Do.TextToTable(table.Columns, table.Separator, &pattern);
  LastChoices.InsTableRows = table.Rows;
  LastChoices.InsTableCols = static_cast<uint8_t>(table.Columns);
  doc.Do.InsertTable(table.Rows, table.Columns, &pattern);
}
