// Copies of documents for the case that the program dies. TBackgroundWork says when they are written, and the next
// start offers those that no running program holds (shell/Startup.cpp).
#pragma once

#include <string>
#include <string_view>
#include <vector>

class TDocFiles;

// Where they lie: in the folder for them, and, when that can't be written, in private ones among the temporary files.
std::vector<std::u16string> ListRecoveryFolders();

// Creates an empty file that the next run will find. Its name tells whose copy it is: an encrypted one tells it in no
// other way.
std::u16string MakeRecoveryCopy(std::u16string_view document);
void DeleteRecoveryFile(std::u16string_view path);                // with the private folder that was made for it
std::u16string DocumentOfRecoveryCopy(std::u16string_view path);  // the name without its folder

// The same as TDocFiles::WriteRecoveryCopy, but only the text is gathered at once, and a thread writes it. The copy
// before stays until the new one is whole. There is one at a time.
void BeginRecoveryCopy(TDocFiles& doc);
bool IsWritingRecoveryCopy();
struct TRecoveryCopyEnd {
  TDocFiles* Doc = nullptr;  // whose copy it was; null when there was none
  bool Written = false;      // else it has to be tried again
};
TRecoveryCopyEnd EndRecoveryCopy();  // waits for it
// In a copy of the process, which has no such thread: it isn't waited for. As it may still be at work in the other one,
// the document's next copy gets a file of its own.
void LeaveRecoveryCopy();
// After a failure: the document's next copy goes to the temporary files. An earlier one stays for the next start.
void MoveRecoveryCopy(TDocFiles& doc);
