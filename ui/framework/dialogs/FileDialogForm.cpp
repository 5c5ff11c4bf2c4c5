/*
 * Shows one form for opening, saving and choosing a folder, and gives the outcome back through the
 * TOpenDialog it was made with. GoTo is the hub: the folder box, the places, the Backspace key and
 * typed or double-clicked folders all lead there. It sets folder_, then ReadFolder fills rows_
 * from the disk and ShowRows sorts them into the list. A line of the list and its row share one
 * index, so after ReadFolder the list has to be filled again. OK goes through Accept, which judges
 * the text of the name field rather than the selection. Run and BrowseForFolder wrap the form for
 * callers.
 */
#include "ui/framework/dialogs/FileDialogForm.h"

#include <bit>

#include "foundation/core/Published.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Drives.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "platform/System.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/dialogs/DialogTopics.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/forms/Hints.h"

// The captions over the list; a click sorts by that column.
class TFileHeader : public TCustomControl {
 public:
  explicit TFileHeader(TFileDialogForm* form) : TCustomControl(form), form_(form) {
    SetHeight(ScaleDialogUnit(22));
    OnMouseDown = [this](TControl*, TMouseButton, TShiftState, int x, int) {
      for (int i = 0; i < FileColumnCount; ++i) {
        const RECT area = Column(i, GetWidth());
        // A column that is not shown has equal left and right edges, so no click can fall into it.
        if (x >= area.left && x < area.right) return form_->SortBy(static_cast<TFileColumn>(i));
      }
    };
  }

  // The size stands at the right, the date before it, the name has the rest; a narrow list shows only the name.
  static RECT Column(int column, int width) {
    // With unscaled units a width of 600 gives the name 0 to 374, the date 374 to 504 and the size
    // 504 to 600. At 380 or less the other two columns shrink to nothing at the right edge.
    const int size = width > ScaleDialogUnit(380) ? ScaleDialogUnit(96) : 0;
    const int date = size ? ScaleDialogUnit(130) : 0;
    const int ends[] = {width - size - date, width - size, width};
    return {column ? ends[column - 1] : 0, 0, ends[column], 0};
  }

  void ShowSorting(TFileColumn column, bool down) {
    column_ = column;
    down_ = down;
    Invalidate();
  }

 protected:
  void Paint() override {
    constexpr const char16_t* captions[] = {u"Nom", u"Modifié le", u"Taille"};
    Canvas.FillRectWithColor(Look().Window, GetClientRect());
    for (int i = 0; i < FileColumnCount; ++i) {
      RECT area = Column(i, GetWidth());
      if (area.right <= area.left) continue;
      area.bottom = GetHeight();
      // The same left margins as in DrawRow, so that the captions stand over their texts; 26
      // leaves room for the icon.
      area.left += LookPixels(i ? 4 : 26);
      // The size is written up to its right edge, so its arrow, 18 wide, needs the 20 kept free
      // here. The other arrows follow their caption.
      area.right -= LookPixels(i == fcSize ? 20 : 8);
      const HDC dc = Canvas.GetHandle();
      SetBkMode(dc, TRANSPARENT);
      SetTextColor(dc, Look().GrayText);
      const std::u16string_view caption = captions[i];
      DrawTextW(dc, caption.data(), static_cast<int>(caption.size()), &area,
                DT_SINGLELINE | DT_VCENTER | (i == fcSize ? DT_RIGHT : DT_LEFT));
      if (i != column_) continue;
      const int x = i == fcSize ? area.right : area.left + Canvas.TextWidthW(caption);
      DrawArrow(dc, {x, 0, x + LookPixels(18), GetHeight()}, down_ ? arDown : arUp, Look().GrayText);
    }
  }

 private:
  TFileDialogForm* form_;
  TFileColumn column_ = fcName;
  bool down_ = false;
};

