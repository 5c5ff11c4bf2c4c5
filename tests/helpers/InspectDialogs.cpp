// Every dialog that a test opens is held to the rules of the house, on each of its pages: nothing cut off or covered,
// each access key once, Tab in reading order, a topic for F1, and room for it on a small screen.
//
// SHOTS=FOLDER also writes a picture of each page. QT_FONT_DPI=144 draws them at 150 %, DARK=1 in the dark colours.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <set>

#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "platform/TestDriver.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// The room on a screen of 1366 x 768, beside the desktop's panel and the window's title.
constexpr SIZE SmallScreen{1350, 690};

using TControls = std::vector<TControl*>;

// True for derived classes as well, and false for null.
template <class TKind>
bool Is(TControl* control) {
  return dynamic_cast<TKind*>(control);
}

// The key in upper case, so that &f and &F clash, or 0 if there is none. A doubled && is a plain
// ampersand: the step inside the condition passes its second half, so "A && &B" gives B. An
// ampersand at the very end is not looked at.
char16_t AccessKeyOf(std::u16string_view caption) {
  for (size_t i = 0; i + 1 < caption.size(); ++i) {
    if (caption[i] == u'&' && caption[++i] != u'&') return UpCaseCharW(caption[i]);
  }
  return 0;
}

// Relative to the form's client area: the walk adds the offset of each parent and stops before the
// form, which has no parent. A button at 10 in a group box at 100 is at 110. The form itself must
// not be passed, as its parent is null.
RECT PlaceOf(TControl* control) {
  RECT place = control->GetBoundsRect();
  for (TControl* parent = control->GetParent(); parent->GetParent(); parent = parent->GetParent())
    OffsetRect(&place, parent->GetLeft(), parent->GetTop());
  return place;
}

// One page of a dialog, with what stands round the pages.
class TInspection {
 public:
  // The constructor does the whole inspection. CheckChildren must run first, since it fills
  // shown_, from which the checks of access keys and Tab order work. Page is null for a dialog
  // without pages.
  TInspection(TFormEx& form, TTabSheet* page) : form_(form), page_(page) {
    CheckChildren(form);
    CheckAccessKeys();
    CheckTabOrder();
    if (!form.HelpContext) Report("has no help topic");
    auto* arranged = dynamic_cast<TStdDlgForm*>(&form);
    const SIZE size = arranged ? arranged->GetFullSize() : SIZE{form.GetWidth(), form.GetHeight()};
    if (size.cx > LookPixels(SmallScreen.cx) || size.cy > LookPixels(SmallScreen.cy))
      Report("is too large for a small screen");
    constexpr int besideTitle = 90;  // an icon and three buttons
    TFont title = form.Font;
    title.SetStyle(fsBold);
    // Measured in bold and with each ampersand as a character of its own.
    if (MeasureCaption(title, form.GetTextW(), DT_NOPREFIX).cx + LookPixels(besideTitle) > size.cx)
      Report("has too little room for its title");
  }

 private:
  // A page counts as shown if it is the one under inspection, whether or not it is on top; that is
  // how pages behind others are inspected without switching to them.
  bool IsShown(TControl* control) const { return Is<TTabSheet>(control) ? control == page_ : control->GetVisible(); }

  static std::string NameOf(TControl* control) {
    const RECT place = PlaceOf(control);
    return '"' + control->GetCaption().substr(0, 60) + "\" (" + control->ClassInfo().Name + " at " +
           std::to_string(place.left) + ", " + std::to_string(place.top) + ")";
  }

  void Report(const std::string& flaw) {
    // Shared by all inspections, because the same dialog is inspected again before each step of a
    // test and would otherwise repeat its flaws. The failure does not stop the test, so the
    // remaining checks still run.
    static std::set<std::string> reported;
    const std::string text = "The dialog \"" + form_.GetCaption() + "\": " + flaw;
    if (reported.insert(text).second) ADD_FAILURE() << text;
  }

