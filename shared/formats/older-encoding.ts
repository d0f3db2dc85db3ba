/**
 * The encoding of a text that isn't UTF-8: that of Windows in western Europe, or the Chinese one. Nearly any bytes read
 * as either. But Chinese characters are pairs of high bytes, while an ä or é stands alone among plain letters.
 */
export function olderEncodingOf(bytes: Uint8Array): 'windows-1252' | 'gb18030' {
  let [single, longer] = [0, 0]
  for (let i = 0; i < bytes.length; i++) {
    const start = i
    while ((bytes[i] ?? 0) > 0x7f) i++
    if (i - start === 1) single++
    else if (i > start) longer++
  }
  return single > longer ? 'windows-1252' : 'gb18030'
}

/** What Windows calls "Unicode": Excel exports such texts, and its older PowerShell writes every output so. */
export function wideEncodingOf([first, second, third, fourth]: Uint8Array): 'utf-16le' | 'utf-16be' | undefined {
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  const isWider = third === 0 && fourth === 0
  return first === 0xff && second === 0xfe && !isWider ? 'utf-16le' : undefined
}

/** Text files of any age: UTF-8, else an older encoding. With `isCut` the bytes may end inside a letter. */
export function decodeOlder(bytes: Uint8Array, isCut = false): string {
  const wide = wideEncodingOf(bytes)
  if (wide) return new TextDecoder(wide).decode(bytes, { stream: isCut })
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: isCut })
  } catch {
    return new TextDecoder(olderEncodingOf(bytes)).decode(bytes, { stream: isCut })
  }
}

/** Windows in Chinese writes the names in archives in its own encoding, which unpackers take for Western letters. */
export function nameInArchive(name: string): string {
  if (/[^\x00-\xff]/.test(name) || !/[\x80-\xff]{2}/.test(name)) return name
  return decodeOlder(Uint8Array.from(name, letter => letter.charCodeAt(0)))
}

/** What page scripts call a code page of Windows. */
export function charsetOf(codePage: number | string = 1252): string {
  const others: Record<string, string> = {
    ...{ 936: 'gbk', 950: 'big5', 932: 'shift_jis', 949: 'euc-kr', 54936: 'gb18030', 65001: 'utf-8' },
    ...{ 874: 'windows-874', 20866: 'koi8-r', 28592: 'iso-8859-2' },
  }
  return others[codePage] ?? (/^125[0-8]$/.test(`${codePage}`) ? `windows-${codePage}` : 'windows-1252')
}