namespace {

constexpr LCID userLocale = 0x0400;
constexpr int HintCheckTime = 200;  // milliseconds until the hint looks whether the mouse is on another name

void DrawSheet(HDC dc, const RECT& box) {
  // The last point repeats the first and closes the outline.
  DrawSign(dc, box, {{4, 2.5f}, {9.5f, 2.5f}, {12.5f, 5.5f}, {12.5f, 13.5f}, {4, 13.5f}, {4, 2.5f}}, 1,
           MixColors(Look().Text, Look().Field, 100));
  DrawSign(dc, box, {{6.3f, 8}, {10.2f, 8}}, 1, Look().Accent);
  DrawSign(dc, box, {{6.3f, 10.5f}, {10.2f, 10.5f}}, 1, Look().Accent);
}

std::u16string InFolder(std::u16string_view folder, std::u16string_view name) {
  std::u16string path(folder);
  AddTrailingSlash(path);
  return path.append(name);
}

// The name with its numbers as long as each other, so that "doc2" stands before "doc10".
std::u16string SortKey(std::u16string_view name) {
  // "doc2" becomes "doc", nineteen zeros and "2", while "doc10" gets eighteen zeros before "10",
  // so comparing letter by letter puts 2 first. A longer run of digits stays as it is.
  constexpr size_t Digits = 20;
  std::u16string key;
  for (size_t at = 0; at < name.size();) {
    // At the end of the name the search gives npos, which min turns into the size. A length of
    // zero means that no digit stands here; that sign is copied and stepped over, so the loop
    // moves on either way.
    const size_t end = std::min(name.find_first_not_of(u"0123456789", at), name.size()), length = end - at;
    if (length == 0) {
      key += name[at++];
      continue;
    }
    key.append(length < Digits ? Digits - length : 0, u'0').append(name.substr(at, length));
    at = end;
  }
  return key;
}

// "a.rtf" "b.rtf"
std::vector<std::u16string> SplitQuoted(std::u16string_view text) {
  std::vector<std::u16string> names;
  for (size_t start = text.find(u'"'); start != std::u16string_view::npos;) {
    const size_t end = text.find(u'"', start + 1);
    if (end == std::u16string_view::npos) break;
    // An empty pair of quotes gives no name. What stands between the pairs is passed over, and a
    // quote that is never closed ends the list.
    if (end > start + 1) names.emplace_back(text.substr(start + 1, end - start - 1));
    start = text.find(u'"', end + 1);
  }
  return names;
}

bool MayReplace(const std::string& name) {
  // bbNo is a flag, and the box is given the position of its bit: a flag of 4 would give 2.
  NextBox.DefaultButton = std::countr_zero(unsigned{bbNo});  // Enter destroys nothing
  return ShowMessageBox("Le fichier " + name + " existe déjà. Voulez-vous le remplacer ?", bkWarning, bbYes | bbNo) ==
         mrYes;
}

}  // namespace

const TClassInfo& TFileDialogForm::Published() {
  static const TClassInfo info = Describe<TFileDialogForm>("TFileDialogForm", TStdDlgForm::Published(), {});
  return info;
}

