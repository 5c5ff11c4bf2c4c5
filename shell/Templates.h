// The documents that new ones are copies of. They lie in a folder of the user's; the usual ones are also packed into
// the program, so that a missing file never prevents a new document.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class TDoc;

std::u16string GetTemplatesFolder();  // ends with "/"; not necessarily there
bool IsInTemplatesFolder(std::u16string_view path);
std::u16string GetDefaultTemplateName(int format);  // within the folder
// Names of files in the folder, and of the built-in ones; sorted.
std::vector<std::u16string> ListTemplateFiles();
void WriteMissingTemplates();

// Fills a document just made with the content of a template, named within the folder or by a full path. When it can't
// be read, the user is told, and the usual one takes its place.
bool LoadTemplate(TDoc& doc, std::u16string_view name);
