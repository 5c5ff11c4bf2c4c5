// The documents that new ones are copies of. They lie in a folder of the user's; the usual ones are also packed into
// the program, so that a missing file never prevents a new document. A template is named within that folder, or by a
// full path; an empty name means the usual one.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class TDoc;
class TDocFiles;

std::u16string GetTemplatesFolder();  // ends with "/"; not necessarily there
bool CreateTemplatesFolder();         // false, after telling the user, when it can't be made
bool IsInTemplatesFolder(std::u16string_view path);
void TellWhereTemplatesLie();
void EnsureTemplateFiles();  // writes the built-in ones that are missing

std::u16string GetDefaultTemplateName(int format);
bool TemplateExists(std::u16string_view name);           // as a file, or built in
std::vector<std::u16string> ListTemplateFiles();         // names, with the built-in ones; sorted
std::vector<std::u16string> ListTemplatesAndOpenDocs();  // full paths: what styles can be copied from
bool ChooseTemplateFile(std::u16string& name,            // false when the user gave up
                        std::string_view title = "Choisir un modèle de document");

// Fills a document just made with the content of a template; with what is on the screen when that is open. When it
// can't be read, the user is told, and the usual one takes its place.
bool LoadTemplate(TDocFiles& doc, std::u16string_view name);

// For "Par défaut" in the dialogs: asks, with the message in front, and lets apply change the template of new
// documents. One that is open is left for the user to save. False when nothing was changed.
bool ChangeDefaultTemplate(std::string_view message, const std::function<void(TDoc&)>& apply);
bool EditDefaultTemplate(const std::function<void(TDoc&)>& apply);  // the same, unasked
