/*
 * Builds the popup menu that opens below a toolbar button. BuildDropDown looks the command up in
 * the DropDowns table, loads the row's menu resource if it names one, and then lets the row's Fill
 * function add entries made from the current document, the history lists or the format palette.
 * Fill functions create each entry with AddMenuEntry, which appends it, and move it with PutAt if
 * it belongs above the resource's own entries, so the resource has to be loaded first. Click
 * handlers hold copies of what they need, because they run long after the function that made them
 * has returned.
 */
#include "commands/toolbars/ToolbarMenus.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/menus/CommandMenus.h"
#include "commands/menus/MenuLists.h"
#include "commands/toolbars/CommandBoxes.h"
#include "commands/toolbars/Galleries.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/System.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// Moves an entry that already has a parent to another place among its siblings. It is taken out
// before it is put back, so the index counts the siblings without it.
void PutAt(int index, TMenuItem& item) {
  TMenuItem& holder = *item.GetParent();
  holder.Remove(&item);
  holder.Insert(index, &item);
}

// --- Dates and times

void AddDateFormats(TMenuItem& items, const TDropDownCall& call) {
  TDoc& doc = call.Doc;
  const int32_t common = doc.GetCaretCharFormat()[cpLanguage];
  // The caret's format can have the language unset. The language at the start of the first
  // selected paragraph then decides, so that there is one list of formats to show.
  const int32_t language = common != Unset ? common : doc.GetLanguageAt(GetFirstSelectedPar(doc), 0);
  const TLangDateTimeFormatInfo& info = DateTimeFormats.GetLangInfo(language);
  const bool dates = call.Command == cmInsertDate;
  for (const auto& format : info.GetFormatList(dates ? info.Dates : info.Times, true)) {
    const std::u16string now = FormatDateTimeW(format.Text, static_cast<LCID>(language), Now());
    // The click sends the format's own index, not its position in this menu, so the list may be
    // ordered or filtered without changing what an entry inserts. Times use the same range of
    // commands as dates.
    AddMenuEntry(items, EscapeCaption(WideToUtf8(now)), [index = format.Index] {
      ExecuteCommand(cmFirstDateFormat + index);
    }).SetChecked(format.Index == (dates ? info.DefDateFmt : info.DefTimeFmt));
  }
}

// --- Pictures and files inserted before. Names that occur twice show their folders.

void AddRecentFiles(TMenuItem& items, const TDropDownCall& call) {
  const int command = call.Command;
  constexpr int maxLetters = 60;
  const TFileList& list = command == cmInsertFile ? InsertDocsList : InsertPicsList;
  // ShortenPath is given a measure that counts UTF-16 units, so the limit of 60 is in letters and
  // not in pixels.
  const auto measure = [](std::u16string_view text) { return static_cast<int>(text.size()); };
  // The line goes in first and each file is then put at its own index, which pushes the line down.
  // Two files give file 0, file 1, the line, then the entries of the resource.
  PutAt(0, AddMenuEntry(items, "-", nullptr));
  for (int i = 0; i < list.Count(); i++) {
    const std::u16string path = list[i];
    // The path is compared with itself too, so a unique name gives 1 and only a count above 1
    // means a namesake. Case is ignored: C:\a\Plan.doc and D:\b\plan.doc both get 2.
    int namesakes = 0;
    for (int other = 0; other < list.Count(); other++)
      namesakes += LowerCaseW(ExtractFileName(list[other])) == LowerCaseW(ExtractFileName(path));
    const std::string caption = EscapeCaption(WideToUtf8(ShortenPath(path, measure, maxLetters, namesakes > 1)));
    PutAt(i, AddMenuEntry(items, caption, [=] { ExecuteParamCommand(command, {path}); }));
  }
}

// --- Kinds of underline, each drawn as it will look

