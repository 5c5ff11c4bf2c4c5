/*
 * Saves the selected pictures under numbered names: the user names the first, and the others go on
 * from its number. NextName builds names from the counter and the stored start and digit count;
 * GoOnFrom sets all three from the chosen name, so it has to run before the series continues.
 * AskPictureFile is the dialog alone and also serves picture inserts.
 */
#include "shell/documents/SavingPictures.h"

#include <algorithm>

#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/dialogs/files/ExFileDialogs.h"

namespace {

// The settings keep the start of the names, followed by the places of number and extension.
constexpr std::string_view Places = "%s%s";
int counter = 0;

// With the start "Photo", three digits and the counter at 7, the result is "Photo008". A number
// longer than the digit count is written in full.
std::u16string NextName() {
  std::string start = LastChoices.SavePicTmplt;
  start = start.ends_with(Places) ? start.substr(0, start.size() - Places.size()) : "Image";
  // After INT32_MAX the remainder is 0 and counting restarts at 1, without overflow.
  counter = counter % INT32_MAX + 1;
  const std::string number = std::to_string(counter);
  const size_t digits = std::max<size_t>(LastChoices.PicNumberDigits, number.size());
  return Utf8ToWide(start + std::string(digits - number.size(), '0') + number);
}

// "Photo007.jpg" gives the start "Photo", number 7 and three digits. A name without number starts
// a series whose next number is 2, but for a single picture it is taken as that picture's own, and
// "Image" is proposed next.
void GoOnFrom(std::u16string_view fileName, bool alone) {
  std::u16string start = ChangeFileExt(ExtractFileName(fileName), u"");
  const size_t letters = start.find_last_not_of(u"0123456789") + 1;
  if (const int number = StrToIntDefW(start.substr(letters), -1); number >= 0) {
    counter = number;
    LastChoices.PicNumberDigits = static_cast<uint8_t>(start.size() - letters);
    start.resize(letters);
  } else if (alone || start.empty()) {
    start = u"Image";
  } else {
    counter = 1;
  }
  LastChoices.SavePicTmplt = WideToUtf8(start) + std::string(Places);
}

}  // namespace

// The name comes in without extension and goes out as the full path chosen. After a cancel, name
// and type are unchanged.
bool AskPictureFile(std::string_view title, std::u16string& name, TPictureFileType& type, TFolderSlot slot) {
  TExSaveDialog dialog;
  dialog.Title = title;
  dialog.Filter = SavePictureFilter;
  dialog.PictureMode = true;
  dialog.FilterIndex = type + 1;
  dialog.FileName = name + std::u16string(PictureFileExtensions[type]);
  dialog.FolderSlot = slot;
  if (!dialog.Execute()) return false;
  name = dialog.FileName;
  // An extension that the user has typed says more than the list of types.
  const std::u16string extension = LowerCaseW(ExtractFileExt(name));
  // An unknown extension, or none, leaves the choice to the filter, which counts from 1.
  const auto typed = std::ranges::find(PictureFileExtensions, extension == u".jpeg" ? u".jpg" : extension);
  type = TPictureFileType(typed != std::end(PictureFileExtensions) ? typed - PictureFileExtensions
                                                                   : dialog.FilterIndex - 1);
  return true;
}

void SaveImages(TDoc& doc) {
  TList<TShape*> pictures;
  CollectSelectedObjects(doc, &pictures, nullptr, okPictures);
  std::u16string name = NextName();
  // The stored filter also counts from 1; clamping keeps a bad setting within the known types.
  auto type = TPictureFileType(std::clamp<int>(LastChoices.SavePicFilter, 1, PictureFileTypeCount) - 1);
  if (pictures.IsEmpty() || !AskPictureFile("Enregistrer l'image sous", name, type, PictureFolderSlot)) return;
  LastChoices.SavePicFilter = static_cast<uint8_t>(type + 1);
  GoOnFrom(name, pictures.Count() == 1);
  const std::u16string folder = ExtractFilePath(name);
  const TProgressScope progress(pictures.Count(), u"Enregistrement des images...");
  for (int i = 0; i < pictures.Count(); i++) {
    while (i > 0 && GetFileInfo(name).Exists) name = folder + NextName() + std::u16string(PictureFileExtensions[type]);
    // The first failure ends the series; pictures already written stay.
    if (!SavePicture(*pictures[i], name, type)) return;
    ReportProgress(i + 1);
  }
}
