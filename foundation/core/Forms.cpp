// Reads form descriptions line by line: the indentation says what belongs to what. No dialog of the program comes
// this way; they are arranged in code.
#include "foundation/core/Forms.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "foundation/core/Errors.h"
#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

std::vector<const TClassInfo*>& RegisteredClasses() {
  static std::vector<const TClassInfo*> classes;
  return classes;
}

std::map<std::string, int64_t, std::less<>>& Constants() {
  static std::map<std::string, int64_t, std::less<>> constants;
  return constants;
}

bool IsWordChar(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '.';
}

// A mistake that already says where it is.
class TFormError : public Exception {
 public:
  using Exception::Exception;
};

}  // namespace

void RegisterFormClasses(std::initializer_list<const TClassInfo*> classes) {
  for (const TClassInfo* info : classes)
    for (; info && FindRegisteredClass(info->Name) != info; info = info->Parent) RegisteredClasses().push_back(info);
}

const TClassInfo* FindRegisteredClass(std::string_view name) {
  for (const TClassInfo* info : RegisteredClasses())
    if (SameTextAscii(info->Name, name)) return info;
  return nullptr;
}

void RegisterFormConstants(std::initializer_list<std::pair<std::string_view, int64_t>> constants) {
  for (const auto& [name, value] : constants) Constants().insert_or_assign(std::string(name), value);
}

// --- Values

int64_t TFormValue::AsNumber() const {
  if (kind_ == Word) {
    const auto constant = Constants().find(text_);
    if (constant == Constants().end()) throw Exception("no constant is called " + text_);
    return constant->second;
  }
  if (kind_ != Number) throw Exception("a number is needed here");
  return number_;
}

bool TFormValue::AsBool() const {
  if (kind_ != Word || (text_ != "true" && text_ != "false")) throw Exception("true or false is needed here");
  return text_ == "true";
}

const std::string& TFormValue::AsText() const {
  if (kind_ != Text) throw Exception("a text in quotation marks is needed here");
  return text_;
}

std::u16string TFormValue::AsWideText() const { return Utf8ToWide(AsText()); }

const std::string& TFormValue::AsWord() const {
  if (kind_ != Word) throw Exception("a name is needed here");
  return text_;
}

std::vector<TFormValue> TFormValue::AsList() const { return kind_ == List ? items_ : std::vector<TFormValue>{*this}; }

int TFormValue::PositionIn(const std::vector<std::string>& names) const {
  std::string all;
  for (size_t i = 0; i < names.size(); ++i) {
    if (names[i] == AsWord()) return static_cast<int>(i);
    all += (i ? ", " : "") + names[i];
  }
  throw Exception(text_ + " is none of " + all);
}

// --- Classes

TClassInfo::TClassInfo(std::string name, const TClassInfo* parent, TCreate create, std::vector<TPublished> entries)
    : Name(std::move(name)), Parent(parent), Create(create), Entries(std::move(entries)) {}

const TPublished* TClassInfo::Find(std::string_view name) const {
  for (const TClassInfo* info = this; info; info = info->Parent)
    for (const TPublished& entry : info->Entries)
      if (SameTextAscii(entry.Name, name)) return &entry;
  return nullptr;
}

// --- Descriptions

// Cuts a description into lines and reads the values on them.
class TFormParser {
 public:
  struct TLine {
    int Number;
    size_t Indent;
    std::string_view Text;  // without indentation, comment and trailing blanks
  };

  explicit TFormParser(std::string_view text, std::string_view source) : source_(source) {
    for (int number = 1; !text.empty(); ++number) {
      const size_t end = std::min(text.find('\n'), text.size());
      AddLine(number, text.substr(0, end));
      text.remove_prefix(std::min(end + 1, text.size()));
    }
  }

  const TLine* Current() const { return position_ < lines_.size() ? &lines_[position_] : nullptr; }
  void Next() { ++position_; }
  // The next line, when it is deeper than indent.
  const TLine* CurrentBelow(size_t indent) const {
    const TLine* const line = Current();
    return line && line->Indent > indent ? line : nullptr;
  }

  [[noreturn]] void Fail(int line, const std::string& message) const {
    throw TFormError(std::string(source_) + ":" + std::to_string(line) + ": " + message);
  }

  // What stands after the "=" of line; nothing there means one value on each deeper line.
  TFormValue ReadValue(const TLine& line, std::string_view text) {
    TFormValue list;
    if (text.empty()) {
      while (const TLine* item = CurrentBelow(line.Indent)) {
        Next();
        list.items_.push_back(ReadItems(item->Number, item->Text));
      }
      return list;
    }
    return ReadItems(line.Number, text);
  }

