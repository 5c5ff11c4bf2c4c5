// Reads RTF in one pass over its bytes, without a tree and without recursion. What a group changes is remembered when
// it changes, and put back at the closing brace; so braces alone cost nothing, however deep they go.
//
// A group that is more than a bracket (a font table, a note, a picture) has a frame: the innermost one says what
// becomes of the text, and closes what it opened. Each topic is one file: RtfReader.cpp scans, RtfFormats.cpp applies
// formatting words, RtfTables.cpp, RtfStories.cpp (notes, headers, text boxes), RtfFields.cpp, RtfPictures.cpp,
// RtfSheets.cpp (fonts, colours, styles, lists).
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/builder/LoadBuilder.h"
#include "formats/files/AfterLoad.h"
#include "formats/native/rtf/RtfWords.h"
#include "formats/pictures/DeviceBitmap.h"
#include "foundation/managers/Tabs.h"
#include "platform/Nls.h"

class TRtfReader {
 public:
  explicit TRtfReader(TLoadContext& context);
  void Read();

 private:
  struct TCodePage {
    unsigned Number;
    bool MultiByte;
    char16_t Units[256];
  };

  // What a group gives back at its end.
  struct TShading {
    int32_t Percent = 0;
    TDocColor Pattern = AutoColor, Background = AutoColor;
    TDocColor Color() const { return MixShading(Pattern, Background, Percent); }
  };
  struct TState {
    TCharFormat Char = DefaultCharFormat();
    TParFormat Par = DefaultParFormat();
    const TCodePage* CodePage = nullptr;
    bool SymbolFont = false;
    bool NamesFont = false;  // one that the file has
    bool Deleted = false;    // revised away: its text is not read
    bool Inserted = false;   // by a revision
    int UnicodeSkip = 1;     // characters that stand in for a Unicode one
    int CharStyle = -1;
    TShading ParShading, CharShading;
    TDropCap DropCap;
    int32_t FrameSide = paLeft, FrameWidth = 0;
  };
  struct TSavedState {
    int Depth;
    TState State;
  };

  enum TTextMode : uint8_t { tmBody, tmGather, tmIgnore, tmHex, tmFonts, tmColors };
  struct TFrame {
    TRtfWord Word;
    TTextMode Mode;
    bool InBody;  // what it holds belongs to the text of the document, even when its own letters don't
    int Depth;
    std::u16string Text;  // gathered
  };

  // --- Scanning (RtfReader.cpp)
  void Scan();
  void ScanBackslash();
  TRtfWord ScanWord();
  bool ScanLetters(char* letters, size_t& count);
  void ScanHex();
  void ScanNumber();
  void ReadBinary();
  void SkipFallback();
  void BeginGroup();
  void EndGroup();
  void SkipGroup();  // up to its end, whose opening brace was read
  void Touch();      // before any change of the state
  void RestoreState();
  TLoadBuilder& Build();  // with the format in force: for what counts a position
  TParFiller& Fill() { return Build().Filler; }
  void OnBytes(std::string_view bytes);
  bool EndsInLeadByte(std::string_view bytes) const;
  void FlushMultiByte();
  void AddText(std::u16string_view text);
  void AddSpecial(TSpecialChar code);
  const TCodePage& GetCodePage(unsigned number);
  const TCodePage& TextPage();
  bool HandleWord(TRtfWord word);
  int32_t Number(int32_t least, int32_t most) const;
  int32_t Number() const { return number_; }
  int32_t Measure() const { return Number(-31680, 31680); }  // twips
  bool Flag() const { return !hasNumber_ || number_ != 0; }

  // --- Frames
  bool BeginDestination(TRtfWord word);
  void EndDestination(TFrame& frame);
  TFrame& Push(TRtfWord word, TTextMode mode, bool inBody);
  TFrame& Push(TRtfWord word, TTextMode mode) { return Push(word, mode, Top().InBody); }
  TFrame& Top() { return frames_.back(); }
  bool IsIn(TRtfWord word) const;
  void Lose(TLostKind kind = lkOther) { context_.Lose(kind); }

  // --- Formatting words (RtfFormats.cpp)
  bool FormatWord(TRtfWord word);
  bool CharWord(TRtfWord word);
  bool ParWord(TRtfWord word);
  bool BorderWord(TRtfWord word);
  bool SectionWord(TRtfWord word);
  void StartSection(int32_t kind);
  bool NoteOptionWord(TRtfWord word);
  bool DocumentWord(TRtfWord word);
  void SetChar(TCharProp prop, int32_t value);
  void SetPar(TParProp prop, int32_t value);
  void SetFont(int32_t number);
  void SettleParFormat();  // tab stops and borders into the paragraph's format
  TTabTable& PendingTabs();
  TBorderSet& PendingBorders();
  TDocColor Color(int32_t index) const;
  static int32_t Language(int32_t number);

