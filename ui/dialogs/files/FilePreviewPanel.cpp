/*
 * Loads the file selected in a file dialog and shows it as a picture, as flowing text, as whole
 * pages or as a list of properties. ShowFile and the mode box lead to Load, which reads the file
 * into either picture_ or previewer_ and notes whether it is locked; ShowLoaded then decides which
 * control is visible and fills it. Resizing runs ShowLoaded again without reading the file. The
 * view's paint callback refers to the loaded document, so the view has to be emptied before the
 * document is unloaded.
 */
#include "ui/dialogs/files/FilePreviewPanel.h"

#include "commands/Commands.h"
#include "document/model/StateFlags.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/viewers/HyperBox.h"
#include "ui/framework/viewers/ImagePreview.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// In the order of TPreviewMode: the index in the box is stored as the mode.
constexpr const char* ModeNames[] = {"Pas d'aperçu", "Contenu", "Mise en page", "Propriétés du document"};

constexpr int Gap = 10, BarHeight = 32, ButtonSize = 26, ModeWidth = 200;  // at 96 pixels per inch
constexpr int32_t EndlessHeight = 31680;                                   // twips
constexpr int MostPages = 30, MostEndlessPages = 10;  // of a preview in the dialog: the zoom shows them all

bool IsEncryptedFile(const std::u16string& fileName) {
  // A missing or empty file is ruled out before it is opened.
  if (GetFileInfo(fileName).Size <= 0) return false;
  std::string start(256, '\0');
  // Sharing is left open, so a file that another program is writing to can still be examined. A
  // shorter file leaves zeros at the end of the buffer.
  TFileStream(fileName, OpenForRead | ShareDenyNone).Read(start.data(), std::ssize(start));
  return HasFormat(start, dfCOD);
}

// --- Pages

// Pages stand one below the other: as sheets on the desk, or their text alone without a gap.
void ShowPages(TPreviewView& view, TDoc& doc, int most, bool asSheets) {
  doc.Paginate(doc.PageCount(), most - 1);
  const int gap = LookPixels(Gap);
  std::vector<RECT> places;
  SIZE size{0, gap};
  for (int i = 0; i < std::min(most, doc.PageCount()); i++) {
    TPage& page = *doc.Pages[static_cast<size_t>(i)];
    page.UpdatePixelRects();
    RECT place = doc.TwipsRectToPixels({0, 0, page.Width(), page.Height()});
    if (const TLine* last = asSheets ? nullptr : page.LastLine()) {
      // Text alone is cut off below its last line, so that the empty rest of a page doesn't show.
      place.bottom = last->Box->GetPagePixelPos({0, doc.TwipsToPixelsY(last->Top) + last->GetPixelHeight()}).y + gap;
    }
    OffsetRect(&place, 0, size.cy);
    places.push_back(place);
    // With a gap of 10 and sheets 1000 high, the first lies from 10 to 1010 and the second begins
    // at 1020. The width becomes that of the widest page.
    size = {std::max(size.cx, place.right), place.bottom + (asSheets ? gap : 0)};
  }
  const TColorPalette& colors = ColorManager->ActivePalette();
  // The callback paints long after this function has returned. It has its own copies of the places
  // and the size, but only references to the view, the document and the colours, which must live
  // as long as the view shows them.
  view.ShowScrolling(size, asSheets ? Look().Window : colors[crPaper], [=, &view, &doc, &colors](POINT corner) {
    for (size_t i = 0; i < places.size(); i++) {
      RECT place = places[i];
      // Narrower pages are centred: one of 800 pixels among pages up to 1000 moves right by 100.
      OffsetRect(&place, corner.x + (size.cx - place.right) / 2, corner.y);
      if (place.bottom < 0 || place.top > view.GetHeight()) continue;
      RECT frame = place;
      InflateRect(&frame, 1, 1);
      if (asSheets) FillRoundRect(view.Canvas.GetHandle(), frame, 0, colors[crPaper], colors[crPageOutline]);
      const HDC dc = view.Canvas.GetHandle();
      const int saved = SaveDC(dc);
      // Clipping keeps a page from painting over its neighbours or outside the view. It is undone
      // after each page, or the next one would be clipped by both areas.
      IntersectClipRect(dc, 0, std::max(0, place.top), view.GetWidth(), std::min(view.GetHeight(), place.bottom));
      doc.PaintPage(static_cast<int>(i), dc, place.left, place.top);
      RestoreDC(dc, saved);
    }
  });
}

// The document's text runs as wide as given, without margins, headers and columns.
void MakeEndless(TDoc& doc, int pixels) {
  // The zoom comes first, because the conversion from pixels to twips depends on it.
  doc.SetZoom(100);
  const int32_t width = doc.PixelsToTwips(pixels);
  for (const auto& section : doc.Sections) {
    section->PageSetup = {.Width = width, .Height = EndlessHeight, .Left = 0, .Right = 0, .Top = 0, .Bottom = 0};
    section->Format = {.BreakKind = sbContinuous};
    section->FootnoteOptions.Position = npBeneathText;
  }
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    // Shapes wider than the new text width are scaled down; the others keep their size.
    if (doc.Shapes[i]->GetSize().cx > width) doc.Shapes[i]->FitScale({width, EndlessHeight}, true);
  }
  doc.StateFlags.set(sfNoHeadersFooters).set(sfSectionGeometryStale);
  // Comes last, so that the layout is built from the new page setup and the scaled shapes.
  doc.ResetLayout();
}