void AddUnderlines(TMenuItem& items, const TDropDownCall& call) {
  for (const int32_t kind : UnderlineCodes) {
    TMenuItem& item = AddMenuEntry(items, " ", [kind] { ExecuteParamCommand(cmSetUnderline, {.Value = kind}); });
    item.SetChecked(kind == GetShownCharFormat(call.Doc)[cpUnderline]);
    item.OnMeasureItem = [](TMenuItem*, TCanvas& canvas, int& width, int& height) {
      width = LookPixels(140);
      height = canvas.TextHeight() + LookPixels(6);
    };
    // The check mark's square is centred in the height, and its room is kept even when it isn't
    // drawn, so all previews start at the same place. With LookPixels leaving sizes as they are
    // and an entry from 0 to 140, the face spans 4 to 136, the mark 8 to 24 and the preview 32 to
    // 128.
    item.OnDrawItem = [kind](TMenuItem* drawn, TCanvas& canvas, const RECT& rect, bool selected) {
      const COLORREF ink = selected ? Look().SelectionText : Look().Text;
      const int edge = LookPixels(4), mark = LookPixels(16), top = (rect.top + rect.bottom - mark) / 2;
      const RECT face{rect.left + edge, rect.top, rect.right - edge, rect.bottom};
      if (selected) FillRoundRect(canvas.GetHandle(), face, Look().Radius, Look().Selection, Look().Selection);
      const RECT check{face.left + edge, top, face.left + edge + mark, top + mark};
      if (drawn->GetChecked()) DrawCheckMark(canvas.GetHandle(), check, ink);
      canvas.Font.SetColor(ink);
      canvas.Brush.SetStyle(bsSolid);
      canvas.Brush.SetColor(ink);
      DrawUnderlinePreview(canvas, {check.right + 2 * edge, rect.top, face.right - 2 * edge, rect.bottom}, kind, false);
    };
  }
}

// --- The languages used last

void SetLanguage(int32_t language) {
  // The document is looked up at the click, not taken from the time the menu was built; without
  // one, the history stays as it was too.
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  GetLangManager().AddToHistory(language);
  // Both scopes need names: they must last until FormatFont has run, and an unnamed temporary
  // would end with its own statement.
  const TUndoNameScope name(*doc, ukLanguage);
  const TFlagScope word(*doc, {sfFormatCaretWord});
  doc->Do.FormatFont({{cpLanguage, language}});
}

void AddLanguages(TMenuItem& items, const TDropDownCall& call) {
  PutAt(0, AddMenuEntry(items, "-", nullptr));
  // Counts the languages moved so far, which keeps them in the order of the history and above the
  // line.
  int place = 0;
  for (const int32_t language : GetLangManager().History) {
    TMenuItem& item = AddMenuEntry(items, EscapeCaption(GetLanguageName(language)), [=] { SetLanguage(language); });
    item.SetChecked(language == call.Doc.GetCaretCharFormat()[cpLanguage]);
    if (GetSpellcheckManager().HasChecker(language)) item.GlyphIndex = glSpelling;
    PutAt(place++, item);
  }
}

// --- The templates of the format palette

void AddFormatTemplates(TMenuItem& items, const TDropDownCall& call) {
  const SIZE size{LookPixels(220), LookPixels(32)};
  for (const TFormatTemplate& each : GetFormatPalette().Templates) {
    // Both closures capture the template itself, not a reference into the palette's list, so they
    // stay valid after this loop and whatever happens to that list.
    const auto paint = [each](TCanvas& canvas, const RECT& picture) { each.Draw(canvas, picture); };
    const auto use = [each] {
      if (TDoc* doc = GetCommandTargetDoc()) each.Use(*doc);
    };
    AddGalleryEntry(items, {size, paint, {}, each.IsInPainter(), use});
  }
  if (items.GetCount() > 0)
    ArrangeMenuColumns(items, CountGalleryRows(GetGalleryEntryHeight(size.cy, false), call.Button));
}

// --- Which button has what: the entries of a menu among the resources, and those made now

void AddClipHistory(TMenuItem& items, const TDropDownCall&) {
  const std::deque<TClipHistoryItem>& history = GetClipboardManager().History;
  // With an empty history nothing is added, neither the lines nor the command that clears it.
  if (history.empty()) return;
  AddMenuEntry(items, "-", nullptr);
  for (size_t i = 0; i < history.size(); i++) {
    // A tab in a menu caption would set the rest apart as shortcut text, so tabs in the clip
    // become spaces.
    AddMenuEntry(items, EscapeCaption(WideToUtf8(ReplaceCharW(history[i].Caption, u'\t', u' '))),
                 [i] { GetClipboardManager().PasteHistoryItem(i); });
  }
  AddMenuEntry(items, "-", nullptr);
  AddMenuEntry(items, "&Supprimer toutes les entrées", [] { ExecuteCommand(cmClearHistory); });
}

