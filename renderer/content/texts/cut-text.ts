/** Pieces of at most that length: after a line where there is one, else after a word, and never inside a character. */
export function cutText(text: string, longest: number): string[] {
  const pieces: string[] = []
  let start = 0
  while (text.length - start > longest) {
    const room = text.slice(start, start + longest)
    const lastWord = room.lastIndexOf(' ') + 1
    const whole = /[\ud800-\udbff]/.test(room.at(-1) ?? '') ? longest - 1 : longest
    const length = room.lastIndexOf('\n') + 1 || (lastWord > longest / 2 ? lastWord : whole)
    pieces.push(room.slice(0, length))
    start += length
  }
  return [...pieces, text.slice(start)]
}