void FitWholePage(TDoc& doc, SIZE room) {
  // Page sizes are measured at 100 percent. A page of 800 by 1100 pixels in a room of 400 by 440
  // allows 50 percent by width and 40 by height, so 40 is taken.
  doc.SetZoom(100);
  const TPageSetup& page = doc.GetPageSetupSection(0)->PageSetup;
  doc.SetZoom(std::min(100 * room.cx / std::max(1, doc.TwipsToPixelsX(page.Width)),
                       100 * room.cy / std::max(1, doc.TwipsToPixelsY(page.Height))));
}

// --- Properties

std::string DescribeProperties(const TDoc& doc) {
  std::string text;
  // The values come from the file, so WithoutMarkup is applied to them before they join the box's
  // own markup.
  const auto add = [&](std::string_view label, const std::u16string& value) {
    text += char{hmBold} + std::string(label) + char{hmBold} + ' ' + char{hmIndent2};  // of the lines that follow
    text += (value.empty() ? "\x0F"
                             "Aucun(e)\x0F"
                           : WithoutMarkup(WideToUtf8(value))) +
            '\r' + char{hmIndent2};
  };
  const auto date = [](TDateTime time) { return time ? FormatDateTimeW(u"ddddd HH:mm", UserLocale, time) : u""; };
  const TDocProps& props = doc.Props;
  const bool plain = IsPlainText(doc.Format);
  const std::pair<const char*, const std::u16string&> texts[] = {
      {"Titre :", props.Title},         {"Sujet :", props.Subject},        {"Auteur :", props.Author},
      {"Responsable :", props.Manager}, {"Société :", props.Company},      {"Catégorie :", props.Category},
      {"Mots clés :", props.Keywords},  {"Commentaires :", props.Comments}};
  for (const auto& [label, value] : texts) {
    if (!plain) add(label, value);
  }
  add("Créé le :", date(props.Auto.Created));
  // A document not saved again since it was created would only show the same date twice.
  if (!plain && props.Auto.LastSaved && props.Auto.LastSaved != props.Auto.Created) {
    add("Dernière modif. :", date(props.Auto.LastSaved));
    if (!props.Auto.LastAuthor.empty()) add("Dernière modif. par :", props.Auto.LastAuthor);
  }
  if (!plain && props.Auto.Revision > 0) add("Numéro de révision :", Utf8ToWide(std::to_string(props.Auto.Revision)));
  return text;
}

}  // namespace

void ShowDocPreview(TDoc& doc) {
  TZoomForm form(false);
  doc.ZoomMode = zmPercent;
  doc.SetZoom(100);
  ShowPages(*form.View, doc, INT_MAX, true);
  // The click handler and the view refer to locals and to the document, which is fine only because
  // ShowModal returns before they go.
  form.View->OnClick = [&](TComponent*) { form.ModalResult = mrCancel; };
  form.ShowModal();
}

TFilePreviewPanel::TFilePreviewPanel(TComponent* owner, uint8_t* mode)
    : TCustomControl(owner),
      ModeBox(new TComboBox(this)),
      View(CreateControl<TPreviewView>(this)),
      Properties(new THyperBox(this)),
      mode_(mode),
      caption_(CreateControl<TNonDlgLabel>(this)),
      zoom_(CreateControl<TSpeedButton>(this)) {
  StyleFlags |= csAcceptsControls;
  SetSize(LookPixels(ModeWidth + 2 * ButtonSize), LookPixels(200));
  ModeBox->SetStyle(csDropDownList);
  for (const char* name : ModeNames) ModeBox->Items.Add(name);
  ModeBox->SetItemIndex(mode ? TPreviewMode(*mode) : pvNone);
  // Hidden without a mode, which keeps the user away from the handler below: it writes through
  // mode_ unchecked.
  ModeBox->SetVisible(mode);
  ModeBox->SetParent(this);
  ModeBox->OnChange = [this](TComponent*) {
    *mode_ = static_cast<uint8_t>(ModeBox->GetItemIndex());
    Load();
  };
  View->SetColor(SystemColor(COLOR_WINDOW));
  View->OnClick = [this](TComponent*) { View->SetFocus(); };
  View->OnDblClick = zoom_->OnClick = [this](TComponent*) { Zoom(); };
  Properties->Framed = false;
  Properties->LineSpacing = LookPixels(Gap);
  Properties->OnLinkClick = [this](const THyperBoxHLink&, POINT, bool) { AskPassword(); };
  Properties->Hide();
  Properties->SetParent(this);
  caption_->SetVisible(!mode);
  zoom_->SetFlat(true);
  zoom_->Hide();
  zoom_->Hint = "Zoom";
  zoom_->OnDrawGlyph = [](TSpeedButton* button, RECT box) {
    InflateRect(&box, LookPixels(3), LookPixels(3));
    DrawCommandImage(button->Canvas, box, cmZoomIn, true);
  };
}

