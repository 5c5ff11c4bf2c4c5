// Feeds damaged files to the readers of outside data, for as long as you like:
//   cmake --build build/sanitize --target fuzz && build/sanitize/fuzz READER SECONDS FILE...
// Each round takes one of the files, damages it and reads it. A crash or a report of the sanitizers is a fault, and so
// is a round of more than a minute; the input that did it is left in fuzz-input.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <map>
#include <random>
#include <string>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/addresses/AddressBooks.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/StartStop.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/Settings.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/sounds/SoundScheme.h"
#include "foundation/sounds/Wave.h"
#include "foundation/streams/CompoundFile.h"
#include "foundation/streams/Streams.h"
#include "foundation/streams/XML.h"
#include "foundation/streams/Zip.h"
#include "platform/Dictionaries.h"
#include "platform/Files.h"
#include "platform/System.h"
#include "proofing/Completion.h"
#include "proofing/Hyphenation.h"
#include "proofing/Proofing.h"
#include "proofing/SavedSearches.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/Spellchecker.h"
#include "shell/documents/DocProject.h"
#include "shell/updates/UpdateDescription.h"
#include "tests/helpers/Packages.h"

namespace {

// Seeded differently for each run, so a fault can't be repeated from its round number; the saved
// input is what reproduces it.
std::mt19937 chance(std::random_device{}());
// Answers 0 to limit - 1, and 0 for a limit of 0, so callers may pass the size of an empty string.
size_t Below(size_t limit) { return limit == 0 ? 0 : chance() % limit; }

// Makes one to eight changes in place. The other text is a second sample from which pieces are
// taken, and it may be empty.
void Damage(std::string& bytes, const std::string& other) {
  for (size_t count = 1 + Below(8); count > 0; --count) {
    // The place may be the very end, which erase, insert, resize and replace accept. The nested
    // choice favours short lengths, with 199 as the longest.
    const size_t place = Below(bytes.size() + 1), length = Below(1 + Below(200));
    switch (Below(9)) {
      case 0:
        bytes.erase(place, length);
        break;
      case 1:
        bytes.insert(place, other.substr(Below(other.size()), length));
        break;
      case 2:
        bytes.insert(place, bytes.substr(Below(bytes.size()), length));
        break;
      case 3:
        bytes.resize(place);
        break;
      case 4:
        bytes.insert(place, Below(3000), bytes.empty() ? 'x' : bytes[Below(bytes.size())]);
        break;
      case 5:
      case 6:  // numbers and hexadecimal data stay what they are, with other values
        // One character becomes a run of one to ten equal ones. If the 4 of "fs24" is hit, it may
        // become "fs2777", a number of another size and length.
        bytes.replace(place, 1, 1 + Below(2) * Below(10), "0123456789F-"[Below(12)]);
        break;
      default:
        // Here the end is no valid place, as a byte is changed and none is added. An empty text
        // stops here too.
        if (place >= bytes.size()) break;
        // About a third each: the byte becomes 0xFF, gets one bit flipped, or takes a random
        // value. The shift is done before the exclusive or.
        bytes[place] = static_cast<char>(Below(3) == 0   ? 0xFF
                                         : Below(2) == 0 ? bytes[place] ^ 1 << Below(8)
                                                         : Below(256));
    }
  }
}

// Elements move to where they don't belong, and values become extreme.
void DamageXML(std::string& text, const std::string& other) {
  static const char* const values[] = {"0", "-1", "1", "2147483647", "-2147483648", "64", "99999cm", "-5%", ""};
  // Finds the next tag from a random point on; without one it answers the size, which still is a
  // valid place to insert.
  const auto tag = [](const std::string& in) { return std::min(in.find('<', Below(in.size())), in.size()); };
  for (size_t count = 1 + Below(12); count > 0; --count) {
    // The source may be the text itself, so the element is copied out before anything is inserted.
    const std::string& source = Below(2) == 0 ? other : text;
    const size_t from = tag(source), quote = text.find("=\"", Below(text.size()));
    // The name keeps its opening bracket: "<w:p" for a paragraph with attributes. For the end tag
    // the bracket is cut off again, which gives "</w:p>".
    const std::string name = source.substr(from, source.find_first_of(" />", from + 1) - from);
    const size_t end = name.empty() ? std::string::npos : source.find("</" + name.substr(1) + ">", from);
    if (Below(3) == 0 && quote != std::string::npos) {
      // Replaces what stands between the quotes. If the closing quote is gone, the length becomes
      // huge and the rest of the text is replaced.
      text.replace(quote + 2, text.find('"', quote + 2) - quote - 2, values[Below(std::size(values))]);
    } else {
      // Up to the end of the first matching end tag: "</w:p>" has 6 characters, the 4 of "<w:p"
      // and 2 more. An element that holds another of its own name is cut short there. Without an
      // end tag only the tag itself is taken.
      const size_t length = end != std::string::npos ? end + name.size() + 2 - from : source.find('>', from) + 1 - from;
      const std::string element = source.substr(from, length);
      // Inserted in front of another tag, so that the tags around it stay readable.
      text.insert(tag(text), element);
    }
  }
}

// Mostly inside the parts, where no checksum notices it.
void DamagePackage(std::string& bytes, const std::string& other) {
  TEntries entries = Unzipped(bytes), others = Unzipped(other);
  // One time in ten the container itself is damaged. Otherwise the parts are packed anew at the
  // end, with checksums that fit the damaged contents.
  if (Below(10) == 0) return Damage(bytes, other);
  for (auto& [name, part] : entries) {
    // The main part is damaged in every such round, the others one time in four.
    if (Below(name.ends_with("document.xml") || name == "content.xml" ? 1 : 4) != 0) continue;
    // Parts that aren't XML, and a quarter of those that are, get damage to their bytes. A part
    // that the other package lacks is looked up as an empty string.
    if (Below(4) == 0 || !part.starts_with('<'))
      Damage(part, others[name]);
    else
      DamageXML(part, others[name]);
  }
  bytes = Zipped(entries);
}

void ReadPackage(const std::string& bytes, int format) {
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  // Refusing a damaged file is a correct answer, here and in the other readers.
  if (!doc.LoadBytes(bytes, format)) return;
  doc.PaginateAll();
  // A document that was accepted must be written as a DOCX that can be read again, also if it came
  // from ODT. If not, the program aborts and so leaves its input behind.
  if (!TDoc().LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX)) std::abort();
}

