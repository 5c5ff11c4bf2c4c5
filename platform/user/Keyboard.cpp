// The keyboard's layouts come from the desktop's key maps: which virtual key a key is, and what it types.
#include "platform/user/Keyboard.h"

#include <xkbcommon/xkbcommon.h>

#include <QString>
#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <memory>
#include <utility>

#include "platform/InputLanguage.h"
#include "platform/Nls.h"
#include "platform/user/Application.h"
#include "platform/user/KeyMap.h"

// One byte for each virtual key, as NoteKey leaves it: 0x80 while the key is down, and bit 1
// changing with each press. GetKeyState and GetKeyboardState read the second array.
BYTE KeysNow[256], KeysOfMessage[256];

namespace {

// Places of keys that are the same on every keyboard.
struct Place {
  // Scan codes are those of XKB, eight more than the kernel's: Escape is 9 here and 1 there.
  int scan, key;
};
// Some virtual keys stand here twice, such as VK_SHIFT at 50 and 62. ScanCodeFor takes the first
// row, so the order decides which place it names.
constexpr Place fixedPlaces[] = {
    {9, VK_ESCAPE},   {10, '1'},        {11, '2'},         {12, '3'},         {13, '4'},          {14, '5'},
    {15, '6'},        {16, '7'},        {17, '8'},         {18, '9'},         {19, '0'},          {22, VK_BACK},
    {23, VK_TAB},     {36, VK_RETURN},  {37, VK_CONTROL},  {50, VK_SHIFT},    {62, VK_SHIFT},     {63, VK_MULTIPLY},
    {64, VK_MENU},    {65, VK_SPACE},   {66, VK_CAPITAL},  {67, VK_F1},       {68, VK_F1 + 1},    {69, VK_F1 + 2},
    {70, VK_F1 + 3},  {71, VK_F1 + 4},  {72, VK_F1 + 5},   {73, VK_F1 + 6},   {74, VK_F1 + 7},    {75, VK_F1 + 8},
    {76, VK_F1 + 9},  {77, VK_NUMLOCK}, {78, VK_SCROLL},   {82, VK_SUBTRACT}, {86, VK_ADD},       {95, VK_F1 + 10},
    {96, VK_F1 + 11}, {104, VK_RETURN}, {105, VK_CONTROL}, {106, VK_DIVIDE},  {107, VK_SNAPSHOT}, {110, VK_HOME},
    {111, VK_UP},     {112, VK_PRIOR},  {113, VK_LEFT},    {114, VK_RIGHT},   {115, VK_END},      {116, VK_DOWN},
    {117, VK_NEXT},   {118, VK_INSERT}, {119, VK_DELETE},  {127, VK_PAUSE},   {133, VK_LWIN},     {134, VK_RWIN},
    {135, VK_APPS},
};
// The numeric pad: with Num Lock, and without.
struct PadPlace {
  // VirtualKeyFor chooses between the two by what the key was reported to mean, not by the state
  // of VK_NUMLOCK.
  int scan, digit, move;
};
constexpr PadPlace padPlaces[] = {
    {79, VK_NUMPAD0 + 7, VK_HOME}, {80, VK_NUMPAD0 + 8, VK_UP},    {81, VK_NUMPAD9, VK_PRIOR},
    {83, VK_NUMPAD0 + 4, VK_LEFT}, {84, VK_NUMPAD0 + 5, VK_CLEAR}, {85, VK_NUMPAD0 + 6, VK_RIGHT},
    {87, VK_NUMPAD0 + 1, VK_END},  {88, VK_NUMPAD0 + 2, VK_DOWN},  {89, VK_NUMPAD0 + 3, VK_NEXT},
    {90, VK_NUMPAD0, VK_INSERT},   {91, VK_DECIMAL, VK_DELETE}};
// Keys that type characters, where the layout does not give them a Latin letter: on a French keyboard, and elsewhere.
struct CharacterPlace {
  // KeyOfCharacterPlace reads these columns only when the layout types no letter from "a" to "z"
  // at that place. The digits of the upper row are in fixedPlaces instead.
  int scan, french, other;
};
constexpr CharacterPlace characterPlaces[] = {
    {20, VK_OEM_4, VK_OEM_MINUS},
    {21, VK_OEM_PLUS, VK_OEM_PLUS},
    {24, 'A', 'Q'},
    {25, 'Z', 'W'},
    {26, 'E', 'E'},
    {27, 'R', 'R'},
    {28, 'T', 'T'},
    {29, 'Y', 'Y'},
    {30, 'U', 'U'},
    {31, 'I', 'I'},
    {32, 'O', 'O'},
    {33, 'P', 'P'},
    {34, VK_OEM_6, VK_OEM_4},
    {35, VK_OEM_1, VK_OEM_6},
    {38, 'Q', 'A'},
    {39, 'S', 'S'},
    {40, 'D', 'D'},
    {41, 'F', 'F'},
    {42, 'G', 'G'},
    {43, 'H', 'H'},
    {44, 'J', 'J'},
    {45, 'K', 'K'},
    {46, 'L', 'L'},
    {47, 'M', VK_OEM_1},
    {48, VK_OEM_3, VK_OEM_7},
    {49, VK_OEM_7, VK_OEM_3},
    {51, VK_OEM_5, VK_OEM_5},
    {52, 'W', 'Z'},
    {53, 'X', 'X'},
    {54, 'C', 'C'},
    {55, 'V', 'V'},
    {56, 'B', 'B'},
    {57, 'N', 'N'},
    {58, VK_OEM_COMMA, 'M'},
    {59, VK_OEM_PERIOD, VK_OEM_COMMA},
    {60, VK_OEM_2, VK_OEM_PERIOD},
    {61, VK_OEM_8, VK_OEM_2},
    {94, VK_OEM_102, VK_OEM_102},
};

// Keyboards that are used for one language. "us", "ch", "ca" and those that are not known serve several. A row with a
// variant holds for all whose names begin so, and stands behind that of the whole layout.
constexpr struct {
  const char* name;
  LANGID language;
  // Every variant begins with the empty text, so a row without one fits the whole layout. HandleOf
  // lets the last fitting row win: "in" with "tam" first gets 0x0439, then 0x0449.
  const char* variant = "";
} languages[] = {
    {"ara", 0x0401},          {"bg", 0x0402},          {"cz", 0x0405},
    {"dk", 0x0406},           {"de", 0x0407},          {"gr", 0x0408},
    {"es", 0x040A},           {"fi", 0x040B},          {"fr", 0x040C},
    {"il", 0x040D},           {"hu", 0x040E},          {"is", 0x040F},
    {"it", 0x0410},           {"jp", 0x0411},          {"kr", 0x0412},
    {"nl", 0x0413},           {"no", 0x0414},          {"pl", 0x0415},
    {"br", 0x0416},           {"ro", 0x0418},          {"ru", 0x0419},
    {"hr", 0x041A},           {"sk", 0x041B},          {"al", 0x041C},
    {"se", 0x041D},           {"th", 0x041E},          {"tr", 0x041F},
    {"pk", 0x0420},           {"ua", 0x0422},          {"by", 0x0423},
    {"si", 0x0424},           {"ee", 0x0425},          {"lv", 0x0426},
    {"lt", 0x0427},           {"tj", 0x0428},          {"ir", 0x0429},
    {"vn", 0x042A},           {"am", 0x042B},          {"az", 0x042C},
    {"mk", 0x042F},           {"ge", 0x0437},          {"in", 0x0439},
    {"kz", 0x043F},           {"kg", 0x0440},          {"uz", 0x0843},
    {"bd", 0x0445},           {"mn", 0x0450},          {"kh", 0x0453},
    {"la", 0x0454},           {"lk", 0x045B},          {"et", 0x045E},
    {"np", 0x0461},           {"mv", 0x0465},          {"af", 0x0429},
    {"gb", 0x0809},           {"iq", 0x0801},          {"cn", 0x0804},
    {"pt", 0x0816},           {"at", 0x0C07},          {"rs", 0x0C1A},
    {"latam", 0x080A},        {"ma", 0x1801},          {"sy", 0x2801},
    {"tw", 0x0404},

    {"rs", 0x081A, "latin"},  {"uz", 0x0443, "latin"}, {"ma", 0x040C, "french"},
    {"by", 0x0419, "ru"},     {"ge", 0x0419, "ru"},    {"ua", 0x0419, "rstu_ru"},
    {"kz", 0x0419, "ruskaz"}, {"in", 0x0445, "ben"},   {"in", 0x0446, "guru"},
    {"in", 0x0446, "jhelum"}, {"in", 0x0447, "guj"},   {"in", 0x0448, "ori"},
    {"in", 0x0449, "tam"},    {"in", 0x044A, "tel"},   {"in", 0x044B, "kan"},
    {"in", 0x044C, "mal"},    {"in", 0x044E, "mar"},   {"in", 0x044F, "san"},
    {"in", 0x0420, "urd"},    {"in", 0x4009, "eng"},
};

// One layout of a key map, with what was found out about it once. Without a map it is still
// usable, but types nothing.
struct Layout {
  std::string Title;          // "French (alt.)"
  std::string Name, Variant;  // "fr", "oss"
  // Shared by all layouts read from the same map, which lives until the last of them is gone.
  // Index has a meaning only together with this map.
  std::shared_ptr<xkb_keymap> KeyMap;
  xkb_layout_index_t Index = 0;  // in the key map
  bool IsFrench = false;         // the first key of the digits types "&"
  bool IsLatin = false;          // some key types a letter from "a" to "z"

