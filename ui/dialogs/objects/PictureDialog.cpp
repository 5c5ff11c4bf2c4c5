// The format of pictures: their size, how text runs round them, and where they stand. Each field changes the copies of
// the properties at once, and the others follow; one that differs among the pictures is empty.
#include <cmath>
#include <span>

#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "editing/Actions.h"
#include "editing/formatting/ShapeFormats.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/TileGrid.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/objects/ObjectDialogs.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/Tabs.h"

namespace {

// 15 twips are 1/96 inch and 31680 are 22 inches. SetSizes clamps to this range, and distances may
// go as far as Longest on either side of zero.
constexpr int32_t Smallest = 15, Longest = 31680;  // twips
constexpr int32_t MaxScale = 1000;                 // percent
constexpr double UsualPixelsPerInch = 96;

bool Floats(const TShapeProps& props) { return props.WrapKind != wkInline; }
// Relies on the order of TWrapKind: each kind from wkTight on counts as having text beside the
// picture, so a kind added behind it would too.
bool FlowsBeside(const TShapeProps& props) { return props.WrapKind == wkSquare || props.WrapKind >= wkTight; }
bool Always(const TShapeProps&) { return true; }
// A picture in the text with UniformScale takes its size from UniformScaleValue. Its size, scale
// and proportion fields are therefore disabled until that is switched off.
bool HasOwnSize(const TShapeProps& props) { return Floats(props) || !props.UniformScale; }

// Across or down.
struct TAxis {
  // Pointers to members let the same code read and write either the width or the height.
  int32_t TShapeProps::*Natural, TShapeProps::*Scale;
  LONG RECT::*From, RECT::*To;
  TShapeProp Align, Origin;

