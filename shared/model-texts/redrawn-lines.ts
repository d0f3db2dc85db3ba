/** Programs that count their progress draw a line again and again from its start. Only what a terminal still shows of it. */
export function withoutRedrawn(text: string): string {
  return text.includes('\r') ? text.split('\n').map(lastDrawn).join('\n') : text
}

/** A return at the end stays: it may belong to a line break, or what comes next is drawn over the line. */
function lastDrawn(line: string): string {
  let end = line.length
  while (line[end - 1] === '\r') end--
  return line.slice(line.lastIndexOf('\r', end - 1) + 1)
}
