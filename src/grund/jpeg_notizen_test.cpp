/*
 * Puts JPEG files together from single segments and checks which of them `jpegOhneNotizen` keeps.
 */
#include "grund/jpeg_notizen.h"

#include <gtest/gtest.h>

#include <string>

namespace ostrel {

using namespace std::string_literals;

TEST(JpegNotizen, OnlyWhatThePictureNeedsStays) {
  // The suffix s keeps the zero bytes. `bild` holds a stuffed FF 00, a restart marker and a table
  // between scans, none of which may end it.
  const std::string anfang = "\xFF\xD8"s, jfif = "\xFF\xE0\0\x10JFIF\0\1\1\0\0\1\0\1\0\0"s,
                    profil = "\xFF\xE2\0\x10ICC_PROFILE\0AB"s, tafel = "\xFF\xDB\0\4QQ"s,
                    bild = "\xFF\xDA\0\4SSpix\xFF\0el\xFF\xD0\xFF\xC4\0\5HHHmehr\xFF\xD9"s;
  const std::string sauber = anfang + jfif + profil + tafel + bild;
  const Bytes ohne{std::string(sauber)};
  EXPECT_EQ(jpegOhneNotizen(ohne).data(), ohne.data()) << "the same file";
  // 0x13 is 16 plus the 3 bytes of a preview of one pixel.
  const std::string mitKleinem = "\xFF\xE0\0\x13JFIF\0\1\1\0\0\1\0\1\1\1rgb"s;
  const Bytes mit(anfang + mitKleinem + "\xFF\xE1\0\x0A"s + "Exif\0\0Uw"s + profil + "\xFF\xE2\0\x08MPF\0Uw"s + tafel +
                  "\xFF\xFE\0\6Wien"s + bild + "\xFF\xD8 ein Film");
  EXPECT_EQ(jpegOhneNotizen(mit).text(), sauber);
  for (size_t n = 0; n < mit.size(); ++n) jpegOhneNotizen(mit.teil(0, n));  // cut off anywhere
}

}  // namespace ostrel
