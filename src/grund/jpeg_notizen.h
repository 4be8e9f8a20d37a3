// What cameras and programs note beside a photo: where and when it was taken, by whom, small copies, films.
#pragma once
#include "grund/bytes.h"

namespace ostrel {

// The same pixels, byte for byte, with their colours and resolution; the very same file when it has no notes. It does
// not say any more which side is up.
Bytes jpegOhneNotizen(const Bytes& jpeg);

}  // namespace ostrel
