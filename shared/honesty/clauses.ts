/** Of a flood of text only so much is looked through at each end: that is where people and models say what it is about. */
const endsRead = 20_000

/** Each ends with its mark. What stands in code, quotes and attached files is said by somebody else. */
export function clausesOf(text: string): string[] {
  const ends = text.length > 2 * endsRead ? `${text.slice(0, endsRead)}\n${text.slice(-endsRead)}` : text
  return ends
    .replace(/```[\s\S]*?```|<file name[\s\S]*?<\/file>|“[^“”]*”|"[^"\n]*"|「[^「」]*」/g, '')
    .split(/(?<=[，。！？；：,;:?\n]|!(?!\[))|(?<=\.)\s/)
    .map(clause => clause.trim())
    .filter(Boolean)
}
