#include "ui/dialogs/proofing/CompletionList.h"

#include "commands/CommandTable.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "platform/Look.h"
#include "proofing/Completion.h"
#include "ui/dialogs/proofing/ProofingHost.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/PopupForms.h"

namespace {

constexpr int Indent = 5, ThumbWidth = 8;  // pixels at 96 to the inch
constexpr int32_t SmallestFont = 16;       // half-points

class TWordCompletionForm;
TWordCompletionForm* list = nullptr;  // made when first needed; the main window owns it

class TWordCompletionForm : public TShadowedForm {
 public:
  TWordCompletionForm() : TShadowedForm(App->MainForm) {
    SetVisible(false);
    ShowTopmostNoActivate = KeepPosition = true;
    StyleFlags |= csDoubleClicks;
    OnDblClick = [this](TComponent*) { Accept(); };
  }
  ~TWordCompletionForm() override { list = nullptr; }

  void ShowFor(TDoc& doc, TCompletions offer) {
    const std::u16string current = GetVisible() && chosen_ >= 0 ? Candidate(chosen_) : u"";
    offer_ = std::move(offer);
    TakeFont(doc);
    Place(doc);
    const auto kept = std::ranges::find(offer_.Candidates, current);
    top_ = upwards_ ? Count() - rows_ : 0;
    chosen_ = None;
    if (kept != offer_.Candidates.end()) Choose(RowOf(static_cast<int>(kept - offer_.Candidates.begin())));
    Invalidate();
    if (!GetVisible()) PlayEventSound(esWordCompletion);
    SetVisible(true);
  }

  // Enter ends the paragraph, as always, until a word has been chosen; Home and End go where they always do.
  bool HandleKey(int key) {
    if (chosen_ == None && (key == VK_HOME || key == VK_END)) return Hide(), false;
    const int row = RowOf(chosen_), last = Count() - 1;
    const std::pair<int, int> moves[] = {{VK_UP, row > 0 ? row - 1 : last},
                                         {VK_DOWN, row < last ? row + 1 : 0},
                                         {VK_PRIOR, std::clamp(row - rows_ + 1, 0, last)},
                                         {VK_NEXT, std::clamp(row + rows_ - 1, 0, last)},
                                         {VK_HOME, 0},
                                         {VK_END, last}};
    if (key == VK_RETURN) return chosen_ >= 0 && Accept();
    if (key == VK_ESCAPE) Hide();
    const auto* move = std::ranges::find(moves, key, &std::pair<int, int>::first);
    if (move != std::end(moves)) Choose(move->second);
    return key == VK_ESCAPE || move != std::end(moves);
  }

 protected:
  void CreateParams(TCreateParams& params) override {
    TShadowedForm::CreateParams(params);
    params.ExStyle |= WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST;
  }

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
    if (x < RowWidth()) return Choose(std::min(top_ + y / rowHeight_, Count() - 1));
    Choose(std::clamp(y * Count() / GetClientHeight(), 0, Count() - 1));
  }

  void Paint() override {
    Canvas.Font = Font;
    Canvas.FillRectWithColor(Look().Menu, GetClientRect());
    for (int i = 0; i < rows_; i++) {
      const int index = RowOf(top_ + i);
      const RECT row{0, i * rowHeight_, RowWidth(), (i + 1) * rowHeight_};
      if (index == chosen_) Canvas.FillRectWithColor(Look().Selection, row);
      Canvas.Font.SetColor(index == chosen_ ? Look().SelectionText : Look().Text);
      Canvas.Brush.SetStyle(bsClear);
      Canvas.TextOutW(LookPixels(Indent), Canvas.TextTopInRect(row), Candidate(index));
    }
    if (rows_ == Count()) return;
    const int height = GetClientHeight();
    DrawScrollThumb(Canvas.GetHandle(),
                    {RowWidth(), height * top_ / Count(), GetClientWidth(), height * (top_ + rows_) / Count()},
                    lsNormal);
  }

 private:
  static constexpr int None = -1;
  int Count() const { return static_cast<int>(offer_.Candidates.size()); }
  const std::u16string& Candidate(int index) const { return offer_.Candidates[static_cast<size_t>(index)]; }
  // And back. Above the caret the best one stands last, next to the text. None is the row between it and the caret.
  int RowOf(int candidate) const { return upwards_ ? Count() - 1 - candidate : candidate; }
  int RowWidth() { return GetClientWidth() - (rows_ < Count() ? LookPixels(ThumbWidth) : 0); }

  void Choose(int row) {
    chosen_ = RowOf(row);
    top_ = std::clamp(top_, row - rows_ + 1, row);
    Invalidate();
  }

  bool Accept() {
    Hide();
    TDoc* doc = GetCommandTargetDoc();
    const bool accepted = doc && AcceptCompletion(*doc, offer_, static_cast<size_t>(chosen_));
    if (accepted) PlayEventSound(esAutocorrect);
    return accepted;
  }

  void TakeFont(TDoc& doc) {
    const TCharFormat format = doc.GetCaretCharFormat();
    if (const TRegFont* face = TRegFont::FromHandle(format[cpFont])) Font.SetNameW(face->Name);
    Font.SetHeight(
        std::min(doc.HalfPointsToFontHeight(format[cpSize]), -MulDiv(SmallestFont, ScreenPixelsPerInch, 144)));
    Font.SetStyle(static_cast<TFontStyles>((format[cpBold] > 0 ? fsBold : 0) | (format[cpItalic] > 0 ? fsItalic : 0)));
  }

  // Its words begin where the typed one does. On one line it only moves to the left, so that it doesn't tremble.
  void Place(TDoc& doc) {
    const RECT area = GetWorkArea(), caret = GetCaretBand(doc);
    int widest = 0;
    for (const std::u16string& text : offer_.Candidates)
      widest = std::max<int>(widest, MeasureCaption(Font, text, DT_NOPREFIX).cx);
    rowHeight_ = MeasureCaption(Font, u"A").cy + LookPixels(4);
    rows_ = std::clamp<int>((area.bottom - area.top) * 2 / 5 / rowHeight_, 1, Count());
    const int oldEdge = upwards_ ? GetTop() + GetHeight() : GetTop();
    SetClientSize(widest + LookPixels(2 * Indent + (rows_ < Count() ? ThumbWidth : 0)), rows_ * rowHeight_);
    upwards_ = caret.bottom + GetHeight() > area.bottom;
    int left = caret.left - MeasureCaption(Font, offer_.Typed, DT_NOPREFIX).cx - LookPixels(Indent) - Look().Line;
    const int edge = upwards_ ? caret.top : caret.bottom + Look().Line;
    if (GetVisible() && edge == oldEdge) left = std::min(left, GetLeft());
    const int top = upwards_ ? edge - GetHeight() : edge;
    RECT bounds{left, top, left + GetWidth(), top + GetHeight()};
    MoveInto(bounds, area);
    SetBoundsRect(bounds);
  }

  TCompletions offer_;
  int chosen_ = None;
  int top_ = 0, rows_ = 0, rowHeight_ = 1;
  bool upwards_ = false;
};

}  // namespace

void ShowWordCompletion(TDoc& doc, TCompletions offer) {
  if (offer.Candidates.empty() || !App->MainForm) return HideWordCompletion();
  if (!list) list = new TWordCompletionForm;
  list->ShowFor(doc, std::move(offer));
}

void HideWordCompletion() {
  if (IsWordCompletionShown()) list->Hide();
}

bool IsWordCompletionShown() { return list && list->GetVisible(); }

bool HandleCompletionKey(int key) { return IsWordCompletionShown() && list->HandleKey(key); }