  // A floating picture may still lack a rectangle, shown by Unset in its near edge. Its size then
  // comes from the natural size and the scale, as for one in the text.
  bool HasPlace(const TShapeProps& props) const { return Floats(props) && props.RelRect.*From != Unset; }
  // With a rectangle the size is the distance between its edges. Without one it is calculated: a
  // natural width of 2000 twips at 50 percent gives 1000.
  int32_t GetSize(const TShapeProps& props) const {
    if (HasPlace(props)) return props.RelRect.*To - props.RelRect.*From;
    return MulDiv(props.*Natural, props.UniformScale ? props.UniformScaleValue : props.*Scale, 100);
  }
  // For a floating picture the scale is worked out from the size shown: 3000 twips over a natural
  // 2000 give 150 percent. A natural size of 0 is counted as 1, so that there is no division by
  // zero.
  int32_t GetScale(const TShapeProps& props) const {
    if (!Floats(props)) return props.UniformScale ? props.UniformScaleValue : props.*Scale;
    return MulDiv(GetSize(props), 100, std::max(1, props.*Natural));
  }
  // Without a rectangle the size is kept as a percentage, so MaxScale limits it too: a natural 100
  // twips can reach 1000. The clamp keeps the answer from falling below Smallest, which std::clamp
  // in SetSizes needs for a valid range.
  int32_t GetLongest(const TShapeProps& props) const {
    return HasPlace(props) ? Longest : std::clamp(MulDiv(props.*Natural, MaxScale, 100), Smallest, Longest);
  }
};
// Use these two objects themselves, not copies: MakeSizeFields tells the direction by comparing
// addresses, and the functions tied to the fields hold references to them for as long as the form
// lives.
constexpr TAxis Across{&TShapeProps::NaturalWidth, &TShapeProps::ScaleX, &RECT::left, &RECT::right, spPosH, spPosRelH};
constexpr TAxis Down{&TShapeProps::NaturalHeight, &TShapeProps::ScaleY, &RECT::top, &RECT::bottom, spPosV, spPosRelV};

// Clamps and rounds each side by itself, so the proportions may change here. With a rectangle in
// both directions the left and top edges stay and the others move; otherwise SetShownSize takes
// the size.
void SetSizes(TShapeProps& props, double width, double height) {
  const auto x = static_cast<int32_t>(std::lround(std::clamp<double>(width, Smallest, Across.GetLongest(props))));
  const auto y = static_cast<int32_t>(std::lround(std::clamp<double>(height, Smallest, Down.GetLongest(props))));
  if (!Across.HasPlace(props) || !Down.HasPlace(props)) return SetShownSize(props, x, y);
  props.RelRect.right = props.RelRect.left + x;
  props.RelRect.bottom = props.RelRect.top + y;
}

// In these proportions, also where one side would become too long.
void SetSizesTogether(TShapeProps& props, double width, double height) {
  // Both sides shrink by the same factor. A floating picture asked to be 40000 by 20000 twips gets
  // 31680 / 40000 = 0.792, and so becomes 31680 by 15840.
  const double fit = std::min({1.0, Across.GetLongest(props) / width, Down.GetLongest(props) / height});
  SetSizes(props, width * fit, height * fit);
}

// Height divided by width: 1000 wide and 500 high give 0.5. Each side counts as at least 1, so the
// answer is neither zero nor infinite, and dividing by it is possible.
double GetRatio(const TShapeProps& props) {
  return std::max(1, Down.GetSize(props)) / std::max(1.0, 1.0 * Across.GetSize(props));
}

// The natural size may have yielded a little to one that was asked for (see ShapeSize.h). Most pictures know theirs.
void RestoreNaturalSize(TShapeChange& picture) {
  TShapeProps& props = picture.Props;
  TDocGraphic& graphic = *picture.Shape->Graphic;
  if (graphic.Kind == pkMetafile) return;
  const SIZE pixels = graphic.GetPixelSize();
  // Tries the size in twips that the pixels have at the usual density, then at the one read from
  // the picture's data. 192 pixels at 96 per inch are 2 inches, or 2880 twips.
  for (const double density : {UsualPixelsPerInch, PixelsPerInch(graphic.ReadData())}) {
    const double width = pixels.cx * 1440 / density, height = pixels.cy * 1440 / density;
    // The difference allowed shrinks as the scale grows: for an own size of 3000 twips it is 30 at
    // 100 percent and 60 at 50 percent. The test for at least 1 rejects a picture without a pixel
    // size.
    const auto yielded = [](double own, int32_t natural, int32_t scale) {
      return own >= 1 && std::abs(own - natural) * scale <= own;
    };
    // Both sides have to match at the same density. When neither density fits, the natural size
    // stays as it is.
    if (!yielded(width, props.NaturalWidth, props.ScaleX) || !yielded(height, props.NaturalHeight, props.ScaleY))
      continue;
    props.NaturalWidth = static_cast<int32_t>(std::lround(width));
    props.NaturalHeight = static_cast<int32_t>(std::lround(height));
    return;
  }
}

// The order is that of WrapNames.
constexpr std::pair<TWrapKind, bool> Wraps[] = {
    {wkInline, false},          {wkSquare, false}, {wkTopBottom, false}, {TWrapKind::wkNone, true},
    {TWrapKind::wkNone, false}, {wkTight, false},  {wkThrough, false}};
// The drawing that belongs to each entry of Wraps, by the same index: the third entry,
// wkTopBottom, shows sample 4. Both arrays and WrapNames have to change together.
constexpr int WrapSamples[] = {0, 1, 4, 5, 6, 2, 3};

// Every field is tied to the pictures by Bind, which records how to read and show its value and
// gives back a function for its change event. That function writes the new value into each picture
// it applies to, then calls ShowValues, which fills the other fields again. So a change of
// wrapping, for example, also enables or disables the fields of size and place without their
// knowing of each other.
class TPictureForm : public TQuestionForm {
 public:
  explicit TPictureForm(std::vector<TShapeChange> pictures);
  // Don't add, remove or reorder elements while the form is open: left_ and ratios_ are indexed by
  // a picture's position here, worked out from its address.
  std::vector<TShapeChange> Pictures;
  TPageControl* const Pages = new TPageControl(this);

 private:
  using TGet = std::function<int32_t(const TShapeProps&)>;
  using TSet = std::function<void(TShapeChange&, int32_t)>;
  using TApplies = std::function<bool(const TShapeProps&)>;

  TLayout MakeSizePage();
  TLayout MakeWrapPage();
  TLayout MakePlacePage();
  TLayout MakeUsualPlaces();
  TLayout MakeFacts();
  std::vector<TLayout> MakeSizeFields(const TAxis& axis, const char* caption);
  TLayout MakePlaceFields(const TAxis& axis, TChoiceBox* align, std::span<const char* const> origins,
                          std::array<const char*, 3> captions);
  TLengthEdit* AddDistance(TShapeProp prop, TApplies applies);
  // Changes the wrapping of one picture, exchanging its properties with those in left_ when it
  // moves between the text and the page.
  void Wrap(TShapeChange& picture, TWrapKind kind, bool behind);