  // Levels are 0 for the key alone, 1 with Shift, 2 with AltGr and 3 with both; VkKeyScanExW and
  // ToUnicodeEx count on the same numbers. A key that gives no symbol, or several at once, counts
  // as giving none.
  uint32_t SymbolAt(int scan, int level) const {
    const xkb_keysym_t* symbols = nullptr;
    int count = KeyMap ? xkb_keymap_key_get_syms_by_level(KeyMap.get(), scan, Index, level, &symbols) : 0;
    return count == 1 ? symbols[0] : 0;
  }
  WCHAR CharacterAt(int scan, int level) const {
    uint32_t symbol = SymbolAt(scan, level), character = xkb_keysym_to_utf32(symbol);
    // A character from 0x10000 on would need two units and does not fit a WCHAR, so it is treated
    // as absent.
    return character < 0x10000 ? static_cast<WCHAR>(character) : 0;
  }
};

bool IsLatinLetter(WCHAR character) { return character >= 'a' && character <= 'z'; }

// Name and Variant stay empty here; ReadLayouts fills them in for the desktop's layouts. A null
// map gives an empty title and leaves both flags false.
Layout ReadLayout(const std::shared_ptr<xkb_keymap>& map, xkb_layout_index_t index) {
  const char* title = map ? xkb_keymap_layout_get_name(map.get(), index) : nullptr;
  Layout layout{title ? title : "", "", "", map, index};
  layout.IsFrench = layout.CharacterAt(10, 0) == '&';
  // Only what the keys type without Shift counts. One letter is enough, so a layout that mixes
  // scripts can still be Latin.
  layout.IsLatin = std::ranges::any_of(
      characterPlaces, [&](const CharacterPlace& place) { return IsLatinLetter(layout.CharacterAt(place.scan, 0)); });
  return layout;
}

// After LoadLayouts there is at least one layout, and currentLayout is a valid index. Code that
// indexes the list with it relies on both, so change the two together.
std::vector<Layout> layouts;
int currentLayout = 0;
bool layoutsAreOld = true;

// Layout and variant. The list has "  fr   French" for the one, "  oss   fr: French (alt.)" for the other.
std::pair<std::string, std::string> NamesOfTitle(const std::string& title) {
  // Each line is split into its first word and the rest. For "French (alt.)" the rest "fr: French
  // (alt.)" ends with ": French (alt.)", which gives "fr" from before the colon and "oss" from the
  // first word. The first line that fits wins.
  std::ifstream list("/usr/share/X11/xkb/rules/evdev.lst");
  for (std::string name, rest; list >> name >> std::ws && std::getline(list, rest);) {
    if (rest == title) return {name, ""};
    if (rest.ends_with(": " + title)) return {rest.substr(0, rest.find(':')), name};
  }
  // Also the result when the list can't be opened. "us" has no row in the table of languages, so
  // HandleOf then keeps to its default.
  return {"us", ""};
}

// Taken from the key map itself: names that the desktop gives besides it may be those of another one, as in a Wayland
// session's X server.
void ReadLayouts() {
  // Cleared before the work, so that a LoadLayouts reached from within it would not start another
  // reading.
  layoutsAreOld = false;
  const std::shared_ptr<xkb_keymap> map = GetDesktopKeyMap();
  // Without one nothing is typed by itself; what the desktop reports as typed still arrives.
  std::vector<Layout> found(std::max(1u, map ? xkb_keymap_num_layouts(map.get()) : 0));
  // Without a map the loop still runs once and makes one empty layout, which keeps
  // layouts[currentLayout] valid.
  for (xkb_layout_index_t i = 0; i < found.size(); ++i) found[i] = ReadLayout(map, i);
  // Equal titles in the same order mean the same layouts: their names are taken over without
  // searching the list file again, and the current one stays current.
  const bool sameTitles = std::ranges::equal(layouts, found, {}, &Layout::Title, &Layout::Title);
  for (size_t i = 0; i < found.size(); ++i) {
    std::tie(found[i].Name, found[i].Variant) =
        sameTitles ? std::pair(layouts[i].Name, layouts[i].Variant) : NamesOfTitle(found[i].Title);
  }
  // The old index could now lie past the end or mean another layout.
  if (!sameTitles) currentLayout = 0;
  layouts = std::move(found);
  FollowKeyboard();
}

// NoteNewKeyMap only sets the mark, and the reading waits for the next use here. Several changes
// in a row so cost one reading.
void LoadLayouts() {
  Application();
  if (layoutsAreOld) ReadLayouts();
}

// HandleOf puts the index into the upper half: 0x0001040C means the second layout. A handle from
// an earlier, longer list falls back to the first. The reference holds only until ReadLayouts
// replaces the list.
const Layout& LayoutOf(HKL handle) {
  LoadLayouts();
  size_t index = handle >> 16;
  return layouts[index < layouts.size() ? index : 0];
}

// What the keyboard leaves open is as in the user's session: the language, if its letters are Latin, and the country.
HKL HandleOf(size_t index) {
  constexpr UINT latinPages[] = {1250, 1252, 1254, 1257, 1258};
  const LCID user = GetUserDefaultLCID();
  // 0x0409 is American English. With the Greek code page 1253, which is not among these, a "us"
  // keyboard gets 0x0409 instead of the user's Greek.
  LCID language = std::ranges::count(latinPages, GetACP()) ? user : 0x0409;
  // No break here: a row with a variant must be able to replace the earlier one of the whole
  // layout.
  for (const auto& row : languages)
    if (layouts[index].Name == row.name && layouts[index].Variant.starts_with(row.variant)) language = row.language;
  // The same language in another country gives way to the user's own. A "de" keyboard has 0x0407;
  // for an Austrian user, 0x0C07, it becomes 0x0C07, and as the second layout its handle is
  // 0x00010C07.
  if (PRIMARYLANGID(language) == PRIMARYLANGID(user)) language = user;
  return static_cast<HKL>(index) << 16 | language;
}

// Commands are called by Latin letters. A layout without any leaves them where another one of the keyboard has them, or
// else the keyboard of the user's country.
const Layout& LatinLayoutFor(const Layout& layout) {
  if (layout.IsLatin) return layout;
  const auto latin = std::ranges::find_if(layouts, &Layout::IsLatin);
  if (latin != layouts.end()) return *latin;
  // Read at the first need and kept while the program runs, whatever NoteNewKeyMap marks later. If
  // the country has no map, this layout types nothing, and KeyOfCharacterPlace goes by its column
  // for other keyboards.
  static const Layout usual = ReadLayout(GetKeyMapOfCountry(), 0);
  return usual;
}

// A letter names its key: place 24 types "a" on a French keyboard and is 'A', while on an American
// one it types "q" and is 'Q'. Under a Russian layout the letter comes from the Latin layout
// chosen for it. Place 58 types "," in French, no letter, so the column gives VK_OEM_COMMA.
int KeyOfCharacterPlace(const Layout& own, const CharacterPlace& place) {
  const Layout& layout = LatinLayoutFor(own);
  WCHAR plain = layout.CharacterAt(place.scan, 0);
  if (IsLatinLetter(plain)) return plain - 'a' + 'A';
  return layout.IsFrench ? place.french : place.other;
}

constexpr struct {
  int qtKey;
  // The first is the accent standing alone, as ToUnicodeEx returns it; the second is the mark that
  // JoinAccent sets behind a letter.
  WCHAR accent, combining;
} accents[] = {
    {Qt::Key_Dead_Grave, '`', 0x300},   {Qt::Key_Dead_Acute, 0xB4, 0x301},     {Qt::Key_Dead_Circumflex, '^', 0x302},
    {Qt::Key_Dead_Tilde, '~', 0x303},   {Qt::Key_Dead_Diaeresis, 0xA8, 0x308}, {Qt::Key_Dead_Abovering, 0xB0, 0x30A},
    {Qt::Key_Dead_Caron, 0x2C7, 0x30C}, {Qt::Key_Dead_Cedilla, 0xB8, 0x327},   {Qt::Key_Dead_Doubleacute, 0x2DD, 0x30B},
    {Qt::Key_Dead_Breve, 0x2D8, 0x306}, {Qt::Key_Dead_Ogonek, 0x2DB, 0x328},   {Qt::Key_Dead_Abovedot, 0x2D9, 0x307},
    {Qt::Key_Dead_Macron, 0xAF, 0x304}};

// Keys that the desktop reports without their place (a remote screen, an on-screen keyboard).
constexpr struct {
  int qtKey, key;
} keysByMeaning[] = {
    {Qt::Key_Escape, VK_ESCAPE},     {Qt::Key_Tab, VK_TAB},          {Qt::Key_Backtab, VK_TAB},
    {Qt::Key_Backspace, VK_BACK},    {Qt::Key_Return, VK_RETURN},    {Qt::Key_Enter, VK_RETURN},
    {Qt::Key_Insert, VK_INSERT},     {Qt::Key_Delete, VK_DELETE},    {Qt::Key_Pause, VK_PAUSE},
    {Qt::Key_Print, VK_SNAPSHOT},    {Qt::Key_Clear, VK_CLEAR},      {Qt::Key_Home, VK_HOME},
    {Qt::Key_End, VK_END},           {Qt::Key_Left, VK_LEFT},        {Qt::Key_Up, VK_UP},
    {Qt::Key_Right, VK_RIGHT},       {Qt::Key_Down, VK_DOWN},        {Qt::Key_PageUp, VK_PRIOR},
    {Qt::Key_PageDown, VK_NEXT},     {Qt::Key_Shift, VK_SHIFT},      {Qt::Key_Control, VK_CONTROL},
    {Qt::Key_Alt, VK_MENU},          {Qt::Key_CapsLock, VK_CAPITAL}, {Qt::Key_NumLock, VK_NUMLOCK},
    {Qt::Key_ScrollLock, VK_SCROLL}, {Qt::Key_Menu, VK_APPS},        {Qt::Key_Help, VK_HELP},
};

}  // namespace

