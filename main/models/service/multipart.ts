import { randomBytes } from 'node:crypto'

export interface MultipartFile {
  /** The form's field. */
  name: string
  filename: string
  mime: string
  bytes: Uint8Array
}

/** A form with files, as services take pictures and sounds: its fields first, then its files. `type` is its Content-Type. */
export function buildMultipart(
  fields: Record<string, string>,
  files: MultipartFile[],
): { body: Uint8Array<ArrayBuffer>; type: string } {
  const boundary = `----zivel${randomBytes(8).toString('hex')}`
  const head = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${quotable(name)}"`
  const pieces = [
    ...Object.entries(fields).map(([name, value]) => `${head(name)}\r\n\r\n${value}\r\n`),
    ...files.flatMap(({ name, filename, mime, bytes }) => [
      `${head(name)}; filename="${quotable(filename)}"\r\nContent-Type: ${quotable(mime)}\r\n\r\n`,
      bytes,
      '\r\n',
    ]),
    `--${boundary}--\r\n`,
  ]
  return {
    body: Buffer.concat(pieces.map(piece => (typeof piece === 'string' ? Buffer.from(piece) : piece))),
    type: `multipart/form-data; boundary=${boundary}`,
  }
}

/** As browsers do it: a quote or a line break in a name would end it, and the rest be read as further headers. */
function quotable(text: string): string {
  return text.replace(/["\r\n]/g, encodeURIComponent)
}
