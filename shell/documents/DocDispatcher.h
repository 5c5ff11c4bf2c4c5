// The open documents. Whatever shows a document to the user ends here: the commands, the recent files, dropped files,
// links, the command line, the documents of the last session.
//
// A document belongs to its window (TOpenDocForm) and ends with it. Questions about unsaved changes are the window's
// (TForm::CloseQuery); nothing here asks them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/containers/List.h"
#include "foundation/core/DocFormats.h"
#include "ui/docwindow/DocForm.h"

enum TOpenDocFlag : int {
  odRecoveryCopy = 2,  // the file is a recovery copy: the document is shown as one to be saved elsewhere
  odNotRecent = 4,     // the file does not join the recent ones
  odReadOnly = 8,      // the user wants to leave the file as it is
  odAtStart = 16,      // nothing is asked, and recovered documents stay open beside those of a project
};

class TDocDispatcher {
 public:
  static constexpr int MaxDocuments = 100;

  TDocDispatcher();
  ~TDocDispatcher();

  TList<TDoc*> Docs;       // in the order of the document bar
  TDoc* Active = nullptr;  // the one in front
  TList<TDoc*> Selected;   // on that bar, in its order: none, or several
  void Select(TList<TDoc*> docs);
  // What the last session or the project names and could not be opened, as on a stick that isn't there. It stays in
  // their lists.
  std::vector<std::u16string> Missing;
  TDocForm& FormOf(const TDoc& doc) const;

  // Any file that the program opens: a document, a picture (in a new document), a project of documents. True when it is
  // open now, also when it was open before.
  bool OpenFile(std::u16string_view fileName, int flags = 0);
  void DropFiles(const std::vector<std::u16string>& fileNames);  // opens as many as there is room for
  bool OpenDocumentFile(std::u16string_view fileName, int format = AnyFormat, int flags = 0);
  // A copy of a template: of the one named, or of the usual one for the format.
  TDoc* NewDocument(int format = -1, std::u16string_view templateName = {});
  void Show(std::shared_ptr<TDoc> doc);  // one that outlives its window
  void Unregister(TDoc& doc);            // closes it, with its window
  void CloseAll();
  // Asks about each modified document, without closing any. False when the user wants to go on.
  bool MayCloseAll();

  TDoc* Find(std::u16string_view fileName) const;
  void Activate(TDoc& doc);
  bool CanOpenMore() const;  // false, after telling the user, when there are too many

  // --- Handing documents on (SendingDocuments.cpp), as they are on the screen. Failures are told to the user.
  bool ZipDocuments(const TList<TDoc*>& docs, std::u16string_view zipPath);
  void SendDocuments(const TList<TDoc*>& docs);  // as the attachments of a new e-mail

  // The titles of one window or all: the file's name, and what is special about the document.
  void UpdateCaptions(TDoc* doc = nullptr);
  std::string GetCaption(const TDoc& doc) const;
  void UpdateAll();  // every window: after a change of options that concern the view

 private:
  void Register(std::unique_ptr<TDocForm> form);
  bool OpenAgain(TDoc& open, int flags);
  bool Reload(TDoc& open, int flags);
  void CloseUntouchedStartDocument(const TDoc& opened);
  bool OpenPicture(std::u16string_view fileName);
  const TDoc* startDocument_ = nullptr;  // the empty one that the program began with
};

TDocDispatcher& DocDispatcher();
inline TDoc* ActiveDocument() { return DocDispatcher().Active; }

// Opens a new e-mail in the user's program for them, with copies of the files attached under the names given.
struct TAttachment {
  std::u16string File, Name;
};
void SendFilesByMail(const std::vector<TAttachment>& attachments);
void DeleteAttachments(int daysKept = 7);  // the copies made for e-mails, but those of the last days

// Starts another program; when that reports a failure, however late, the user reads this.
void RunOrTell(std::vector<std::u16string> command, std::string failure);