  // --- Paragraphs and tables (RtfTables.cpp)
  struct TRowState {
    TTableCell Cell;
    bool Joined = false;  // that cell, with the one to its left
    int32_t WidthType = 0, Width = 0;
    bool Measured = false;  // a cell's edge lies behind the one before
    bool Defined = false;   // since the last row
  };
  void DefineRow();
  bool TableWord(TRtfWord word);
  bool TextWord(TRtfWord word);
  void EndPar(bool mayBeDropCap = true);
  void PlaceCutBookmarks(bool inserted);
  const TParFormat& ParFormat();  // in force
  void EndCell();
  void EndRow();
  void ShareRowWidth();
  void FitRowIntoText();
  void EndSection();
  bool InTable() const { return state_.Par[ppInTable] == 1; }
  bool InRow() const { return InTable() || row_.Defined || builder_.CellsEnded() > 0; }

  // --- Stories beside the text (RtfStories.cpp)
  struct TStoryFrame {
    TRowState OuterRow;
    std::unique_ptr<TShape> OuterShape;
    const TField* Reference = nullptr;  // of a note
  };
  void BeginStory(TRtfWord word);
  void EndStory();
  bool BeginNote();
  bool BeginHeaderFooter(TRtfWord word);
  void ExtendReference(std::u16string_view text);
  void MarkNote(bool isMark);  // before something is added to a note
  bool InNote() const { return builder_.InNote(); }
  bool IsReferenceStyle(int style) const;
  int32_t NameCharStyle(int style) const;  // its cpCharStyle

  // --- Fields and index entries (RtfFields.cpp)
  void InsertField(std::u16string_view code, std::u16string_view result);
  void EndIndexEntry(const std::u16string& text);
  struct TControl {  // of a form
    enum { TextKind, BoxKind, ListKind };
    static constexpr int32_t AsByDefault = 25;
    int32_t Kind = TextKind, Chosen = AsByDefault, Default = 0;
    std::vector<std::u16string> Entries;
  };
  void ControlWord(TRtfWord word);
  void EndControl();

  // --- Pictures and shapes (RtfPictures.cpp)
  struct TPicture {
    std::string Data, JpegData;
    int Kind = -1;  // TPictureKind
    bool Windows = false;
    bool Bitmap = false;                  // the bytes of a DIB
    std::optional<TDeviceBitmap> Device;  // the bytes are its rows
    int32_t MappingMode = 8;
    int32_t Width = 0, Height = 0, GoalWidth = 0, GoalHeight = 0;
    int32_t ScaleX = 100, ScaleY = 100;
    RECT Cut{};                   // twips of the goal that are not seen
    int HighDigit = -1;           // of a byte that is half read
    std::unique_ptr<TShape> Own;  // of a picture in the text
    TShape* Shape = nullptr;
  };
  bool BeginPicture();
  void EndPicture();
  bool PictureWord(TRtfWord word);
  void ReadHex(std::string_view digits);
  bool BeginShape(TRtfWord word);
  void EndShape(TRtfWord word);
  bool ShapeWord(TRtfWord word);
  void SetShapeProp(const std::u16string& value);
  bool SetPlaceInGroup(std::string_view prop, int32_t value);

  // --- Fonts, colours, styles, lists (RtfSheets.cpp)
  struct TFontEntry {
    uint32_t Face = 0;
    int Charset = -1;
    unsigned CodePage = 0;  // where the charset says none
    int PitchFamily = 0;    // as the window system counts them
  };
  void EndFont();
  void EndColor();
  void BeginStyle();
  void EndStyle(std::u16string name);
  void EndStyles();
  void EndSheetGroup(TFrame& frame);
  bool SheetWord(TRtfWord word);
  bool StyleWord(TRtfWord word);
  static TCharFormat ReferenceFormat(TCharFormat format);
  bool ListWord(TRtfWord word);
  bool OldNumberingWord(TRtfWord word);
  bool BeginSheetGroup(TRtfWord word);
  void BeginLevelFormats();
  void EndListLevel();
  void EndListOverride();
  void TakeLabel(const TParFormat& item);
  void EndOldNumbering();
  void ResolveStyleLists();
  void EndDate(TRtfWord word);

  TLoadContext& context_;
  TDocFiles& doc_;
  const char* at_;
  const char* end_;
  int depth_ = 0;
  int32_t number_ = 0;
  bool hasNumber_ = false;
  bool skipFirstGroup_ = false;  // of two versions of a text, the one without Unicode
  bool skipField_ = false;       // the next one shows to others what stands in front of it as text

  TState state_;
  std::vector<TSavedState> saved_;
  std::vector<TFrame> frames_;
  TLoadBuilder builder_;
  TParFiller& filler_ = builder_.Filler;
  bool charStale_ = true;   // its format is not yet that of the state
  std::string multiByte_;   // bytes of a code page in which some characters have two
  std::u16string decoded_;  // scratch
  std::unordered_map<unsigned, std::unique_ptr<TCodePage>> codePages_;
  unsigned ansiPage_ = 1252;

