/*
 * Offers clips in a small list while their name is typed after asterisks, and puts the chosen one
 * in place of that text. After each typed character OfferClips looks back from the caret, collects
 * the matching paths and passes them to the one popup, or hides it when there are none. While the
 * popup is visible, HandlePopupKey sends the keys to HandleKey, which moves the choice, opens a
 * folder, inserts a clip or gives up. The popup relies on two things: Entries isn't empty when it
 * is shown, and Typed ends at the caret of the target document.
 */
#include "ui/board/clips/ClipNamePopup.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "ui/FileCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/clips/ClipPreviews.h"
#include "ui/dialogs/proofing/CompletionList.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/forms/PopupForms.h"
#include "ui/framework/viewers/ImagePreview.h"
#include "ui/framework/viewers/PreviewView.h"

namespace {

// Asterisks more than Reach characters before the caret are not found.
constexpr size_t Reach = 260, ShortestName = 3;  // characters
constexpr int Margin = 6, ButtonSize = 26;       // pixels

struct TTypedName {
  TFragment Range;  // with its asterisks
  TClipSearch Search;
  std::u16string Name;
};

// Reads the text before the caret in its paragraph. In "see *log" the last asterisk is at 4, so
// there is one star, the name is "log" and the range runs from 4 to 8. The name is whatever
// follows the last asterisk, spaces included.
std::optional<TTypedName> FindTypedName(const TDoc& doc) {
  const auto caret = static_cast<size_t>(doc.Caret.Offset), start = caret - std::min(caret, Reach);
  const std::u16string text = doc.Pars[doc.Caret.Par]->GetText().substr(start, caret - start);
  const size_t last = text.rfind(u'*');
  if (last == text.npos) return std::nullopt;
  // When the text begins with asterisks, nothing else is found before them: npos + 1 wraps around
  // to 0, which is the right start.
  const size_t first = text.find_last_not_of(u'*', last) + 1, stars = last + 1 - first;
  const std::u16string name = text.substr(last + 1);
  // Three asterisks need no name, so "***" lists at once, while "**ab" has to wait for a third
  // letter. Four or more mean nothing here.
  if (stars > 3 || (stars < 3 && name.size() < ShortestName)) return std::nullopt;
  return TTypedName{MakeParFragment(doc.Caret.Par, static_cast<int32_t>(start + first), doc.Caret.Offset),
                    stars == 1   ? csAllClips
                    : stars == 2 ? csClipFolders
                                 : csClipsOfShownFolder,
                    name};
}

// The slash at the end is all that tells a folder from a clip in these lists, so folder paths must
// keep it.
bool IsFolder(const std::u16string& path) { return path.ends_with(u'/'); }

std::u16string NameOf(const std::u16string& path) {
  return IsFolder(path) ? std::u16string(ExtractFileName(std::u16string_view(path).substr(0, path.size() - 1)))
                        : GetClipName(path);
}

// Clicks leave the focus where it is.
struct TEntryList : TBoardList {
  using TBoardList::TBoardList;
  // The base handler isn't called. A single click chooses an entry, a double click activates it as
  // well, and a click beside the entries does nothing.
  void MouseDown(TMouseButton, TShiftState shift, int x, int y) override {
    const int index = ItemAtPos({x, y});
    if (index >= 0) SetItemIndex(index);
    if (index >= 0 && shift & ssDouble) Tell(OnActivate);
  }
};

class TReplaceClipFileNameForm;
TReplaceClipFileNameForm* popup = nullptr;  // made when first needed; the main window owns it

class TReplaceClipFileNameForm : public TShadowedForm {
 public:
  TReplaceClipFileNameForm() : TShadowedForm(App->MainForm) {
    SetVisible(false);
    ShowTopmostNoActivate = KeepPosition = true;
    SetColor(Look().Menu);
    for (TControl* control : std::initializer_list<TControl*>{label_, preview_, list_}) control->SetParent(this);
    preview_->Hint = "Aperçu";
    preview_->SetFlat(true);
    preview_->OnDrawGlyph = [](TSpeedButton* button, const RECT& box) {
      DrawCommandImage(button->Canvas, box, cmPrintPreview, true);
    };
    preview_->OnClick = [this](TComponent*) { Preview(); };
    list_->SetTabStop(false);
    list_->OnDrawItem = [this](int index, const RECT& rect) { DrawEntry(Entries[static_cast<size_t>(index)], rect); };
    // A double click takes the way of the Enter key, including its check that the caret is still
    // behind the typed name.
    list_->OnActivate = [this](TDoc&) { HandleKey(VK_RETURN); };
  }
  // Whoever deletes the form, IsShown doesn't touch it afterwards, and OfferClips makes a new one.
  ~TReplaceClipFileNameForm() override { popup = nullptr; }