// One row for each command with a menu. Without a Resource the menu consists of what Fill adds;
// without a Fill the resource stands alone. The search is linear, so the order of the rows is
// free, but a second row for the same command would not be reached.
constexpr struct TDropDown {
  int Command;
  const char* Resource;
  void (*Fill)(TMenuItem& items, const TDropDownCall& call) = nullptr;
} DropDowns[] = {
    {cmNew, "NEW"},
    {cmOpen, "OPEN"},
    {cmSaveAs, "SAVEDOCAS"},
    {cmEmail, "EMAIL"},
    {cmOptions, "SETTINGS"},
    {cmFormatPainter, nullptr, AddFormatTemplates},
    {cmAutocorrect, "AUTOCORRECT"},
    {cmAddFavorite, "FAVORITES"},
    {cmPaste, "PASTEOPTIONS", AddClipHistory},
    {cmClipNotesCollect, "CLIPPYBANKCOLLECTSDATA"},
    {cmInsertDate, nullptr, AddDateFormats},
    {cmInsertTime, nullptr, AddDateFormats},
    {cmInsertSymbol, "SYMBOL"},
    {cmInsertPicture, "INSPIC", AddRecentFiles},
    {cmInsertFile, "INSFILE", AddRecentFiles},
    {cmSelectAll, "SELECT"},
    {cmChangeCase, "CASE"},
    {cmSplitOptions, "SPLITSETTINGS"},
    {cmSpacingMenu, "SPACEBEFOREAFTER"},
    {cmBullets, nullptr, AddListGallery},
    {cmNumbers, nullptr, AddListGallery},
    {cmOutlineList, nullptr, AddListGallery},
    {cmUnderline, nullptr, AddUnderlines},
    {cmLanguage, "LNGHIST", AddLanguages},
    {cmPictureLayout, "PICLAYOUT"},
    {cmReduceColors, "REDUCEPICTUREQUALITY"},
    {cmColumns, nullptr, AddColumnPresets},
    {cmSectionBreakKind, "SECTBREAK"},
    {cmInsertSectionBreak, "INSSECTBREAK"},
    {cmEditFormatTemplate, "FMTPALEDIT"},
    {cmInsertTable, nullptr, AddTableGallery},
    {cmInsertInTable, "INSERTTABLEITEM"},
    {cmSelectInTable, "TABLESELECT"},
    {cmCellAlignment, "CELLALIGN"},
    {cmHelpContents, "HELP"},
    {cmWebSite, "WEB"},
};

}  // namespace

// Appends an entry and returns it for further settings. An empty click leaves OnClick unset, as
// for separator lines and for notes that can't be chosen.
TMenuItem& AddMenuEntry(TMenuItem& holder, std::string_view caption, std::function<void()> click) {
  auto* item = new TMenuItem(&holder);
  item->SetCaption(caption);
  if (click) item->OnClick = [click](TComponent*) { click(); };
  holder.Add(item);
  return *item;
}

std::unique_ptr<TPopupMenu> BuildDropDown(int command, const RECT& button) {
  auto menu = std::make_unique<TPopupMenu>();
  TMenuItem& items = *menu->GetItems();
  const auto* kind = std::ranges::find(DropDowns, command, &TDropDown::Command);
  // An empty list of inserted files replaces the whole menu by one disabled note; even the
  // resource isn't loaded. Pictures have no such case and keep their resource's entries.
  const bool noHistory = command == cmInsertFile && !InsertDocsList.Count();
  if (kind != std::end(DropDowns) && !noHistory) {
    if (kind->Resource) {
      // These steps come before Fill, so they work on the resource's entries alone and can't alter
      // the check marks and handlers that Fill sets.
      LoadMenuResource(*menu, kind->Resource);
      PrepareMenu(*menu);
      RebuildMenuLists(items);
      UpdateMenu(*menu, mpBelowButton);
    }
    // TDropDownCall holds a reference to the document, so Fill can't run without one. The entries
    // of the resource remain in that case.
    if (TDoc* doc = GetCommandTargetDoc(); doc && kind->Fill) kind->Fill(items, {command, *doc, button});
    RemoveRedundantSeparators(items);
  }
  // This also holds for a menu with no entries at all, such as that of a command without a row, so
  // there is something to show in every case.
  if (std::ranges::none_of(items.GetItems(), &TMenuItem::GetVisible))
    AddMenuEntry(items, noHistory ? "(pas d'historique)" : "(vide)", nullptr).SetEnabled(false);
  return menu;
}