  TTabTable tabs_;
  TBorderSet borders_;
  bool tabsPending_ = false, bordersPending_ = false;
  bool saysLevel_ = false;  // the paragraph, that of its list
  int parDepth_ = 0;        // of the group in which the paragraph of a document of LibreOffice began
  TTabStop nextTab_;
  bool skipNextTab_ = false;
  std::span<TBorder> chosen_;           // those that border words describe
  uint8_t bordersSet_ = 0;              // what they have said of it
  const char* behindSingle_ = nullptr;  // where the last word for a single border ended

  TSection* section_;
  int32_t binding_ = 0, documentBinding_ = 0;  // the part of the left margin that is room for it
  TPageSetup documentSetup_;
  int32_t referenceFrom_ = 0;              // unit where the text in the style of references begins
  const TField* openReference_ = nullptr;  // of the last note, while more of its text may follow
  bool markFollows_ = false;               // the number of a note, which takes its size from the text behind it
  int32_t sectionStart_ = sbNextPage;      // TBreakKind: how the section began
  int column_ = 0;
  bool hasHeaderOfHost_ = false;  // one follows that the section has from those before an annex
  bool showsNumber_ = false;      // the paragraph, by its label for programs that know no lists
  bool widowControl_ = false;
  int32_t defaultLanguage_;
  bool saidDefaultLanguage_ = false;
  // LibreOffice leaves these out where a style has them from its base, and a paragraph from its style.
  static constexpr TCharProp UnsaidChar[] = {cpSize, cpColor, cpKerning};
  static constexpr TParProp UnsaidPar[] = {ppWidowControl, ppNoHyphenation, ppShading};
  bool fromLibreOffice_ = false;

  TRowState row_;
  struct TRowDefinition {
    std::string_view Words;  // from behind \trowd to the edge of the last cell
    TLoadBuilder::TRow Row;
    TRowState State;
  } definition_;  // the last one: most rows of a table repeat it
  std::vector<TStoryFrame> stories_;

  std::u16string indexText_, indexRange_, indexSee_;
  bool indexBold_ = false, indexItalic_ = false, indexOther_ = false;
  std::u16string contentsSwitches_;  // of an entry marked for a table of contents

  struct TCutBookmark {
    std::u16string Name;
    bool Ended = false, Begun = false;
  };
  std::vector<TCutBookmark> cutBookmarks_;  // that begin in deleted text

  TControl control_;

  std::unique_ptr<TPicture> picture_;
  std::unique_ptr<TShape> shape_;  // or a group, that lends its members how it stands
  RECT placeInGroup_{}, groupUnits_{};
  bool inText_ = false;  // says the shape, or the group, in a field of its own
  struct TShapeGroup {
    std::unique_ptr<TShape> Shape;
    RECT Units;
  };
  std::vector<TShapeGroup> shapeGroups_;  // round the shape
  std::u16string shapeProp_;
  std::vector<std::shared_ptr<TShape>> listPictures_;

  std::unordered_map<int, TFontEntry> fonts_;
  TFontEntry font_;
  int fontNumber_ = 0, defaultFont_ = -1, firstFont_ = -1;
  std::vector<TDocColor> colors_;
  TDocColor color_ = AutoColor;

  struct TStyleEntry {
    int Number = -1, CharNumber = -1, BasedOn = 222, Next = -1, List = -1;
    uint32_t Key = 0;
    bool OwnSettings = false;
    std::optional<int32_t> Language;
    bool Dropped = false;
    int Link = -1;      // of a half of a paragraph's style, the other one
    TCharFormat Plain;  // before it said anything
  };
  TStyleEntry style_;
  TCharFormat ownChar_;
  TParFormat ownPar_;
  std::unordered_map<int, int> styles_;                // index by number
  std::unordered_map<int, const TStyle*> charStyles_;  // by number
  std::set<int> usersCharStyles_;                      // those with a name and a look of their own
  std::unordered_map<int, int32_t> styleLists_;        // by style index: the number of its list
  std::vector<std::unique_ptr<TAutoList>> listDefinitions_;
  std::unordered_map<int, TAutoList*> listsByNumber_;
  int level_ = 0;
  struct TOverride {
    int32_t ListId = 0, Number = -1;
    bool StartAt = false;
    std::array<TListLevel, TAutoList::LevelCount> Levels;
  };
  std::unique_ptr<TOverride> override_;
  std::unique_ptr<TListLevel> oldLevel_;
  int oldLevelIndex_ = -1;  // -1 outside of an outline
  std::u16string oldBefore_, oldAfter_;
  std::string_view label_;               // "1.\tab}", which an item of a list shows for such programs
  std::set<const TAutoList*> labelled_;  // of which the first item is known
  std::u16string oldNumber_;             // what the paragraph shows for programs that can't count: "1.\t"
  TCharFormat oldFormat_;                // of the number
  SYSTEMTIME date_;
};
