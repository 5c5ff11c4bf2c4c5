// A document and its files: opening, saving, and what a document remembers of the file it came from. Every document
// that the program reads comes in through Load: those of the user, templates, previews, recovery copies, and the
// fragments that are pasted.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "editing/DocEditing.h"
#include "formats/CopiedCells.h"
#include "foundation/core/Flags.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

class TDocFiles;
struct TLoadContext;

// The formats that a document can have are those of TDocFormat (DocFormats.h); where none is given it is the first one,
// RTF. When it is opened, also:
extern const int AnyFormat;            // found by the content
constexpr int ClipboardHtml = 0xF000;  // only from memory

enum TTextCodec : int32_t {
  tcUtf8,
  tcUtf8WithBom,
  tcUtf16,
  tcUtf16BigEndian,
  tcWindows1250,  // up to 1257: the code page is 1246 + codec
  tcWindows1252 = 6,
  tcWindows1257 = 11,
  // Texts of DOS, of the old Macintosh and of Russian Unix are read and written back so, and no other text is.
  UsualCodecCount,
  tcDos850 = UsualCodecCount,
  tcDos437,
  tcMacRoman,
  tcDos866,
  tcKoi8R,
  TextCodecCount
};
enum TLineBreakStyle : uint8_t { lbCrLf, lbCr, lbLf, lbLfCr };

enum TOpenFlag : int {
  ofNone = 0,
  ofReadOnly = 1,
  ofTemplate = 2,        // the user's language becomes the document's
  ofForPaste = 4,        // a file in use is copied without asking
  ofPreparedItem = 8,    // a clip or a rule to insert: the last paragraph mark goes
  ofKeepLanguages = 16,  // styles keep theirs
};
using TOpenFlags = TFlags<TOpenFlag>;
constexpr TOpenFlags operator|(TOpenFlag a, TOpenFlag b) { return TOpenFlags(a) | b; }

struct TDocOpeningOptions {
  std::u16string FileName;  // the file to open; with a memory block the name used in messages
  std::string_view Memory;  // must live as long as Load runs
  bool FromMemory = false;  // Memory is read, in the format that is named, without any question
  int Format = AnyFormat;   // out: the one found; -1 when the file was refused
  TOpenFlags Flags;
  std::u16string Source;            // of a copied text: the address that its links are relative to
  TDocModel* InsertInto = nullptr;  // the document that the text will go into: its bookmarks' names are taken
  int ParCount = 0;                 // out: how many paragraphs of the main text are to be inserted
  bool AskedForPictures = false;    // out: whether the user was asked for those that the text only names
  std::string Refusal;              // out: why the file can't be read; empty when it can, or the user gave up
  std::vector<std::string> Losses;  // out: what the file held, and the document doesn't; a few words each

  static TDocOpeningOptions FromBytes(std::string_view bytes, int format = TDocFormat{}) {
    return {.Memory = bytes, .FromMemory = true, .Format = format};
  }
};

enum TSaveFlag : int {
  soNone = 0,
  soCopy = 1,               // not the document's own file: neither the caret nor the writing target goes into it
  soInsert = 2,             // a text for the clip library, whose last paragraph mark will be dropped
  soNoParAfterTable = 4,    // no paragraph follows a row that the range cuts short
  soOpenLastRow = 8,        // and that row gets no end
  soFieldsAsText = 0x10,    // without fields, bookmarks, notes and floating shapes
  soSelectedShapes = 0x20,  // these, in the place of any text
  soNoDocInfo = 0x40,       // without properties, settings and the page setup
  soWholePars = 0x100,      // the last paragraph has an end, though its own isn't in the range
};
using TSaveFlags = TFlags<TSaveFlag>;
constexpr TSaveFlags operator|(TSaveFlag a, TSaveFlag b) { return TSaveFlags(a) | b; }

struct TDocSavingOptions {
  TDocFormat Format{};
  bool ToMemory = true;  // for the clipboard and the like; else the bytes of a file
  TSaveFlags Flags;
  std::optional<TCompoundFragment> Range;  // none: the main text
  const TList<TShape*>* Beside = nullptr;  // the floating pictures that come with the ranges; null: all
  TTextCodec Codec = tcUtf8;               // of plain text, like the next one
  TLineBreakStyle LineBreaks = lbCrLf;
  std::u16string_view FileName;  // of the file that the bytes are for; empty when there is none
};

// What opening and saving ask of the user and the network. The shell installs its own; until then every question is
// answered as if nobody were there.
struct TFileQuestions {
  virtual ~TFileQuestions() = default;
  // The password of an encrypted document; false when the user gave up.
  virtual bool AskPassword(std::u16string_view fileName, std::string& password) { return false; }
  // Loads the template that gives a document without formats of its own those of the user; false for none.
  virtual bool LoadDefaultTemplate(TDocFiles& into, int format) { return false; }
  // Which encoding a text has: proposes one and takes the answer. False when the user gave up.
  virtual bool AskTextCodec(std::u16string_view fileName, std::string_view bytes, TTextCodec& codec) { return true; }
  // Whether the pictures that a document names, but does not hold, are to be fetched from these addresses and files.
  virtual bool AskLoadLinkedPictures(const std::vector<std::u16string>& places, bool ofCopiedPage) { return false; }
  // Loads a web address into a file; false on failure.
  virtual bool Download(std::u16string_view address, std::u16string_view fileName) { return false; }
};
TFileQuestions& FileQuestions();
void SetFileQuestions(TFileQuestions* questions);  // null for the silent one