TFileDialogForm::TFileDialogForm(TOpenDialog& dialog, TPurpose purpose) : dialog_(dialog), purpose_(purpose) {
  HelpContext = FileDialogTopic;
  // Both tables are indexed by purpose and must keep the order of TPurpose.
  constexpr const char* titles[] = {"Ouvrir", "Enregistrer sous", "Choisir un dossier"};
  constexpr const char* actions[] = {"&Ouvrir", "&Enregistrer", "&Choisir"};
  SetCaption(dialog.Title.empty() ? titles[purpose] : dialog.Title);
  SetBorderStyle(bsSizeable);
  SetBorderIcons(biSystemMenu | biMaximize);
  SetAutoScroll(false);
  DlgButtons->OkCaption = actions[purpose];
  DlgButtons->ButtonWidth = ScaleDialogUnit(96);

  folderBox_ = new TComboBox(this);
  folderBox_->SetStyle(csDropDownList);
  folderBox_->OnChange = [this](TComponent*) {
    const std::u16string chosen = folderBox_->GetSelectedTextW();
    // Choosing the folder that is already shown does not read it again.
    if (chosen != folder_) GoTo(chosen);
  };
  auto* up = new TButton(this);
  up->SetCaption("Dossier &parent");
  up->OnClick = [this](TComponent*) { GoUp(); };
  auto* create = new TButton(this);
  create->SetCaption("Nou&veau dossier...");
  create->OnClick = [this](TComponent*) { CreateFolder(); };

  placeList_ = new TListBox(this);
  placeList_->SetSize(ScaleDialogUnit(150), ScaleDialogUnit(200));
  placeList_->SetItemHeight(ScaleDialogUnit(24));
  placeList_->SetStyle(lbOwnerDrawFixed);
  placeList_->OnDrawItem = [this](TItemControl* list, int index, const RECT& rect, UINT) {
    list->Canvas.FillRect(rect);
    const int icon = LookPixels(16), left = rect.left + LookPixels(6);
    DrawGlyph(list->Canvas, {left, rect.top, left + icon, rect.bottom}, glFolder);
    list->Canvas.TextOutW(left + icon + LookPixels(6), list->Canvas.TextTopInRect(rect), list->Items.GetW(index));
  };
  placeList_->OnClick = [this](TComponent*) {
    const int index = placeList_->GetItemIndex();
    // places_ and the lines of this list are filled side by side in ListPlaces, so one index
    // serves both.
    if (index >= 0) GoTo(places_[static_cast<size_t>(index)]);
  };

  auto* panel = new TCustomControl(this);
  panel->StyleFlags |= csAcceptsControls;
  panel->SetSize(ScaleDialogUnit(420), ScaleDialogUnit(200));
  header_ = new TFileHeader(this);
  header_->SetAlign(alTop);
  header_->SetParent(panel);
  fileList_ = new TListBox(this);
  fileList_->SetAlign(alClient);
  fileList_->SetItemHeight(ScaleDialogUnit(22));
  fileList_->SetStyle(lbOwnerDrawFixed);
  fileList_->SetMultiSelect(purpose == Open && dialog.MultiSelect);
  fileList_->SelectAllKey = fileList_->GetMultiSelect();
  fileList_->EnterIsDblClick = true;
  fileList_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawRow(index, rect); };
  fileList_->OnClick = [this](TComponent*) { ListSelectionChanged(); };
  fileList_->OnHintRequest = [this](THintInfo& hint, LRESULT& refused) {
    const int index = fileList_->ItemAtPos(hint.MouseAt);
    const std::u16string name = index < 0 ? u"" : fileList_->Items.GetW(index);
    const int room = std::min(TFileHeader::Column(fcName, header_->GetWidth()).right, fileList_->GetClientWidth());
    // Only a name that is cut short gets a hint. 26 and 8 are the margins that DrawRow leaves
    // beside the name, so they have to change together.
    refused = MeasureCaption(fileList_->Font, name, DT_NOPREFIX).cx <= room - LookPixels(26 + 8);
    // Empty space has index -1 and so the identity 0, which differs from that of every name.
    hint.Identity = index + 1;
    hint.AskAgainAfter = HintCheckTime;
    hint.HintText = refused ? "" : WideToUtf8(name);
    if (refused) App->HideHint();
  };
  fileList_->OnDblClick = [this](TComponent*) { ListDoubleClicked(); };
  fileList_->OnKeyDown = [this](TControl*, WORD& key, TShiftState shift) {
    if (key != VK_BACK || shift) return;
    key = 0;
    GoUp();
  };
  fileList_->SetParent(panel);

  nameEdit_ = new TEdit(this);
  nameEdit_->OnChange = [this](TComponent*) {
    // form_ is set by Run once the form is built, so texts put in by this constructor do not reach
    // the caller's handlers. BrowseForFolder does not set it at all.
    if (dialog_.form_) dialog_.DoSelectionChange();
  };
  typeBox_ = new TComboBox(this);
  typeBox_->SetStyle(csDropDownList);
  typeBox_->OnChange = [this](TComponent*) { TypeChanged(); };
  // Both must come before GoTo, which reads the folder through filters_ and looks up its place in
  // places_.
  ReadFilters();
  ListPlaces();

  std::vector<TLayout> fields{Label(purpose == ChooseFolder ? "&Dossier :" : "&Nom du fichier :"),
                              TLayout(nameEdit_).Growing()};
  if (purpose != ChooseFolder) {
    fields.push_back(Label("&Type de fichier :"));
    fields.push_back(TLayout(typeBox_).Growing());
  }
  const TOpenDialog::TExtras extras = dialog.CreateExtras(this);
  std::vector<TLayout> middle{placeList_, TLayout(panel).Growing()};
  if (extras.Beside) middle.push_back(TLayout(extras.Beside).Growing());
  if (extras.Field) fields.insert(fields.end(), {Label(extras.FieldLabel), TLayout(extras.Field).Widening()});
  // The empty label fills the caption column of the grid, so that the extra control stands under
  // the fields.
  if (extras.Below) fields.insert(fields.end(), {new TLabel(this), extras.Below});
  Arrange(InColumn({InRow({Label("&Regarder dans :"), TLayout(folderBox_).Widening(), up, create}),
                    InRow(std::move(middle)), InGrid(2, std::move(fields))}));
  SetActiveControl(nameEdit_);

  const RECT screen = GetWorkArea();
  // The size is kept in percent of the work area: 50 on a screen of 1920 gives 960. It does not go
  // below the size that the form has after Arrange.
  SetSize(std::max(GetWidth(), static_cast<int>(screen.right - screen.left) * LastChoices.FileDlgWidth / 100),
          std::max(GetHeight(), static_cast<int>(screen.bottom - screen.top) * LastChoices.FileDlgHeight / 100));

  // Tried in turn: the caller's folder, that of the file name, the last one of this slot, the
  // default for documents or pictures, and the home folder. One that no longer exists gives way to
  // the next default.
  std::u16string folder = dialog.InitialDir.empty() ? ExtractFilePath(dialog.FileName) : dialog.InitialDir;
  if (folder.empty()) folder = GetLastFolder(dialog.FolderSlot);
  if (folder.empty() || !GetFileInfo(folder).Folder)
    folder = GetDefaultDocFolder(dialog.FolderSlot == PictureFolderSlot ? PictureFolderSlot : DocumentFolderSlot);
  if (folder.empty() || !GetFileInfo(folder).Folder) folder = GetUserFolder(TUserFolder::Home);
  GoTo(folder);
  // Only after GoTo, which may clear this field. When a folder is chosen, GoTo has already written
  // it there.
  if (purpose != ChooseFolder) nameEdit_->SetTextW(ExtractFileName(dialog.FileName));
}