// The place decides first, so that a key keeps its virtual key whatever Shift or AltGr make it
// type. The Qt key is asked only for scan codes that no table has, and VK_PACKET is left for what
// nothing fits.
int VirtualKeyFor(int scanCode, int qtKey, bool onKeypad) {
  LoadLayouts();
  for (const Place& place : fixedPlaces)
    if (place.scan == scanCode) return place.key;
  for (const PadPlace& place : padPlaces)
    if (place.scan == scanCode) {
      // Place 79 reported as Key_7 is VK_NUMPAD7, and as Key_Home it is VK_HOME. The decimal key
      // may type a point or a comma, depending on the layout; both mean VK_DECIMAL.
      bool digits = (qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9) || qtKey == Qt::Key_Period || qtKey == Qt::Key_Comma;
      return digits ? place.digit : place.move;
    }
  for (const CharacterPlace& place : characterPlaces)
    if (place.scan == scanCode) return KeyOfCharacterPlace(layouts[currentLayout], place);
  if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F24) return VK_F1 + qtKey - Qt::Key_F1;
  for (const auto& row : keysByMeaning)
    if (row.qtKey == qtKey) return row.key;
  // Must come before the next test, which would take a 7 of the pad for the 7 of the upper row.
  if (onKeypad && qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9) return VK_NUMPAD0 + qtKey - Qt::Key_0;
  // For these, Qt's number, the character and the virtual key are the same.
  if ((qtKey >= '0' && qtKey <= '9') || (qtKey >= 'A' && qtKey <= 'Z') || qtKey == ' ') return qtKey;
  if (qtKey > 0 && qtKey < 0x10000) {
    // Below 0x10000 Qt's numbers are characters, so the layout can be searched for them. The low
    // byte is the key without its modifiers; -1 has to be caught first, or its low byte 0xFF would
    // pass for a key.
    int16_t scan = VkKeyScanExW(static_cast<WCHAR>(qtKey), GetKeyboardLayout());
    if (scan != -1) return LOBYTE(scan);
  }
  return VK_PACKET;
}