void ReadDocument(const std::string& bytes, int format) {
  TDoc doc;
  if (doc.LoadBytes(bytes, format)) doc.PaginateAll();
}

// Most damage to the container leaves nothing to read. So it is also done to the streams of the last whole file, and
// what was read is written again.
void ReadDamagedDoc(const std::string& bytes) {
  // Lasts from round to round, so there is something to damage even when the current file is
  // beyond reading. Before the first whole file it is empty. The keys are views of literals, which
  // live as long as the program.
  static std::map<std::u16string_view, std::string> whole;
  ReadDocument(bytes, dfDOC);
  const TCompoundFile container(bytes);
  if (HasFormat(bytes, dfDOC)) {
    for (const char16_t* name : {u"WordDocument", u"0Table", u"1Table", u"Data"}) whole[name] = container.Read(name);
  }
  // Works on a copy, so that damage doesn't add up over the rounds.
  auto damaged = whole;
  std::vector<TCompoundStream> streams;
  for (auto& [name, stream] : damaged) {
    // Up to 39 bytes for each stream. An empty one is left out, as it has no byte to change.
    for (size_t count = stream.empty() ? 0 : Below(40); count > 0; --count) {
      size_t place = Below(stream.size());
      for (int tries = 0; tries < 5 && stream[place] == 0; ++tries) place = Below(stream.size());  // most is padding
      // Hits the byte found or the one after it, but not beyond the last. Half of the values other
      // than 0xFF are below 24, so small numbers come up often.
      stream[std::min(place + Below(2), stream.size() - 1)] =
          static_cast<char>(Below(4) == 0 ? 0xFF : Below(Below(2) ? 24 : 256));
    }
    streams.push_back({name, stream});
  }
  const std::string file = WriteCompoundFile(streams);
  // Replaces the input saved by main, because from here on it is this file that may bring the
  // reader down. The stream is a temporary, so the file is closed before the reading starts.
  std::ofstream("fuzz-input") << file;
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  if (!doc.LoadBytes(file, dfDOC)) return;
  doc.PaginateAll();
  ReadDocument(doc.WriteBytes(dfDOC), dfDOC);
}

constexpr int32_t French = 1036;

std::u16string InFile(const std::u16string& path, std::string_view bytes) {
  // The temporary stream is gone at the end of this statement, so the file is complete before a
  // reader opens the path.
  TFileStream(path, CreateNewFile).Write(bytes.data(), std::ssize(bytes));
  return path;
}

// The text is enciphered after it was damaged, and half of the files are damaged again.
void ReadEncrypted(const std::string& bytes) {
  TDoc source, doc;
  // Both have the same password, so the reading gets past it to the damaged contents.
  source.Password = doc.Password = EncryptString("fuzz");
  if (!source.LoadBytes(bytes)) return;
  std::string file = source.WriteBytes(dfCOD);
  if (Below(2) == 0) Damage(file, bytes);
  doc.LoadFile(InFile(GetTempFolder() + u"fuzz.cod", file));
}

