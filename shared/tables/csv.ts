/**
 * Rows of a file with separated values. A field between quotes may hold separators and line breaks; 4" is a size. With
 * `hasFormulas`, one such as =IF(A1>1,"a, b",2) needs no quotes around it.
 */
export function csvRows(text: string, separator = ',', hasFormulas = false): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let quoted = false
  /** Of a formula: its open brackets, and whether a text in it is open. */
  let [depth, isSaid] = [0, false]
  const endField = () => {
    row.push(field)
    field = ''
    ;[depth, isSaid] = [0, false]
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
    } else if (char === separator && (separator === '\t' || (depth <= 0 && !isSaid))) endField()
    else if (char === '\n') {
      field = field.replace(/\r$/, '')
      endField()
      rows.push(row)
      row = []
    } else {
      if (hasFormulas && field.startsWith('=')) {
        if (char === '"') isSaid = !isSaid
        else if (!isSaid) depth += Number(/[({]/.test(char)) - Number(/[)}]/.test(char))
      }
      field += char
    }
  }
  if (field || row.length) {
    endField()
    rows.push(row)
  }
  return rows
}