// The way back from VirtualKeyFor, with 0 when no place has the key. As fixedPlaces is searched
// first, VK_HOME gives 110 and not 79 on the pad; the pad's own rows answer for its digits,
// VK_DECIMAL and VK_CLEAR.
int ScanCodeFor(int virtualKey) {
  LoadLayouts();
  for (const Place& place : fixedPlaces)
    if (place.key == virtualKey) return place.scan;
  for (const CharacterPlace& place : characterPlaces)
    if (KeyOfCharacterPlace(layouts[currentLayout], place) == virtualKey) return place.scan;
  for (const PadPlace& place : padPlaces)
    if (place.digit == virtualKey || place.move == virtualKey) return place.scan;
  return 0;
}

// 0 for a dead key without a row, which ToUnicodeEx takes as no accent.
WCHAR AccentOfDeadKey(int qtKey) {
  for (const auto& row : accents)
    if (row.qtKey == qtKey) return row.accent;
  return 0;
}

// "^" and "e" become "ê". "^" and "x" have no joined form and come out as "^x", so nothing typed
// is lost. A space after the accent gives the accent alone, and a text of several units simply
// follows it.
std::u16string JoinAccent(WCHAR accent, std::u16string_view next) {
  if (next == u" ") return std::u16string(1, accent);
  for (const auto& row : accents)
    if (row.accent == accent && next.size() == 1) {
      // Unicode wants the combining mark behind its letter. Normalizing makes one character of the
      // two where there is one, and the length shows whether it did.
      QString joined = (QString(QChar(next[0])) + QChar(row.combining)).normalized(QString::NormalizationForm_C);
      if (joined.size() == 1) return joined.toStdU16String();
    }
  return std::u16string(1, accent) + std::u16string(next);
}