  std::vector<std::u16string> Entries;
  // Has to be set before ShowEntries. It stays the same when a folder is opened, so a clip chosen
  // there replaces the asterisks and the name of the folder.
  TFragment Typed;

  // Shows a list that must not be empty and must hold either folders or clips, as the first entry
  // alone decides how the form is laid out.
  void ShowEntries(TDoc& doc, std::vector<std::u16string> entries) {
    // Read before Entries is replaced, because the index in the list still belongs to the old
    // entries. An entry that is also in the new list stays chosen while typing goes on; otherwise
    // the first one is.
    const std::u16string chosen = GetVisible() ? Chosen() : u"";
    Entries = std::move(entries);
    std::ranges::stable_sort(Entries, [](const std::u16string& a, const std::u16string& b) {
      return CompareStringW(UserLocale, NORM_IGNORECASE, NameOf(a), NameOf(b)) < CSTR_EQUAL;
    });
    thumbnails_ = !IsFolder(Entries[0]) && std::ranges::any_of(Entries, [](const std::u16string& path) {
      return IsInClipFolder(path, ImagesFolder) || IsInClipFolder(path, SymbolsFolder);
    });
    Place(doc);
    list_->SetCount(static_cast<int>(Entries.size()));
    const auto kept = std::ranges::find(Entries, chosen);
    Choose(kept == Entries.end() ? 0 : static_cast<int>(kept - Entries.begin()));
    SetVisible(true);
  }

  // Answers whether the key was used up. If the target document is another one or the caret has
  // left the end of the typed name, the list goes and the key is left to the document.
  bool HandleKey(int key) {
    TDoc* doc = GetCommandTargetDoc();
    if (!doc || doc->Caret != Typed.End) return Hide(), false;
    const int index = list_->GetItemIndex(), last = list_->GetCount() - 1;
    // One row less than is visible, so that a page keeps a row of the one before.
    const int page = list_->GetHeight() / list_->RowHeight - 1;
    // The arrows wrap around at both ends, whereas Choose clamps the page keys: among 12 entries
    // with a page of 9, Page Down goes from index 3 to 11, not 12.
    const std::pair<int, int> moves[] = {{VK_UP, index > 0 ? index - 1 : last},
                                         {VK_DOWN, index < last ? index + 1 : 0},
                                         {VK_PRIOR, index - page},
                                         {VK_NEXT, index + page},
                                         {VK_HOME, 0},
                                         {VK_END, last}};
    if (const auto* move = std::ranges::find(moves, key, &std::pair<int, int>::first); move != std::end(moves)) {
      Choose(move->second);
    } else if (key == VK_RETURN) {
      if (IsFolder(Chosen()))
        OpenFolder(*doc);
      else
        Insert(*doc);
    } else if (key == VK_ESCAPE) {
      Hide();
      // Escape also removes the asterisks and the name. The deletion runs under the kind of the
      // last undo step, or as typing when there is none.
      doc->Do.RunChained(doc->UndoSteps.empty() ? ukTyping : doc->UndoSteps.back()->Kind,
                         [&] { doc->Do.DeleteText(Typed); });
    } else {
      return false;
    }
    return true;
  }

