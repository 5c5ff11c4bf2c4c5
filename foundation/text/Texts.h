// French texts of the interface that several rooms share, in tables indexed by a number of the code. What only one
// dialog or one function shows stands there; the texts of commands, documents' descriptions and dialogs have headers of
// their own beside this one. Markup: "^b" and "^d" begin and end bold, "\r" breaks a line, "&" marks the accelerator
// letter, "%s" and "%d" are replaced, "|" separates the description and the mask of a file filter. All is UTF-8.
#pragma once

inline constexpr const char* ProgramTitle = "Traitement de texte Veltrano";

// --- Message boxes

// One for each kind of message: warning, error, information, confirmation.
inline constexpr const char* MessageCaptions[] = {"Avertissement", "Erreur", "Information", "Confirmation"};

inline constexpr const char* ButtonCaptions[] = {"&Oui",        "&Non",        "OK",       "Annuler",
                                                 "A&bandonner", "&Réessayer",  "I&gnorer", "To&ut",
                                                 "Non à &tous", "Ou&i à tous", "&Aide"};

// The check boxes that switch off a question and a message.
inline constexpr const char* DontAskAgain = "Ne &plus poser la question";
inline constexpr const char* DontShowAgain = "Ne plus &afficher ce message à l'avenir";

// The names of 2 to 6 buttons in a sentence.
inline constexpr const char* ButtonLists[] = {
    "^b%s^d ou ^b%s^d",
    "^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
};

// --- Documents and their formats

// One for each text encoding.
inline constexpr const char* EncodingNames[] = {
    "UTF-8 (sans BOM)",
    "UTF-8 (avec BOM)",
    "Unicode",
    "Unicode (Big-Endian)",
    "Windows-1250 (Europe centrale)",
    "Windows-1251 (Cyrillique)",
    "Windows-1252 (Europe de l'Ouest)",
    "Windows-1253 (Grec)",
    "Windows-1254 (Turc)",
    "Windows-1255 (Hébreu)",
    "Windows-1256 (Arabe)",
    "Windows-1257 (Baltique)",
    "DOS 850 (Europe de l'Ouest)",
    "DOS 437 (États-Unis)",
    "Macintosh (Europe de l'Ouest)",
    "DOS 866 (Cyrillique)",
    "KOI8-R (Cyrillique)",
};
// The prompts of the choice, for reading and for writing.
inline constexpr const char* EncodingPrompts[] = {
    "Sélectionnez l'&encodage du texte :",
    "Sélectionnez l'&encodage du fichier à enregistrer :",
};

// --- Quotation marks

inline constexpr const char* QuoteStyles[] = {
    "“curvilignes”", "«français»",  "„allemands 1“", "»allemands 2«", "„polonais”",
    "”suédois 1”",   "»suédois 2»", "‘anglais’",     "‹suisses›",     "「japonais」",
};
