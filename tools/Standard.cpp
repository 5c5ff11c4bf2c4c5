// Exists so that the precompiled standard library has a target to belong to.
