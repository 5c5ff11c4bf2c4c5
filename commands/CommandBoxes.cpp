/*
 * Combo boxes for zoom, style, font and size, which show the value in force and run their command
 * with what is chosen or typed. A refresh writes the current text unless the user is busy in the
 * box; the list is filled when it opens. A click in the list and the Enter key both end in Run,
 * which reads the text, gives the focus back to the document and then executes the command. Zoom
 * and size are checked as numbers before that, while style and font names are passed on as text.
 */
#include "commands/CommandBoxes.h"

#include <algorithm>

#include "commands/Commands.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/App.h"
#include "ui/framework/Forms.h"
#include "ui/framework/Hints.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int ZoomBox = 206100, StyleBox = 209050, FontBox = 212100, SizeBox = 212200;

struct TBoxKind {
  int Command, Width;  // at 96 pixels per inch
};
constexpr TBoxKind Kinds[] = {{ZoomBox, 74}, {StyleBox, 150}, {FontBox, 170}, {SizeBox, 58}};

// Null for a command that has no box. IsBox turns this into its answer, and the constructor relies
// on a kind being found.
const TBoxKind* KindOf(int command) {
  const auto* kind = std::find_if(std::begin(Kinds), std::end(Kinds), [&](auto& k) { return k.Command == command; });
  return kind == std::end(Kinds) ? nullptr : kind;
}

constexpr int ZoomSteps[] = {500, 250, 200, 150, 100, 75, 50, 25, 10};
struct TNamedZoom {
  TZoomMode Mode;
  const char16_t* Name;
};
constexpr TNamedZoom NamedZooms[] = {{zmPageWidth, u"Largeur de page"},
                                     {zmTextWidth, u"Largeur du texte"},
                                     {zmWholePage, u"Pages entières"},
                                     {zmTwoPages, u"Deux pages"}};

std::u16string PercentText(int percent) { return Utf8ToWide(std::to_string(percent)) + u'%'; }
// Sizes are counted in half points, so 21 is shown as ten and a half.
std::u16string SizeText(int halfPoints) { return Utf8ToWide(DecimalText(halfPoints / 2.0)); }

const TCharFormat& ShownFormat(const TDoc& doc) {
  // With the format painter in hand the boxes show the format it carries, not that at the caret.
  return GetMouseTool() == mtFormatPainter ? TypingTool.Format : doc.CaretCharFormat;
}

std::u16string GetShownText(int command, const TDoc& doc) {
  const TCharFormat& format = ShownFormat(doc);
  switch (command) {
    case ZoomBox:
      return PercentText(doc.Zoom);
    case StyleBox: {
      // A style number outside the list leaves the box empty.
      const int style = doc.CaretParFormat[ppStyle];
      return style >= 0 && style < doc.Styles.Count() ? doc.Styles[style]->DisplayName : u"";
    }
    case FontBox:
      return format[cpFont] == Unset ? u"" : FontManager->FontOf(format)->Name;
    default:
      return format[cpSize] == Unset ? u"" : SizeText(format[cpSize]);
  }
}

std::vector<std::u16string> GetListTexts(int command, const TDoc& doc) {
  std::vector<std::u16string> texts;
  switch (command) {
    case ZoomBox:
      for (const int percent : ZoomSteps) texts.push_back(PercentText(percent));
      for (const TNamedZoom& zoom : NamedZooms) {
        // A draft view has no pages to fit, so only the text width remains, and that only if the
        // draft is laid out.
        if (!doc.IsDraft() || (zoom.Mode == zmTextWidth && doc.ViewMode != vmDraftNoLayout)) texts.push_back(zoom.Name);
      }
      break;
    case StyleBox:
      for (int i = 0; i < doc.Styles.Count(); i++) texts.push_back(doc.Styles[i]->DisplayName);
      break;
    case FontBox:
      for (const TRegFont* font : FontManager->GetFontList()) texts.push_back(font->Name);
      break;
    default:
      for (const int32_t size : GeneralOptions.FontSizes) texts.push_back(SizeText(size));
  }
  return texts;
}

