import { translate } from '../../shared/texts/translate'

/**
 * Text files of any age: UTF-8, else the older Chinese encoding. Fails for what is no text. With `isCut` the bytes
 * may end inside a letter.
 */
export function decodeText(bytes: Uint8Array, isCut = false): string {
  if (bytes.subarray(0, 8000).includes(0)) throw new Error(translate('这看起来是二进制文件，暂不支持'))
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: isCut })
  } catch {
    return new TextDecoder('gb18030').decode(bytes, { stream: isCut })
  }
}

/** A notebook as text: what was written between the code, and the code in fences. Undefined when it is none. */
export function notebookText(bytes: Uint8Array): string | undefined {
  try {
    const { cells }: { cells: { cell_type?: string; source?: string | string[] }[] } = JSON.parse(decodeText(bytes))
    return cells
      .map(({ cell_type, source = '' }) => {
        const written = Array.isArray(source) ? source.join('') : source
        return cell_type === 'code' ? `\`\`\`python\n${written}\n\`\`\`` : written
      })
      .join('\n\n')
  } catch {
    return undefined
  }
}

/** Rows of a file with separated values. A quoted field may hold separators and line breaks. */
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
    const char = text[i]
    if (quoted) {
      if (char !== '"') field += char
      else if (text[i + 1] === '"') field += text[++i]
      else quoted = false
    } else if (char === '"') quoted = true
    else if (char === separator) endField()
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
