// The one form of a class: made when it is first asked for, and freed with the main window.
#pragma once

template <class Form>
class TOnlyForm {
 public:
  static Form& Get() { return instance_ ? *instance_ : *new Form; }
  static Form* Find() { return instance_; }  // null while nobody has needed it

 protected:
  TOnlyForm() { instance_ = static_cast<Form*>(this); }
  ~TOnlyForm() { instance_ = nullptr; }

 private:
  static inline Form* instance_ = nullptr;
};
