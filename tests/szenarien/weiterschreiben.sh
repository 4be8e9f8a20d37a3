text=$(pdftotext text.pdf -; pdftotext formular.pdf -)
echo "$text"
grep -q "Müller aus Łódź" <<<"$text" && grep -q EinsZwei <<<"$text" && grep -q "Ada Lovelace" <<<"$text" &&
  ! grep -q falsch <<<"$text"