// The user's dictionary, and the words that he has typed.
void ReadWordLists(const std::string& bytes) {
  // The files have to lie under these names before the objects below are made, since those look
  // them up by language.
  InFile(GetAppFolder(SpellingFolder) + u"Fuzz (fr).tlx", bytes);
  InFile(GetAppFolder(SpellingFolder) + u"Mots dactylographiés (fr).txt", bytes);
  TUserWords own(French);
  TSpellchecker checker(French, u"", own);
  TTypedWords typed(French);
  for (const std::u16string& word : own.Dictionaries().at(0).Words.List()) {
    checker.CheckWord(word);
    // Without its first letter a word is probably unknown, which gives Suggest some work. An empty
    // word would throw here, so the list must hold none.
    checker.Suggest(word.substr(1));
    typed.Complete(word.substr(0, 3), 0);
  }
}

// The two files of a dictionary are given as one, with a form feed between them. Answers the path of the second.
std::u16string InTwoFiles(const char16_t* first, const char16_t* second, const std::string& bytes) {
  // For "ab\fcd" the cut is 2: the first file gets "ab" and the second "cd". Without a form feed
  // everything goes to the first, and the second is empty.
  const size_t cut = std::min(bytes.find('\f'), bytes.size());
  InFile(GetTempFolder() + first, bytes.substr(0, cut));
  return InFile(GetTempFolder() + second, bytes.substr(std::min(cut + 1, bytes.size())));
}

void ReadSpellingDictionary(const std::string& bytes) {
  const auto dictionary = TSpellingDictionary::Open(InTwoFiles(u"fuzz.aff", u"fuzz.dic", bytes));
  // A wrong plural, so a dictionary that still works has to look for suggestions.
  if (dictionary && !dictionary->Knows(u"chevals")) dictionary->Suggest(u"chevals");
  if (dictionary) dictionary->Stems(u"chevaux"), dictionary->Readings(u"chevaux");
}

void ReadSynonyms(const std::string& bytes) {
  const auto synonyms = TSynonymFile::Open(InTwoFiles(u"fuzz.idx", u"fuzz.dat", bytes));
  if (synonyms) synonyms->LookUp(u"beau"), synonyms->LookUp(u"cheval");
}

void ReadSettings(const std::string& bytes) {
  // The damaged settings must be in place before InitSettings. The calls in between make the parts
  // that depend on them read their share, and the last two undo the start in reverse order, so the
  // next round begins afresh.
  InFile(GetSettingsFilePath(), bytes);
  InitSettings();
  GetOptionsHolder().Load({1920, 1080});
  StartProofing();
  GetAutocorrectManager().GetLangOptions(French).FindReplacement(u"(c)");
  GetHyphManager().GetBreakPositions(French, u"dictionnaire");
  GetSavedSearches();
  GetBatches();
  StopProofing();
  DoneSettings();
}

