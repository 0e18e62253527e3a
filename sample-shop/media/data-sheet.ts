/** A one-page PDF: a Latin title and square pictures (JPEG, 600 points wide) below each other. */
export function dataSheet(title: string, subtitle: string, pictures: readonly Buffer[]): Buffer {
  const side = 330;
  // Parentheses and backslashes have a meaning inside PDF strings, so they are escaped; characters
  // outside printable ASCII are dropped.
  const plain = (text: string) => text.replace(/[^\x20-\x7e]/g, '').replace(/[()\\]/g, '\\$&');
  // PDF measures from the bottom of the page. The first picture's lower edge is at 740 - 342 = 398
  // and the second's at 56, so the page has room for two.
  const content = [
    `BT /F1 24 Tf 48 786 Td (${plain(title)}) Tj ET`,
    `BT /F1 12 Tf 48 766 Td (${plain(subtitle)}) Tj ET`,
    ...pictures.map(
      (_, place) => `q ${side} 0 0 ${side} 132 ${740 - (place + 1) * (side + 12)} cm /P${place} Do Q`,
    ),
  ].join('\n');
  const images = pictures.map((_, place) => `/P${place} ${place + 6} 0 R`).join(' ');
  // An object's number is its place here plus one, and the references are written out by number.
  // Five fixed objects come first, which makes picture 0 object 6; a new object before the
  // pictures would shift them.
  const objects = [
    Buffer.from('<< /Type /Catalog /Pages 2 0 R >>'),
    Buffer.from('<< /Type /Pages /Kids [3 0 R] /Count 1 >>'),
    Buffer.from(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> /XObject << ${images} >> >> >>`,
    ),
    stream('', Buffer.from(content)),
    Buffer.from('<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold >>'),
    ...pictures.map((picture) =>
      stream(
        '/Type /XObject /Subtype /Image /Width 600 /Height 600 /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode',
        picture,
      ),
    ),
  ];
  const parts = [Buffer.from('%PDF-1.4\n')];
  const places: number[] = [];
  let size = parts[0]?.length ?? 0;
  objects.forEach((object, place) => {
    const part = Buffer.concat([Buffer.from(`${place + 1} 0 obj\n`), object, Buffer.from('\nendobj\n')]);
    // The offset is noted before the size grows, so it points at the object's first byte.
    places.push(size);
    size += part.length;
    parts.push(part);
  });
  // Each entry must be exactly 20 bytes long, including the space before the line break.
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
  // By now the size is the offset of the table itself, which startxref must name.
  parts.push(
    Buffer.from(
      `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${size}\n%%EOF\n`,
    ),
  );
  return Buffer.concat(parts);
}

function stream(entries: string, bytes: Buffer): Buffer {
  // The length counts only the data, not the line break before "endstream".
  return Buffer.concat([
    Buffer.from(`<< ${entries} /Length ${bytes.length} >>\nstream\n`),
    bytes,
    Buffer.from('\nendstream'),
  ]);
}
