/*
 * Writes keys and values under a temporary data home, then checks path resolution, odd characters
 * and the reach of deletion.
 */
#include "foundation/core/Registry.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "foundation/files/Files.h"
#include "platform/Files.h"

TEST(Registry, KeysAndValues) {
  const std::u16string home = CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest");
  setenv("XDG_DATA_HOME", NativePath(home).c_str(), 1);
  TRegistry registry;
  registry.OpenKey("Software\\A");
  registry.WriteInteger("count", -5);
  registry.OpenKey("B\\C");
  EXPECT_EQ(registry.CurrentPath(), "Software\\A\\B\\C");
  registry.WriteString("odd\tname %09", "deux\nlignes\t100 %0A é");
  EXPECT_EQ(TRegistry(registry).ReadString("odd\tname %09"), "deux\nlignes\t100 %0A é");
  registry.OpenKey("\\Software\\AB");
  registry.WriteBool("x", true);
  // Neither an empty path nor the root deletes anything, so x and the older keys must remain.
  registry.DeleteKey("");
  registry.DeleteKey("\\");
  EXPECT_TRUE(registry.ReadBool("x") && registry.KeyExists("\\Software\\A\\B"));
  // Subkeys go with A, but the sibling AB, which shares its first letter, must stay.
  registry.DeleteKey("\\Software\\A");
  EXPECT_FALSE(registry.KeyExists("\\Software\\A"));
  EXPECT_TRUE(registry.ValueExists("x"));
  unsetenv("XDG_DATA_HOME");
  DeleteFolderTree(home);
}
