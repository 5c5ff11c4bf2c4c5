/*
 * Lets one combo box class serve several commands, told apart by its Tag. While the user is
 * elsewhere, the box follows the document or the format painter; when its list opens, the entries
 * are fetched anew, except for the outline levels, which are fixed. A chosen entry and a confirmed
 * text both end in Run, which reads and checks the text, gives the focus back to the document and
 * then executes the command. The focus matters throughout: a box that has it is not overwritten by
 * updates.
 */
#include "commands/toolbars/CommandBoxes.h"

#include <algorithm>

#include "commands/text/ToolCommands.h"
#include "commands/toolbars/CommandBarHints.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Accessibility.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/forms/Hints.h"

namespace {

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
std::u16string SizeText(int halfPoints) { return Utf8ToWide(DecimalText(halfPoints / 2.0)); }

std::u16string GetShownText(int command, TDoc& doc) {
  const TCharFormat& format = GetShownCharFormat(doc);
  switch (command) {
    case cmSetZoom:
      return PercentText(doc.Zoom);
    case cmSetStyle: {
      const int style = GetMouseTool() == mtFormatPainter ? GetPainterStyle(doc) : doc.GetCaretParFormat()[ppStyle];
      // An index outside the list of styles leaves the box empty.
      return style >= 0 && style < doc.Styles.Count() ? doc.Styles[style]->DisplayName : u"";
    }
    case cmSetFont:
      return format[cpFont] == Unset ? u"" : FontManager->FontOf(format)->Name;
    // The size; the outline level never gets here, as UpdateState handles it by index.
    default:
      return format[cpSize] == Unset ? u"" : SizeText(format[cpSize]);
  }
}

std::vector<std::u16string> GetListTexts(int command, const TDoc& doc) {
  std::vector<std::u16string> texts;
  switch (command) {
    case cmSetZoom:
      for (const int percent : ZoomSteps) texts.push_back(PercentText(percent));
      for (const TNamedZoom& zoom : NamedZooms) {
        // A draft offers the text width alone, and not even that in vmDraftNoLayout.
        if (!doc.IsDraft() || (zoom.Mode == zmTextWidth && doc.ViewMode != vmDraftNoLayout)) texts.push_back(zoom.Name);
      }
      break;
    case cmSetStyle:
      for (int i = 0; i < doc.Styles.Count(); i++) texts.push_back(doc.Styles[i]->DisplayName);
      break;
    case cmSetFont:
      for (const TRegFont* font : FontManager->GetOfferedFonts()) texts.push_back(font->Name);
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
  // Holding the number here keeps the multiplications by 10 within an int, however many digits are
  // typed.
  constexpr int enough = 1'000'000;
  int number = 0;
  for (; isDigit(at); at++) number = std::min(number * 10 + (text[at] - u'0'), enough);
  // One decimal counts: "10,57" gives 105, and "10," gives 100 because no digit follows.
  const bool hasTenths = at < text.size() && (text[at] == u',' || text[at] == u'.') && isDigit(at + 1);
  return number * 10 + (hasTenths ? text[at + 1] - u'0' : 0);
}

bool CheckNumber(int number, int min, int max, std::string_view minText, std::string_view maxText) {
  if (number >= min && number <= max) return true;
  Host().ShowMessageBox(number == NoNumber ? "Le nombre spécifié n'est pas valide."
                                           : "Le nombre doit être compris entre " + std::string(minText) + " et " +
                                                 std::string(maxText) + ".",
                        bkWarning, bbOk);
  return false;
}

bool ReadZoom(std::u16string_view text, TVarCommand_Param& param) {
  for (const TNamedZoom& zoom : NamedZooms) {
    // A named mode goes into the upper 16 bits and a percentage into the lower ones. As
    // percentages end at 500, the two can't be confused.
    if (text == zoom.Name) return param.Value = zoom.Mode << 16, true;
  }
  while (!text.empty() && (text.back() == u' ' || text.back() == u'%')) text.remove_suffix(1);
  // After the trimming "120 %" gives 120. Part of a mode's name is no number and brings up the
  // message.
  param.Value = StrToIntDefW(text, NoNumber);
  return CheckNumber(param.Value, 10, 500, "10", "500");
}

// An empty box lets the format painter carry no size, and leaves mixed sizes alone.
bool ReadSize(std::u16string_view text, TVarCommand_Param& param) {
  TDoc* doc = GetCommandTargetDoc();
  param.Value = Unset;
  if (text.empty() && GetMouseTool() == mtFormatPainter) return true;
  // Nothing typed over mixed sizes ends quietly. Over a uniform size it goes on, becomes NoNumber
  // and is reported.
  if (text.empty() && (!doc || doc->GetCaretCharFormat()[cpSize] == Unset)) return false;
  const int tenths = ReadTenths(text);
  // Rounds tenths of a point to the nearest half point, the unit of the command: 105 gives 21, 107
  // also 21, and 108 gives 22. The limits below are half points too, hence 2 to 2000 for 1 to
  // 1000.
  param.Value = tenths == NoNumber ? NoNumber : (tenths + 2) / 5;
  return CheckNumber(param.Value, 2, 2000, "1", "1000");
}

void FocusDocument() {
  TDoc* doc = GetCommandTargetDoc();
  // The focus moves before the update is requested, because UpdateState passes over a box in which
  // the user still is.
  if (auto* form = doc ? dynamic_cast<TDocForm*>(doc->Window) : nullptr) ::SetFocus(form->GetHandle());
  Host().RequestUIUpdate();
}

// The list of outline levels begins with the body text, which is the last of them.
int ToLevel(int index) { return index == 0 ? BodyText : index - 1; }
// Unset, for mixed levels, selects no entry. Level 0 stands at index 1 as "Niveau 1", and
// ToLevel(1) gives 0 again.
int ToIndex(int level) { return level == Unset ? -1 : level >= BodyText ? 0 : level + 1; }

}  // namespace

TCharFormat GetShownCharFormat(TDoc& doc) {
  return GetMouseTool() == mtFormatPainter ? TypingTool.Format : doc.GetCaretCharFormat();
}

const TClassInfo& TCommandBarComboBox::Published() {
  static const TClassInfo info = Describe<This>("TCommandBarComboBox", TAdvComboBox::Published(), {});
  return info;
}

TCommandBarComboBox::TCommandBarComboBox(TWinControl* bar, int command) : TAdvComboBox(bar) {
  Tag = command;
  Font.SetData(GetInterfaceFont());
  GiveCommandHint(*this);
  SetTabStop(false);
  // Sorting means that an entry's index need not be that of the style in the document; Run
  // therefore passes on the text.
  SetSorted(command == cmSetStyle);
  if (command == cmSetOutlineLevel) SetStyle(csDropDownList);
  SetParent(bar);
  if (GetToolbarManager().CurrentSettings().Previews && command != cmSetZoom && command != cmSetOutlineLevel) {
    const SIZE size = command == cmSetSize ? SIZE{120, 120} : command == cmSetFont ? SIZE{230, 50} : SIZE{200, 30};
    new TComboBoxHint(this, LookPixels(size.cx), LookPixels(size.cy),
                      [](TComponent* window) { PaintComboPreview(static_cast<TComboBoxHint&>(*window)); });
  }
  // The outline levels are filled in once, here. The other boxes get their entries when they drop
  // down.
  if (command != cmSetOutlineLevel) return;
  Items.Add("Corps de texte");
  for (int level = 1; level <= BodyText; level++) Items.Add("Niveau " + std::to_string(level));
}

void TCommandBarComboBox::CreateWnd() {
  TAdvComboBox::CreateWnd();
  // The spoken name is attached to the window handle, so it has to be set again whenever the
  // window is created.
  SetSpokenName(ExistingHandle(), Utf8ToWide(GetCommandHint(static_cast<int>(Tag))));
}

void TCommandBarComboBox::UpdateState() {
  const int command = static_cast<int>(Tag);
  TDoc* doc = GetCommandTargetDoc();
  SetEnabled(IsCommandEnabled(command));
  // Enabling comes before this test, so it stays current even while the user types or has the list
  // open.
  if (GetDroppedDown() || (HandleAllocated() && IsChild(ExistingHandle(), GetFocus()))) return;
  if (command == cmSetOutlineLevel) {
    const int index = doc ? ToIndex(doc->GetCaretParFormat()[ppOutlineLevel]) : -1;
    if (index != GetItemIndex()) SetItemIndex(index);
    return;
  }
  const std::u16string text = doc ? GetShownText(command, *doc) : u"";
  if (GetTextW() != text) SetTextW(text);
}

void TCommandBarComboBox::Open() {
  SetFocus();
  SetDroppedDown(true);
}

void TCommandBarComboBox::DropDown() {
  // IsEditBox keeps out the box of outline levels, whose entries must not be cleared.
  if (TDoc* doc = GetCommandTargetDoc(); doc && IsEditBox()) {
    const std::u16string shown = GetTextW();
    Items.SetUpdating(true);
    Items.Clear();
    for (const std::u16string& text : GetListTexts(static_cast<int>(Tag), *doc)) Items.AddW(text);
    Items.SetUpdating(false);
    // The refill must not cost the user the text that stood in the box.
    SetTextW(shown);
  }
  TAdvComboBox::DropDown();
}

void TCommandBarComboBox::Click() { Run(); }

void TCommandBarComboBox::Run() {
  const int command = static_cast<int>(Tag);
  // Text and index are read before the focus leaves, since an update after that may put the
  // document's value back into the box.
  TVarCommand_Param param{GetTextW()};
  // Style and font are passed on unchecked, even when empty. An outline level needs a selected
  // entry; without one the value set below is not used.
  const bool valid = command == cmSetZoom   ? ReadZoom(param.Text, param)
                     : command == cmSetSize ? ReadSize(param.Text, param)
                                            : command != cmSetOutlineLevel || GetItemIndex() >= 0;
  if (command == cmSetOutlineLevel) param.Value = ToLevel(GetItemIndex());
  FocusDocument();
  if (valid) ExecuteParamCommand(command, param);
}

void TCommandBarComboBox::KeyDown(WORD& key, TShiftState shift) {
  TAdvComboBox::KeyDown(key, shift);
  if (key == VK_TAB) {  // no other field follows: Tab ends what was begun here, as Enter does
    key = VK_RETURN;
    // Without this, Shift+Tab would be stopped by the test for modifiers further down.
    shift = {};
  }
  // What was typed while the list was open counts more than the entry that it begins, which may be another size or
  // style. Nobody means a font by half its name.
  if (key == VK_RETURN && Tag == cmSetFont && GetDroppedDown() && GetItemIndex() >= 0) SetTextW(GetSelectedTextW());
  // Enter with a text that equals the marked entry leaves the list open.
  if (key == VK_ESCAPE || (key == VK_RETURN && GetTextW() != GetSelectedTextW())) SetDroppedDown(false);
  // While the list is still open the key is left to it, and the choice arrives through Click.
  if (GetDroppedDown() || shift || (key != VK_RETURN && key != VK_ESCAPE)) return;
  // The key is set to 0 to mark it as used up, after its old value has been compared.
  if (std::exchange(key, 0) == VK_RETURN)
    Run();
  else
    FocusDocument();
}

void TCommandBarComboBox::Dispatch(TWndMessage& message) {
  // Handling a message can destroy the box. Nothing of it may be touched after that, so the watch
  // is asked first.
  TControlWatch watch(this);
  TAdvComboBox::Dispatch(message);
  if (watch.Gone()) return;
  // Claims Tab for the box, so that KeyDown gets it instead of the navigation between controls.
  if (message.Msg == CM_WANT_SPECIAL_KEY && message.Key() == VK_TAB) message.Result = 1;
  if (message.Msg != CN_COMMAND) return;
  // All of the text is replaced by what is typed; the click that brought the focus must be over before.
  if (HIWORD(message.WParam) == CBN_SETFOCUS) PostMessage(GetHandle(), CB_SETEDITSEL, 0, MAKELPARAM(0, -1));
  if (HIWORD(message.WParam) != CBN_KILLFOCUS) return;
  Perform(CB_SETEDITSEL, 0, 0);  // a long name shows its beginning
  // When the main window becomes active again, the focus belongs to the document.
  if (TForm* form = ParentFormOf(this)) form->DefocusControl(this, false);
}
