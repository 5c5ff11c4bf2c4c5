// The one form of a class: made when it is first asked for, and freed with the main window.
#pragma once

template <class Form>
class TOnlyForm {
 public:
  static Form& Get() { return instance_ ? *Find() : *new Form; }
  static Form* Find() { return static_cast<Form*>(instance_); }  // null while nobody has needed it

 protected:
  TOnlyForm() { instance_ = this; }
  ~TOnlyForm() { instance_ = nullptr; }

 private:
  static inline TOnlyForm* instance_ = nullptr;
};
