// Projects of documents: a text file that lists documents, to be opened and closed together. The project that was
// opened last stays current, and is written again with the documents that are open when it ends.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/containers/List.h"

class TDoc;

bool IsProjectFile(std::u16string_view fileName);
std::u16string GetProjectFile();  // of the current project; empty for none

// What the text of a project names, for one that lies in that folder, on the drive that is mounted there.
struct TProjectEntry {
  std::u16string Path;
  bool Active = false;
  bool operator==(const TProjectEntry&) const = default;
};
std::vector<TProjectEntry> ListProjectEntries(std::string_view bytes, std::u16string_view folder,
                                              std::u16string_view drive);

// Closes the open documents, after asking about the modified ones, and opens the first hundred of the project. The
// flags are those of TDocDispatcher::OpenFile.
bool OpenProject(std::u16string_view fileName, int flags = 0);
// A list of these documents, and of others that aren't open. Without any document an old list stays as it is. False
// when the user gave up.
bool SaveProject(std::u16string_view fileName, const TList<TDoc*>& docs,
                 const std::vector<std::u16string>& others = {});
// Documents that the project lists and that could not be opened this time stay in it, and so do those that another
// program has added to its file meanwhile. True also without a project, and when the user goes on without saving it.
bool SaveCurrentProject();
bool CreateProject(std::u16string_view fileName);  // with a file that lists nothing yet; it becomes the current one
bool IsProjectSaved();                             // its file lists what is open
bool SaveCurrentProjectAs(std::u16string_view fileName);
void SetProjectFile(std::u16string_view fileName);
void DocumentDeleted(std::u16string_view fileName);  // the current project lists it no more
