// French texts of lists and labels that several dialogs share. Captions of a single dialog stand in its source file.
#pragma once

// --- Pictures and shapes

// How text flows round a picture.
inline constexpr const char* WrapNames[] = {
    "&Aligné sur\rle texte", "&Encadré",   "&Haut et bas", "&Derrière\rle texte",
    "De&vant\rle texte",     "&Rapproché", "Au &travers",
};
// What a position is measured from.
inline constexpr const char* HorizontalOrigins[] = {
    "Marge",
    "Page",
    "Colonne",
    "Caractère",
    "Marge de gauche",
    "Marge de droite",
    "Marge intérieure",
    "Marge extérieure",
};
// Runs parallel to HorizontalOrigins: index 2 is the column there and the paragraph here, 4 the
// left margin there and the top margin here. Places 0, 1, 6 and 7 have the same text in both.
inline constexpr const char* VerticalOrigins[] = {
    "Marge",
    "Page",
    "Paragraphe",
    "Ligne",
    "Marge supérieure",
    "Marge inférieure",
    "Marge intérieure",
    "Marge extérieure",
};
// One picture, and several.
inline constexpr const char* PictureFormatLabels[] = {
    "Format graphique",
    "Formats graphiques",
};
// One picture has a size of its own; for several the label announces their sum.
inline constexpr const char* PictureSizeLabels[] = {
    "Taille du fichier graphique",
    "Taille combinée des fichiers graphiques",
};
// The last entry is for pictures that are not all of one kind.
inline constexpr const char* PictureKinds[] = {
    "métafichier",
    "image en points",
    "formats différents",
};

// --- Pages and notes

// One-sided pages, and facing pages.
inline constexpr const char* LeftMarginLabels[] = {"&Gauche :", "&Intérieure :"};
inline constexpr const char* RightMarginLabels[] = {"&Droite :", "&Extérieure :"};
// Footnotes at 0, endnotes at 1, with P and F as access keys.
inline constexpr const char* NotePrompts[] = {
    "Quelle note de bas de &page :",
    "Quelle note de &fin :",
};
// No drop cap at 0, then the two places it can take.
inline constexpr const char* DropCapPlaces[] = {
    "&Aucune",
    "&Dans le texte",
    "Dans la &marge",
};

// --- Lists, tables of contents, index

// These words follow "liste".
inline constexpr const char* ListKinds[] = {
    "simple à puces",
    "simple numérotée",
    "hiérarchisée",
};
// Index 0 is for marking new entries, 1 for changing those that exist.
inline constexpr const char* IndexEntryTitles[] = {
    "Marquage des entrées d'index",
    "Modification des entrées d'index",
};

// --- Tables and borders

inline constexpr const char* BorderPresets[] = {
    "Sans bordures", "Contour", "Quadrillage", "Bordures horizontales", "Bordures verticales",
};
// Widths in points, in ascending order; the fractions are single characters, so "1 ½ pt" at index
// 4 means 1.5 points.
inline constexpr const char* BorderWidths[] = {
    "¼ pt", "½ pt", "¾ pt", "1 pt", "1 ½ pt", "2 ¼ pt", "3 pt", "4 ½ pt", "6 pt",
};

// --- Dates and pasted data

// Letter case of inserted dates.
inline constexpr const char* DateCases[] = {
    "Casse initiale", "Majuscule", "Minuscule", "Majuscule en début de phrase", "1ère lettre des mots en majuscule",
};
inline constexpr const char* PasteFormats[] = {
    "Texte sans mise en forme", "Texte mis en forme (RTF)", "Texte mis en forme (HTML)",
    "Image (métafichier)",      "Image (points)",           "Fichiers",
};

// --- Address books

