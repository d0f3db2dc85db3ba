/** The time that a stretch takes grows with the square of its length. This one takes some milliseconds. */
const longest = 5000

/** Spaces, and letters between which a line may end anyway. */
const breaks = /[ \t\n\u3000\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/

/** Whether a long stretch of the text, such as encoded bytes, has no place where a new line could begin. */
export function isUnbroken(text: string): boolean {
  for (let start = 0; start + longest <= text.length; ) {
    let at = start + longest - 1
    while (at >= start && !breaks.test(text.charAt(at))) at--
    if (at < start) return true
    start = at + 1
  }
  return false
}
