/*
 * Checks that a form described in text becomes a tree of components, that mistakes are reported
 * with file and line, and that owners and watchers hear of destroyed components. TGauge and
 * TBaseForm publish their properties, fields and methods under names; ReadForm looks the names up
 * there and sets the members. A class must be registered before a description can create it.
 */
#include <gtest/gtest.h>

#include "foundation/containers/Strings.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Forms.h"
#include "foundation/core/Published.h"

namespace {

// Has a property of each sort the reader handles: setter, enumeration, flags, number, reference,
// sub-object and event.
class TGauge : public TComponent {
  PUBLISHED(TGauge)
 public:
  explicit TGauge(TComponent* owner) : TComponent(owner) {}
  void SetParentComponent(TComponent* parent) override { Parent = parent; }
  // The count shows that loading is ended once for each component; the base class must still be
  // called.
  void EndLoading() override {
    TComponent::EndLoading();
    ++Loaded;
  }
  void SetCaption(std::u16string_view caption) { Caption = caption; }

  enum TAlign { alNone, alTop, alLeft };
  TComponent* Parent = nullptr;
  std::u16string Caption;
  TAlign Align = alNone;
  uint8_t Anchors = 0;
  bool Default = false;
  int16_t Width = 0;
  TGauge* Buddy = nullptr;
  TStringList Items;
  TNotifyEvent OnClick;
  std::function<void(int)> OnChange;
  int Loaded = 0;
};
const TClassInfo& TGauge::Published() {
  // Built at the first call and kept. The enumeration names stand in the order of the values, so
  // alLeft gives 2, and the flag names in the order of the bits.
  static const TClassInfo info = Describe<This>(
      "TGauge", TComponent::Published(),
      {Property("Caption", &This::SetCaption), Property("Align", &This::Align, {"alNone", "alTop", "alLeft"}),
       Flags("Anchors", &This::Anchors, {"akLeft", "akTop", "akRight", "akBottom"}),
       Property("Default", &This::Default), Property("Width", &This::Width), Property("Buddy", &This::Buddy),
       SubObject("Items", &This::Items), Property("OnClick", &This::OnClick), Property("OnChange", &This::OnChange)});
  return info;
}

class TBaseForm : public TComponent {
  PUBLISHED(TBaseForm)
 public:
  TGauge* OkBtn = nullptr;
  std::string Log;
  void OkBtnClick(TComponent* sender) { Log += "click " + sender->GetName() + ";"; }
};
const TClassInfo& TBaseForm::Published() {
  // Publishing OkBtn lets a component of that name fill the pointer; publishing the handler lets
  // an event find it by name.
  static const TClassInfo info =
      Describe<This>("TBaseForm", TComponent::Published(), {FIELD(OkBtn), HANDLER(OkBtnClick)});
  return info;
}

// Indentation says what belongs to what. A # starts a remark except inside quotation marks. Buddy
// names a component that comes later, and the inner TGauge has no name.
constexpr const char* Description = R"(# a form
TBaseForm
  Tag = -5
  OkBtn: TGauge            # its button
    Caption = "Première\nDeuxième # \"ligne\""
    Align = alLeft
    Anchors = akLeft, akBottom
    Default = true
    Width = clWide
    Buddy = Other
    OnClick = OkBtnClick
    TGauge
      Tag = 0x10
  Other: TGauge
    Items =
      "un"
      "deux, trois"
)";

class Forms : public testing::Test {
 protected:
  Forms() {
    // The constructor runs before each test of the fixture, so the same class and constant are
    // registered repeatedly in one process.
    RegisterFormClasses({&TGauge::Published()});
    RegisterFormConstants({{"clWide", 300}});
  }
};