 protected:
  void CreateParams(TCreateParams& params) override {
    TShadowedForm::CreateParams(params);
    // Without WS_EX_NOACTIVATE a click on the form would activate it and take the keyboard from
    // the document.
    params.ExStyle |= WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST;
  }

 private:
  std::u16string Chosen() const { return Entries[static_cast<size_t>(std::max(0, list_->GetItemIndex()))]; }

  void Choose(int index) {
    // The list must have its count by now, since clamping needs an upper bound of at least 0.
    list_->SetItemIndex(std::clamp(index, 0, list_->GetCount() - 1));
    list_->ScrollIntoView(list_->GetItemIndex());
  }

  // The list stands below the caret's line, or else above it. While it shows it doesn't move sideways.
  void Place(TDoc& doc) {
    // The sizes build on each other: caption, button, list, form, and last the position, which
    // needs the height of the form. With a label 200 wide and unscaled sizes the button starts at
    // 218, the list is 238 wide and the form 250, so 6 remain on the right of both.
    const bool folders = IsFolder(Entries[0]);
    const int margin = LookPixels(Margin), button = LookPixels(ButtonSize);
    const RECT area = GetWorkArea(), caret = GetCaretBand(doc);
    label_->SetCaption(folders ? "Sélectionnez un dossier et tapez Entrée :"
                               : "Tapez Entrée pour insérer la sélection :");
    label_->MoveTo(2 * margin, margin + (button - label_->GetHeight()) / 2);
    preview_->SetBounds(label_->GetWidth() + 3 * margin, margin, button, button);
    preview_->SetVisible(!folders);
    list_->SetColor(Look().Menu);
    list_->RowHeight = thumbnails_ ? LookPixels(TInlinePreviewCache::ThumbnailSize + 4) : label_->GetHeight() + margin;
    // At most two fifths of the work area: with a height of 1000 and rows of 20 that is 20 rows,
    // or fewer when there are fewer entries.
    const int rows =
        std::clamp<int>((area.bottom - area.top) * 2 / 5 / list_->RowHeight, 1, static_cast<int>(Entries.size()));
    list_->SetBounds(margin, button + 2 * margin, preview_->GetLeft() + button - margin, rows * list_->RowHeight);
    SetColor(Look().Menu);
    SetClientSize(list_->GetWidth() + 2 * margin, list_->GetTop() + list_->GetHeight() + margin);
    const int left = GetVisible() ? GetLeft() : caret.left;
    const int top = caret.bottom + GetHeight() > area.bottom ? caret.top - GetHeight() : caret.bottom + Look().Line;
    RECT bounds{left, top, left + GetWidth(), top + GetHeight()};
    MoveInto(bounds, area);
    SetBoundsRect(bounds);
  }

  void DrawEntry(const std::u16string& path, RECT rect) {
    if (IsFolder(path) || thumbnails_) {
      // The box is kept even when a clip has no thumbnail, so that the names line up.
      const RECT box{rect.left, rect.top, rect.left + list_->RowHeight, rect.bottom};
      if (IsFolder(path))
        DrawGlyph(list_->Canvas, box, glFolder);
      else
        DrawThumbnail(path, box);
      rect.left = box.right + LookPixels(3);
    }
    list_->DrawLabel(rect, NameOf(path));
  }

  void DrawThumbnail(const std::u16string& path, const RECT& box) {
    // The cache wants the folder and the file, but an entry is just a path, so both are looked up
    // again. If either is no longer in the library, the box stays empty.
    const TClipLibFolder* folder = FindClipFolder(ClipLibrary().GetRoot(), ExtractFilePath(path));
    if (!folder) return;
    const auto file = std::ranges::find(folder->Files, ExtractFileName(path), &TClipFile::Name);
    const std::shared_ptr<TBitmap> picture =
        file == folder->Files.end() ? nullptr : cache_.GetThumbnail(*folder, *file);
    if (!picture) return;
    list_->Canvas.Draw((box.left + box.right - picture->GetWidth()) / 2,
                       (box.top + box.bottom - picture->GetHeight()) / 2, picture.get());
  }

