// Builds a form from a description in readable text: a resource of type "forms", named after the form's class. The
// program ships none: all its dialogs are arranged in code (ui/framework/dialogs/DialogLayout.h), and so are new ones.
//
//   # Anything after a number sign is a comment.
//   TZoomForm                          the form: its class
//     Caption = "Zoom"                 its properties: "text", numbers, true or false, names
//     OnShow = FormShow                an event: a method that the form's class publishes
//     OkBtn: TButton                   a component: name and class; deeper lines belong to it
//       Caption = "Première ligne\nDeuxième"
//       Anchors = akRight, akBottom    a set, or any other list
//       Font.Size = 10                 a property of an object that belongs to the component
//     SizeBox: TComboBox
//       Items =                        a long list: one value a line, deeper
//         "Petit"
//         "Grand"
//     TBevel                           a component without a name
//     CancelBtn:                       a component that the description of an ancestor has already made
//       Left = 200
//
// A form class says by FIELD and HANDLER (Published.h) which of its fields and methods the description refers to.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "foundation/core/Classes.h"

// Makes the classes known that descriptions may create, with their ancestors.
void RegisterFormClasses(std::initializer_list<const TClassInfo*> classes);
const TClassInfo* FindRegisteredClass(std::string_view name);

// Names that stand for a number in any numeric property: colours, cursors.
void RegisterFormConstants(std::initializer_list<std::pair<std::string_view, int64_t>> constants);

// Reads the descriptions of form's class and of its ancestors below stopClass into form, the oldest first, then calls
// EndLoading on every component. False when there is no description at all; a mistake in one raises Exception with file
// and line.
bool LoadFormFromResources(TComponent& form, const TClassInfo& stopClass);

// The same from one text; source is its name in messages.
void ReadForm(TComponent& form, std::string_view text, std::string_view source);