void NoteNewKeyMap() { layoutsAreOld = true; }

// True only when the current layout really changed. A group outside the list is ignored, which
// keeps currentLayout valid.
bool NoteKeyboardGroup(int group) {
  LoadLayouts();
  if (group == currentLayout || group < 0 || group >= static_cast<int>(layouts.size())) return false;
  currentLayout = group;
  return true;
}

// Finds the current layout from what a key has just typed. With French current and Russian second,
// a Cyrillic letter from place 24 is not on the French key, so the second layout becomes current.
void NoteKeySymbol(int scanCode, uint32_t symbol) {
  const auto gives = [&](const Layout& layout) {
    return std::ranges::any_of(std::array{0, 1, 2, 3},
                               [&](int level) { return layout.SymbolAt(scanCode, level) == symbol; });
  };
  LoadLayouts();
  // The current layout is kept whenever it could have given the symbol, since several layouts may
  // share it. Places outside characterPlaces, such as the digits, are not used for this.
  if (!std::ranges::count(characterPlaces, scanCode, &CharacterPlace::scan) || gives(layouts[currentLayout])) return;
  if (std::ranges::none_of(layouts, gives)) ReadLayouts();  // some desktops load one layout at a time
  // If no layout gives the symbol even now, the search ends at layouts.size(), which
  // NoteKeyboardGroup refuses.
  NoteKeyboardGroup(static_cast<int>(std::ranges::find_if(layouts, gives) - layouts.begin()));
}

