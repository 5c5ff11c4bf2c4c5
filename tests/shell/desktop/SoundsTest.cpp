// What is heard, from the scheme's file to the keys that are typed.
#include "commands/CommandTable.h"
#include "foundation/files/Environment.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/sounds/Wave.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/FileCommandIds.h"
#include "ui/framework/controls/ListBox.h"

namespace {

// Takes the lowest bytes of the value as they lie in memory, so the text is little-endian on a
// little-endian machine: Number(0x123456, 3) gives 56 34 12. The size must not go beyond 4, the
// bytes of a uint32_t.
std::string Number(uint32_t value, size_t size) { return std::string(reinterpret_cast<char*>(&value), size); }
// The length counts the data alone, neither the id nor itself. No filler is added behind an odd
// length, so a caller that needs one puts it there, as the LIST case below does with its three
// bytes.
std::string Chunk(std::string id, std::string data) { return id + Number(data.size(), 4) + data; }
// The six bytes between the rate and the bits stay zero, so the cases that expect samples hold
// only if the decoder works out the size of a frame from channels and bits.
std::string Format(int kind, int channels, int rate, int bits) {
  return Chunk("fmt ", Number(kind, 2) + Number(channels, 2) + Number(rate, 4) + std::string(6, 0) + Number(bits, 2));
}
std::string Riff(std::string chunks) { return Chunk("RIFF", "WAVE" + chunks); }
std::string Wave(int sample) { return Riff(Format(1, 1, AudioRate, 16) + Chunk("data", Number(sample, 2))); }

// With an empty id, Chunk writes only the length, which here covers a zero byte, the length of the
// name, the name and the data. Element("EVENT", "CUT") begins with 2 + 5 + 3 = 10.
std::string Element(std::string name, std::string data) {
  return Chunk("", '\0' + Number(name.size(), 1) + name + data);
}
std::string Sound(std::string event, std::string wave) {
  const auto deflated = CompressToMemoryStream(wave.data(), std::ssize(wave));
  return Element("SOUND", Element("EVENT", event) + Element("WAVE", std::string(deflated->Bytes())));
}
const std::string Signature = Number(SoundSchemeSignature, 4);

// Each sound is one sample, which tells it from the others; none ends until the test says so.
class SoundsTest : public ShellTest {
 protected:
  SoundsTest() {
    Sounds.Output = [this](std::shared_ptr<TVoice> voice) { voices_.push_back(voice); };
  }
  // The manager outlives the fixture, and its Output holds this, so it must be replaced before the
  // fixture is gone. Heard() ends the voices still open, and LoadScheme() comes after the settings
  // are cleared, so that it no longer reads the test's scheme.
  ~SoundsTest() override {
    Heard();
    Sounds.Output = PlayVoice;
    Sounds.Settings = {};
    Sounds.LoadScheme();
  }
  void UseScheme(const std::string& elements) {
    Sounds.Settings.SchemePath = WriteFile("sons.asn", Signature + elements);
    Sounds.LoadScheme();
  }
  void UseEvents(std::initializer_list<const char*> names) {
    std::string elements;
    // The one sample is the number of the event itself, so what Heard() returns can be compared
    // with event numbers directly.
    for (const char* name : names) elements += Sound(name, Wave(EventIdFromName(name)));
    UseScheme(elements);
  }
  // Returns the first sample of each voice since the last call, in the order they came, and ends
  // those voices, which makes room for new ones. Messages are processed first, so that sounds
  // still waiting on them are counted too.
  std::vector<int> Heard() {
    App->ProcessMessages();
    std::vector<int> samples;
    for (const auto& voice : std::exchange(voices_, {}))
      samples.push_back(voice->Samples->front()), voice->Ended = true;
    return samples;
  }
  TSoundManager& Sounds = SoundManager();

 private:
  std::vector<std::shared_ptr<TVoice>> voices_;
};

using TEvents = std::vector<int>;

}  // namespace

