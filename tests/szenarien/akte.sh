datei=$(qpdf --qdf --object-streams=disable akte.pdf -)
! grep -aq Quastenberg <<<"$datei" && grep -aq "Frist notieren" <<<"$datei" && grep -aq Fritz <<<"$datei" || {
  grep -a "Quastenberg" <<<"$datei"
  exit 1
}
