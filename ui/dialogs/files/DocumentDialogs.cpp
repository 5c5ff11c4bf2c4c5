// The properties of a document, and the formats and templates of new ones.
#include "ui/dialogs/files/DocumentDialogs.h"

#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "ui/HelpTopics.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Ties a label to a member of TDocProps, so that one loop can fill the fields and another can read
// them back.
struct TTextProp {
  const char* Label;
  std::u16string TDocProps::*Text;
};
// The order here is the order on screen and in fields_. Comments is handled apart, because it has
// several lines and needs its line breaks converted.
constexpr TTextProp TextProps[] = {
    {"&Titre :", &TDocProps::Title},        {"&Sujet :", &TDocProps::Subject},
    {"&Auteur :", &TDocProps::Author},      {"&Responsable :", &TDocProps::Manager},
    {"S&ociété :", &TDocProps::Company},    {"Caté&gorie :", &TDocProps::Category},
    {"&Mots clés :", &TDocProps::Keywords},
};

class TDocPropertiesForm : public TStdDlgForm {
 public:
  explicit TDocPropertiesForm(const TDocProps& props) {
    HelpContext = htDocProperties;
    SetCaption("Propriétés du document");
    std::vector<TLayout> cells;
    for (const TTextProp& prop : TextProps) {
      // Field i belongs to TextProps[i]; Store relies on that.
      TEdit* field = fields_.emplace_back(new TEdit(this));
      field->SetWidth(ScaleDialogUnit(340));
      field->SetTextW(props.*prop.Text);
      cells.insert(cells.end(), {Label(prop.Label), TLayout(field).Widening()});
    }
    comments_->SetSize(ScaleDialogUnit(340), ScaleDialogUnit(90));
    comments_->SetScrollBars(ssVertical);
    // The memo needs \r\n. Removing \r first keeps a text that already has "a\r\nb" from becoming
    // "a\r\r\nb".
    comments_->SetTextW(ReplaceTextW(RemoveCharW(props.Comments, u'\r'), u"\n", u"\r\n"));
    Arrange(InColumn({InGrid(2, std::move(cells)), Label("&Commentaires :"), TLayout(comments_).Growing()}));
    SetActiveControl(fields_[0]);
  }

  void Store(TDocProps& props) const {
    for (size_t i = 0; i < fields_.size(); i++) props.*TextProps[i].Text = fields_[i]->GetTextW();
    // Undoes the conversion made for the memo: line breaks are stored as \n alone.
    props.Comments = RemoveCharW(comments_->GetTextW(), u'\r');
  }

 private:
  std::vector<TEdit*> fields_;
  TMemo* const comments_ = new TMemo(this);
};

class TDocFormatsForm : public TStdDlgForm {
 public:
  TDocFormatsForm(const TDefDocTemplates& defaults, const std::vector<std::u16string>& templates) {
    HelpContext = htTemplates;
    SetCaption("Formats et modèles");
    std::vector<TLayout> cells;
    // The lists in templates_ follow the order of SavableFormats(), as do the items of format_, so
    // one index serves all three.
    for (const TDocFormat format : SavableFormats()) {
      cells.insert(cells.end(), {Label(std::string(DocFormats[format].Name) + " :"),
                                 TLayout(templates_.emplace_back(NewChoice())).Widening()});
    }
    AskEachTime->SetCaption("&Toujours proposer la liste des modèles");
    Arrange(InColumn({InRow({Label("&Format des nouveaux documents :"), TLayout(format_).Widening()}),
                      InGroup("Modèle de chaque format", InGrid(2, std::move(cells))), AskEachTime}));
    for (size_t i = 0; i < templates_.size(); i++) {
      const TDocFormat format = SavableFormats()[i];
      format_->Items.Add(DocFormats[format].Name);
      // The first format is selected to begin with and gives way when the default turns up, so a
      // default that can't be saved still leaves a valid choice.
      if (i == 0 || format == defaults.DefDocFmt) format_->SetItemIndex(static_cast<int>(i));
      TComboBox& choice = *templates_[i];
      // The slot is the format's TemplateIndex, not its place in SavableFormats().
      const std::u16string& current = defaults.Templates[DocFormats[format].TemplateIndex];
      for (const std::u16string& name : templates) choice.Items.AddW(name);
      const int index = choice.Items.IndexOfW(current);
      // A current template missing from the list is added to it, so that OK doesn't silently
      // change it: with templates A and B and a current C, C becomes item 2 and is selected.
      choice.SetItemIndex(index >= 0 ? index : choice.Items.AddW(current));
    }
  }

  void Store(TDefDocTemplates& defaults) const {
    defaults.DefDocFmt = SavableFormats()[format_->GetItemIndex()];
    for (size_t i = 0; i < templates_.size(); i++) {
      defaults.Templates[DocFormats[SavableFormats()[i]].TemplateIndex] = templates_[i]->GetSelectedTextW();
    }
  }
  // Public because its state lives in GeneralOptions.Flags, not in TDefDocTemplates:
  // ExecuteDocFormatsDialog sets and reads it.
  TCheckBox* const AskEachTime = new TCheckBox(this);

 private:
  TComboBox* NewChoice() {
    auto* choice = new TComboBox(this);
    choice->SetStyle(csDropDownList);
    choice->SetWidth(ScaleDialogUnit(200));
    return choice;
  }
  // NewChoice can run this early because it uses nothing but the base form, which is already
  // built.
  TComboBox* const format_ = NewChoice();
  std::vector<TComboBox*> templates_;
};

}  // namespace

// props is written only after OK, so cancelling leaves it as it was.
bool ExecuteDocPropertiesDialog(TDocProps& props) {
  TDocPropertiesForm form(props);
  if (form.ShowModal() != mrOk) return false;
  form.Store(props);
  return true;
}

bool ExecuteDocFormatsDialog(TDefDocTemplates& defaults, const std::vector<std::u16string>& templates) {
  TDocFormatsForm form(defaults, templates);
  uint32_t& flags = GeneralOptions.Flags;
  form.AskEachTime->SetChecked(flags & gfAskForTemplate);
  if (form.ShowModal() != mrOk) return false;
  form.Store(defaults);
  // Changes this one bit and keeps the others: clearing 0100 in 0101 leaves 0001. The cast makes
  // the inverted mask as wide as the flags.
  flags = form.AskEachTime->GetChecked() ? flags | gfAskForTemplate : flags & ~uint32_t{gfAskForTemplate};
  return true;
}