inline constexpr const char* AddressBookTitles[] = {
    "Sélectionner le destinataire",
    "Sélectionner l'expéditeur",
    "Carnets d'adresses",
};
// Each text has one %s, for the name of the address book. A changed wording must keep exactly one,
// or the arguments no longer fit the text.
inline constexpr const char* AddressBookMenu[] = {
    "Modifier le carnet d'adresses \"%s\"",
    "Renommer le carnet d'adresses \"%s\"",
    "Supprimer le carnet d'adresses \"%s\"",
};
// A new address at 0, an existing one at 1.
inline constexpr const char* AddressTitles[] = {
    "Nouvelle adresse",
    "Modifier l'adresse",
};

// --- Searching

// Special characters in a search, each written as "^" and the letter.
struct TSearchCode {
  // The character behind the "^": 'p' stands for "^p".
  char Code;
  // Has an "&" before the access key, which StripAccelerators takes out where plain text is
  // wanted.
  const char* Name;
};
// Each Code occurs once, so a code leads to one entry. In {'^', ...} and {'&', ...} the first
// member is the code itself, giving "^^" and "^&"; the "&" that marks an access key occurs only in
// the names.
inline constexpr TSearchCode SearchCodes[] = {
    {'p', "Marque de &paragraphe"},
    {'l', "Saut de &ligne"},
    {'t', "&Tabulation"},
    {'n', "Saut de &colonne"},
    {'m', "Saut de pa&ge"},
    {'b', "Saut de &section"},
    {'g', "&Image"},
    {'f', "Appel de note de &bas de page"},
    {'e', "Appel de note de fi&n"},
    {'d', "C&hamp"},
    {'s', "Espace &insécable"},
    {'~', "Trait d'&union insécable"},
    {'-', "Trait d'union c&onditionnel"},
    {'+', "Tiret ca&dratin"},
    {'=', "Tiret d&emi-cadratin"},
    {'w', "N'importe &quel blanc"},
    {'?', "N'importe quel ca&ractère"},
    {'#', "N'importe quel chi&ffre"},
    {'$', "N'importe quelle lettre (&A-Z)"},
    {'u', "Lettre &majuscule"},
    {'v', "Lettre minuscule (&j)"},
    {'^', "Accent circonfle&xe (^)"},
    {'&', "Texte trou&vé"},
    {'c', "Contenu du Presse-papier&s"},
};

// --- Special characters that the symbol dialog offers by name

struct TNamedChar {
  // One UTF-16 unit, so a character beyond 0xFFFF doesn't fit.
  char16_t Code;
  const char* Name;
};
// Escapes keep apart characters that look alike or can't be seen, such as the four spaces and the
// optional hyphen U+00AD. The last entry is a control code, the one that CharToSpecialCode turns
// into 8 for a page break. Unlike the search codes, these names have no access keys.
inline constexpr TNamedChar NamedChars[] = {
    {u'\u2014', "Tiret cadratin (long)"},
    {u'\u2013', "Tiret demi-cadratin (court)"},
    {u'\u2011', "Trait d'union insécable"},
    {u'\u00AD', "Trait d'union conditionnel"},
    {u'\u2003', "Espace cadratin"},
    {u'\u2002', "Espace demi-cadratin"},
    {u'\u2005', "Espace 1/4 cadratin"},
    {u'\u00A0', "Espace insécable"},
    {u'\u00A9', "Copyright"},
    {u'\u00AE', "Marque déposée"},
    {u'\u2122', "Marque commerciale"},
    {u'\u00A7', "Section"},
    {u'\u00B6', "Paragraphe"},
    {u'\u2026', "Points de suspension"},
    {u'\u2018', "Guillemet simple ouvrant"},
    {u'\u2019', "Guillemet simple fermant (apostrophe)"},
    {u'\u201C', "Guillemet double ouvrant"},
    {u'\u201D', "Guillemet double fermant"},
    {u'\u00AB', "Guillemet français ouvrant"},
    {u'\u00BB', "Guillemet français fermant"},
    {u'\u201E', "Guillemet allemand ouvrant"},
    {u'\x0C', "Saut de page"},
};
