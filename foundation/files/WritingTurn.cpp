/*
 * Tries for about two seconds, in 100 pauses of 20 ms, to lock the user's folder until the
 * destructor closes it.
 */
#include "foundation/files/WritingTurn.h"

#include "foundation/files/Environment.h"
#include "platform/System.h"

TWritingTurn::TWritingTurn() : folder_(LockFolder(GetAppFolder(UserFolder))) {
  for (int i = 0; i < 100 && folder_ == InvalidFile && FolderExists(GetAppFolder(UserFolder)); i++) {
    Sleep(20);
    folder_ = LockFolder(GetAppFolder(UserFolder));
  }
}

TWritingTurn::~TWritingTurn() { CloseFile(folder_); }