  // Ties a control to a value of the pictures. The answer is to be called when the user has changed it.
  std::function<void(int32_t)> Bind(TControl* control, TApplies applies, TGet get, TSet set,
                                    std::function<void(int32_t)> show);
  TLengthEdit* AddLength(int32_t min, TApplies applies, TGet get, TSet set);
  TChoiceBox* BindChoice(TChoiceBox* box, TApplies applies, TGet get, TSet set);
  TCheckBox* AddSwitch(const char* caption, TApplies applies, TGet get, TSet set);
  void ShowValues(const TControl* except = nullptr);

  struct TBinding {
    TControl* Control;
    TApplies Applies;
    TGet Get;
    std::function<void(int32_t)> Show;
  };
  std::vector<TBinding> bindings_;
  std::vector<std::optional<TShapeProps>> left_;  // what each picture was in the text, or when it floated
  std::vector<double> ratios_;                    // height to width of each picture, which typing must not wear away
  // The width and the height, once given: pictures of several shapes take one of them alone in their proportions, also
  // where they needn't keep these.
  std::array<bool, 2> given_{};
  // True while ShowValues fills the controls, so that their change events don't write back into
  // the pictures. It starts true to cover the building of the form as well.
  bool showing_ = true;
};

// The order of initialization matters: the title reads the argument before it is moved from, as
// the base comes first, and left_ takes its size from Pictures, which is declared before it.
TPictureForm::TPictureForm(std::vector<TShapeChange> pictures)
    : TQuestionForm(pictures.size() > 1 ? "Format des images" : "Format de l'image"),
      Pictures(std::move(pictures)),
      left_(Pictures.size()) {
  HelpContext = htPictures;
  Arrange(InPages(Pages, {{"Taille", MakeSizePage()}, {"Habillage", MakeWrapPage()}, {"Position", MakePlacePage()}}));
  // Fills the fields and ratios_ for the first time. Until this is done, changes in the controls
  // are ignored.
  ShowValues();
}

// --- Fields

std::function<void(int32_t)> TPictureForm::Bind(TControl* control, TApplies applies, TGet get, TSet set,
                                                std::function<void(int32_t)> show) {
  // applies is copied rather than moved, since the function answered below needs it too.
  bindings_.push_back({control, applies, std::move(get), std::move(show)});
  return [=, this](int32_t value) {
    // Unset stands for an empty field, which must not overwrite the differing values of several
    // pictures.
    if (showing_ || value == Unset) return;
    for (TShapeChange& picture : Pictures) {
      if (applies(picture.Props)) set(picture, value);
    }
    // The control in use isn't filled again, so that the text isn't rewritten under the user's
    // hands.
    ShowValues(control);
  };
}

void TPictureForm::ShowValues(const TControl* except) {
  showing_ = true;
  for (const TBinding& binding : bindings_) {
    // No value means that the field applies to none of the pictures, and it is disabled. Unset
    // means that they differ: 100, 200, 200 gives 100, then Unset, and stays Unset.
    std::optional<int32_t> common;
    for (const TShapeChange& picture : Pictures) {
      if (!binding.Applies(picture.Props)) continue;
      const int32_t value = binding.Get(picture.Props);
      common = !common || *common == value ? value : Unset;
    }
    // Has to come before Show, as the check boxes look at whether they are enabled to choose
    // between grayed and unchecked.
    binding.Control->SetEnabled(common.has_value());
    if (binding.Control != except) binding.Show(common.value_or(Unset));
  }
  // After a change in a TValEdit the ratios stay. Take a floating picture with ratio 0.3 and kept
  // proportions: a width of 15 twips, passed on the way to 1500, raises its height to the
  // smallest, 15. Measured anew, the ratio would be 1 and the height end at 1500 rather than 450.
  if (!dynamic_cast<const TValEdit*>(except)) {
    ratios_.clear();
    for (const TShapeChange& picture : Pictures) ratios_.push_back(GetRatio(picture.Props));
  }
  showing_ = false;
}

TLengthEdit* TPictureForm::AddLength(int32_t min, TApplies applies, TGet get, TSet set) {
  auto* field = new TLengthEdit(this, Unset, min, Longest);
  const auto change = Bind(field, applies, get, set, [field](int32_t twips) { field->SetTwips(twips); });
  field->OnValChange = [=](TComponent*) { change(field->GetTwips()); };
  return field;
}

// The index in the list is the value kept in the property, so the items have to stand in the order
// of its values. Pictures that differ leave no item selected.
TChoiceBox* TPictureForm::BindChoice(TChoiceBox* box, TApplies applies, TGet get, TSet set) {
  box->SetWidth(ScaleDialogUnit(170));
  const auto change =
      Bind(box, applies, get, set, [box](int32_t index) { box->SetItemIndex(index == Unset ? -1 : index); });
  box->OnChange = [=](TComponent*) { change(box->GetProperty()); };
  return box;
}

TCheckBox* TPictureForm::AddSwitch(const char* caption, TApplies applies, TGet get, TSet set) {
  TCheckBox* box = AddCheck(caption);
  const auto change = Bind(box, applies, get, set, [box](int32_t on) {
    // Grayed tells that the pictures differ. A box that applies to none of them is shown unchecked
    // instead.
    box->SetState(on == Unset && box->GetEnabled() ? cbGrayed : on > 0 ? cbChecked : cbUnchecked);
  });
  box->OnClick = [=](TComponent*) { change(box->GetChecked()); };
  return box;
}

// --- Size

std::vector<TLayout> TPictureForm::MakeSizeFields(const TAxis& axis, const char* caption) {
  // Gives one side of a picture a new size in twips, and decides whether the other side follows.
  // Both the length and the percentage fields end here.
  const auto resize = [&, this](TShapeChange& picture, int32_t size) {
    TShapeProps& props = picture.Props;
    const bool across = &axis == &Across;
    // Measured before the natural size is restored, because a size that comes from the scale would
    // change along with it.
    const int32_t width = Across.GetSize(props), height = Down.GetSize(props);
    RestoreNaturalSize(picture);
    double& ratio = ratios_[static_cast<size_t>(&picture - Pictures.data())];
    given_[across ? 0 : 1] = true;
    // Two free pictures of 1000 by 500 and 1000 by 1000, given a width of 2000, become 2000 by
    // 1000 and 2000 by 2000. Once a height of 600 is given as well, both sides count as given, and
    // each picture becomes 2000 by 600.
    const bool otherFollows = Pictures.size() > 1 && !given_[across ? 1 : 0];
    if (props.GetProp(spLockAspectRatio) == 0 && !otherFollows) {
      across ? SetSizes(props, size, height) : SetSizes(props, width, size);
      // ShowValues doesn't renew the ratios after typing, so the new shape is recorded here.
      ratio = GetRatio(props);
      return;
    }
    // The other side comes from the remembered ratio and not from the current sizes, which have
    // been rounded and clamped.
    if (across)
      SetSizesTogether(props, size, size * ratio);
    else
      SetSizesTogether(props, size / ratio, size);
  };
  TLengthEdit* size = AddLength(
      Smallest, HasOwnSize, [&](const TShapeProps& props) { return axis.GetSize(props); }, resize);
  TUpDownEdit* scale = AddNumber(100, 1, MaxScale, " %");
  const auto change = Bind(
      scale, HasOwnSize, [&](const TShapeProps& props) { return std::clamp(axis.GetScale(props), 1, MaxScale); },
      [&axis, resize](TShapeChange& picture, int32_t percent) {
        // The percentage becomes a length first: 150 percent of a natural 2000 twips asks resize
        // for 3000.
        resize(picture, MulDiv(picture.Props.*axis.Natural, percent, 100));
      },
      [scale](int32_t percent) {
        // A number field has no value for empty, so differing pictures are shown by its undefined
        // state, which the change event below turns back into Unset.
        if (percent == Unset)
          scale->SetUndefined(true);
        else
          scale->SetValue(percent);
      });
  scale->OnValChange = [=](TComponent*) { change(scale->IsUndefined() ? Unset : scale->GetValue()); };
  return {Label(caption), size, scale};
}

TLayout TPictureForm::MakeFacts() {
  int64_t bytes = 0;
  size_t metafiles = 0;
  for (const TShapeChange& picture : Pictures) {
    bytes += std::ssize(picture.Shape->Graphic->ReadData());
    metafiles += picture.Shape->Graphic->Kind == pkMetafile;
  }
  const bool several = Pictures.size() > 1;
  // The kinds are, in this order: all metafiles, none, and some of each.
  std::string kind = PictureKinds[metafiles == Pictures.size() ? 0 : metafiles == 0 ? 1 : 2];
  // Reads the first picture, so the form needs at least one. The pixels are named for a single
  // picture that isn't a metafile and has a known width.
  if (const SIZE pixels = Pictures[0].Shape->Graphic->GetPixelSize(); !several && metafiles == 0 && pixels.cx > 0) {
    kind += ", " + std::to_string(pixels.cx) + " × " + std::to_string(pixels.cy) + " pixels";
  }
  return InColumn({Label(PictureFormatLabels[several] + (" : " + kind)),
                   Label(PictureSizeLabels[several] + (" : " + WideToUtf8(FormatSizeText(bytes))))});
}

TLayout TPictureForm::MakeSizePage() {
  std::vector<TLayout> sizes = MakeSizeFields(Across, "&Largeur :");
  for (TLayout& field : MakeSizeFields(Down, "&Hauteur :")) sizes.push_back(std::move(field));
  TCheckBox* keeps = AddSwitch(
      "Conserver les &proportions", HasOwnSize,
      [](const TShapeProps& props) { return props.GetProp(spLockAspectRatio) != 0; },
      [this](TShapeChange& picture, int32_t on) {
        picture.Props.SetProp(spLockAspectRatio, on);
        // Switching the proportions off counts both sides as given, so the next size typed changes
        // that side alone, also among several pictures. Switching them on forgets what was given.
        given_.fill(on == 0);
      });
  TCheckBox* fills = AddSwitch(
      "&Ajuster à la largeur du texte", std::not_fn(Floats),
      [](const TShapeProps& props) { return props.UniformScale; },
      [](TShapeChange& picture, int32_t on) { picture.Props.UniformScale = on; });
  // UniformScale has to go first, or a picture in the text would go on taking its size from it.
  // Then the natural size is put right, and only after that is it used as the size wanted.
  // ShowValues without a control also renews the ratios.
  TButton* reset = AddButton("&Rétablir la taille d'origine", [this] {
    for (TShapeChange& picture : Pictures) {
      picture.Props.UniformScale = false;
      RestoreNaturalSize(picture);
      SetSizesTogether(picture.Props, picture.Props.NaturalWidth, picture.Props.NaturalHeight);
    }
    ShowValues();
  });
  return InColumn({InGroup("Taille et échelle", InColumn({InGrid(3, std::move(sizes)), keeps, fills, InRow({reset})})),
                   InGroup("Image", MakeFacts())});
}

// --- Wrapping

TLengthEdit* TPictureForm::AddDistance(TShapeProp prop, TApplies applies) {
  // The property is kept in EMU and shown in twips. The division drops a fraction of a twip, but a
  // stored value changes only when the field does.
  return AddLength(
      0, applies, [prop](const TShapeProps& props) { return props.GetProp(prop) / EmuPerTwip; },
      [prop](TShapeChange& picture, int32_t twips) { picture.Props.SetProp(prop, twips * EmuPerTwip); });
}

// The arrow keys pass choices that aren't meant: a picture that comes back to the text or the page finds its old place.
void TPictureForm::Wrap(TShapeChange& picture, TWrapKind kind, bool behind) {
  TShapeProps& props = picture.Props;
  std::optional<TShapeProps>& left = left_[static_cast<size_t>(&picture - Pictures.data())];
  // The exchange is for crossing between text and page. Going from one floating kind to another
  // leaves the remembered properties alone.
  if ((kind != wkInline) != Floats(props)) {
    const TShapeProps now = props;
    // On the first crossing nothing is remembered yet, and SetWrapKind below works on the present
    // properties.
    if (left) {
      props = *left;
      props.SetProp(spLockAspectRatio, now.GetProp(spLockAspectRatio));
      // The size and the lock are the user's latest choice and outlive the crossing. A picture
      // that was 2000 twips wide in the text and was widened to 3000 while floating comes back
      // 3000 wide. If the size is the same, the old UniformScale may stay.
      const int32_t width = Across.GetSize(now), height = Down.GetSize(now);
      if (width != Across.GetSize(props) || height != Down.GetSize(props)) {
        props.UniformScale = false;
        SetSizes(props, width, height);
      }
    }
    // Remembers the side just left, so that crossing back finds it again.
    left = now;
  }
  // Needed after a return as well: the remembered properties may hold another floating kind than
  // the one now chosen.
  SetWrapKind(*picture.Shape, props, kind, behind);
}

TLayout TPictureForm::MakeWrapPage() {
  std::vector<TLayout> kinds;
  for (size_t i = 0; i < std::size(Wraps); i++) {
    std::string caption = WrapNames[i];
    // The names contain a line break, which the caption of a radio button here shouldn't have.
    std::replace(caption.begin(), caption.end(), '\r', ' ');
    TRadioButton* choice = AddChoice(caption);
    const TWrapKind kind = Wraps[i].first;
    const bool behind = Wraps[i].second;
    const auto change = Bind(
        choice, Always,
        [=](const TShapeProps& props) {
          // wkNone is listed twice, behind the text and in front of it, and spBehindDocument tells
          // these two apart. For the other kinds it doesn't matter.
          return props.WrapKind == kind &&
                 (kind != TWrapKind::wkNone || behind == (props.GetProp(spBehindDocument) > 0));
        },
        [=, this](TShapeChange& picture, int32_t) { Wrap(picture, kind, behind); },
        [choice](int32_t on) { choice->SetChecked(on > 0); });
    // A button that loses its check passes Unset, which Bind ignores, so the newly chosen one
    // alone changes the pictures.
    choice->OnClick = [=](TComponent*) { change(choice->GetChecked() ? 1 : Unset); };
    auto* sample = new TPaintBox(this);
    sample->SetSize(GetWrapSample(WrapSamples[i]).GetWidth(), GetWrapSample(WrapSamples[i]).GetHeight());
    sample->OnPaint = [=](TComponent*) { sample->Canvas.Draw(0, 0, &GetWrapSample(WrapSamples[i])); };
    sample->OnClick = [=](TComponent*) { choice->SetChecked(true); };
    // A drawing and its button are added as a pair; the grid of four columns thus puts two pairs
    // in a row.
    kinds.insert(kinds.end(), {sample, choice});
  }
  TChoiceBox* side = BindChoice(
      new TChoiceBox(this, {"Des deux côtés", "À gauche seulement", "À droite seulement", "Du côté le plus large"},
                     Unset),
      FlowsBeside, [](const TShapeProps& props) { return props.WrapSide; },
      [](TShapeChange& picture, int32_t value) { picture.Props.WrapSide = value; });
  // These two kinds have distances above and below. The distances at the sides follow FlowsBeside
  // instead.
  const auto keepsLines = [](const TShapeProps& props) {
    return props.WrapKind == wkSquare || props.WrapKind == wkTopBottom;
  };
  return InColumn(
      {InGroup("Style d'habillage", InGrid(4, std::move(kinds))), InRow({Label("Le texte &passe :"), side}),
       InGroup("Distance du texte", InGrid(4, {Label("Ha&ut :"), AddDistance(spWrapDistTop, keepsLines),
                                               Label("&Gauche :"), AddDistance(spWrapDistLeft, FlowsBeside),
                                               Label("&Bas :"), AddDistance(spWrapDistBottom, keepsLines),
                                               Label("Dr&oite :"), AddDistance(spWrapDistRight, FlowsBeside)}))});
}

// --- Place

TLayout TPictureForm::MakePlaceFields(const TAxis& axis, TChoiceBox* align, std::span<const char* const> origins,
                                      std::array<const char*, 3> captions) {
  // Value 0, the first item, means a distance typed by hand; the others align the picture. The
  // distance field is therefore enabled only at 0.
  BindChoice(
      align, Floats, [&](const TShapeProps& props) { return props.GetProp(axis.Align); },
      [&](TShapeChange& picture, int32_t value) { picture.Props.SetProp(axis.Align, value); });
  TLengthEdit* distance = AddLength(
      -Longest, [&](const TShapeProps& props) { return axis.HasPlace(props) && props.GetProp(axis.Align) == 0; },
      [&](const TShapeProps& props) { return props.RelRect.*axis.From; },
      [&](TShapeChange& picture, int32_t from) {
        RECT& rect = picture.Props.RelRect;
        // The far edge moves by as much as the near one, so the size stays: edges 100 and 1100
        // with a new distance of 300 become 300 and 1300.
        rect.*axis.To += from - std::exchange(rect.*axis.From, from);
      });
  auto* origin = new TChoiceBox(this, {}, Unset);
  for (const char* name : origins) origin->Items.Add(name);
  BindChoice(
      origin, Floats, [&](const TShapeProps& props) { return props.GetProp(axis.Origin); },
      [&](TShapeChange& picture, int32_t value) {
        // SetPlacedBy has to run before the property is set, while props still holds the old
        // origin beside the new value. An aligned picture has no typed distance to look after.
        if (picture.Props.GetProp(axis.Align) == 0) SetPlacedBy(*picture.Shape, picture.Props, axis.Origin, value);
        picture.Props.SetProp(axis.Origin, value);
      });
  return InGrid(2, {Label(captions[0]), align, Label(captions[1]), distance, Label(captions[2]), origin});
}

// The corners, the sides and the middle of the page, within its margins.
TLayout TPictureForm::MakeUsualPlaces() {
  constexpr int side = 3, byMargins = 0;
  const int frame = LookPixels(8);
  auto* grid = new TTileGrid(this, side, side,
                             {GetPositionSample(0).GetWidth() + frame, GetPositionSample(0).GetHeight() + frame});
  grid->OnDrawTile = [grid](int index, const RECT& rect) {
    // The samples are numbered down the columns, the tiles along the rows: tile 1, top middle,
    // shows sample 3, and tile 5, middle right, shows sample 7.
    TBitmap& sample = GetPositionSample(index % side * side + index / side);
    grid->Canvas.Draw((rect.left + rect.right - sample.GetWidth()) / 2,
                      (rect.top + rect.bottom - sample.GetHeight()) / 2, &sample);
  };
  const auto change = Bind(
      grid, Always,
      [](const TShapeProps& props) {
        // The alignments 1 to 3 become columns and rows 0 to 2; centred both ways is 1 * 3 + 1 =
        // tile 4. A typed distance, alignment 0, gives -1 and thus no tile.
        const int32_t column = props.GetProp(spPosH) - 1, row = props.GetProp(spPosV) - 1;
        const bool usual = Floats(props) && column >= 0 && column < side && row >= 0 && row < side &&
                           props.GetProp(spPosRelH) == byMargins && props.GetProp(spPosRelV) == byMargins;
        return usual ? row * side + column : Unset;
      },
      [this](TShapeChange& picture, int32_t index) {
        // A picture in the text has to float before it can have a place. This comes first because
        // Wrap may bring back older properties, alignments included, which the lines below then
        // replace.
        if (!Floats(picture.Props)) Wrap(picture, wkSquare, false);
        picture.Props.SetProp(spPosH, index % side + 1);
        picture.Props.SetProp(spPosV, index / side + 1);
        for (const TShapeProp origin : {spPosRelH, spPosRelV}) picture.Props.SetProp(origin, byMargins);
      },
      [grid](int32_t index) { grid->Show(grid->Capacity(), index == Unset ? -1 : index); });
  grid->OnChange = [=](TComponent*) { change(grid->GetIndex()); };
  return InColumn({grid});
}

TLayout TPictureForm::MakePlacePage() {
  auto* across = new TChoiceBox(this, {"À une distance donnée", "À gauche", "Centré", "À droite"}, Unset);
  auto* down = new TChoiceBox(this, {"À une distance donnée", "En haut", "Centré", "En bas"}, Unset);
  return InRow({InColumn({InGroup("Horizontale", MakePlaceFields(Across, across, HorizontalOrigins,
                                                                 {"&Alignement :", "&Distance :", "Par &rapport à :"})),
                          InGroup("Verticale", MakePlaceFields(Down, down, VerticalOrigins,
                                                               {"A&lignement :", "D&istance :", "Par ra&pport à :"}))}),
                InGroup("Sur la page", MakeUsualPlaces())});
}

}  // namespace

bool ExecutePictureFormatDialog(std::vector<TShapeChange>& pictures) {
  // The page last shown is remembered for as long as the program runs, also after Cancel.
  static int lastPage = 0;
  TPictureForm form(pictures);
  form.Pages->SetActivePageIndex(lastPage);
  const bool confirmed = form.ShowModal() == mrOk;
  lastPage = form.Pages->GetActivePageIndex();
  // The form worked on its own copies, so without OK the caller's pictures are untouched.
  if (confirmed) pictures = std::move(form.Pictures);
  return confirmed;
}