void TFileDialogForm::ReadFilters() {
  // "Texte|*.txt;*.text|RTF|*.rtf" gives four parts and so two filters, the first with two masks.
  std::vector<std::string> parts{""};
  for (const char c : dialog_.Filter) {
    if (c == '|') {
      parts.emplace_back();
    } else {
      parts.back() += c;
    }
  }
  // A last part without a partner is dropped. Each filter gets at least one mask, so Masks[0] can
  // be read elsewhere without a test.
  for (size_t i = 0; i + 1 < parts.size(); i += 2) {
    TFilter filter{parts[i], {u""}};
    for (const char16_t c : Utf8ToWide(parts[i + 1])) {
      if (c == u';') {
        filter.Masks.emplace_back();
      } else {
        filter.Masks.back() += c;
      }
    }
    typeBox_->Items.Add(filter.Name);
    filters_.push_back(std::move(filter));
  }
  if (filters_.empty()) {
    filters_.push_back({"Tous les fichiers", {u"*"}});
    typeBox_->Items.Add(filters_[0].Name);
  }
  // FilterIndex counts from 1. A value out of range is brought to the nearest end: 0 gives the
  // first filter, 9 of 3 the last.
  typeBox_->SetItemIndex(std::clamp(dialog_.FilterIndex, 1, static_cast<int>(filters_.size())) - 1);
}

void TFileDialogForm::ListPlaces() {
  const auto add = [this](std::u16string_view name, std::u16string path) {
    // A folder that several entries lead to is listed once, under the name that came first.
    if (path.empty() || std::find(places_.begin(), places_.end(), path) != places_.end() || !GetFileInfo(path).Folder)
      return;
    places_.push_back(std::move(path));
    placeList_->Items.AddW(name);
  };
  add(u"Documents", GetUserFolder(TUserFolder::Documents));
  add(u"Bureau", GetUserFolder(TUserFolder::Desktop));
  add(u"Images", GetUserFolder(TUserFolder::Pictures));
  add(u"Téléchargements", GetDownloadsFolder());
  add(u"Dossier personnel", GetUserFolder(TUserFolder::Home));
  add(u"Ordinateur", u"/");
  for (const std::u16string& root : ListDriveRoots(false)) {
    if (GetDriveInfo(root + u'/').Removable) add(ExtractFileName(root), root);
  }
  // The limit counts the entries looked at, not those added.
  for (int i = 0; i < DocPathsList.Count() && i < 12; ++i) {
    const std::u16string path = RemoveTrailingSlash(DocPathsList[i]);
    add(ExtractFileName(path), path);
  }
}

void TFileDialogForm::GoTo(std::u16string_view folder, std::u16string_view select) {
  std::u16string path = FullPath(folder);
  if (path.size() > 1) path = RemoveTrailingSlash(path);
  // Leaves before anything has changed, so the folder on show stays.
  if (!GetFileInfo(path).Folder) return ShowWarning("Le dossier \"" + WideToUtf8(path) + "\" n'existe pas.");
  if (purpose_ == Open && folder_ != path) {  // a chosen file was in the other one, a typed name may be in this one
    // A leading quote marks a list of several chosen files, which belongs to the old folder as
    // well.
    const std::u16string name = nameEdit_->GetTextW();
    if (name.starts_with(u'"') || GetFileInfo(InFolder(folder_, name)).Exists) nameEdit_->Clear();
  }
  folder_ = path;
  // The folder and those that it lies in, the innermost first.
  folderBox_->Items.Clear();
  // "/home/a/b" lists itself, then "/home/a", "/home" and "/". path is used up here, so the lines
  // below work with folder_.
  while (true) {
    folderBox_->Items.AddW(path);
    if (path.size() <= 1) break;
    path = ExtractFilePath(path);
    if (path.size() > 1) path = RemoveTrailingSlash(path);
  }
  folderBox_->SetItemIndex(0);
  const auto place = std::find(places_.begin(), places_.end(), folder_);
  placeList_->SetItemIndex(place == places_.end() ? -1 : static_cast<int>(place - places_.begin()));
  if (purpose_ == ChooseFolder) nameEdit_->SetTextW(folder_);
  ReadFolder();
  ShowRows(select);
  if (dialog_.form_) dialog_.DoFolderChange();
}

std::u16string TFileDialogForm::GetSelectedFile() {
  std::u16string name = nameEdit_->GetTextW();
  // With several files the field holds a quoted list, which is no file name, so the list is asked
  // instead. An absolute name is returned as typed and an empty one stays empty.
  if (dialog_.MultiSelect && name.starts_with(u'"')) name = fileList_->GetSelectedTextW();
  return name.empty() || name.starts_with(u'/') ? name : InFolder(folder_, name);
}

void TFileDialogForm::GoUp() {
  // The folder that is left gets selected in its parent. At the root nothing happens.
  if (folder_.size() > 1) GoTo(ExtractFilePath(folder_), ExtractFileName(folder_));
}

