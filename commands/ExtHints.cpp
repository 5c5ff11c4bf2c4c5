// The detailed hints of commands: what a command is for (resources/commands/Commands.txt), and what it would do now or
// why it can't.
#include <algorithm>
#include <sstream>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/text/ToolCommands.h"
#include "document/model/StateFlags.h"
#include "foundation/core/System.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Text.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

using TParagraphs = std::vector<std::string>;

// Looks the command up in a map that is built from the ExtHints resource on the first call and
// kept until the program ends. A number without a text gives an empty string, which
// GetCommandExtHint leaves out of the hint.
std::string GetPurpose(int id) {
  static const auto purposes = [] {
    std::unordered_map<int, std::string> result;
    // Kept outside the callback because a continuation line has no numbers of its own and goes to
    // those of the line before.
    std::vector<int> ids;
    ForEachLine("ExtHints", [&](const std::string& line) {
      const size_t blank = line.find(' ');
      // A line that begins with a blank continues the last one. "12,15 Bold" sets the numbers to
      // 12 and 15 and gives both "Bold"; a following line " text" then adds "text" to both, making
      // "Boldtext". Nothing is put between the pieces, so a space or a ^p must stand in the
      // resource.
      if (blank) {
        ids.clear();
        std::istringstream numbers(ReplaceCharA(line.substr(0, blank), ',', ' '));
        for (int number; numbers >> number;) ids.push_back(number);
      }
      // Appends instead of assigning, so a number named on several lines gathers their texts in
      // the order of the resource.
      for (const int number : ids) result[number] += line.substr(blank + 1);
    });
    return result;
  }();
  const auto purpose = purposes.find(id);
  if (purpose == purposes.end()) return {};
  // In the text for the font size each "%" stands for the decimal separator: "10%5" reads "10,5"
  // where that is a comma. It is replaced on each call and not in the map, so a separator changed
  // later shows in the next hint. It also means that this text can't contain a real percent sign.
  return id == cmSetSize ? ReplaceCharA(purpose->second, '%', static_cast<char>(DecimalSeparator)) : purpose->second;
}

// --- The clip notes save themselves

std::string ExplainClipNotes() {
  // Ends with the full stop of the sentence, since both answers below finish with it.
  const std::string option =
      "l'option \"Copies de secours toutes les NN minutes\" sous l'onglet \"Chargement/Enregistrement\" de la boîte de "
      "dialogue \"Outils | Options...\".";
  // Zero or less means no saving at intervals. A positive value is the number of minutes and goes
  // into the text as it is: 10 gives "toutes les 10 minute(s)".
  if (LoadSaveOptions.AutoSave <= 0) {
    return "Le pique-notes est enregistré automatiquement à la fermeture de Veltrano. Si vous voulez que Veltrano "
           "enregistre automatiquement le pique-notes à intervalles réguliers, activez " +
           option;
  }
  return "Le pique-notes est enregistré automatiquement toutes les " + std::to_string(LoadSaveOptions.AutoSave) +
         " minute(s) ainsi qu'à la fermeture de Veltrano. La fréquence de ces enregistrements dépend de la valeur de " +
         option;
}

// --- The format painter

constexpr const char* ChangesPainter =
    "Comme le mode \"pinceau à formats\" est actif, cette commande changera la mise en forme éventuellement appliquée "
    "par le pinceau à formats.";
// With the painter in hand this takes the place of the texts about mixed selections: a property
// without one value is then one that the painter doesn't carry and will leave alone.
constexpr const char* NotCarried =
    "Cette mise en forme ne fait pas partie des propriétés actuellement définies pour le pinceau à formats. Par "
    "conséquent, la mise en forme correspondante ne sera pas modifiée dans la sélection que vous opérerez avec le "
    "pinceau à formats.";

