/** A PDF with one page for each text. Plain letters only; a line break begins a new line. */
export function pdfOf(pages: string[]): Uint8Array {
  return pdfOfDrawings(
    pages.map(text => {
      const lines = text.split('\n').map(line => `(${escaped(line)}) Tj T*`)
      return `BT /F1 11 Tf 14 TL 60 760 Td ${lines.join(' ')} ET`
    }),
  )
}

export const escaped = (text: string) => text.replace(/[\\()]/g, '\\$&')

/** A PDF of pages in its own drawing language, 612 points wide, with Helvetica as F1 and Courier as F2. Each ends at 792 points. `more`: entries for each. */
export function pdfOfDrawings(pages: string[], height = 792, more = ''): Uint8Array {
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, i) => `${5 + 2 * i} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Courier >>',
    ...pages.flatMap((drawing, i) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 ${792 - height} 612 792] /Contents ${6 + 2 * i} 0 R /Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> ${more} >>`,
      `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    ]),
  ]
  let file = '%PDF-1.4\n'
  const places = objects.map((object, i) => {
    const place = file.length
    file += `${i + 1} 0 obj\n${object}\nendobj\n`
    return place
  })
  const table = places.map(place => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(`${file}xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${table}${trailer}`, 'latin1')
}