// A press turns 0 into 0x81 and its release leaves 1; the next press gives 0x80 and its release 0.
void NoteKey(BYTE state[256], int key, bool down) {
  key &= 0xFF;
  // A held key repeats its press. Only a press that finds the key up may switch, or Caps Lock
  // would flicker while held.
  if (down && !(state[key] & 0x80)) state[key] ^= 1;  // each press switches a lock key
  state[key] = down ? state[key] | 0x80 : state[key] & ~0x80;
}

// A key that is down gives a negative number, because 0x8000 is the sign bit; the lowest bit tells
// whether a lock key is on. It answers from KeysOfMessage, not from KeysNow.
int16_t GetKeyState(int key) {
  BYTE state = KeysOfMessage[key & 0xFF];
  return static_cast<int16_t>((state & 0x80 ? 0x8000 : 0) | (state & 1));
}

void GetKeyboardState(BYTE state[256]) { std::memcpy(state, KeysOfMessage, 256); }

HKL GetKeyboardLayout() {
  LoadLayouts();
  return HandleOf(currentLayout);
}

// "fr" alone, or "fr (oss)" with a variant.
std::string GetKeyboardLayoutName(HKL handle) {
  const Layout& layout = LayoutOf(handle);
  return layout.Variant.empty() ? layout.Name : layout.Name + " (" + layout.Variant + ")";
}