// Passwords that need not be typed again, enciphered (Encryption.h).
struct TKnownPasswords {
  std::u16string PreviewedFile;  // shown in the file dialog: opening it next doesn't ask
  std::string Previewed;
  std::string ForAll;  // the user wants this one to be tried on every document
};
extern TKnownPasswords KnownPasswords;

// How many words, characters ... the user wants to write.
struct TWritingTarget {
  int32_t Value = 0, Relation = 0, Kind = 0;
  bool operator==(const TWritingTarget&) const = default;
};

class TDocFiles : public TDocEditing {
 public:
  // --- Opening (files/Load.cpp). Call it once, on a document just made. False when it was refused or given up; the
  // user knows why, and the document is of no use.
  bool Load(TDocOpeningOptions& options);
  bool LoadFile(std::u16string_view fileName, int format = AnyFormat);
  // A fragment: of the clipboard, a preview, the settings.
  bool LoadBytes(std::string_view bytes, int format = TDocFormat{});

  // --- Writing (files/Save.cpp). It changes nothing in the document.
  std::string WriteDocument(const TDocSavingOptions& options);
  std::string WriteBytes(TDocFormat format) { return WriteDocument({.Format = format}); }
  // As RTF, to be pasted; none: the selected shapes.
  std::string WriteRanges(const TCompoundFragment& ranges, TSaveFlags flags = {},
                          const TList<TShape*>* beside = nullptr);
  TDocSavingOptions FileOptions(TDocFormat format) const;  // for all of it in a file, in the document's encoding

  // --- Saving. Each raises EAbort when the user gave up after a failure; the old file is as it was then, and the
  // document still modified.
  void SaveFile(std::u16string_view fileName, TDocFormat format);  // and it is the document's file from now on
  // Copies answer what the file holds now.
  std::string SaveCopy(std::u16string_view fileName, TDocFormat format) {
    return SaveCopyToFile(fileName, FileOptions(format));
  }
  std::string SaveCopyToFile(std::u16string_view fileName, TDocSavingOptions options);
  void WriteSelectionToFile(std::u16string_view fileName, TDocSavingOptions options);
  void MoveFile(std::u16string_view fileName);  // of a document that is not modified
  // When something changed since the last one. A failure raises EAbort without a word to the user.
  void WriteRecoveryCopy();
  void DeleteRecoveryCopy();

  // --- Pictures (pictures/PictureFiles.cpp, CompressPictures.cpp)
  // A shape with the picture of a file, whatever its kind, for the caller to put into the text. Null when it is none:
  // the user was told, unless quiet.
  TShape* CreatePictureShape(std::u16string_view fileName, bool quiet = false);

  // The pictures of the selection, or of the whole document, get at most 2 << level colours; level 0: black and white.
  void CompressPictures(int level);

  // --- Its file. While a document is open, its file is held, so that no other program changes it.
  std::unique_ptr<TFileStream> File;  // null for a new document, a copy, and one on a removable drive
  TFileInfo FileStamp;                // the file as it was when it was last read or written
  int64_t MemorySize = 0;             // of the bytes that it was loaded from, while it has no file
  bool FileChosen = false;            // the user has saved it there himself
  std::unique_ptr<TFileStream> RecoveryFile;
  std::u16string RecoveryFileName;
  std::string Password;  // enciphered (Encryption.h)
  // Something in the file was not understood and will be missing when it is saved. That file is backed up for good
  // before anything is written over it, also when the document has got another one meanwhile.
  bool LostContent = false;
  // What its plain text lacks, as the user knows, while sfFormatWarningGiven is set.
  std::vector<std::string> AgreedLosses;
  std::u16string FormerOriginal;  // the file of which that was true before "save as", or before a recovery
  bool HoldsLostContent(std::u16string_view fileName) const;
  TDateTime LastBackupTime = Now();  // see files/Backups.h

  // --- What only files say
  TTextCodec TextCodec = tcUtf8;
  TLineBreakStyle LineBreaks = lbCrLf;
  bool FinalLineBreak = false;  // a plain text ended with one, and keeps it
  TWritingTarget WritingTarget;
  // What other programs left in a DOCX about it, such as the style of its citations.
  struct TFileProperty {
    std::u16string Name, Text;
    std::string Type;  // the element that holds the text
  };
  std::vector<TFileProperty> FileProperties;
  int32_t TableSelection = ccNone;   // of a copied fragment: what was selected in its table
  bool HoldsLastSection = false;     // of a copied fragment: its last section was written whole
  bool HoldsShapeSelection = false;  // of a copied fragment: shapes were selected, no text

 private:
  TStyleList LoadTemplateStyles() override;
  void BindToFile(const std::u16string& fileName, std::unique_ptr<TFileStream> file);
};

// Gives a shape the picture that a file's bytes hold, and its natural size. PNG and JPEG stay as they are, metafiles
// become enhanced ones, others PNG. False when it can't be read.
// Photos that the user brings in stand as the camera was held. A document has stated the size of one as it lies in the
// file, and turns it itself where it wants to.
enum TPhotoStand : uint8_t { psUpright, psAsStored };
bool SetPicture(TShape& shape, std::string_view bytes, TPhotoStand stand = psUpright);