  void CheckChildren(TWinControl& parent) {
    // Only these kinds have their children's places checked. Children of other controls are still
    // visited for captions, hints and keys.
    const bool holdsLayout =
        &parent == &form_ || Is<TGroupBox>(&parent) || Is<TTabSheet>(&parent) || Is<TPanel>(&parent);
    // The room of a page is asked of its page control, not of the sheet. IsShown lets no other
    // sheet through, so page_ is not null here.
    const RECT room = Is<TTabSheet>(&parent) ? page_->GetPageControl()->GetDisplayRect() : parent.GetClientRect();
    TControls siblings;
    for (int i = 0; i < parent.GetControlCount(); ++i) {
      TControl* control = parent.GetControl(i);
      const RECT bounds = control->GetBoundsRect();
      // Controls without an area are skipped with all they contain, but a sheet is entered even if
      // its own bounds are empty.
      if (!IsShown(control) || (IsRectEmpty(&bounds) && !Is<TTabSheet>(control))) continue;
      if (holdsLayout && (bounds.right > room.right - room.left || bounds.bottom > room.bottom - room.top))
        Report(NameOf(control) + " reaches beyond what holds it");
      // Compared with earlier siblings only, so each pair is seen once. Edges that touch do not
      // overlap: 0 to 10 and 10 to 20 share nothing.
      for (TControl* other : siblings) {
        RECT common;
        const RECT beside = other->GetBoundsRect();
        if (holdsLayout && IntersectRect(&common, &bounds, &beside))
          Report(NameOf(control) + " covers " + NameOf(other));
      }
      siblings.push_back(control);
      shown_.push_back(control);
      CheckCaption(control);
      if (control->Hint.find("Commande inconnue") != std::string::npos) Report(NameOf(control) + " has no hint");
      if (auto* window = dynamic_cast<TWinControl*>(control)) CheckChildren(*window);
    }
  }

  void CheckCaption(TControl* control) {
    // beside is the width that the control needs for other things than text, in unscaled pixels. A
    // check box 100 wide leaves 78 for its caption at 100 %. With DT_WORDBREAK the text wraps at
    // that width, and what is too long shows up as too high.
    const auto fits = [&](std::u16string_view text, int beside, UINT format) {
      const int room = control->GetWidth() - LookPixels(beside);
      const SIZE size = MeasureCaption(control->Font, text, format, room);
      const bool isPath = text.starts_with(u'/');  // as long as this machine makes it
      if (!text.empty() && !isPath && (size.cx > room || size.cy > control->GetHeight()))
        Report(NameOf(control) + " is cut off: " + WideToUtf8(text.substr(0, 60)));
    };
    if (Is<TLabel>(control)) fits(control->GetTextW(), 0, DT_WORDBREAK | (Is<TNonDlgLabel>(control) ? DT_NOPREFIX : 0));
    if (Is<TCheckRadBox>(control)) fits(control->GetTextW(), 22, DT_WORDBREAK);
    if (Is<TButton>(control)) fits(control->GetTextW(), 6, DT_LEFT);
    if (Is<TGroupBox>(control)) fits(control->GetTextW(), 20, DT_LEFT);
    if (Is<TValEdit>(control)) fits(control->GetTextW(), 8, DT_NOPREFIX);
    // Only the list without an edit field is checked, by its selected entry.
    if (auto* box = dynamic_cast<TComboBox*>(control); box && box->GetStyle() == csDropDownList)
      fits(box->GetSelectedTextW(), 28, DT_NOPREFIX);
  }

  // The first owner keeps a key; later ones are collected and reported only after all have claimed
  // theirs, since the letters still free are not known before.
  void CheckAccessKeys() {
    std::map<char16_t, std::u16string> owners;
    std::vector<std::u16string> late;
    const auto claim = [&](const std::u16string& caption) {
      const char16_t key = AccessKeyOf(caption);
      if (key && !owners.emplace(key, caption).second) late.push_back(caption);
    };
    for (TControl* control : shown_) {
      // In a TNonDlgLabel an ampersand is plain text, so it claims no key.
      auto* label = Is<TNonDlgLabel>(control) ? nullptr : dynamic_cast<TLabel*>(control);
      if (label || Is<TButtonControl>(control)) claim(control->GetTextW());
      if (label && AccessKeyOf(label->GetTextW()) && !label->GetFocusControl())
        Report("the access key of " + NameOf(label) + " leads nowhere");
      if (auto* tabs = dynamic_cast<TTabControl*>(control)) {
        // The captions of all tabs claim keys, not just that of the page under inspection.
        for (int i = 0; i < tabs->Tabs.Count(); ++i) claim(tabs->Tabs[i]);
      }
    }
    for (const std::u16string& caption : late) {
      std::u16string free;
      // If only &Open has claimed a key, the suggestions for &Options are "ptins": both its O and
      // its o are taken.
      for (const char16_t letter : caption) {
        if (IsCharAlphaW(letter) && !owners.contains(UpCaseCharW(letter))) free += letter;
      }
      Report("\"" + WideToUtf8(caption) + "\" has the access key of \"" + WideToUtf8(owners[AccessKeyOf(caption)]) +
             "\"; free are " + WideToUtf8(free));
    }
  }