TEST(Waves, AreReadInEveryUsualForm) {
  const std::string mono16 = Format(1, 1, AudioRate, 16), data = Chunk("data", Number(1000, 2));
  // The expected samples are pairs, left and right, so one mono sample appears twice. Eight bits
  // are centred on 128: 0x81 gives 1 * 256. The float 0xC0000000 is -2 and is held at -32767. At
  // half the rate, 0 and 100 become the frames 0, 50, 100, 100. A data length beyond the end of
  // the file is cut to what is there.
  const std::pair<std::string, TAudioSamples> cases[] = {
      {Riff(data + mono16), {1000, 1000}},
      {Riff(Chunk("LIST", "odd") + '\0' + mono16 + data), {1000, 1000}},
      {Riff(mono16 + "data" + Number(0xFFFFFFF0, 4) + Number(7, 2)), {7, 7}},
      {Riff(Format(1, 2, AudioRate, 8) + Chunk("data", "\x81\x7F")), {256, -256}},
      {Riff(Format(1, 1, AudioRate, 24) + Chunk("data", Number(0x123456, 3))), {0x1234, 0x1234}},
      {Riff(Format(3, 1, AudioRate, 32) + Chunk("data", Number(0xC0000000, 4))), {-32767, -32767}},
      {Riff(Format(1, 1, AudioRate / 2, 16) + Chunk("data", Number(100 << 16, 4))), {0, 0, 50, 50, 100, 100, 100, 100}},
      {Riff(mono16), {}},
      {Riff(Format(1, 0, AudioRate, 16) + data), {}},
      {Riff(Format(0x55, 1, AudioRate, 16) + data), {}},
  };
  for (const auto& [file, samples] : cases) EXPECT_EQ(DecodeWave(file), samples) << &file - &cases[0].first;
  EXPECT_EQ(EventIdFromName("TYPE_KEY_Q"), 12116);
  // The case of a name counts: in small letters it is no event, and the result is -1.
  EXPECT_EQ(EventIdFromName("type_key_q"), -1);
}

TEST_F(SoundsTest, ModulesAreCheckedAgainstTheirFile) {
  TAnswers answers({mrOk, mrNo});
  UseScheme("");
  // The nameless element, the unknown event and the data that is no wave are passed over without a
  // question, and CUT behind them still loads.
  UseScheme(Element("", "") + Sound("INCONNU", Wave(1)) + Sound("COPY", "no wave") + Sound("CUT", Wave(2)));
  EXPECT_FALSE(Sounds.PlayEvent(esCopied));
  EXPECT_TRUE(Sounds.PlayEvent(esCut));
  EXPECT_TRUE(answers.Asked.empty());

  const std::string sound = Sound("CUT", Wave(2));
  // Without its last byte the file is shorter than the outer length says. That brings up two
  // questions, and the path of the scheme is emptied.
  UseScheme(sound.substr(0, sound.size() - 1));
  ASSERT_EQ(answers.Asked.size(), 2u);
  EXPECT_TRUE(answers.Asked[0].ends_with("sons.asn\" n'est pas un module additionnel valide."));
  EXPECT_EQ(Sounds.Settings.SchemePath, u"");
}

TEST_F(SoundsTest, SixAtOnceButWhatIsUrgent) {
  UseEvents({"COPY", "AUTOSAVE"});
  for (int i = 0; i < 6; i++) EXPECT_TRUE(Sounds.PlayEvent(esCopied));
  EXPECT_FALSE(Sounds.PlayEvent(esCopied));
  // Eight calls have returned true by now, yet Heard() finds seven voices, so true does not
  // promise a new voice.
  for (int i = 0; i < 2; i++) EXPECT_TRUE(Sounds.PlayEvent(esRecoveryCopy));
  EXPECT_EQ(Heard().size(), 7u);
  // Heard() has just ended all the voices, so the refusal that follows comes from the mute and not
  // from the limit of six.
  const TMuteScope mute;
  EXPECT_FALSE(Sounds.PlayEvent(esCopied));
}

