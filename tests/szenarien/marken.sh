# The first copy shows the name openly, without the bar; the second has it no more.
pdftotext offen.pdf - | grep -q Quastenberg || exit 1
qpdf --qdf --object-streams=disable offen.pdf offen_klar.pdf
! grep -a "83 17 re" offen_klar.pdf || exit 1
! pdftotext zu.pdf - | grep Quastenberg