bool TFileDialogForm::MatchesFilter(std::u16string_view name) const {
  // A typed mask overrules the type box, in other folders too, until TypeChanged clears it.
  if (!typedMask_.empty()) return MatchesMask(name, typedMask_);
  const int index = std::max(0, typeBox_->GetItemIndex());
  for (const std::u16string& mask : filters_[static_cast<size_t>(index)].Masks) {
    if (mask == u"*.*" || MatchesMask(name, mask)) return true;
  }
  return false;
}

void TFileDialogForm::ReadFolder() {
  rows_.clear();
  for (const TFolderEntry& entry : ListFolder(folder_)) {
    if (entry.Name.starts_with(u'.')) continue;
    // Weeds out by name before the disk is asked about each file. A link passes, as it may lead to
    // a folder; the same test after GetFileInfo then decides.
    if (!entry.Folder && !entry.Link && (purpose_ == ChooseFolder || !MatchesFilter(entry.Name))) continue;
    const TFileInfo info = GetFileInfo(InFolder(folder_, entry.Name));
    if (!info.Exists || info.Hidden) continue;
    if (!info.Folder && (purpose_ == ChooseFolder || !MatchesFilter(entry.Name))) continue;
    rows_.push_back({entry.Name, SortKey(entry.Name), info.Folder, info.Size, info.Modified});
  }
}

void TFileDialogForm::ShowRows(std::u16string_view select) {
  std::stable_sort(rows_.begin(), rows_.end(), [this](const TRow& a, const TRow& b) {
    // Folders come first whichever way the rest is sorted.
    if (a.Folder != b.Folder) return a.Folder;
    // The two rows change places, rather than the result being negated: equal rows then still
    // compare as false both ways, which stable_sort requires. Equal dates or sizes fall through to
    // the name.
    const TRow &first = sortDown_ ? b : a, &second = sortDown_ ? a : b;
    if (sortColumn_ == fcModified && a.Modified != b.Modified) return first.Modified < second.Modified;
    if (sortColumn_ == fcSize && a.Size != b.Size) return first.Size < second.Size;
    return CompareTextW(first.SortKey, second.SortKey) < 0;
  });
  // Stays -1 when the wanted name is empty or no longer listed, and then nothing is selected.
  int selected = -1;
  fileList_->Items.BeginUpdate();
  fileList_->Items.Clear();
  for (const TRow& row : rows_) {
    const int index = fileList_->Items.AddW(row.Name);
    if (row.Name == select) selected = index;
  }
  fileList_->Items.EndUpdate();
  if (selected >= 0) fileList_->SetItemIndex(selected);
}

void TFileDialogForm::SortBy(TFileColumn column) {
  // A second click on the same column turns the order round.
  sortDown_ = column == sortColumn_ ? !sortDown_ : column != fcName;  // first the latest, and the largest
  sortColumn_ = column;
  header_->ShowSorting(column, sortDown_);
  // Sorting changes the indexes, so the selected row is found again by its name.
  ShowRows(fileList_->GetSelectedTextW());
}

void TFileDialogForm::DrawRow(int index, const RECT& rect) {
  TCanvas& canvas = fileList_->Canvas;
  canvas.FillRect(rect);
  // ReadFolder empties rows_ before ShowRows renews the list, so in between a line may have no
  // row.
  if (index < 0 || index >= static_cast<int>(rows_.size())) return;
  const TRow& row = rows_[static_cast<size_t>(index)];
  const RECT icon{rect.left + LookPixels(5), rect.top, rect.left + LookPixels(21), rect.bottom};
  if (row.Folder) {
    DrawGlyph(canvas, icon, glFolder);
  } else {
    DrawSheet(canvas.GetHandle(), icon);
  }
  const auto write = [&](int column, std::u16string_view text, UINT format) {
    // Measured by the header's width, not the list's, which keeps the dates under their caption
    // when a scroll bar narrows the list.
    RECT area = TFileHeader::Column(column, header_->GetWidth());
    area.top = rect.top, area.bottom = rect.bottom;
    area.left += LookPixels(column ? 4 : 26);
    area.right = std::min(area.right, rect.right) - LookPixels(8);
    // A scroll bar takes its room from the dates, not from the sizes.
    if (column == fcSize) area.left -= std::max(0, header_->GetWidth() - static_cast<int>(rect.right));
    if (area.right <= area.left) return;
    const HDC dc = canvas.GetHandle();
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, text.data(), static_cast<int>(text.size()), &area,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS | format);
  };
  write(fcName, row.Name, DT_LEFT);
  write(fcModified,
        FormatDateTimeW(u"ddddd HH:mm", userLocale, SystemTimeToDateTime(LocalTimeFromNanoseconds(row.Modified))),
        DT_LEFT);
  if (!row.Folder) write(fcSize, FormatSizeText(row.Size), DT_RIGHT);
}

