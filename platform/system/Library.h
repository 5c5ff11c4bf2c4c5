// A system library that is loaded when it is first needed, so that no start pays for it. It stays until the end.
#pragma once

#include <dlfcn.h>

class TLibrary {
 public:
  explicit TLibrary(const char* name) : handle_(dlopen(name, RTLD_NOW | RTLD_LOCAL)), whole_(handle_) {}
  bool IsWhole() const { return whole_; }  // it is there, with every function asked for

  template <class TFunction>
  TFunction* Find(const char* name) {
    void* function = handle_ ? dlsym(handle_, name) : nullptr;
    whole_ = whole_ && function;
    return reinterpret_cast<TFunction*>(function);
  }

 private:
  void* handle_;
  bool whole_;
};

// In a class derived from TLibrary: a member with the name and type of a function of the library's header.
#define LIBRARY_FUNCTION(name) decltype(&::name) name = Find<decltype(::name)>(#name)
