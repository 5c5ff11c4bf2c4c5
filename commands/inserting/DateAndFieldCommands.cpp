// The date and the time, as text or as fields; the number of the page, and the count of pages.
#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/text/JoinedText.h"
#include "editing/text/Languages.h"
#include "foundation/core/System.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "proofing/autocorrect/LangOptions.h"
#include "ui/EditCommandIds.h"

namespace {

// Commands from cmFirstDateFormat on count straight into the formats: the fourth one gives index
// 3. Outside the size of Overrides, the dialog's command takes the last format used, cmInsertTime
// the default time, and whatever is left the default date.
int GetFormatIndex(const TLangDateTimeFormatInfo& formats, int command) {
  const int index = command - cmFirstDateFormat;
  if (index >= 0 && index < std::ssize(formats.Overrides)) return index;
  return command == cmAskDate ? formats.LastFormat : command == cmInsertTime ? formats.DefTimeFmt : formats.DefDateFmt;
}

void InsertDateTime(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  int32_t language = GetCaretLanguage(doc);
  // The dialog comes before the lookup of the formats, since cmAskDate then takes LastFormat from
  // them. Cancelling leaves the document as it is.
  if (call.Id == cmAskDate && !CommandHost.AskDateTime(language)) return;
  const TLangDateTimeFormatInfo& formats = DateTimeFormats.GetLangInfo(language);
  const int index = GetFormatIndex(formats, call.Id);
  const std::u16string picture = formats.GetFormat(index);
  const auto letterCase = TFieldCase(DateTimeFormats.CaseMode);

  // The flag and the language are set before the branches, so that a field and typed text are both
  // inserted under them.
  const TFlagScope inLanguage(doc, {sfUseStoredLanguage});
  doc.StoredLanguage = language;
  if (DateTimeFormats.AutoUpdate) {
    // In the list of formats the dates stand before the times. With a DateCount of 10, index 9 is
    // still a date and index 10 the first time.
    const bool time = index >= DateFormats(LangKind(language)).DateCount;
    doc.Do.InsertField(time ? ftTime : ftDate,
                       DateSwitch(picture) + (letterCase ? u" " + CaseSwitch(letterCase) : u""));
  } else {
    // Without automatic update the moment is fixed here as plain text. The letter case, which a
    // field carries as a switch in its code, is then applied to the text itself.
    std::u16string text = FormatDateTimeW(picture, static_cast<LCID>(language), Now());
    // Non-breaking spaces keep the date from being split at the end of a line, where the
    // autocorrect options of the language ask for them.
    if (GetAutocorrectManager().GetLangOptions(language).NonbrSpcs) text = ReplaceCharW(text, u' ', u'\u00A0');
    const bool spaces = EditOptions.Flags & eoSmartSpacing;
    doc.Do.TypeText(ApplyFieldCase(text, letterCase), spaces ? ifAdjustSpaces | ifNumbersApart : ifNone);
  }
  PlayEventSound(esDate);
}

}  // namespace

void AddDateAndFieldCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmAskDate}, With<&Host::AskDateTime, NeedsText>, InsertDateTime},
      {{cmInsertDate, cmInsertTime}, NeedsText, InsertDateTime},
      {Numbers(cmFirstDateFormat, cmLastDateFormat), NeedsText, InsertDateTime},
      {{cmInsertPageNumber}, NeedsText, [](const TCommandCall& call) { call.Doc().Do.InsertField(ftPage); }},
      {{cmInsertPageCount}, NeedsText, [](const TCommandCall& call) { call.Doc().Do.InsertField(ftNumPages); }},
  };
  AddCommands(commands);
}