// Each reader gets the damaged bytes and may refuse them. Exceptions that are a proper answer are
// caught in the reader itself; main catches none, so any other ends the program as a fault.
const std::map<std::string, std::function<void(const std::string&)>> Readers = {
    {"rtf", [](const std::string& bytes) { ReadDocument(bytes, dfRTF); }},
    {"cod", ReadEncrypted},
    {"doc", ReadDamagedDoc},
    {"text", [](const std::string& bytes) { ReadDocument(bytes, dfTXT); }},
    {"html",
     [](const std::string& bytes) {
       TDoc doc;
       doc.StateFlags.set(sfEndWithParMark);
       // Gives the document a paragraph to paste into.
       doc.LoadBytes("{\\rtf1\\par}");
       // The header says where the HTML begins: "StartHTML:", the two digits and the line end are
       // 14 characters, so it points just behind itself.
       Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + bytes});
       doc.PaginateAll();
     }},
    {"wri", [](const std::string& bytes) { ReadDocument(bytes, dfWRI); }},
    {"docx", [](const std::string& bytes) { ReadPackage(bytes, dfDOCX); }},
    {"odt", [](const std::string& bytes) { ReadPackage(bytes, dfODT); }},
    {"xml",
     [](const std::string& bytes) {
       for (const TXMLReading& reading : {TXMLReading{}, TXMLReading{.TextNodes = true, .OdfText = true}}) {
         // What was read is written as text and read again, once plainly and once with the options
         // for ODF text.
         const std::string text = ParseXML(bytes, reading).ToText("");
         ParseXML(text);
       }
     }},
    {"zip",
     [](const std::string& bytes) {
       const TUnpackedZip zip(InFile(GetTempFolder() + u"fuzz.zip", bytes));
       std::string content;
       for (const std::u16string& name : zip.Names()) zip.Read(name, content);
     }},
    {"inflate",
     [](const std::string& bytes) {
       // This one has to cope with damaged data without an exception, while DecompressBuf may
       // throw.
       DecompressToMemoryStream(bytes.data(), static_cast<int64_t>(bytes.size()));
       try {
         DecompressBuf(bytes);
       } catch (const std::exception&) {
         // as it should
       }
     }},
    {"wave", [](const std::string& bytes) { DecodeWave(bytes); }},
    {"sounds",
     [](const std::string& bytes) {
       TSoundScheme scheme(InFile(GetTempFolder() + u"fuzz.asn", bytes));
       for (int event = 0; event <= esTargetReached; event++) scheme.GetEventData(event);
     }},
    {"update", [](const std::string& bytes) { ReadUpdateDescription(bytes); }},
    {"settings", ReadSettings},
    {"project", [](const std::string& bytes) { ListProjectEntries(bytes, u"/media/key/texts/", u"/media/key"); }},
    {"words", ReadWordLists},
    {"spelling", ReadSpellingDictionary},
    {"synonyms", ReadSynonyms},
    {"hyphens",
     [](const std::string& bytes) {
       const auto patterns = THyphenPatterns::Open(InFile(GetTempFolder() + u"fuzz.dic", bytes));
       if (patterns) patterns->FindBreaks(u"l'électricité");
     }},
    {"addresses",
     [](const std::string& bytes) {
       const TAddresses addresses = LoadAddressBook(InFile(GetTempFolder() + u"fuzz.txt", bytes));
       for (const std::u16string& address : addresses) CleanAddress(address);
     }},
    {"csv",
     [](const std::string& bytes) {
       const std::vector<TCsvRecord> records = ParseCsv(bytes);
       // The first record serves as the names of the fields; it is touched only inside the loop,
       // so an empty table does no harm. The pattern has an empty field and one that isn't closed.
       for (const TCsvRecord& record : records)
         FillAddressPattern(u"<Nom> <Prénom>\r\n<>\r\n<Ville", records[0], record);
     }},
    {"pictures",
     [](const std::string& bytes) {
       TCustomMemoryStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
       try {
         const std::unique_ptr<TGraphic> picture = LoadPicture(stream);
         // Drawing makes use of the decoded picture, so a wrong size or missing pixels can show up
         // here.
         TBitmap(200, 200).GetCanvas().StretchDraw({0, 0, 200, 200}, picture.get());
       } catch (const EAbort&) {
         // as it should
       }
     }},
};

}  // namespace

int main(int count, char** words) {
  // The user's own settings and word lists have no part in it.
  const std::string home = NativePath(GetTempFolder());
  // Has to come before the first question for the path of the settings.
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"}) setenv(name, home.c_str(), 1);
  CreateFolderPath(ExtractFilePath(GetSettingsFilePath()));
  StartGraphics();
  InitGuiManagers();
  // Needs a reader, a time and at least one file. This check also keeps the list of files from
  // being empty, which the choice in each round relies on.
  const auto reader = count > 3 ? Readers.find(words[1]) : Readers.end();
  if (reader == Readers.end()) {
    std::fputs("fuzz READER SECONDS FILE...; the readers:", stderr);
    for (const auto& [name, read] : Readers) std::fprintf(stderr, " %s", name.c_str());
    std::fputs("\n", stderr);
    return 2;
  }
  std::vector<std::string> files;
  for (int i = 3; i < count; ++i) files.push_back(LoadFileBytes(PathFromNative(words[i])));
  // Seconds become milliseconds: 10 gives 10000. A word that is no number counts as 0 and leads to
  // no rounds.
  const uint64_t end = GetTickCount64() + std::strtoull(words[2], nullptr, 10) * 1000;
  int rounds = 0;
  for (; GetTickCount64() < end; ++rounds) {
    // A copy, so that the samples stay whole for the next rounds.
    std::string bytes = files[Below(files.size())];
    (reader->first == "docx" || reader->first == "odt" ? DamagePackage : Damage)(bytes, files[Below(files.size())]);
    // Written and closed before the reader starts, as nothing can be saved after a crash.
    if (std::FILE* file = std::fopen("fuzz-input", "wb")) {
      std::fwrite(bytes.data(), 1, bytes.size(), file);
      std::fclose(file);
    }
    // Starts the minute anew in each round. If it runs out, the signal ends the program and the
    // input stays on the disk.
    alarm(60);
    reader->second(bytes);
  }
  // Only reached if no round failed, so the last input is of no interest.
  std::remove("fuzz-input");
  DeleteTempFiles();
  std::printf("%d rounds without a fault\n", rounds);
}
