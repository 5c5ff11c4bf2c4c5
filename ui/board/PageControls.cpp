/*
 * Makes the small controls of a page and stacks them from its top down. The handlers of check
 * boxes and choices pass the new value on and then ask for an update of the interface. A
 * TPageLayout is made for one pass: it drops the page's old rules, and each Add call places its
 * controls at the current top and moves that down by the height used.
 */
#include "ui/board/PageControls.h"

#include "commands/Commands.h"
#include "foundation/core/Host.h"
#include "platform/Look.h"

namespace {
int Margin() { return LookPixels(8); }
}  // namespace

TLabel* AddHeading(TBoardPage& page, std::string_view text) {
  auto* label = CreateControl<TNonDlgLabel>(&page);
  label->Font.SetColor(SystemColor(COLOR_GRAYTEXT));
  label->SetCaption(text);
  return label;
}

TCheckBox* AddCheckBox(TBoardPage& page, std::string_view caption, bool checked, std::function<void(bool)> click) {
  auto* box = CreateControl<TCheckBox>(&page);
  box->SetCaption(caption);
  box->SetChecked(checked);
  box->OnClick = [box, click](TComponent*) {
    click(box->GetChecked());
    Host().RequestUIUpdate();
  };
  // A click with the mouse gives the keyboard back to the document; someone who works with the
  // keys stays on the page.
  box->OnMouseUp = [](TComponent*, TMouseButton button, TShiftState, int, int) {
    if (button == mbLeft) FocusDocument();
  };
  return box;
}

TComboBox* AddChoice(TBoardPage& page, std::function<void(int)> chosen) {
  auto* box = new TComboBox(&page);
  box->SetStyle(csDropDownList);
  box->SetParent(&page);
  box->OnChange = [box, chosen](TComponent*) {
    chosen(box->GetItemIndex());
    Host().RequestUIUpdate();
  };
  return box;
}

void ShowChoices(TComboBox& box, const std::vector<std::string>& texts, int index) {
  if (box.GetDroppedDown()) return;
  bool same = box.Items.Count() == std::ssize(texts);
  // The count is compared first and ends the loop at once when it differs, so texts isn't read
  // past its end.
  for (int i = 0; same && i < box.Items.Count(); i++) same = box.Items.Get(i) == texts[static_cast<size_t>(i)];
  if (!same) {
    box.Items.Clear();
    for (const std::string& text : texts) box.Items.Add(text);
  }
  if (box.GetItemIndex() != index) box.SetItemIndex(index);
}

TSpeedButton* AddIconButton(TBoardPage& page, int image, std::string hint, std::function<void()> click) {
  auto* button = CreateControl<TSpeedButton>(&page);
  button->SetFlat(true);
  button->SetSize(TPageLayout::LineHeight(), TPageLayout::LineHeight());
  button->Hint = std::move(hint);
  // The box is a copy that is narrowed to a centred square: in a box of 26 the image of 16 goes
  // from 5 to 21.
  button->OnDrawGlyph = [image](TSpeedButton* sender, RECT box) {
    const int size = LookPixels(16), left = (box.left + box.right - size) / 2, top = (box.top + box.bottom - size) / 2;
    box = {left, top, left + size, top + size};
    DrawCommandImage(sender->Canvas, box, image, sender->GetEnabled());
  };
  button->OnClick = [click](TComponent*) { click(); };
  return button;
}

// --- The arrangement

int TPageLayout::LineHeight() { return LookPixels(26); }
int TPageLayout::RuleHeight() { return LookPixels(9); }
// A quarter of the margin above and half of it below: at 96 pixels per inch a control of 22 takes
// 2 + 22 + 4 = 28.
int TPageLayout::FieldHeight(const TControl& control) { return control.GetHeight() + Margin() * 3 / 4; }

TPageLayout::TPageLayout(TBoardPage& page) : page_(page) {
  page.Rules.clear();
  page.Invalidate();
}

// A negative height counts as 0, so a page that is too low can't move the next control up over
// this one.
void TPageLayout::Add(TControl* control, int height) {
  control->SetBounds(0, top_, page_.GetWidth(), std::max(0, height));
  top_ += std::max(0, height);
}

void TPageLayout::AddField(TControl* control) {
  control->SetBounds(Margin() / 2, top_ + Margin() / 4, page_.GetWidth() - Margin(), control->GetHeight());
  top_ += FieldHeight(*control);
}

// The left list must not be empty, as its first control decides the indent. The right one is
// measured first and then placed from left to right: on a page of 200, two buttons of 26 start at
// 200 - 4 - 52 = 144 and end at 196.
void TPageLayout::AddLine(const std::vector<TControl*>& left, const std::vector<TControl*>& right) {
  const auto place = [&](const std::vector<TControl*>& controls, int x) {
    for (TControl* control : controls) {
      control->MoveTo(x, top_ + (LineHeight() - control->GetHeight()) / 2);
      x += control->GetWidth();
    }
  };
  int width = 0;
  for (const TControl* control : right) width += control->GetWidth();
  place(left, dynamic_cast<TSpeedButton*>(left[0]) ? Margin() / 2 : Margin());
  place(right, page_.GetWidth() - Margin() / 2 - width);
  top_ += LineHeight();
}

void TPageLayout::AddRule() {
  page_.Rules.push_back(top_ + RuleHeight() / 2);
  top_ += RuleHeight();
}