// --- What was typed

constexpr int NoNumber = INT32_MIN;

// "10,5" is 105; what stands before the first digit doesn't count.
int ReadTenths(std::u16string_view text) {
  const auto isDigit = [&](size_t at) { return at < text.size() && text[at] >= u'0' && text[at] <= u'9'; };
  size_t at = 0;
  while (at < text.size() && !isDigit(at)) at++;
  if (!isDigit(at)) return NoNumber;
  // Stops long rows of digits from overflowing: the result stays at or below 10,000,009, which is
  // still far above any limit checked later.
  constexpr int enough = 1'000'000;
  int number = 0;
  for (; isDigit(at); at++) number = std::min(number * 10 + (text[at] - u'0'), enough);
  // A separator counts only with a digit behind it, and only that one digit is read: "10," gives
  // 100 and "10,57" gives 105.
  const bool hasTenths = at < text.size() && (text[at] == u',' || text[at] == u'.') && isDigit(at + 1);
  return number * 10 + (hasTenths ? text[at + 1] - u'0' : 0);
}

// NoNumber lies below every minimum, so it fails the range check too and then gets a message of
// its own.
bool CheckNumber(int number, int min, int max, std::string_view minText, std::string_view maxText) {
  constexpr int warning = 0, ok = 4;
  if (number >= min && number <= max) return true;
  Host().ShowMessageBox(number == NoNumber ? "Le nombre spécifié n'est pas valide."
                                           : "Le nombre doit être compris entre " + std::string(minText) + " et " +
                                                 std::string(maxText) + ".",
                        warning, ok);
  return false;
}

bool ReadZoom(std::u16string_view text, TVarCommand_Param& param) {
  for (const TNamedZoom& zoom : NamedZooms) {
    // A named zoom goes into the upper 16 bits, where it can't be taken for a percentage: a mode
    // numbered 2 would become 131072, and percentages end at 500.
    if (text == zoom.Name) return param.Value = zoom.Mode << 16, true;
  }
  while (!text.empty() && (text.back() == u' ' || text.back() == u'%')) text.remove_suffix(1);
  // By now "150 %" is "150". Text that is no number becomes NoNumber and is refused below.
  param.Value = StrToIntDefW(text, NoNumber);
  return CheckNumber(param.Value, 10, 500, "10", "500");
}

bool ReadSize(std::u16string_view text, TVarCommand_Param& param) {
  const int tenths = ReadTenths(text);
  // From tenths of a point to the nearest half point: 10,5 is 105 and gives 107 / 5 = 21; 10,2 is
  // 102 and gives 104 / 5 = 20.
  param.Value = tenths == NoNumber ? NoNumber : (tenths + 2) / 5;
  // The limits are in half points, the texts for the user in points.
  return CheckNumber(param.Value, 2, 2000, "1", "1000");
}

void FocusDocument() {
  TDoc* doc = GetCommandTargetDoc();
  // Without a document, or with one whose window is not a document form, the focus stays where it
  // is.
  if (auto* form = doc ? dynamic_cast<TDocForm*>(doc->Window) : nullptr) ::SetFocus(form->GetHandle());
}

}  // namespace

const TClassInfo& TCommandBox::Published() {
  static const TClassInfo info = Describe<This>("TCommandBox", TComboBox::Published(), {});
  return info;
}

bool TCommandBox::IsBox(int command) { return KindOf(command); }

TCommandBox::TCommandBox(TWinControl* bar, int command) : TComboBox(bar) {
  Tag = command;
  Font.SetData(GetInterfaceFont());
  SetSize(LookPixels(KindOf(command)->Width), LookPixels(26));
  Hint = " ";
  OnHintRequest = [this](THintInfo& info, LRESULT& refused) {
    info.HintText = GetCommandHint(static_cast<int>(Tag), hfHotKey);
    info.ShowAt = ClientToScreen({0, GetHeight() + LookPixels(8)});
    // The hint would appear just below the box, where the open list is.
    refused = GetDroppedDown();
  };
  SetParent(bar);
}