  // Tab goes down, to the right, or up into the next column: never back to the left or straight up.
  void CheckTabOrder() {
    TList<TWinControl*> order;
    form_.GetTabOrderList(order);
    TWinControl* before = nullptr;
    for (TWinControl* control : order) {
      // Radio buttons count even when they are no tab stop themselves.
      if (!std::ranges::count(shown_, control) || !(control->GetTabStop() || Is<TRadioButton>(control))) continue;
      // A control inside the one before it overlaps it by nature and is no step back.
      if (before && !before->ContainsControl(control)) {
        const RECT from = PlaceOf(before), to = PlaceOf(control);
        // After a control from 100 to 200 across and 50 to 70 down, one at left 10, top 50 is
        // reported. One at left 10, top 80 lies below, and one at left 210, top 10 begins the next
        // column; both pass.
        if (to.top < from.bottom && to.left < from.right)
          Report("Tab goes back from " + NameOf(before) + " to " + NameOf(control));
      }
      before = control;
    }
  }

  TFormEx& form_;
  TTabSheet* const page_;
  TControls shown_;
};

// Pages of the same size with the same labels count as one.
void WritePicture(TForm& form, const std::string& folder) {
  // The looks are the height and the captions of what is visible now; their hash in the file name
  // keeps pages of one dialog apart.
  std::string name = form.GetCaption().substr(0, 40), looks = std::to_string(form.GetHeight());
  TList<TWinControl*> controls;
  form.GetTabOrderList(controls);
  for (TWinControl* control : controls) {
    if (Is<TCheckRadBox>(control) || Is<TGroupBox>(control) || Is<TTabSheet>(control) || Is<TButton>(control))
      if (IsWindowVisible(control->ExistingHandle())) looks += control->GetCaption();
  }
  // A slash in the title would be taken for a folder.
  std::ranges::replace(name, '/', '-');
  name = folder + '/' + name + ' ' + std::to_string(std::hash<std::string>()(looks) % 1000) + ".png";
  if (std::filesystem::exists(name)) return;
  // Painted at once, so that the picture does not show a state from before the last change.
  RedrawWindow(form.GetHandle(), nullptr, nullptr,
               RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN | RDW_UPDATENOW);
  TakeScreenshot(form.GetHandle()).Save(name);
}

// Runs before each step of a test, on whatever window is active then. Pictures are taken of any
// form but the main one, even of those that the checks below leave out.
void InspectActiveDialog() {
  auto* form = dynamic_cast<TForm*>(FindControl(GetActiveWindow()));
  if (!form || form == App->MainForm) return;
  if (const char* folder = std::getenv("SHOTS")) WritePicture(*form, folder);
  auto* dialog = dynamic_cast<TFormEx*>(form);
  if (!dialog || dialog->GetCaption().empty()) return;  // without a title it is a popup, or a test's own
  TList<TWinControl*> controls;
  form->GetTabOrderList(controls);
  // The temporary object has done its work once it is built. A dialog with pages is inspected once
  // for each page whose tab is visible.
  if (std::ranges::none_of(controls, Is<TTabSheet>)) TInspection(*dialog, nullptr);
  for (TWinControl* control : controls) {
    if (auto* page = dynamic_cast<TTabSheet*>(control); page && page->GetTabVisible()) TInspection(*dialog, page);
  }
}

// Set while the program starts, so linking this file is enough and no test has to ask for it. The
// variable exists only to have the assignment run.
[[maybe_unused]] const bool installed = (TestDriver::BeforeEachStep = InspectActiveDialog);

}  // namespace