// The names of the selected files go into the field; a folder leaves there what was typed.
void TFileDialogForm::ListSelectionChanged() {
  std::vector<std::u16string> names;
  for (int i = 0; i < static_cast<int>(rows_.size()); ++i) {
    // A folder's name is of use only when a folder is to be chosen.
    if (fileList_->GetSelected(i) && (!rows_[static_cast<size_t>(i)].Folder || purpose_ == ChooseFolder))
      names.push_back(rows_[static_cast<size_t>(i)].Name);
  }
  if (names.empty()) return;
  if (names.size() == 1) return nameEdit_->SetTextW(purpose_ == ChooseFolder ? InFolder(folder_, names[0]) : names[0]);
  std::u16string text;
  // Builds "a.rtf" "b.rtf", the form that SplitQuoted takes apart in Accept.
  for (const std::u16string& name : names) text += (text.empty() ? u"\"" : u" \"") + name + u'"';
  nameEdit_->SetTextW(text);
}

void TFileDialogForm::ListDoubleClicked() {
  const int index = fileList_->GetItemIndex();
  if (index < 0 || index >= static_cast<int>(rows_.size())) return;
  const TRow row = rows_[static_cast<size_t>(index)];
  if (row.Folder) return GoTo(InFolder(folder_, row.Name));
  // Takes the way of the OK button, so that a double click passes the same checks.
  DlgButtons->Row[dbOk]->Click();
}

void TFileDialogForm::TypeChanged() {
  typedMask_.clear();
  // A file that is to be saved takes the extension of its new kind.
  const std::u16string name = nameEdit_->GetTextW(), extension = ExtensionToAdd();
  if (purpose_ == Save && !name.empty() && !extension.empty()) {
    const std::u16string old = ExtractFileExt(name);
    // "brief.rtf" becomes "brief.txt" when the type changes to *.txt. "Version 1.2" stays as it is
    // where no filter names ".2", since that is part of the name.
    nameEdit_->SetTextW(IsNamedByFilter(old) ? ChangeFileExt(name, extension) : name);
  }
  ReadFolder();
  ShowRows({});
  // Set before the event, so that the handler already finds the new index.
  dialog_.FilterIndex = typeBox_->GetItemIndex() + 1;
  dialog_.DoTypeChange();
}

// The extension of the chosen filter, when that names one.
std::u16string TFileDialogForm::ExtensionToAdd() const {
  const int index = std::max(0, typeBox_->GetItemIndex());
  const std::u16string& mask = filters_[static_cast<size_t>(index)].Masks[0];
  // Only the first mask counts: "*.rtf" gives ".rtf". The search starts at 2, behind the mask's
  // own star. "*.*" and "*.ht?" name no single ending and lead to DefaultExt.
  if (mask.starts_with(u"*.") && mask.find_first_of(u"*?", 2) == std::u16string::npos) return mask.substr(1);
  return Utf8ToWide(dialog_.DefaultExt);
}

bool TFileDialogForm::IsNamedByFilter(std::u16string_view ending) const {
  // Looks through all filters, not just the chosen one: ".rtf" is named where a mask reads
  // "*.rtf".
  return !ending.empty() && std::ranges::any_of(filters_, [&](const TFilter& filter) {
    return std::ranges::any_of(filter.Masks, [&](const std::u16string& mask) {
      return CompareTextW(mask, std::u16string(u"*").append(ending)) == 0;
    });
  });
}

// Gives the file that is to be written the ending that its kind has, without which nobody finds it again.
bool TFileDialogForm::CompleteNewName(std::u16string& path) {
  while (path.ends_with(u'.')) path.pop_back();
  const std::u16string extension = ExtensionToAdd(), ending = ExtractFileExt(path);
  if (!extension.empty() && !IsNamedByFilter(ending) && CompareTextW(ending, extension) != 0) {
    // Asked about an ending that no filter names. A name without an ending, or a dialog without a
    // judge, gets the extension added: "lettre" becomes "lettre.rtf". A verdict other than
    // evRefuse and evAdd leaves the name as typed.
    const TEndingVerdict verdict = !ending.empty() && dialog_.JudgeEnding ? dialog_.JudgeEnding(ending) : evAdd;
    if (verdict == evRefuse) return false;
    if (verdict == evAdd) path += extension;
  }
  constexpr size_t longest = 255;  // bytes
  // Counted on the converted name, since a letter may take more than one byte.
  if (NativePath(ExtractFileName(path)).size() <= longest) return true;
  ShowWarning("Ce nom de fichier est trop long. Choisissez, s'il vous plaît, un nom plus court.");
  return false;
}

void TFileDialogForm::CreateFolder() {
  std::u16string name = u"Nouveau dossier";
  if (!PromptForString(name,
                       {.Title = "Nouveau dossier", .Label = "&Nom du dossier :", .HelpContext = FileDialogTopic}))
    return;
  // A name of nothing but spaces ends up empty and creates nothing.
  TrimSpacesW(name);
  if (name.empty()) return;
  const std::u16string path = InFolder(folder_, name);
  if (GetFileInfo(path).Exists) return ShowWarning("\"" + WideToUtf8(name) + "\" existe déjà.");
  if (!CreateDirectoryW(path)) return ShowError("Impossible de créer le dossier \"" + WideToUtf8(name) + "\".");
  GoTo(path);
}