// Unlike LoadLayouts this reads in any case. The list is replaced, so a handle from before may now
// stand for another layout at the same index.
std::vector<HKL> GetKeyboardLayoutList() {
  Application();
  ReadLayouts();  // the user may have installed another meanwhile
  std::vector<HKL> list;
  for (size_t i = 0; i < layouts.size(); ++i) list.push_back(HandleOf(i));
  return list;
}

// The low byte is the key, the high byte the modifiers: 1 for Shift, 6 for AltGr, which is Control
// (2) and Alt (4) together. On a French keyboard "1" needs Shift at place 10 and gives 0x0131; "@"
// needs AltGr at place 19 and gives 0x0630. -1 means that no key types it.
int16_t VkKeyScanExW(WCHAR character, HKL handle) {
  const Layout& layout = LayoutOf(handle);
  if (character == ' ') return VK_SPACE;
  // The lowest level comes first, so a character found on several keys gets the one with the
  // fewest modifiers.
  for (int level = 0; level < 4; ++level) {
    int modifiers = (level & 1 ? 1 : 0) | (level & 2 ? 6 : 0);
    // Places 10 to 18 are '1' to '9', and 19 is '0'. They are searched apart because
    // characterPlaces lacks them.
    for (int scan = 10; scan < 20; ++scan)
      if (layout.CharacterAt(scan, level) == character)
        return static_cast<int16_t>((scan == 19 ? '0' : '1' + scan - 10) | modifiers << 8);
    for (const CharacterPlace& place : characterPlaces)
      if (layout.CharacterAt(place.scan, level) == character)
        return static_cast<int16_t>(KeyOfCharacterPlace(layout, place) | modifiers << 8);
  }
  return -1;
}

// Looks for the key and level that type the character in one layout and returns what the other
// types there: the Russian letter at place 24 becomes "q" on an American keyboard. If the other
// has nothing there, the search goes on, and in the end the character itself comes back.
static WCHAR CharacterOnSameKey(WCHAR character, const Layout& source, const Layout& target) {
  constexpr int firstScan = 10, lastScan = 94;  // the keys that type characters lie between
  for (int level = 0; level < 4; ++level)
    for (int scan = firstScan; scan <= lastScan; ++scan)
      if (source.CharacterAt(scan, level) == character)
        if (const WCHAR typed = target.CharacterAt(scan, level)) return typed;
  return character;
}

WCHAR CharacterOnSameKey(WCHAR character, HKL from, HKL to) {
  return CharacterOnSameKey(character, LayoutOf(from), LayoutOf(to));
}

WCHAR LatinLetterFor(WCHAR character) {
  LoadLayouts();
  const Layout& layout = layouts[currentLayout];
  const WCHAR latin = CharacterOnSameKey(character, layout, LatinLayoutFor(layout));
  // The bit 0x20 turns a capital into its small letter for the test, so "Q" passes as well.
  // Anything else, such as a comma, is dropped in favour of the character that came in.
  return IsLatinLetter(latin | 0x20) ? latin : character;
}

