/** Rows of a file with separated values. A field between quotes may hold separators and line breaks; 4" is a size. */
export function csvRows(text: string, separator = ','): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let quoted = false
  const endField = () => {
    row.push(field)
    field = ''
  }
  for (let i = 0; i < text.length; i++) {
    const char = text.charAt(i)
    if (quoted) {
      if (char !== '"') field += char
      else if (text[i + 1] === '"') field += text[++i]
      else quoted = false
    } else if (char === '"' && !field.trim()) {
      field = ''
      quoted = true
    } else if (char === separator) endField()
    else if (char === '\n') {
      field = field.replace(/\r$/, '')
      endField()
      rows.push(row)
      row = []
    } else field += char
  }
  if (field || row.length) {
    endField()
    rows.push(row)
  }
  return rows
}
