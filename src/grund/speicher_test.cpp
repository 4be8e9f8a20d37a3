/*
 * Checks freierSpeicher against a made-up file system root in the temporary directory, filled with
 * text files like those Linux offers under /proc and /sys/fs/cgroup. The steps build on each
 * other: later files join or overwrite earlier ones, so their order matters.
 */
#include "grund/speicher.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace ostrel {
namespace {

TEST(Speicher, EineGrenzeIrgendwoDarueberGilt) {
  const std::filesystem::path wurzel = testing::TempDir() + "speicher_" + std::to_string(getpid());
  const auto datei = [&](const std::string& pfad, const std::string& text) {
    std::filesystem::create_directories((wurzel / pfad).parent_path());
    std::ofstream(wurzel / pfad) << text;
  };
  EXPECT_FALSE(freierSpeicher(wurzel)) << "unknown";
  datei("proc/meminfo",
        "MemTotal: 9000 kB\nMemFree: 10 kB\nMemAvailable: 4000 kB\nSwapTotal: 90 kB\nSwapFree: 50 kB\n");
  // MemAvailable and SwapFree together: 4000 + 50 kB.
  EXPECT_EQ(freierSpeicher(wurzel), 4050u << 10);
  datei("proc/self/cgroup", "4:memory:/alt\n0::/nutzer/app.scope\n");
  datei("sys/fs/cgroup/nutzer/app.scope/memory.max", "max\n");
  datei("sys/fs/cgroup/nutzer/memory.max", "3000000\n");
  datei("sys/fs/cgroup/nutzer/memory.current", "2500000\n");
  datei("sys/fs/cgroup/nutzer/memory.stat", "anon 1500000\nfile 900000\ninactive_file 600000\nactive_file 300000\n");
  datei("sys/fs/cgroup/nutzer/memory.swap.max", "0\n");
  // The limit sits one level above the program's own group: 3000000 - 2500000, plus 900000 of file
  // cache, and no swap.
  EXPECT_EQ(freierSpeicher(wurzel), 1400000u);
  datei("sys/fs/cgroup/nutzer/memory.swap.max", "max\n");
  EXPECT_EQ(freierSpeicher(wurzel), 1400000u + (50u << 10));
  datei("proc/self/cgroup", "4:memory:/alt/app\n0::/\n");
  datei("sys/fs/cgroup/memory/alt/app/memory.limit_in_bytes", "9223372036854771712\n");  // none
  datei("sys/fs/cgroup/memory/alt/memory.limit_in_bytes", "2000000\n");
  datei("sys/fs/cgroup/memory/alt/memory.usage_in_bytes", "1800000\n");
  datei("sys/fs/cgroup/memory/alt/memory.stat",
        "active_file 1\ntotal_inactive_file 200000\ntotal_active_file 100000\n");
  // 2000000 - 1800000 + 300000 of cache, and the 50 kB of swap on top.
  EXPECT_EQ(freierSpeicher(wurzel), 500000u + (50u << 10));
  datei("sys/fs/cgroup/memory/alt/memory.memsw.limit_in_bytes", "2000000\n");
  datei("sys/fs/cgroup/memory/alt/memory.memsw.usage_in_bytes", "1900000\n");
  // With the joint limit for memory and swap it is 2000000 - 1900000 + 300000, and no swap is
  // added.
  EXPECT_EQ(freierSpeicher(wurzel), 400000u);
  std::filesystem::remove_all(wurzel);
}

}  // namespace
}  // namespace ostrel
