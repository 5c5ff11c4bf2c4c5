/*
 * Saves a document as a Web page, after a dialog that asks for its title, keywords, author,
 * background and the place of its images. SaveAsWebPage() asks for the file name, brings the
 * document up to date, runs the form and then exports. The controls for the background and the
 * image folder write straight into SaveAsWebOptions, and the small sample paints itself from
 * there. That is why SaveAsWebPage() keeps a copy of these options and puts it back when the
 * dialog is cancelled. Title, keywords and author stay in their fields until Info() collects them,
 * for the preview in the browser as for the final export.
 */
#include <map>

#include "formats/interchange/html/PageWriter.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ToolOptions.h"
#include "platform/Browser.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/files/ExportDialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/references/UpdateQuestions.h"
#include "ui/framework/controls/Edits.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// A page in small: its background, and some lines.
class TBackgroundSample : public TCustomControl {
 public:
  explicit TBackgroundSample(TComponent* owner) : TCustomControl(owner) {
    SetSize(ScaleDialogUnit(140), ScaleDialogUnit(110));
  }

  void ShowOptions() {
    // The old picture goes first, or an empty path or a failed load would leave it in the sample.
    picture_.SetGraphic(std::unique_ptr<TGraphic>());
    try {
      if (!SaveAsWebOptions.BkImg.empty()) picture_.LoadFromFile(SaveAsWebOptions.BkImg);
    } catch (const std::exception&) {
      // the colour alone is shown
    }
    Invalidate();
  }

 protected:
  void Paint() override {
    // PagePixels is 793. A picture that wide would just fill the width of the sample.
    constexpr int PagePixels = 11905 / 15, Lines = 6;
    // A negative colour means that none was chosen, and the colour of input fields stands in for
    // it.
    const COLORREF paper = SaveAsWebOptions.BkClr < 0 ? Look().Field : static_cast<COLORREF>(SaveAsWebOptions.BkClr);
    Canvas.FillRectWithColor(paper, GetClientRect());
    if (picture_.GetGraphic()) {
      // A picture 400 pixels wide in a sample of 140 becomes 400 * 140 / 793, about 71. The
      // minimum of 2 also keeps the loops below going: with a tile of size 0 they would not
      // advance.
      const auto shrunk = [&](int pixels) { return std::max(2, MulDiv(pixels, GetWidth(), PagePixels)); };
      TBitmap tile(shrunk(picture_.GetWidth()), shrunk(picture_.GetHeight()));
      tile.GetCanvas().StretchDraw({0, 0, tile.GetWidth(), tile.GetHeight()}, picture_.GetGraphic());
      for (int y = 0; y < GetHeight(); y += tile.GetHeight()) {
        for (int x = 0; x < GetWidth(); x += tile.GetWidth()) Canvas.Draw(x, y, &tile);
      }
    }
    // On a picture the text is black; on a plain colour it is picked to stand out from it.
    Canvas.Font.SetColor(picture_.GetGraphic() ? 0 : PickReadableTextColor(Look().Text, paper));
    Canvas.Brush.SetStyle(bsClear);
    // Centred by the width of one word; the shift of the odd lines is not counted.
    const int left = (GetWidth() - Canvas.TextWidth("Aperçu")) / 2,
              top = (GetHeight() - Lines * Canvas.TextHeight()) / 2;
    for (int line = 0; line < Lines; line++) {
      Canvas.TextOut(left + line % 2 * ScaleDialogUnit(5), top + line * Canvas.TextHeight(), "Aperçu");
    }
    Canvas.Brush.SetColor(Look().Border);
    // Drawn last, because the tiles run up to the edges and would cover it.
    Canvas.FrameRect(GetClientRect());
  }

 private:
  TPicture picture_;
};