// The beginning is shared and ends with a blank, so each branch goes on in the middle of the
// sentence. What the painter would be loaded with depends on whether there is a selection.
std::string ExplainPainter(const TDoc& doc) {
  const std::string start =
      "Cliquez sur cette commande pour activer le mode Pinceau à formats et charger le pinceau à formats avec les "
      "caractéristiques de mise en forme ";
  if (!doc.HasSelection()) {
    return start +
           "trouvées au point d'insertion actuel.^p^pVous pouvez également activer le mode Pinceau à formats si vous "
           "sélectionnez un des éléments de mise en forme prédéfinis dans le menu associé à cette commande (flèche "
           "vers le bas).";
  }
  return start +
         "de la sélection courante. Si la sélection ne comprend que des paragraphes entiers, le pinceau à formats sera "
         "chargé avec les caractéristiques de mise en forme de police et de paragraphe desdits paragraphes. Autrement, "
         "seules les caractéristiques de mise en forme de police de la sélection seront chargées sur le pinceau à "
         "formats.^p^pAutre possibilité. Choisissez un des éléments de mise en forme prédéfinis dans le menu associé à "
         "cette commande (flèche pointe en bas). La mise en forme correspondante sera automatiquement appliquée à la "
         "sélection courante sans que soit activé le mode Pinceau à formats en tant que tel.";
}

// --- The highlighter and the font colour, which work alike

struct TColorTool {
  int Id;
  // Compared with GetMouseTool() to learn whether this tool's own mode is on.
  TMouseTool Tool;
  // The index into the painter's format; Unset there means that the painter carries no such
  // colour.
  TCharProp Prop;
  // Pieces of French sentences, so their grammar matters. Mode follows "Le" or "le" and must be
  // masculine; Color follows "la" or "une", so it must be feminine and start with a consonant.
  // Include brings its own article, and Exclude is a whole sentence.
  std::string Mode, Color, Include, Exclude;  // words of the explanations
};
// ExplainState looks here before it turns to the scope and mixed texts, so a command with an entry
// gets only the explanations of ExplainColorTool.
const TColorTool ColorTools[] = {
    {cmHighlighter, mtHighlighter, cpHighlight, "mode Surlignage", "couleur de surlignage", "du surlignage",
     "Pour exclure tout surlignage des propriétés actuelles du pinceau à formats, cliquez sur cette commande."},
    {cmFontColorTool, mtFontColor, cpColor, "mode Couleur de police", "couleur de police", "une couleur de police",
     "Pour exclure toute couleur de police des propriétés actuelles du pinceau à formats, cliquez sur ce bouton."},
};

// Takes the first case that fits: the painter in hand, this tool's mode on, a selection, or none
// of these. The two modes come before the selection because they decide what a click does even
// when text is selected. Each string returned becomes a paragraph of the hint.
TParagraphs ExplainColorTool(const TColorTool& tool, const TDoc& doc) {
  const std::string palette = "la palette associée à cette commande (flèche pointe en bas).";
  if (GetMouseTool() == mtFormatPainter) {
    const std::string choose = " pinceau à formats, choisissez la couleur désirée dans " + palette;
    if (TypingTool.Format[tool.Prop] != Unset)
      return {ChangesPainter, tool.Exclude, "Pour modifier la " + tool.Color + " portée par le" + choose};
    // The parentheses make a std::string first; without them two character pointers would be
    // added, which doesn't compile.
    return {ChangesPainter,
            NotCarried + ("^pPour inclure " + tool.Include) + " dans les propriétés actuelles du" + choose};
  }
  const std::string other = " une " + tool.Color + " différente en utilisant " + palette;
  // Begins after the subject, because one case puts "Vous" at the start of a sentence before it
  // and another puts "vous" in the middle of one.
  const std::string use = " pouvez appliquer la " + tool.Color +
                          " choisie en sélectionnant le texte visé avec la souris. La " + tool.Color +
                          " choisie sera également appliquée à toute nouvelle saisie de texte tant que le " +
                          tool.Mode + " demeurera actif.";
  const std::string click = "Cliquez sur cette commande pour ";
  if (GetMouseTool() == tool.Tool) {
    return {"Le " + tool.Mode + " est actif. Vous" + use,
            click + "désactiver le " + tool.Mode + ", ou bien sélectionnez" + other};
  }
  if (doc.HasSelection()) {
    return {click + "appliquer la " + tool.Color +
            " choisie à la sélection courante. Vous pouvez également sélectionner" + other};
  }
  return {click + "activer le " + tool.Mode + " avec la " + tool.Color + " courante, ou bien sélectionnez" + other,
          "Quand le " + tool.Mode + " est actif, vous" + use};
}