// A typed extension says what kind of file is wanted.
void TFileDialogForm::ChooseTypeOf(std::u16string_view path) {
  const std::u16string name = ExtractFileName(path);
  const auto matches = [&](const TFilter& filter) {
    return std::any_of(filter.Masks.begin(), filter.Masks.end(), [&](const std::u16string& mask) {
      // Masks that fit every file say nothing about the kind.
      return mask != u"*.*" && mask != u"*" && MatchesMask(name, mask);
    });
  };
  // The chosen type is tried first, so that an ending shared by several types does not switch it.
  // When none fits, the box stays as it is.
  if (matches(filters_[static_cast<size_t>(std::max(0, typeBox_->GetItemIndex()))])) return;
  const auto found = std::find_if(filters_.begin(), filters_.end(), matches);
  if (found != filters_.end()) typeBox_->SetItemIndex(static_cast<int>(found - filters_.begin()));
}

// A file of this name with one of the endings that the dialog offers, first those of the chosen kind. The name as it is
// when there is none.
std::u16string TFileDialogForm::AddEndingOfFile(const std::u16string& path) const {
  std::vector<TFilter> filters = filters_;
  // With the second of three filters chosen, the order becomes second, third, first.
  std::rotate(filters.begin(), filters.begin() + std::max(0, typeBox_->GetItemIndex()), filters.end());
  const std::u16string name = ExtractFileName(path);
  const std::vector<TFolderEntry> entries = ListFolder(ExtractFilePath(path));
  for (const TFilter& filter : filters) {
    for (const std::u16string& mask : filter.Masks) {
      for (const TFolderEntry& entry : entries) {
        if (entry.Folder || !mask.starts_with(u'*') || !entry.Name.starts_with(name)) continue;
        const std::u16string ending = entry.Name.substr(name.size());
        // "brief" finds "brief.rtf" through "*.rtf": the rest, ".rtf", equals the mask without its
        // star. The ending is added as the file on disk spells it.
        if (CompareTextW(ending, mask.substr(1)) == 0) return path + ending;
      }
    }
  }
  return path;
}

bool TFileDialogForm::AcceptOne(std::u16string text) {
  // Kept as it was written: the tests for a mask and for a slash below are about what the user
  // typed, not about the path made from it.
  const std::u16string typed = text;
  // "~/Texte" becomes the home folder and "/Texte". A name such as "~brief" is left alone.
  if (text == u"~" || text.starts_with(u"~/")) text = GetUserFolder(TUserFolder::Home) + text.substr(1);
  std::u16string path = FullPath(text.starts_with(u'/') ? text : InFolder(folder_, text));
  TFileInfo info = GetFileInfo(path);
  // When a file is wanted, a typed folder is entered and the dialog stays open.
  if (info.Folder && purpose_ != ChooseFolder) {
    nameEdit_->Clear();
    GoTo(path);
    return false;
  }
  if (purpose_ == ChooseFolder) {
    if (!info.Folder) return ShowWarning("Le dossier \"" + WideToUtf8(path) + "\" n'existe pas."), false;
    // BrowseForFolder takes the result from here through GetFolder.
    folder_ = path;
  } else if (!info.Exists && (purpose_ == Save ? typed.starts_with(u"*.") : typed.find_first_of(u"*?") != typed.npos)) {
    // A text with wildcards that names no existing file filters the list. When saving it must
    // start with "*.", so that a new name may contain a question mark.
    typedMask_ = typed;
    ReadFolder();
    ShowRows({});
    return false;
  } else {
    if (purpose_ == Save) {
      if (!CompleteNewName(path)) return false;
    } else if (!info.Exists) {
      path = AddEndingOfFile(path);
    }
    // Asked again because the ending may have changed the path: for "lettre" the question about
    // replacing has to concern "lettre.rtf".
    info = GetFileInfo(path);
    if (purpose_ == Save) ChooseTypeOf(path);
    const std::string name = "\"" + WideToUtf8(ExtractFileName(path)) + "\"";
    if (purpose_ == Open && !info.Exists) return ShowWarning("Le fichier " + name + " n'existe pas."), false;
    if (purpose_ == Save && !GetFileInfo(ExtractFilePath(path)).Folder) {
      // True when the text does not begin with a slash or a tilde. In the example the folder
      // "Lettre 31" would be missing, so the message explains the slash.
      const bool isName = typed.find_first_of(u"/~") != 0;  // "Lettre 31/12"
      ShowWarning(
          "Le dossier \"" + WideToUtf8(ExtractFilePath(path)) + "\" n'existe pas." +
          (isName ? "\r\rUn nom de fichier ne peut pas contenir le signe \"/\", qui sépare les dossiers." : ""));
      return false;
    }
    // Comes last, so that nobody is asked about a file that another check would then refuse.
    if (purpose_ == Save && info.Exists && !MayReplace(name)) return false;
  }
  dialog_.Files.push_back(path);
  return true;
}