void TFilePreviewPanel::ShowFile(const std::u16string& fileName, int format) {
  // The same file isn't read again while its preview is loaded and the file exists. After a failed
  // load IsValid is false, so the next call tries again.
  if (fileName == fileName_ && format == format_ && IsValid() && GetFileInfo(fileName).Exists) return;
  fileName_ = fileName;
  format_ = format;
  Load();
}

void TFilePreviewPanel::Load() {
  // The view goes first: its callback still paints from the document that is unloaded next.
  View->ShowNothing();
  previewer_.Unload();
  const std::u16string file = GetFileInfo(fileName_).Size > 0 ? ResolveShortcut(fileName_) : u"";
  picture_ = mode_ ? nullptr : LoadPreviewPicture(file);
  // The order matters: the mode is read only if there is one, and the test for encryption opens
  // the file only after loading has failed.
  locked_ =
      mode_ && *mode_ != pvNone && !previewer_.Load(file, format_, *mode_ == pvProperties) && IsEncryptedFile(file);
  ShowLoaded();
}

// Asks only on request, so that one can walk through a folder. Opening the file next doesn't ask again.
void TFilePreviewPanel::AskPassword() {
  const std::u16string file = ResolveShortcut(fileName_);
  std::string password;
  if (!AskOpeningPassword(file, password)) return;
  KnownPasswords.PreviewedFile = file;
  KnownPasswords.Previewed = EncryptString(password);
  // The password has to be stored before this. If the file is still locked afterwards, the
  // password didn't fit.
  Load();
  if (locked_) ShowWarning("Mot de passe incorrect.");
}

void TFilePreviewPanel::ShowLoaded() {
  TDoc* doc = previewer_.Doc.get();
  // A document is loaded only when there is a mode, so mode_ can be read once doc is set.
  const bool properties = doc && *mode_ == pvProperties;
  Properties->SetVisible(properties || locked_);
  // Exactly one of the two is visible, as they share the same place.
  View->SetVisible(!Properties->GetVisible());
  zoom_->SetVisible(IsValid() && !properties);
  caption_->SetCaption(!picture_
                           ? ""
                           : " (" + std::to_string(picture_->GetWidth()) + "x" + std::to_string(picture_->GetHeight()) +
                                 "), " + WideToUtf8(FormatFileSize(fileName_)));
  caption_->MoveTo(0, (LookPixels(ButtonSize) - caption_->GetHeight()) / 2);
  if (picture_) return View->ShowFitted(picture_);
  if (properties) return Properties->SetCaption(DescribeProperties(*doc));
  if (locked_) Properties->SetCaption("Ce document est crypté.\r" + MakeLinkText(1, "Saisir son mot de passe..."));
  if (!doc) return;
  const int margins = 2 * LookPixels(Gap);
  // The scroll bar's width is kept free, and at least 100 pixels remain for the text even in a
  // very narrow panel.
  const SIZE room{std::max(LookPixels(100), View->GetWidth() - View->VertBar->GetWidth() - margins),
                  View->GetHeight() - margins};
  try {
    doc->ZoomMode = zmPercent;
    if (*mode_ == pvContents)
      MakeEndless(*doc, room.cx);
    else
      FitWholePage(*doc, room);
    ShowPages(*View, *doc, *mode_ == pvContents ? MostEndlessPages : MostPages, *mode_ == pvPages);
  } catch (const std::exception&) {  // opening it will tell
    View->ShowNothing();
    previewer_.Unload();
  }
}

void TFilePreviewPanel::Zoom() {
  TDocPreviewer whole;
  if (picture_) ShowImagePreview(*picture_, fileName_, true);
  // Loaded afresh, since MakeEndless may have taken the margins and page sizes from the panel's
  // own document.
  if (previewer_.Doc && whole.Load(ResolveShortcut(fileName_), format_)) ShowDocPreview(*whole.Doc);
}

void TFilePreviewPanel::Arrange() {
  const int button = LookPixels(ButtonSize), edge = 2 * Look().Line;
  ModeBox->SetBounds(0, 0, std::min(LookPixels(ModeWidth), GetWidth() - button), ModeBox->GetHeight());
  zoom_->SetBounds(GetWidth() - button, 0, button, button);
  const RECT inside{edge, LookPixels(BarHeight) + edge, GetWidth() - edge, GetHeight() - edge};
  View->SetBoundsRect(inside);
  Properties->SetBoundsRect(inside);
  // Text width and page zoom depend on the size of the view, so the content is laid out again.
  ShowLoaded();
}

void TFilePreviewPanel::Paint() {
  DrawFieldFrame(Canvas.GetHandle(), {0, LookPixels(BarHeight), GetWidth(), GetHeight()}, lsNormal);
}

void TFilePreviewPanel::Dispatch(TWndMessage& message) {
  TCustomControl::Dispatch(message);
  if (message.Msg == WM_SIZE) Arrange();
}