 private:
  void AddLine(int number, std::string_view text) {
    bool quoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '\\' && quoted) {
        ++i;
      } else if (text[i] == '"') {
        quoted = !quoted;
      } else if (text[i] == '#' && !quoted) {
        text = text.substr(0, i);
      }
    }
    while (!text.empty() && (text.back() == ' ' || text.back() == '\r')) text.remove_suffix(1);
    if (text.empty()) return;
    const size_t indent = text.find_first_not_of(' ');
    if (text[indent] == '\t') Fail(number, "lines are indented with blanks, not with tabs");
    lines_.push_back({number, indent, text.substr(indent)});
  }

  TFormValue ReadItems(int line, std::string_view text) const {
    TFormValue list;
    while (true) {
      list.items_.push_back(ReadItem(line, text));
      SkipBlanks(text);
      if (text.empty()) break;
      if (text[0] != ',') Fail(line, "a comma is missing before " + std::string(text));
      text.remove_prefix(1);
      SkipBlanks(text);
    }
    return list.items_.size() == 1 ? list.items_[0] : list;
  }

  TFormValue ReadItem(int line, std::string_view& text) const {
    TFormValue value;
    if (text.empty()) Fail(line, "a value is missing at the end");
    if (text[0] == '"') {
      value.kind_ = TFormValue::Text;
      size_t i = 1;
      for (; i < text.size() && text[i] != '"'; ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
          value.text_ += text[i];
          continue;
        }
        const char escape = text[++i];
        const size_t known = std::string_view("nrt\\\"").find(escape);
        if (known == std::string_view::npos) Fail(line, std::string("unknown escape \\") + escape);
        value.text_ += "\n\r\t\\\""[known];
      }
      if (i == text.size()) Fail(line, "the text has no closing quotation mark");
      text.remove_prefix(i + 1);
      return value;
    }
    size_t end = text[0] == '-' ? 1 : 0;
    while (end < text.size() && IsWordChar(text[end])) ++end;
    const std::string word(text.substr(0, end));
    text.remove_prefix(end);
    if (word.empty() || word == "-") Fail(line, "a value cannot begin with " + std::string(text.substr(0, 1)));
    if (word[0] == '-' || (word[0] >= '0' && word[0] <= '9')) {
      value.kind_ = TFormValue::Number;
      size_t used = 0;
      try {
        value.number_ = std::stoll(word, &used, word.starts_with("0x") ? 16 : 10);
      } catch (const std::exception&) {
      }
      if (used != word.size()) Fail(line, word + " is no number");
    } else {
      value.kind_ = TFormValue::Word;
      value.text_ = word;
    }
    return value;
  }

  static void SkipBlanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  }

  std::string_view source_;
  std::vector<TLine> lines_;
  size_t position_ = 0;
};

namespace {

// Applies one description to a form.
class TFormReader : public TFormContext {
 public:
  TFormReader(TComponent& form, std::string_view text, std::string_view source, std::vector<TComponent*>& loaded)
      : form_(form), parser_(text, source), loaded_(loaded) {}

  void Read() {
    const auto* const first = parser_.Current();
    if (!first) return;
    parser_.Next();
    const auto [name, className] = SplitComponentLine(*first);
    const TClassInfo* info = &form_.ClassInfo();
    while (info && info->Name != className) info = info->Parent;
    if (!info) parser_.Fail(first->Number, "this is a " + form_.ClassInfo().Name + ", not a " + std::string(className));
    if (!name.empty()) form_.SetName(name);
    ReadInside(form_, first->Indent);
    if (const auto* line = parser_.Current()) parser_.Fail(line->Number, "this line belongs to nothing");
    for (const TReference& reference : references_) Resolve(reference);
  }

  void Refer(const TFormValue& value, std::function<void(TComponent*)> set) override {
    references_.push_back({line_, value.AsWord(), std::move(set)});
  }

  std::any FindHandler(const TFormValue& value) override {
    const TPublished* const entry = form_.ClassInfo().Find(value.AsWord());
    if (!entry || !entry->GetHandler) Fail(form_.ClassInfo().Name + " publishes no method " + value.AsWord());
    return entry->GetHandler(form_);
  }

  [[noreturn]] void Fail(const std::string& message) override { parser_.Fail(line_, message); }

 private:
  struct TReference {
    int Line;
    std::string Name;
    std::function<void(TComponent*)> Set;
  };

  // "Name: Class", "Name:" or "Class".
  static std::pair<std::string_view, std::string_view> SplitComponentLine(const TFormParser::TLine& line) {
    const size_t colon = line.Text.find(':');
    if (colon == std::string_view::npos) return {{}, line.Text};
    std::string_view className = line.Text.substr(colon + 1);
    className.remove_prefix(std::min(className.find_first_not_of(' '), className.size()));
    return {line.Text.substr(0, colon), className};
  }

