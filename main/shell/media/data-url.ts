/** The bytes of a data URL and their type, which may be empty. Null for any other text. */
export function decodeDataUrl(address: string): { type: string; bytes: Uint8Array } | null {
  const comma = address.indexOf(',')
  const [, type = '', parameters = ''] =
    /^\s*data:([\w.+-]+\/[\w.+-]+)?((?:;[^,]*)?)$/i.exec(address.slice(0, comma)) ?? []
  if (comma < 0 || !/^\s*data:/i.test(address)) return null
  const data = address.slice(comma + 1)
  const bytes = /;base64$/i.test(parameters.trim()) ? Buffer.from(data, 'base64') : Buffer.from(decodePercent(data))
  return { type: type.toLowerCase(), bytes }
}

/** Texts with a stray per cent sign stay as they are. */
export function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