TEST_F(Forms, ComponentsAreBuiltAsDescribed) {
  TBaseForm form;
  ReadForm(form, Description, "test");
  ASSERT_TRUE(form.OkBtn);
  const TGauge& button = *form.OkBtn;
  EXPECT_EQ(-5, form.Tag);
  EXPECT_EQ(u"Première\nDeuxième # \"ligne\"", button.Caption);
  EXPECT_EQ(TGauge::alLeft, button.Align);
  // akLeft is bit 0 and akBottom bit 3: 1 + 8.
  EXPECT_EQ(9, button.Anchors);
  EXPECT_TRUE(button.Default);
  EXPECT_EQ(300, button.Width);
  // Names are found whatever their case.
  EXPECT_EQ(form.FindOwned("OTHER"), button.Buddy) << "named before it is described";
  EXPECT_EQ(1, button.Loaded);
  EXPECT_EQ(&form, button.Parent);
  // The form owns the nameless gauge, in second place after OkBtn, although its parent is the
  // button.
  const auto* const inner = dynamic_cast<TGauge*>(form.GetOwned()[1]);
  EXPECT_EQ(&button, inner->Parent);
  EXPECT_EQ(16, inner->Tag);
  EXPECT_EQ("un\r\ndeux, trois", button.Buddy->Items.GetText());
  button.OnClick(form.OkBtn);
  EXPECT_EQ("click OkBtn;", form.Log);

  // A description of a derived class changes what is there already.
  ReadForm(form, "TBaseForm\n  OkBtn:\n    Align = alTop\n", "test");
  // "OkBtn:" without a class means the existing component. It is changed and not replaced, so the
  // reference still holds.
  EXPECT_EQ(TGauge::alTop, button.Align);
}

TEST_F(Forms, MistakesSayWhereTheyAre) {
  const struct {
    const char *Line, *Message;
  } cases[] = {
      {"Captoin = \"x\"", "TGauge has no property Captoin"},
      {"Align = alRight", "alRight is none of alNone, alTop, alLeft"},
      {"Default = 1", "true or false is needed here"},
      {"Width = 40000", "the number is out of range"},
      {"Caption = \"x", "the text has no closing quotation mark"},
      {"Caption = \"x\" 5", "a comma is missing before 5"},
      {"Buddy = Nobody", "there is no component Nobody"},
      {"OnClick = Nothing", "TBaseForm publishes no method Nothing"},
      {"OnChange = OkBtnClick", "the method OkBtnClick takes other arguments than this event gives"},
      {"X: TNothing", "no component can be made of the class TNothing"},
      {"OkBtn: TGauge", "there are two components OkBtn"},
      {"Missing:", "there is no component Missing yet; say its class"},
      {"\tWidth = 5", "lines are indented with blanks, not with tabs"},
  };
  for (const auto& [line, message] : cases) {
    TBaseForm form;
    try {
      // The faulty line is always the third, which is why each message must begin with t.form:3.
      // That holds too for names looked up later, such as Nobody.
      ReadForm(form, "TBaseForm\n  OkBtn: TGauge\n    " + std::string(line) + "\n", "t.form");
      // Reached when ReadForm accepts the line, which is a failure of its own.
      ADD_FAILURE() << line;
    } catch (const Exception& error) {
      EXPECT_EQ("t.form:3: " + std::string(message), error.what());
    }
  }
}

TEST(Component, OwnerDestroysWhatItOwnsAndOthersHear) {
  // The watcher is declared before the form and so outlives it; the form's components still notify
  // it while they are destroyed.
  struct TWatcher : TComponent {
    void Notification(TComponent* component, TComponentOperation operation) override {
      // The name must still be readable at the time of the notice.
      if (operation == opRemoved) Removed.push_back(component->GetName());
      TComponent::Notification(component, operation);
    }
    std::vector<std::string> Removed;
  } watcher;
  auto form = std::make_unique<TBaseForm>();
  auto* const first = new TGauge(form.get());
  first->SetName("OkBtn");
  // Setting the name is enough to fill the published field, without any description.
  EXPECT_EQ(first, form->OkBtn);
  auto* const second = new TGauge(form.get());
  second->SetName("Second");
  second->WatchRemoval(&watcher);
  first->WatchRemoval(&watcher);
  // Deleting a component takes it out of its owner, so the form does not delete it again later.
  delete second;
  EXPECT_EQ(std::vector<std::string>{"Second"}, watcher.Removed);
  delete first;
  EXPECT_EQ(nullptr, form->OkBtn);
  EXPECT_EQ(0, form->GetOwned().Count());
  (new TGauge(form.get()))->WatchRemoval(&watcher);
  // The third gauge dies with its form and is the third removal heard.
  form.reset();
  EXPECT_EQ(3u, watcher.Removed.size());
}

}  // namespace