TEST_F(SoundsTest, Typing) {
  UseEvents({"TYPE_DEFAULTKEY", "TYPE_KEY_Q", "TYPE_SPACE", "TYPE_CAPS_NUM_LOCK_WARNING", "TYPE_ENDOFLINE_WARNING"});
  Documents.NewDocument();
  // Q has a sound of its own in this scheme, while é has none and falls back on the default key.
  User.Type(u"q é");
  EXPECT_EQ(Heard(), (TEvents{12116, esSpace, esKey}));
  User.Key(VK_NUMLOCK);
  User.Type(u"12");
  EXPECT_EQ(Heard(), (TEvents{esLockWarning, esKey, esKey}));
  for (int i = 0; i < 4; i++) User.KeyDown('Q');
  User.KeyUp('Q');
  EXPECT_EQ(Heard(), TEvents{12116}) << "a key that is held";

  // Disabling the default key silences Q as well, although it has its own sound; otherwise the
  // bell would not be heard alone in the loop below.
  Sounds.Settings.Disabled = {esKey};
  size_t typed = 0;
  // The limit of 200 ends the loop if the bell never rings; the caret's line is then checked all
  // the same.
  for (TEvents heard; heard != TEvents{esMarginBell} && typed < 200; typed++) User.Type(u"q"), heard = Heard();
  EXPECT_GT(typed, 50u);
  EXPECT_EQ(ActiveDocument()->Caret.Line, 0) << "the bell comes before the line ends";
}

TEST_F(SoundsTest, OwnSoundsServeTheirGroupAndAreKept) {
  Sounds.Settings = {std::u16string(BasicSchemeName), {esStart, esExit}, {{esClick, WriteFile("clic.wav", Wave(5))}}};
  EnsureBasicScheme();
  Sounds.LoadScheme();
  // Only a click has a file of its own here, and the double click must use it, hence the sample 5.
  Sounds.PlayEvent(esDoubleClick);
  EXPECT_EQ(Heard(), TEvents{5});
  for (const int event : {esKey, esSpace, esBreak, esMarginBell}) EXPECT_TRUE(Sounds.PlayEvent(event));

  ASSERT_TRUE(SaveSettings());
  TSettingsStorage file(GetSettingsFilePath());
  TSoundSettings read;
  read.Load(file);
  EXPECT_EQ(read, Sounds.Settings);
}

TEST_F(SoundsTest, TheDialogTakesAllBackOrKeepsAll) {
  const std::u16string device = WriteFile("asound.conf", "pcm.default { type null }");  // there may be no other
  setenv("ALSA_CONFIG_PATH", WideToUtf8(device).c_str(), 1);
  UseEvents({"START"});
  Sounds.Settings.Overrides[esStart] = WriteFile("un.wav", Wave(5));
  const TSoundSettings before = Sounds.Settings;
  for (const int key : {VK_ESCAPE, VK_RETURN}) {
    for (const char* button : {"Écou&ter", "A&nnuler", "Écou&ter", "S&upprimer", "Tout dé&sactiver", "Acti&vé"}) {
      // ExecuteCommand returns only when the dialog is closed, so the clicks and the closing key
      // are queued before it. The button is captured by value because its loop variable is gone by
      // the time the click happens.
      User.Later([this, button] { ClickOn(User, button); });
    }
    User.Later([&] { User.Key(key); });
    ExecuteCommand(cmSounds);
    // The first Écouter plays the user's file, sample 5; the one after Annuler plays the scheme's
    // sound. Escape must be the first round, because it leaves the settings as they were for the
    // second.
    EXPECT_EQ(Heard(), (TEvents{5, esStart}));
    EXPECT_EQ(Sounds.Settings == before, key == VK_ESCAPE);
  }
  // A fixed count, which has to follow when events are added or removed.
  EXPECT_EQ(Sounds.Settings.Disabled.size(), 66u);
  EXPECT_FALSE(Sounds.HasSchemeSound(esStart));
}