  void OpenFolder(TDoc& doc) {
    std::vector<std::u16string> clips;
    // A folder that can't be found any more is treated like an empty one.
    if (const TClipLibFolder* folder = FindClipFolder(ClipLibrary().GetRoot(), Chosen())) {
      for (const TClipFile& file : folder->Files) clips.push_back(folder->Path + file.Name);
    }
    if (!clips.empty()) return ShowEntries(doc, std::move(clips));
    Hide();
    Host().ShowMessageBox("Désolé mais ce dossier est vide.", bkInformation, bbOk);
  }

  // The clip takes the place of what was typed, which stays when the clip can't be read.
  void Insert(TDoc& doc) {
    const std::u16string path = Chosen();
    const TFragment typed = Typed;
    Hide();
    doc.Select(typed);
    // Smart spacing is off until the end of this method, so the clip lands exactly where the name
    // stood.
    const TValueScope asTyped(EditOptions.Flags, EditOptions.Flags & ~uint32_t{eoSmartSpacing});
    if (!PlaceInsert(doc, path)) return doc.SetCaretAt(typed.End.Par, typed.End.Offset, INT32_MAX, cfClearSelection);
    ClipLibraryOptions.RecentClip = path;
    Host().RequestUIUpdate();
  }

  void Preview() {
    const std::u16string path = Chosen();
    const bool picture = IsPictureFile(path);
    const std::shared_ptr<TGraphic> shown = picture ? LoadPreviewPicture(path) : RenderClip(path);
    // When there is nothing to show, the list simply stays.
    if (!shown) return;
    Hide();  // it would lie on top of it
    ShowImagePreview(*shown, path, picture);
    SetVisible(true);
  }

  // These are made before the body of the constructor runs, which is why it can use them although
  // they stand last.
  TLabel* const label_ = new TLabel(this);
  TSpeedButton* const preview_ = new TSpeedButton(this);
  TEntryList* const list_ = new TEntryList(this);
  TInlinePreviewCache cache_;
  bool thumbnails_ = false;
};

bool IsShown() { return popup && popup->GetVisible(); }

void HidePopup() {
  if (IsShown()) popup->Hide();
}

// The disk is read once for each name that is begun.
void OfferClips(TDoc& doc) {
  const std::optional<TTypedName> typed = doc.OvertypePlaces.empty() ? FindTypedName(doc) : std::nullopt;
  if (!typed) return HidePopup();
  // For "*log" this is true at the third letter. At "*logo" the name is longer, so the library is
  // searched as it was read.
  if (typed->Name.size() <= ShortestName && !IsShown()) ClipLibrary().Rescan();
  std::vector<std::u16string> clips = CollectClips(typed->Name, typed->Search);
  if (clips.empty()) return HidePopup();
  if (!popup) popup = new TReplaceClipFileNameForm;
  popup->Typed = typed->Range;
  popup->ShowEntries(doc, std::move(clips));
}

}  // namespace

bool TClipNameDocFormHost::HandlePopupKey(TDocForm& form, int key) {
  // While the list is visible, a key that it declines isn't offered to the base class.
  return IsShown() ? popup->HandleKey(key) : TProofingDocFormHost::HandlePopupKey(form, key);
}

// A typed letter is no reason for the list to go and come again.
void TClipNameDocFormHost::HideTypingPopups() {
  const TDoc* doc = GetCommandTargetDoc();
  if (!doc || !doc->StateFlags[sfInWord]) HidePopup();
  TProofingDocFormHost::HideTypingPopups();
}

void TClipNameDocFormHost::CharacterTyped(TDocForm& form, char16_t character) {
  // The base class goes first, so that a word completion that it opens can be hidden below when
  // clips are on offer.
  TProofingDocFormHost::CharacterTyped(form, character);
  if (ClipLibraryOptions.Flags & clCompletion) OfferClips(form.Doc);
  if (IsShown()) HideWordCompletion();
}

// Entries keeps its last contents after the list is hidden, hence the test.
std::vector<std::u16string> GetOfferedClips() { return IsShown() ? popup->Entries : std::vector<std::u16string>(); }
