// "Conversion de fichier": the user chooses an encoding, and sees at once what it makes of the text.
#include "formats/native/text/TextWriter.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Counted in elements of the text at hand: bytes when a file is read, UTF-16 units when a text is
// saved.
constexpr size_t PreviewLength = 6000, PreviewLineLength = 300;

// The text from a little before the first letter that depends on the encoding.
template <class TText>
TText TellingPart(TText text) {
  // The cast works for both kinds of text. A signed char such as 0xE9 becomes 0xFFE9, which is
  // still at least 128.
  const auto special = std::ranges::find_if(text, [](auto c) { return static_cast<char16_t>(c) >= 128; });
  // With nothing above 127 the excerpt begins at the start of the text, since the choice of
  // encoding has no telling place.
  const size_t at = special == text.end() ? 0 : static_cast<size_t>(special - text.begin());
  const size_t line = at < PreviewLineLength ? TText::npos : text.rfind('\n', at);
  size_t start = line == TText::npos ? 0 : line + 1;
  // In a very long line, a quarter of PreviewLineLength goes before the letter. With the letter at
  // 1000 and the last line feed at 499, start is 500 and the gap 500, so start becomes 925. With
  // the line feed at 899 the gap is 100, and the excerpt starts at 900, the beginning of the line.
  if (at - start > PreviewLineLength) start = at - PreviewLineLength / 4;
  return text.substr(start, PreviewLength);
}

class TConversionForm : public TStdDlgForm {
 public:
  // show: the text as it is in an encoding, and what there is to say about that.
  using TShow = std::function<std::u16string(TTextCodec codec, std::string& remark)>;

  // The constructor calls show once through UpdatePreview(), so whatever show refers to must be
  // ready before the form is made.
  TConversionForm(bool saving, TTextCodec codec, TShow show) : show_(std::move(show)) {
    HelpContext = htTextConversion;
    SetCaption("Conversion de fichier");
    codecs_->SetSize(ScaleDialogUnit(230), ScaleDialogUnit(240));
    codecs_->OnClick = [this](TComponent*) { UpdatePreview(); };
    codecs_->OnDblClick = [this](TComponent*) { ModalResult = mrOk; };
    preview_->SetSize(ScaleDialogUnit(420), ScaleDialogUnit(240));
    preview_->SetReadOnly(true);
    preview_->SetScrollBars(ssVertical);
    preview_->AutoSelect = false;
    preview_->Font.SetName("Courier New");
    remark_->SetAutoSize(false);
    remark_->SetSize(ScaleDialogUnit(420), ScaleDialogUnit(20));
    std::vector<TLayout> cells{Label(EncodingPrompts[saving]), Label("&Aperçu :"), codecs_,
                               TLayout(preview_).Growing()};
    if (saving) {
      LineEnds = new TComboBox(this);
      LineEnds->SetStyle(csDropDownList);
      LineEnds->SetWidth(ScaleDialogUnit(140));
      cells.push_back(InRow({Label("&Fins de ligne :"), TLayout(LineEnds).Widening()}));
    } else {
      // An empty cell where the line ends would be, so that the remark stays in the second column,
      // under the preview.
      cells.push_back(Label(""));
    }
    cells.push_back(remark_);
    Arrange(InGrid(2, std::move(cells)));
    for (int32_t each = 0; each < TextCodecCount; each++) {
      // For saving, the list holds the usual encodings and the current one. A row number is
      // therefore no codec number, and offered_ translates between them.
      if (saving && each >= UsualCodecCount && each != codec) continue;
      offered_.push_back(TTextCodec(each));
      codecs_->Items.Add(EncodingNames[each]);
    }
    codecs_->SetItemIndex(static_cast<int>(std::ranges::find(offered_, codec) - offered_.begin()));
    UpdatePreview();
    SetActiveControl(codecs_);
  }

  // Without a selected row the index is -1, which is taken as the first row.
  TTextCodec GetCodec() const { return offered_[static_cast<size_t>(std::max(0, codecs_->GetItemIndex()))]; }
  // Stays null unless the form was made for saving.
  TComboBox* LineEnds = nullptr;

 private:
  void UpdatePreview() {
    std::string remark;
    std::u16string lines;
    char16_t before = 0;
    for (const char16_t c : show_(GetCodec(), remark)) {
      // CR LF gives one break, because the LF after a CR is skipped. A lone CR or LF gives one
      // too.
      if (c == u'\r' || (c == u'\n' && before != u'\r')) lines += u"\r\n";
      // Control characters other than the tab are dropped, zero included.
      if (c >= u' ' || c == u'\t') lines += c;
      before = c;
    }
    preview_->SetTextW(lines);
    remark_->SetCaption(remark);
  }

  const TShow show_;
  std::vector<TTextCodec> offered_;
  TListBox* const codecs_ = new TListBox(this);
  TMemo* const preview_ = new TMemo(this);
  TLabel* const remark_ = new TNonDlgLabel(this);
};

}  // namespace

std::string DescribeChars(std::u16string_view chars) {
  constexpr int most = 12;
  std::u16string text;
  int count = 0;
  for (const char16_t c : chars) {
    // The second half of a surrogate pair is neither counted nor preceded by a space. U+1F600 is
    // D83D DE00, and DE00 & FC00 is DC00, so both halves stay together as one character.
    const bool secondHalf = (c & 0xFC00) == 0xDC00;
    // The thirteenth character ends the list with dots.
    if (!secondHalf && ++count > most) return WideToUtf8(text) + " ...";
    if (!secondHalf && count > 1) text += u' ';
    text += c;
    if (c == u'\u2011') text += u" (trait d'union insécable)";  // it looks like any other
  }
  return WideToUtf8(text);
}

// codec is the proposal on entry, and changes only when the user confirms.
bool ExecuteTextImportDialog(std::u16string_view fileName, std::string_view bytes, TTextCodec& codec) {
  TConversionForm form(false, codec, [&](TTextCodec chosen, std::string& remark) {
    remark = WideToUtf8(ExtractFileName(fileName));
    // UTF-16 is cut from the very start. TellingPart() looks at single bytes and could begin in
    // the middle of a unit, which would garble what follows. PreviewLength is even, so the end
    // splits no unit either.
    const bool pairs = chosen == tcUtf16 || chosen == tcUtf16BigEndian;
    return DecodeText(pairs ? bytes.substr(0, PreviewLength) : TellingPart(bytes), chosen);
  });
  if (form.ShowModal() != mrOk) return false;
  codec = form.GetCodec();
  return true;
}

bool ExecuteTextExportDialog(std::u16string_view text, TTextCodec& codec, TLineBreakStyle& lineBreaks) {
  TConversionForm form(true, codec, [&](TTextCodec chosen, std::string& remark) {
    // The whole text is checked for missing characters, though the preview shows a part of it.
    const std::u16string missing = FindMissingChars(text, chosen);
    if (!missing.empty()) remark = "Caractères absents de cet encodage : " + DescribeChars(missing);
    // Encoding and decoding again shows what the file would give back, losses included.
    return DecodeText(EncodeText(TellingPart(text), chosen), chosen);
  });
  for (const char* name : {"CR LF (Windows)", "CR (ancien Mac)", "LF (Linux, Mac)", "LF CR"})
    form.LineEnds->Items.Add(name);
  // The order of the names above must be that of TLineBreakStyle, as row and style are converted
  // into each other by number.
  form.LineEnds->SetItemIndex(lineBreaks);
  if (form.ShowModal() != mrOk) return false;
  codec = form.GetCodec();
  lineBreaks = TLineBreakStyle(form.LineEnds->GetItemIndex());
  return true;
}