bool TFileDialogForm::Accept() {
  std::u16string text = nameEdit_->GetTextW();
  TrimSpacesW(text);
  // An earlier attempt may have left names here, when one file was accepted and the next refused.
  dialog_.Files.clear();
  if (text.empty()) {
    // Enter on a folder opens it.
    const int index = fileList_->GetItemIndex();
    if (index >= 0 && rows_[static_cast<size_t>(index)].Folder)
      GoTo(InFolder(folder_, rows_[static_cast<size_t>(index)].Name));
    // An empty field never closes the dialog, whether or not a folder was opened.
    return false;
  }
  std::vector<std::u16string> names{text};
  if (dialog_.MultiSelect && text.starts_with(u'"')) names = SplitQuoted(text);
  for (const std::u16string& name : names) {
    // The first name that is refused keeps the dialog open, and those behind it are not looked at.
    if (!AcceptOne(name)) return false;
  }
  // Quotes with nothing between them give no names at all, which counts as not accepted.
  return !dialog_.Files.empty();
}

void TFileDialogForm::DlgButtonClick(TComponent* sender, int button) {
  if (button == dbOk && !Accept()) {
    // Keeps the form open, so that the user can correct the name.
    ModalResult = mrNone;
    return;
  }
  const RECT screen = GetWorkArea();
  const auto percent = [](int size, LONG whole) {
    // 960 of 1920 gives 50. The limits keep the value within a byte and the window at a usable
    // size; without a work area it is 75.
    return static_cast<uint8_t>(std::clamp(whole > 0 ? MulDiv(size, 100, whole) : 75, 10, 100));
  };
  // Giving up also keeps the size, but that of a maximised window is not stored.
  if (GetWindowState() == wsNormal) {
    LastChoices.FileDlgWidth = percent(GetWidth(), screen.right - screen.left);
    LastChoices.FileDlgHeight = percent(GetHeight(), screen.bottom - screen.top);
  }
  // Read from the box again, since ChooseTypeOf may have changed it without TypeChanged.
  if (button == dbOk) dialog_.FilterIndex = typeBox_->GetItemIndex() + 1;
}

// ---- What callers use

TOpenDialog::TExtras TOpenDialog::CreateExtras(TComponent* owner) {
  // Each new form starts with the option off, as its new box is not ticked.
  Option = false;
  if (OptionCaption.empty()) return {};
  auto* box = new TCheckBox(owner);
  box->SetCaption(ReplaceCharA(OptionCaption, '\r', ' '));
  // The handler writes into this dialog, which must therefore outlive the form.
  box->OnClick = [this, box](TComponent*) { Option = box->GetChecked(); };
  return {.Below = box};
}

void TOpenDialog::DoSelectionChange() { Fire(OnSelectionChange); }
void TOpenDialog::DoFolderChange() { Fire(OnFolderChange); }
void TOpenDialog::DoTypeChange() { Fire(OnTypeChange); }

bool TOpenDialog::Run(bool save) {
  // Taken before the form runs, as FolderSlot is reset below before RememberFolder needs it.
  const TFolderSlot slot = FolderSlot;
  // TypeChanged writes to FilterIndex while the form is open; giving up puts this value back.
  const int filter = FilterIndex;
  bool chosen;
  {
    TFileDialogForm form(*this, save ? TFileDialogForm::Save : TFileDialogForm::Open);
    // Declared after form, so that it ends before the form does. While form_ is set, the getters
    // below answer from the form.
    const TValueScope open(form_, &form);
    // The first folder was entered in the constructor, before form_ was set, so its event is sent
    // here.
    DoFolderChange();
    chosen = form.ShowModal() == mrOk;
  }
  // The starting folder and the slot hold for one run, whatever its outcome; callers set them
  // again each time.
  InitialDir.clear();
  FolderSlot = GeneralFolderSlot;
  if (!chosen) {
    Files.clear();
    FilterIndex = filter;
    return false;
  }
  // There is a first file, because Accept lets OK through only when Files is not empty.
  FileName = Files[0];
  RememberFolder(slot, ExtractFilePath(FileName));
  return true;
}

std::u16string TOpenDialog::GetFileName() const { return form_ ? form_->GetSelectedFile() : FileName; }
std::u16string TOpenDialog::GetFolder() const { return form_ ? form_->GetFolder() : InitialDir; }

void TOpenDialog::SetFolder(std::u16string_view folder) {
  // While the form is open it moves there at once; otherwise the folder is kept for the next Run.
  if (form_) return form_->GoTo(folder);
  InitialDir = folder;
}

bool BrowseForFolder(std::string_view title, std::u16string& folder) {
  TOpenDialog dialog;
  dialog.Title = title;
  // An empty folder, or one that is gone, falls back to the defaults in the form's constructor.
  dialog.InitialDir = folder;
  TFileDialogForm form(dialog, TFileDialogForm::ChooseFolder);
  // When the user gives up, the caller's folder stays untouched.
  if (form.ShowModal() != mrOk) return false;
  folder = form.GetFolder();
  return true;
}
