// What several edits say when they can't be done.
#pragma once

// Message texts for edits refused in notes, headers and footers; as inline constants they can be
// included in several source files without clashing definitions.
inline constexpr const char* NoteEndSelected =
    "Désolé, mais cette action n'est pas possible quand la sélection comprend la dernière marque de paragraphe d'une "
    "note de bas de page ou de fin.";
inline constexpr const char* NotInNotes =
    "Désolé, mais cette action n'est pas possible dans des notes de bas de page ou de fin.";
inline constexpr const char* NotInHeaders = "Cette opération n'est pas possible dans les en-têtes ou pieds de page.";