  void ReadInside(TComponent& component, size_t indent) {
    component.State |= csLoading | csReading;
    // The whole before its parts: a form scales its controls before they measure themselves.
    if (std::find(loaded_.begin(), loaded_.end(), &component) == loaded_.end()) loaded_.push_back(&component);
    const size_t inner = parser_.CurrentBelow(indent) ? parser_.Current()->Indent : 0;
    while (const auto* line = parser_.CurrentBelow(indent)) {
      if (line->Indent != inner) parser_.Fail(line->Number, "this line is indented differently from those before it");
      parser_.Next();
      line_ = line->Number;
      const size_t equals = line->Text.find('=');
      if (equals < line->Text.find('"'))
        ReadProperty(component, *line, equals);
      else
        ReadComponent(component, *line);
    }
    component.State &= static_cast<uint8_t>(~csReading);
  }

  void ReadComponent(TComponent& parent, const TFormParser::TLine& line) {
    const auto [name, className] = SplitComponentLine(line);
    if (className.empty()) {
      TComponent* const existing = form_.FindOwned(name);
      if (!existing) Fail("there is no component " + std::string(name) + " yet; say its class");
      return ReadInside(*existing, line.Indent);
    }
    const TClassInfo* const info = FindRegisteredClass(className);
    if (!info || !info->Create) Fail("no component can be made of the class " + std::string(className));
    if (form_.FindOwned(name)) Fail("there are two components " + std::string(name));
    TComponent* const component = info->Create(&form_);
    component->State |= csLoading;
    component->SetParentComponent(&parent);
    WithPlace([&] { component->SetName(name); });
    ReadInside(*component, line.Indent);
  }

  void ReadProperty(TComponent& component, const TFormParser::TLine& line, size_t equals) {
    std::string_view path = line.Text.substr(0, equals), text = line.Text.substr(equals + 1);
    path = path.substr(0, path.find_last_not_of(' ') + 1);
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const TFormValue value = parser_.ReadValue(line, text);

    TPersistent* object = &component;
    for (size_t dot; (dot = path.find('.')) != std::string_view::npos; path.remove_prefix(dot + 1)) {
      const TPublished* const entry = object->ClassInfo().Find(path.substr(0, dot));
      if (!entry || !entry->GetSubObject) Fail(NoProperty(*object, path.substr(0, dot)));
      object = entry->GetSubObject(*object);
    }
    WithPlace([&] {
      const TPublished* const entry = object->ClassInfo().Find(path);
      const bool known = entry && entry->Set            ? (entry->Set(*object, value, *this), true)
                         : entry && entry->GetSubObject ? entry->GetSubObject(*object)->ReadExtraProperty({}, value)
                                                        : object->ReadExtraProperty(path, value);
      if (!known) Fail(NoProperty(*object, path));
    });
  }

  static std::string NoProperty(const TPersistent& object, std::string_view name) {
    return object.ClassInfo().Name + " has no property " + std::string(name);
  }

  void Resolve(const TReference& reference) {
    line_ = reference.Line;
    TComponent* const target = form_.FindOwned(reference.Name);
    if (!target && reference.Name != "none") Fail("there is no component " + reference.Name);
    reference.Set(target);
  }

  // Lets what goes wrong in action say where it is.
  template <typename Action>
  void WithPlace(Action action) {
    try {
      action();
    } catch (const TFormError&) {
      throw;
    } catch (const Exception& error) {
      Fail(error.what());
    }
  }

  TComponent& form_;
  TFormParser parser_;
  std::vector<TComponent*>& loaded_;
  std::vector<TReference> references_;
  int line_ = 0;
};

void EndLoading(const std::vector<TComponent*>& loaded) {
  for (TComponent* component : loaded) component->EndLoading();
}

}  // namespace

void ReadForm(TComponent& form, std::string_view text, std::string_view source) {
  std::vector<TComponent*> loaded;
  TFormReader(form, text, source, loaded).Read();
  EndLoading(loaded);
}

bool LoadFormFromResources(TComponent& form, const TClassInfo& stopClass) {
  std::vector<const TClassInfo*> chain;
  for (const TClassInfo* info = &form.ClassInfo(); info && info != &stopClass; info = info->Parent)
    chain.push_back(info);
  std::vector<TComponent*> loaded;
  bool found = false;
  for (auto info = chain.rbegin(); info != chain.rend(); ++info) {
    const std::string_view text = FindResource("forms", (*info)->Name);
    if (!text.data()) continue;
    found = true;
    TFormReader(form, text, (*info)->Name + ".form", loaded).Read();
  }
  EndLoading(loaded);
  return found;
}
