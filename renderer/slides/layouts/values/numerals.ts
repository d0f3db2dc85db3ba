/** `way`: as PowerPoint names it, "alphaLcParenR" and the like. */
export function counted(number: number, way: string): string {
  const letter = String.fromCharCode(96 + (((number - 1) % 26) + 1))
  const digits = /^alphaLc/.test(way) ? letter : /^alphaUc/.test(way) ? letter.toUpperCase() : String(number)
  if (/ParenBoth$/.test(way)) return `(${digits})`
  return digits + (/ParenR$/.test(way) ? ')' : /Period$/.test(way) ? '.' : '')
}
