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