// It changes SaveAsWebOptions at once.
class TSaveAsWebForm : public TQuestionForm {
 public:
  TSaveAsWebForm(TDoc& doc, std::u16string fileName, const TSaveAsWeb_Info& info)
      : TQuestionForm("Enregistrer comme page Web"), doc_(doc), fileName_(std::move(fileName)) {
    HelpContext = htSaveAsWeb;
    DlgButtons->OkCaption = "Enregistrer";
    title_->SetWidth(ScaleDialogUnit(340));
    title_->SetTextW(info.Title);
    keywords_->SetTextW(info.Keywords);
    author_->SetTextW(info.Author);
    picture_->SetReadOnly(true);
    TCheckBox* separate = AddCheck("Placer les images dans un &dossier dédié", SaveAsWebOptions.SepFldr);
    separate->OnClick = [separate](TComponent*) { SaveAsWebOptions.SepFldr = separate->GetChecked(); };
    // The box and the options name the absence of a colour differently: a negative BkClr is shown
    // as AutoColor, and OnChange stores a negative property as Unset.
    auto* color = new TColorBox(this, SaveAsWebOptions.BkClr < 0 ? AutoColor : SaveAsWebOptions.BkClr, "Aucun(e)");
    color->OnChange = [this, color](TComponent*) {
      SaveAsWebOptions.BkClr = color->GetProperty() < 0 ? Unset : color->GetProperty();
      sample_->Invalidate();
    };
    TButton* browse = AddButton("&Parcourir...", [this] {
      // An empty list leaves the picture as it is. Of several files the last would stay.
      for (const std::u16string& file : AskPictureFiles(false, SaveAsWebOptions.BkImg)) SetPicture(file);
    });
    TLayout background = InColumn({Label("&Couleur :"), color, Label("&Image :"), picture_, InRow({browse, remove_})});
    DlgButtons->AtLeft = {AddButton("&Visionner dans le navigateur Web...", [this] { Preview(); })};
    Arrange(InColumn({
        InGrid(2, {Label("&Titre :"), title_, Label("&Mots clés :"), keywords_, Label("&Auteur :"), author_}),
        separate,
        InGroup("Arrière-plan", InRow({std::move(background).Widening(), InColumn({Label("Aperçu :"), sample_})})),
    }));
    // Passing the stored path through SetPicture() fills the field, enables the button for
    // removing it and loads the sample.
    SetPicture(SaveAsWebOptions.BkImg);
  }

  TSaveAsWeb_Info Info() const { return {title_->GetTextW(), keywords_->GetTextW(), author_->GetTextW()}; }

  // No picture at all is valid. A path whose file is missing puts the cursor on its field, and
  // Preview() stops there.
  bool ValidateFields() override {
    if (SaveAsWebOptions.BkImg.empty() || CheckPictureExists(SaveAsWebOptions.BkImg)) return true;
    SetActiveControl(picture_);
    return false;
  }

 private:
  // Takes its own copy of the path, since the constructor passes the very option that is assigned
  // here. The option must be stored before ShowOptions(), which loads the picture from it.
  void SetPicture(std::u16string file) {
    picture_->SetTextW(file.empty() ? u"Aucun(e)" : file);
    remove_->SetEnabled(!file.empty());
    SaveAsWebOptions.BkImg = std::move(file);
    sample_->ShowOptions();
  }

  void Preview() {
    static std::u16string folder;  // of the last one
    if (!ValidateFields()) return;
    // The previous folder is removed here rather than right after opening, when the browser may
    // still be reading the page. The variable is static, so this also works for a later form.
    if (!folder.empty()) DeleteFolderTree(folder);
    folder = CreateTempFolder();
    // The name is simply appended, which relies on the folder's path ending with a separator.
    const std::u16string page = folder + ExtractFileName(fileName_);
    ExportWebPage(doc_, page, Info());
    // The page goes to the browser as an address, then to the system as a file. The message
    // appears when both have failed.
    if (!OpenInBrowser(FileToUrl(page)) && !ShellOpen(page))
      ShowInfo("Veltrano n'a pas trouvé de navigateur Web sur votre système.");
  }

  TDoc& doc_;
  const std::u16string fileName_;
  TEdit *const title_ = new TEdit(this), *const keywords_ = new TEdit(this), *const author_ = new TEdit(this);
  TEdit* const picture_ = new TEdit(this);
  TButton* const remove_ = AddButton("&Retirer", [this] { SetPicture(u""); });
  TBackgroundSample* const sample_ = new TBackgroundSample(this);
};

}  // namespace

void SaveAsWebPage(TDoc& doc) {
  static std::map<int32_t, TSaveAsWeb_Info> infos;  // what was said at the last export, by the document's Serial
  const std::u16string file = AskExportFile(doc, exWebPage, WebPageFolderSlot);
  if (file.empty() || !BringUpToDate(doc)) return;
  // The reference stays valid while the dialog runs, as a std::map doesn't move its elements.
  TSaveAsWeb_Info& info = infos[doc.Serial];
  const TSaveAsWebOptions before = SaveAsWebOptions;
  // An empty title counts as nothing said yet, even if keywords or author were filled in, and the
  // proposal is used.
  TSaveAsWebForm form(doc, file, info.Title.empty() ? ProposeWebInfo(doc) : info);
  if (form.ShowModal() != mrOk) {
    SaveAsWebOptions = before;
    return;
  }
  info = form.Info();
  ExportWebPage(doc, file, info);
}