// --- Commands that format text

// clang-format off
constexpr int ParagraphIds[] = {
    cmParagraph, cmCopyParagraphFormat, cmPasteParagraphFormat, cmAlignLeft, cmAlignCenter, cmAlignRight, cmJustify,
    cmIndent, cmUnindent, cmFirstLineIndent, cmSingleSpacing, cmOneAndHalfSpacing, cmDoubleSpacing, cmSpacingMenu,
    cmResetParagraph, cmKeepWithNext, cmKeepLines, cmPageBreakBefore, cmWidowControl, cmContextualSpacing, cmBorders,
    cmStylesDialog, cmUpdateStyle, cmBullets, cmNumbers, cmOutlineList, cmSetStyle};
// GetScopeText searches this list and ParagraphIds from end to end, so their order is free. A
// command in neither gets no sentence about its scope, but it may still have a mixed text, as
// cmHeaderRows does.
constexpr int FontIds[] = {
    cmFontDialog, cmPasteFont, cmBold, cmItalic, cmUnderlineColor, cmUnderline, cmUnderlineWords, cmUnderlineDouble,
    cmUnderlineDotted, cmUnderlineDash, cmUnderlineDotDash, cmUnderlineWave, cmUnderlineLongDash,
    cmUnderlineDoubleWave, cmUnderlineHeavyWave, cmStrikeout, cmDoubleStrikeout, cmSuperscript, cmSubscript,
    cmSmallCaps, cmAllCaps, cmPointSmaller, cmPointLarger, cmShadow, cmResetFont, cmCondense, cmSpaceOut, cmRaiseText,
    cmLowerText, cmSetFont, cmSetSize};
// clang-format on

