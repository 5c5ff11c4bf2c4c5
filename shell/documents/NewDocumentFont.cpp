/*
 * Reads and changes the font and size that new documents start with, which are stored nowhere but
 * in the default template. Exported settings carry both values as a pair of keys; at the next
 * start with such settings they are read back and written into the template of that machine.
 */
#include "shell/documents/NewDocumentFont.h"

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/Templates.h"
#include "ui/dialogs/DefaultButton.h"

namespace {

constexpr const char *Section = "NewDocParams", *FontKey = "ImportedFont", *SizeKey = "ImportedFontSize";

// Setting the usual font alone would leave the text that is already there as it was, so the main
// text is formatted too.
void GiveFont(TDoc& doc, const TCharFormat& font) {
  SetUsualFont(doc, font);
  doc.Do.FormatFont(TCompoundFragment(doc.GetMainTextRange()), font);
}

}  // namespace

TCharFormat ReadFontOfNewDocuments() {
  TDoc hidden;
  for (const TDocStateFlag flag : {sfEndWithParMark, sfOffscreen}) hidden.StateFlags.set(flag);
  if (!LoadTemplate(hidden, GetDefaultTemplateName(GlobalOptions.DefDocTemplates.DefDocFmt))) return {};
  const TCharFormat format = hidden.GetCharFormatAtOffset(0, 0);
  return {{cpFont, format[cpFont]}, {cpSize, format[cpSize]}};
}

// An empty document that waits already is the first new one.
void SaveFontOfNewDocuments(const TCharFormat& font) {
  TDoc* doc = ActiveDocument();
  // The main text may reach at most position 1 of paragraph 0, so a document with any real text is
  // left alone.
  if (doc && doc->StateFlags[sfUntitled] && !doc->Modified && doc->GetMainTextRange().End <= TDocPos{0, 1}) {
    GiveFont(*doc, font);
    // The font change must not count as an edit. Otherwise the document would be modified, and a
    // second change of font would pass it over.
    doc->ClearUndo();
    doc->SavedStep = doc->UndoIndex;
    doc->SetModified(false);
  }
  try {
    EditDefaultTemplate([&](TDoc& model) { GiveFont(model, font); });
  } catch (const EAbort&) {  // the user has been told why
  }
}

void AddNewDocumentFontToSettings() {
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {
    if (!ExportingSettings) return;
    const TCharFormat font = ReadFontOfNewDocuments();
    // Without a template no keys are written, and the import stops at the empty name.
    if (font[cpFont] == Unset) return;
    file.OpenSection(Section);
    file.WriteText(FontKey, FontManager->FontOf(font)->Name);
    file.WriteInt(SizeKey, font[cpSize]);
  });
}

void TakeImportedFont() {
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection(Section);
  const std::u16string name = settings.ReadText(FontKey);
  if (name.empty()) return;
  const TCharFormat font{{cpFont, static_cast<int32_t>(FontManager->GetRegFont(name)->Handle())},
                         {cpSize, settings.ReadIntRange(SizeKey, 2, 24, 3276)}};
  // The keys may still be there at later starts; the comparison keeps the template from being
  // rewritten each time.
  if (font != ReadFontOfNewDocuments()) SaveFontOfNewDocuments(font);
}
