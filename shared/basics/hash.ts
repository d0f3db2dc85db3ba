/** A short name for a text: FNV-1a, 32 bits. The same text always gets the same one. */
export function fnvHash(text: string): string {
  return fnvNumber(text).toString(36)
}

export function fnvNumber(text: string): number {
  let hash = 0x811c9dc5
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193)
  return hash >>> 0
}
