// Things that come into the text from elsewhere: pictures, files, fields, the date.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "foundation/core/System.h"
#include "foundation/settings/DateTimeOptions.h"

namespace {

constexpr int PictureKind = 17, FileKind = 18, FieldKind = 46, RuleKind = 65;  // names in the history
// The distance from FirstDateFormat is the index of a format in InsertDate, so the numbers must
// stay in one run.
constexpr int FirstDateFormat = 4260, LastDateFormat = 4300;

// The next action has this name.
class TNameScope {
 public:
  // The scope must be a named variable that lives until the edit is done. Scopes don't nest: the
  // end of an inner one sets -1, not the name that the outer one gave.
  TNameScope(TDoc& doc, int kind) : doc_(doc) { doc.UndoKindOverride = kind; }
  ~TNameScope() { doc_.UndoKindOverride = -1; }
  TNameScope(const TNameScope&) = delete;
  TNameScope& operator=(const TNameScope&) = delete;

 private:
  TDoc& doc_;
};

// A list of recent files names the one that is meant.
std::vector<std::u16string> GetFiles(const TCommandCall& call, TFileQuestion question) {
  // 204500 asks for files even when the call brings a text; the other commands ask only when it is
  // empty.
  const bool named = call.Id != 204500 && !call.Param.Text.empty();
  return named ? std::vector{call.Param.Text} : CommandHost.AskFiles(question);
}

void InsertPictures(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  for (const std::u16string& file : GetFiles(call, fqInsertPictures)) {
    TShape* shape = doc.CreatePictureShape(file);
    // A file that gives no picture is passed over, and the loop goes on with the next.
    if (!shape) continue;
    const TPageSetup& page = doc.GetCaretPageSetup();
    // Fitted to the text area of the page setup at the caret, before the block goes in.
    shape->FitScale({page.TextWidth(), page.TextHeight()});
    TTextBlock block;
    block.Tail.AddTag(tkShape, shape->Handle());
    const TNameScope name(doc, PictureKind);
    doc.Do.InsertBlock(block);
  }
}

void InsertFiles(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  for (const std::u16string& file : GetFiles(call, fqInsertFile)) {
    // Each file is read into a document of its own, so one that fails to load leaves the target
    // untouched.
    TDoc source;
    if (!source.LoadFile(file)) continue;
    const TNameScope name(doc, FileKind);
    doc.Do.Run(daPaste, [&] { doc.InsertDocument(source); });
  }
}

// The page, or the number of pages, as it is where the field stands.
void InsertField(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const bool page = call.Id == 3570;
  TField* field = doc.NewField(fkField, page ? ftPage : ftNumPages, page ? u"PAGE" : u"NUMPAGES");
  // Caret.Page is read in the next line and must be located first. Pages count from 0, so the
  // third page has Page 2 and the field shows 3.
  doc.LocatePos(doc.Caret);
  const std::string number = std::to_string(page ? doc.Caret.Page + 1 : doc.PageCount());
  TTextBlock block;
  // The number stands between two tags with the same handle, as the field's present result. Its
  // digits are plain ASCII and can be widened one by one.
  block.Tail.AddTag(tkFieldBegin, field->Handle());
  block.Tail.AddText(std::u16string(number.begin(), number.end()));
  block.Tail.AddTag(tkFieldEnd, field->Handle());
  const TNameScope name(doc, FieldKind);
  doc.Do.InsertBlock(block);
}

void InsertDate(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Unset means that the selection has no common language; then the start of the first selected
  // paragraph decides.
  const int32_t common = doc.CaretCharFormat[cpLanguage];
  const int32_t language = common != Unset ? common : doc.GetLanguageAt(doc.GetFirstSelectedPar(), 0);
  const TLangDateTimeFormatInfo& formats = DateTimeFormats.GetLangInfo(language);
  const int index = call.Id - FirstDateFormat;
  // 4262 gives index 2 and picks that format, if the language has so many. 3540 gives -720 and
  // 3560 gives -700, so both fall through to the defaults: 3560 to the time, everything else to
  // the date.
  const bool chosen = index >= 0 && index < std::ssize(formats.Overrides);
  const std::u16string picture = formats.GetFormat(chosen            ? index
                                                   : call.Id == 3560 ? formats.DefTimeFmt
                                                                     : formats.DefDateFmt);
  doc.Do.TypeText(FormatDateTimeW(picture, static_cast<LCID>(language), Now()),
                  EditOptions.Flags & eoSmartSpacing ? int{ifAdjustSpaces} : 0);
  PlayEventSound(esDate);
}

// Across the column, with the look chosen last; in a paragraph of its own.
void InsertRule(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TDoc source;
  // The look is kept as RTF picture properties. They are wrapped into a tiny RTF text, which a
  // scratch document reads to make the shape; if that fails or yields no shape, nothing is
  // inserted.
  const std::string props = GeneralOptions.HRProps + "{\\sp{\\sn fHorizRule}{\\sv 1}}";
  if (!source.LoadBytes("{\\rtf1\\ansi {\\pict{\\*\\picprop" + props + "}}}") || source.Shapes.Count() == 0) return;
  // The shape belongs to the scratch document, which ends with this function, so the target gets a
  // copy.
  const TShape* rule = doc.Shapes.Add(CopyShape(*source.Shapes[0], doc));
  TTextBlock block;
  // Within a paragraph the text before the caret is closed off first. At offset 0 this would only
  // leave an empty paragraph above the rule.
  if (!doc.HasSelection() && doc.Caret.Offset > 0) block.EndPar();
  block.Tail.AddTag(tkShape, rule->Handle());
  block.EndPar();
  const TNameScope name(doc, RuleKind);
  doc.Do.InsertBlock(block);
}

}  // namespace

void AddInsertCommands() {
  using Host = TCommandHost;
  // Each entry holds the numbers, the test that enables them and the action. Actions that serve
  // several numbers tell them apart by call.Id.
  static const TCommand commands[] = {
      {{3540, 3560}, NeedsText, InsertDate},
      {Numbers(FirstDateFormat, LastDateFormat), NeedsText, InsertDate},
      {{3570, 3571}, NeedsText, InsertField},
      {{3590}, NeedsText, InsertRule},
      {{3600, 204500}, With<&Host::AskFiles, NeedsText>, InsertPictures},
      {{3620}, With<&Host::AskFiles, NeedsText>, InsertFiles},
  };
  AddCommands(commands);
}