struct TMixedText {
  // Both ends are included, and a single command has the same number twice. A range covers
  // whatever numbers lie between its ends, so a new command numbered between cmAlignLeft and
  // cmJustify would get the text about alignments.
  int First, Last;
  const char* Text;
};
// ExplainState goes through the whole table and doesn't stop at a match. The ranges must therefore
// not overlap, or a command would get two of these sentences.
constexpr TMixedText MixedTexts[] = {
    {cmAlignLeft, cmJustify, "Le texte sélectionné comprend des paragraphes associés à des alignements différents."},
    {cmSingleSpacing, cmDoubleSpacing,
     "Le texte sélectionné comprend des paragraphes associés à des valeurs d'interligne différentes."},
    {cmKeepWithNext, cmKeepWithNext,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Paragraphes solidaires."},
    {cmKeepLines, cmKeepLines,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Lignes solidaires."},
    {cmPageBreakBefore, cmPageBreakBefore,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Saut de page avant."},
    {cmWidowControl, cmWidowControl,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Éviter veuves et orphelines."},
    {cmContextualSpacing, cmContextualSpacing,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'option Ne pas ajouter d'espace entre "
     "paragraphes du même style."},
    {cmBullets, cmOutlineList,
     "Le texte sélectionné comprend des paragraphes avec des mises en forme de liste différentes."},
    {cmBold, cmBold, "Le texte sélectionné comprend des caractères gras et non gras."},
    {cmItalic, cmItalic, "Le texte sélectionné comprend des caractères italiques et non italiques."},
    {cmUnderline, cmUnderlineHeavyWave, "Le texte sélectionné comprend des caractères au soulignage différent."},
    {cmStrikeout, cmStrikeout, "Le texte sélectionné comprend des caractères barrés et non barrés."},
    {cmDoubleStrikeout, cmDoubleStrikeout,
     "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut barré double."},
    {cmSuperscript, cmSubscript,
     "Le texte sélectionné comprend un mélange de caractères avec/sans mise en forme d'exposant ou d'indice."},
    {cmSmallCaps, cmSmallCaps,
     "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut Petites capitales."},
    {cmAllCaps, cmAllCaps,
     "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut Grandes capitales."},
    {cmShadow, cmShadow, "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut ombré."},
    {cmSetStyle, cmSetStyle, "Le texte sélectionné comprend des paragraphes associés à des styles différents."},
    {cmSetFont, cmSetFont, "Le texte sélectionné utilise plusieurs polices de caractères différentes."},
    {cmSetSize, cmSetSize, "Le texte sélectionné utilise plusieurs tailles de polices de caractères."},
    {cmHeaderRows, cmHeaderRows,
     "Dans le tableau, la sélection contient un mélange de lignes d'en-tête et de lignes ordinaires."},
};

// Null means that the command is in neither list. ExplainState relies on this also with the
// painter in hand, where the scope sentence itself isn't shown but decides whether ChangesPainter
// is.
const char* GetScopeText(int id, bool selection) {
  if (std::ranges::count(ParagraphIds, id)) {
    return selection
               ? "Cette commande s'appliquera au(x) paragraphe(s) actuellement sélectionné(s) dans la fenêtre du "
                 "document actif."
               : "Comme le document actif ne comporte pas de sélection, cette commande s'appliquera au paragraphe "
                 "courant.";
  }
  if (!std::ranges::count(FontIds, id)) return nullptr;
  if (selection)
    return "Cette commande s'appliquera au texte actuellement sélectionné dans la fenêtre du document actif.";
  // Only font commands depend on this option. Without a selection they change the word at the
  // caret when it is on, and otherwise wait for the next text typed; a paragraph command has the
  // caret's paragraph to work on either way.
  if (EditOptions.Flags & eoFormatWithoutSelection) {
    return "Comme le document actif ne comporte pas de sélection, et que l'option \"Mettre en forme en l'absence de "
           "sélection\" est active sous l'onglet \"Édition\" de la boîte de dialogue \"Outils | Options...\", cette "
           "commande s'appliquera au mot qui jouxte ou inclut le curseur d'insertion.";
  }
  return "Comme le document actif ne comporte pas de sélection, et que l'option \"Mettre en forme en l'absence de "
         "sélection\" est inactive sous l'onglet \"Édition\" de la boîte de dialogue \"Outils | Options...\", cette "
         "commande n'aura pas d'effet immédiat. Cependant, cette mise en forme s'appliquera automatiquement à tout "
         "nouveau texte que vous saisirez à la position actuelle du curseur d'insertion.";
}

// Whether what the command shows has no one value: the selection has several, or the painter carries none.
bool IsMixed(int id, TDoc& doc) {
  const bool painter = ServesFormatPainter(id);
  // The two sources mark "no one style" differently: the painter with a negative number, the
  // paragraph format with Unset.
  if (id == cmSetStyle) return painter ? GetPainterStyle(doc) < 0 : doc.GetCaretParFormat()[ppStyle] == Unset;
  // The style, font and size commands show a value instead of being on or off, so they are looked
  // up in the formats; for the others the check state already tells.
  if (id != cmSetFont && id != cmSetSize) return GetCheckState(id) == csMixed;
  return (painter ? TypingTool.Format : doc.GetCaretCharFormat())[id == cmSetFont ? cpFont : cpSize] == Unset;
}

TParagraphs ExplainState(int id, TDoc& doc) {
  const bool painter = ServesFormatPainter(id);
  // With the painter in hand this gives one empty paragraph, which the caller drops, so the hint
  // doesn't explain how to turn on a mode that is on already.
  if (id == cmFormatPainter) return {painter ? "" : ExplainPainter(doc)};
  const auto tool = std::ranges::find(ColorTools, id, &TColorTool::Id);
  if (tool != std::end(ColorTools)) return ExplainColorTool(*tool, doc);

  TParagraphs paragraphs;
  // With the painter in hand the command won't touch the selection or the paragraph, so the
  // sentence about the scope gives way to the one about the painter.
  if (const char* scope = GetScopeText(id, doc.HasSelection())) paragraphs.push_back(painter ? ChangesPainter : scope);
  for (const TMixedText& mixed : MixedTexts) {
    // The range is compared first, so IsMixed is asked only about commands that have a text here.
    // For cmBold on a partly bold selection the result is two paragraphs: the scope, then "gras et
    // non gras".
    if (id >= mixed.First && id <= mixed.Last && IsMixed(id, doc))
      paragraphs.push_back(painter ? NotCarried : mixed.Text);
  }
  return paragraphs;
}

}  // namespace

// GetPurpose knows only the exact numbers of the resource, so a command that merely has another
// picture is first turned into the one it stands for. GetCommandExtHint does this itself and calls
// GetPurpose directly.
std::string GetCommandPurpose(int id) { return GetPurpose(GetNamedCommand(id)); }

// Each line of HelpTopics is a topic followed by commands or ranges of them. From "7 100 120-125"
// command 122 gets topic 7. The first match in the resource wins, and the lines are gone through
// again on each call, as nothing is kept.
int GetCommandHelpTopic(int id) {
  int found = 0;
  ForEachLine("HelpTopics", [&](const std::string& line) {
    std::istringstream numbers(line);
    int topic = 0;
    numbers >> topic;
    // ForEachLine can't be stopped from here, so the lines after a match still arrive; testing
    // found makes them do nothing.
    for (int first, last; !found && numbers >> first;) {
      last = first;
      // The dash has to be skipped, or ">>" would read "-125" as a negative number. It must follow
      // the first number directly, since peek looks at the very next character. Without a dash the
      // range is that one command.
      if (numbers.peek() == '-') numbers.ignore() >> last;
      if (id >= first && id <= last) found = topic;
    }
  });
  return found;
}

std::string GetCommandExtHint(int id) {
  // Comes first so that the name, the key, the purpose, the state and the help topic all speak of
  // the same command.
  id = GetNamedCommand(id);
  std::string hint = "^b" + GetCommandHint(id) + "^d";
  // Puts the break before a paragraph and skips empty ones, so a missing purpose leaves no gap.
  const auto add = [&](const std::string& paragraph) { hint += paragraph.empty() ? "" : "^p^p" + paragraph; };
  if (const std::string key = GetHotKeyText(id); !key.empty()) hint += "     ^b^C" + key + "^d";
  add(GetPurpose(id));
  TDoc* doc = GetCommandTargetDoc();
  // Stands before the question whether the command is enabled, so the clip notes explain their
  // automatic saving even when there is nothing to save.
  if ((id == cmSave || id == cmSaveAll) && doc && doc->StateFlags[sfClipNotesDoc]) add(ExplainClipNotes());
  // GetDisabledReasonText speaks of the command asked for last, so no other command may be asked
  // about between this call and that one.
  if (IsCommandEnabled(id)) {
    // An enabled command may have no document, as those whose test is Always, and ExplainState
    // needs one.
    if (doc) std::ranges::for_each(ExplainState(id, *doc), add);
  } else if (!CustomizingToolbars) {
    add("^DCette commande est actuellement indisponible car " + GetDisabledReasonText() + ".^A");
  }
  if (GetCommandHelpTopic(id)) add("Appuyez sur ^bF1^d pour plus de précisions.");
  return hint;
}
