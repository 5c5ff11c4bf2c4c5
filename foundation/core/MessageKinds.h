// The words in which any room asks for a message box: its kind, its buttons, and the answers.
#pragma once

enum TMessageKind : int { bkWarning, bkError, bkInformation, bkConfirmation, bkPlain };

// A set of buttons.
enum TMessageButtons : int {
  bbYes = 1,
  bbNo = 2,
  bbOk = 4,
  bbCancel = 8,
  bbAbort = 16,
  bbRetry = 32,
  bbIgnore = 64,
  bbAll = 128,
  bbNoToAll = 256,
  bbYesToAll = 512,
  bbHelp = 1024
};
constexpr TMessageButtons operator|(TMessageButtons a, TMessageButtons b) { return TMessageButtons(int{a} | int{b}); }

// What a modal form was left with. 0 keeps it open.
using TModalResult = int;
enum : TModalResult { mrNone, mrOk, mrCancel, mrAbort, mrRetry, mrIgnore, mrYes, mrNo, mrAll, mrNoToAll, mrYesToAll };

enum TOptionalMessage : int;  // OptionalMessages.h
