/** The rows of a .csv or .tsv file. "sep=;" in the first line is for Excel. */
export function separatedRows(text: string): { rows: string[][]; separator: string } {
  const [mark = '', given] = /^\ufeff?sep=(.)\r?\n/.exec(text) ?? []
  const separator = given ?? separatorOf(text)
  return { rows: csvRows(text.slice(mark.length), separator), separator }
}

/**
 * What stands equally often in the most of the first lines. Above a table there may be a title; but below the title of a
 * single column, a few words may have semicolons, but no tabs.
 */
export function separatorOf(text: string): string {
  const lines = text.split('\n', 20).map(line => line.replace(/(?<=(?:^|[\t;,|])\s*)"[^"]*"/g, ''))
  const ranks = ['\t', ';', ',', '|'].map(sign => {
    const counts = lines.map(line => line.split(sign).length - 1).filter(Boolean)
    const alike = (count: number) => counts.filter(one => one === count).length
    const usual = counts.reduce((best, count) => (alike(count) > alike(best) ? count : best), 0)
    return { sign, lines: alike(usual), usual }
  })
  const likely = ranks.filter(
    ({ sign, lines: count }) => sign === ',' || count > (sign === '\t' ? 0 : 2) || lines[0]?.includes(sign),
  )
  return likely.reduce((a, b) => ((b.lines - a.lines || b.usual - a.usual) > 0 ? b : a)).sign
}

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
