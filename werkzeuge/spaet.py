#!/usr/bin/env python3
"""spaet.py LIBRARY TARGET: writes a source file that stands for a shared library in the link.

Every function of the library becomes a jump that loads the library when it is first taken: programs start sooner without
what they use late or never. Only functions; for x86-64.
"""
import pathlib
import re
import subprocess
import sys

KOPF = """// Written by werkzeuge/spaet.py.
#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>

namespace {
const char namen[][LAENGE] = {
NAMEN};
}

extern "C" {
__attribute__((visibility("hidden"))) void* ostrel_spaet_KURZ_ziele[sizeof namen / sizeof namen[0]];

__attribute__((visibility("hidden"), used)) void* ostrel_spaet_KURZ_laden(unsigned long nr) {
  void* bibliothek = dlopen("DATEI", RTLD_LAZY);
  void* ziel = bibliothek ? dlsym(bibliothek, namen[nr]) : nullptr;
  if (!ziel) {
    std::fprintf(stderr, "%s\\n", dlerror());
    std::abort();
  }
  __atomic_store_n(&ostrel_spaet_KURZ_ziele[nr], ziel, __ATOMIC_RELEASE);
  return ziel;
}
}

// All registers that carry arguments outlive the loading.
asm(R"(
.text
ostrel_spaet_KURZ_sprung:
  pushq %rax
  pushq %rdi
  pushq %rsi
  pushq %rdx
  pushq %rcx
  pushq %r8
  pushq %r9
  subq $136, %rsp
  movups %xmm0, (%rsp)
  movups %xmm1, 16(%rsp)
  movups %xmm2, 32(%rsp)
  movups %xmm3, 48(%rsp)
  movups %xmm4, 64(%rsp)
  movups %xmm5, 80(%rsp)
  movups %xmm6, 96(%rsp)
  movups %xmm7, 112(%rsp)
  movq 192(%rsp), %rdi
  call ostrel_spaet_KURZ_laden
  movq %rax, %r11
  movups (%rsp), %xmm0
  movups 16(%rsp), %xmm1
  movups 32(%rsp), %xmm2
  movups 48(%rsp), %xmm3
  movups 64(%rsp), %xmm4
  movups 80(%rsp), %xmm5
  movups 96(%rsp), %xmm6
  movups 112(%rsp), %xmm7
  addq $136, %rsp
  popq %r9
  popq %r8
  popq %rcx
  popq %rdx
  popq %rsi
  popq %rdi
  popq %rax
  addq $8, %rsp
  jmpq *%r11
.macro ostrel_spaet_KURZ name, nr
.globl \\name
.hidden \\name
.type \\name, @function
\\name:
  movq ostrel_spaet_KURZ_ziele+8*\\nr(%rip), %r11
  testq %r11, %r11
  je 1f
  jmpq *%r11
1:
  pushq $\\nr
  jmp ostrel_spaet_KURZ_sprung
.endm
SPRUENGE)");
"""


def ausgabe(*befehl):
    return subprocess.run(befehl, check=True, capture_output=True, text=True).stdout


def main():
    bibliothek, ziel = sys.argv[1:]
    datei = re.search(r"SONAME\s+(\S+)", ausgabe("objdump", "-p", bibliothek))[1]
    kurz = re.sub(r"\W", "_", datei)
    zeilen = [z.split() for z in ausgabe("nm", "-D", "--defined-only", bibliothek).splitlines()]
    namen = sorted({z[-1].split("@")[0] for z in zeilen if z[-2] == "T"} - {"_init", "_fini"})
    text = KOPF.replace("DATEI", datei).replace("KURZ", kurz).replace("LAENGE", str(max(map(len, namen)) + 1))
    text = text.replace("NAMEN", "".join(f'    "{n}",\n' for n in namen))
    text = text.replace("SPRUENGE", "".join(f"ostrel_spaet_{kurz} {n}, {i}\n" for i, n in enumerate(namen)))
    pathlib.Path(ziel).write_text(text)


main()