// Returns 1 for a character, 0 for none and -1 for a dead key, whose accent is then in the buffer.
// Keys that type the same in every layout are answered first; for the others the place is found,
// then the level, then the symbol. The buffer gets one unit at most.
int ToUnicodeEx(UINT key, const BYTE state[256], WCHAR* buffer, int size, HKL handle) {
  if (size < 1) return 0;
  bool shift = state[VK_SHIFT] & 0x80, control = state[VK_CONTROL] & 0x80, alt = state[VK_MENU] & 0x80;
  switch (key) {
    case VK_SPACE:
      buffer[0] = ' ';
      return 1;
    case VK_RETURN:
      buffer[0] = control ? '\n' : '\r';
      return 1;
    case VK_BACK:
      buffer[0] = control ? 0x7F : '\b';
      return 1;
    case VK_TAB:
      buffer[0] = '\t';
      return control ? 0 : 1;
    case VK_ESCAPE:
      buffer[0] = 0x1B;
      return 1;
    case VK_MULTIPLY:
      buffer[0] = '*';
      return 1;
    case VK_ADD:
      buffer[0] = '+';
      return 1;
    case VK_SUBTRACT:
      buffer[0] = '-';
      return 1;
    case VK_DIVIDE:
      buffer[0] = '/';
      return 1;
    case VK_DECIMAL:
      buffer[0] = '.';
      return 1;
  }
  if (key >= static_cast<UINT>(VK_NUMPAD0) && key <= static_cast<UINT>(VK_NUMPAD9)) {
    buffer[0] = static_cast<WCHAR>('0' + key - VK_NUMPAD0);
    return 1;
  }
  const Layout& layout = LayoutOf(handle);
  int scan = 0;
  if (key >= '0' && key <= '9') scan = key == '0' ? 19 : static_cast<int>(10 + key - '1');
  // The same mapping as in VirtualKeyFor and VkKeyScanExW, searched backwards; the first place
  // that fits is kept.
  for (const CharacterPlace& place : characterPlaces)
    if (!scan && KeyOfCharacterPlace(layout, place) == static_cast<int>(key)) scan = place.scan;
  if (!scan) return 0;
  // Control with a letter gives the control characters 1 to 26, so 'C' gives 3. Control together
  // with Alt is AltGr and must go on to the levels below.
  if (control && !alt) {
    if (key < 'A' || key > 'Z') return 0;
    buffer[0] = static_cast<WCHAR>(key - 'A' + 1);
    return 1;
  }
  int level = (control && alt ? 2 : 0) | (shift ? 1 : 0);
  // Caps Lock reverses Shift, so both together type a small letter. It acts on letter keys only;
  // digits and signs stay as they are.
  if ((state[VK_CAPITAL] & 1) && key >= 'A' && key <= 'Z') level ^= 1;
  // The symbol is read before the character, because a dead key shows itself only by its symbol.
  uint32_t symbol = layout.SymbolAt(scan, level);
  // Dead keys have symbols 0xFE50 and on; Qt numbers them alike, from Key_Dead_Grave.
  if (symbol >= 0xFE50 && symbol < 0xFE90)
    if (WCHAR accent = AccentOfDeadKey(Qt::Key_Dead_Grave + static_cast<int>(symbol - 0xFE50))) {
      // -1 lets the caller hold the accent back until the next text, for JoinAccent to put the two
      // together.
      buffer[0] = accent;
      return -1;
    }
  buffer[0] = layout.CharacterAt(scan, level);
  return buffer[0] ? 1 : 0;
}

// Other keys are called by what they type, in capitals. A dead key is named by its accent, as its
// -1 passes the test below. A key that types nothing, or a control character like Return, gets an
// empty name.
std::u16string GetKeyNameTextW(UINT key, HKL handle) {
  static constexpr struct {
    int key;
    const char16_t* name;
  } names[] = {{VK_SHIFT, u"Maj"},          {VK_CONTROL, u"Ctrl"},        {VK_MENU, u"Alt"},
               {VK_CAPITAL, u"Verr.Maj"},   {VK_SNAPSHOT, u"Impr.écran"}, {VK_NUMLOCK, u"Verr.num"},
               {VK_SCROLL, u"Arrêt défil"}, {VK_APPS, u"Menu"},           {VK_LWIN, u"Super"},
               {VK_RWIN, u"Super"}};
  for (const auto& row : names)
    if (row.key == static_cast<int>(key)) return row.name;
  // No key down and no lock on, so the name comes from the lowest level.
  BYTE plain[256] = {};
  WCHAR character = 0;
  if (!ToUnicodeEx(key, plain, &character, 1, handle) || character < ' ') return {};
  return QString(QChar(character)).toUpper().toStdU16String();
}