void TCommandBox::UpdateState() {
  const int command = static_cast<int>(Tag);
  const TDoc* doc = GetCommandTargetDoc();
  SetEnabled(IsCommandEnabled(command));
  // While the list is open or the focus is in the box, the text belongs to the user, and a refresh
  // must not overwrite it. The focus is usually in the edit field, a child window of the box,
  // hence IsChild.
  if (GetDroppedDown() || (HandleAllocated() && IsChild(ExistingHandle(), GetFocus()))) return;
  const std::u16string text = doc ? GetShownText(command, *doc) : u"";
  // Compared first, because this runs at each refresh and setting the same text would repaint the
  // box for nothing.
  if (GetTextW() != text) SetTextW(text);
}

void TCommandBox::Open() {
  SetFocus();
  SetDroppedDown(true);
}

void TCommandBox::DropDown() {
  if (const TDoc* doc = GetCommandTargetDoc()) {
    // Kept aside and put back after the list is refilled, so that clearing it doesn't cost the
    // text on show.
    const std::u16string shown = GetTextW();
    Items.SetUpdating(true);
    Items.Clear();
    for (const std::u16string& text : GetListTexts(static_cast<int>(Tag), *doc)) Items.AddW(text);
    Items.SetUpdating(false);
    SetTextW(shown);
  }
  // The inherited call comes last, when the list already has its new entries.
  TComboBox::DropDown();
}

void TCommandBox::Click() { Run(); }

void TCommandBox::Run() {
  const int command = static_cast<int>(Tag);
  TVarCommand_Param param{GetTextW()};
  // The text is read as a view into param itself. This works because both readers write only its
  // Value.
  const bool valid = command == ZoomBox   ? ReadZoom(param.Text, param)
                     : command == SizeBox ? ReadSize(param.Text, param)
                                          : true;
  // The focus goes back even when the number was refused. With the focus gone, the next refresh
  // replaces the refused text by the value in force.
  FocusDocument();
  if (valid) ExecuteParamCommand(command, param);
}

void TCommandBox::KeyDown(WORD& key, TShiftState shift) {
  TComboBox::KeyDown(key, shift);
  // What was typed while the list was open counts more than the entry that was marked before.
  if (key == VK_ESCAPE || (key == VK_RETURN && GetTextW() != GetSelectedTextW())) SetDroppedDown(false);
  // An open list handles its own keys. Enter on an entry whose text is still unchanged therefore
  // stays with the combo box, while Enter after typing has closed the list above and reaches Run.
  if (GetDroppedDown() || shift) return;
  const WORD pressed = key;
  if (pressed != VK_RETURN && pressed != VK_ESCAPE && pressed != VK_UP && pressed != VK_DOWN) return;
  // Zero marks the key as handled, which is why its value was copied first.
  key = 0;
  if (pressed == VK_RETURN) return Run();
  if (pressed == VK_ESCAPE) return FocusDocument();
  // Up and Down open the list instead of stepping through values, as each step would otherwise run
  // the command.
  SetDroppedDown(true);
}

void TCommandBox::Dispatch(TWndMessage& message) {
  // The inherited handling can run a command that destroys the box, so the watch is asked before
  // anything else is read.
  TControlWatch watch(this);
  TComboBox::Dispatch(message);
  if (message.Msg != CN_COMMAND || watch.Gone()) return;
  // All of the text is replaced by what is typed; the click that brought the focus must be over before.
  if (HIWORD(message.WParam) == CBN_SETFOCUS) PostMessage(GetHandle(), CB_SETEDITSEL, 0, MAKELPARAM(0, -1));
  // When the main window becomes active again, the focus belongs to the document.
  TForm* form = ParentFormOf(this);
  if (HIWORD(message.WParam) == CBN_KILLFOCUS && form) form->DefocusControl(this, false);
}
