const pieceLength = 32 * 1024

/**
 * The JSON text of plain data, in pieces. Megabytes of it are written several times as fast as in one text, which has to
 * be joined and copied in fresh memory, and is twice as wide all over for a single "…".
 */
export function jsonPieces(data: object): string[] {
  const pieces: string[] = []
  let piece = ''
  writeValue(data, text => {
    piece += text
    if (piece.length < pieceLength) return
    pieces.push(piece)
    piece = ''
  })
  return [...pieces, piece]
}

type Write = (text: string) => void

function writeValue(value: unknown, write: Write): void {
  if (typeof value === 'string' && value.length > pieceLength) writeLongText(value, write)
  else if (Array.isArray(value)) writeList(value, write)
  else if (typeof value === 'object' && value !== null && !('toJSON' in value)) writeRecord(value, write)
  else write(JSON.stringify(value) ?? 'null')
}

/** A character that is cut in two is written as the escapes of its halves, and read as one again. */
function writeLongText(text: string, write: Write): void {
  write('"')
  for (let at = 0; at < text.length; at += pieceLength) {
    write(JSON.stringify(text.slice(at, at + pieceLength)).slice(1, -1))
  }
  write('"')
}

function writeList(list: unknown[], write: Write): void {
  write('[')
  for (const [index, item] of list.entries()) {
    if (index > 0) write(',')
    writeValue(item, write)
  }
  write(']')
}

function writeRecord(record: object, write: Write): void {
  const fields = Object.entries(record).filter(([, field]) => field !== undefined)
  write('{')
  for (const [index, [name, field]] of fields.entries()) {
    write(`${index > 0 ? ',' : ''}${JSON.stringify(name)}:`)
    writeValue(field, write)
  }
  write('}')
}
