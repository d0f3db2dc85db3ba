/** The lines of a body: one fact in each, behind "- ". Headings and numbered lines may stand between them. */

export function toFactLines(text: string): string[] {
  return text
    .split('\n')
    .map(line => line.trim())
    .filter(line => !/^[-*]?$/.test(line))
    .map(line => (/^(#|[-*+] |\d+\. )/.test(line) ? line.replace(/^[*+] /, '- ') : `- ${line}`))
}

export function countFactLines(body: string): number {
  return body.split('\n').filter(line => /^\s*[^\s#]/.test(line)).length
}

/** Lines that say the same, give or take capitals, blanks and punctuation, have one key. Empty for what is no fact. */
export function factKey(line: string): string {
  return line
    .trim()
    .toLowerCase()
    .replace(/^([-*+]|\d+\.)\s*/, '')
    .replaceAll('[stated]', '')
    .replace(/[\s，。,.;；:：!！?？、"'“”‘’()（）[\]【】]/g, '')
}

/** Those of the lines that say something which the body doesn't, each once. */
export function factsNotIn(body: string, lines: string[]): string[] {
  const known = new Set(['', ...body.split('\n').map(factKey)])
  return lines.filter(line => {
    const key = factKey(line)
    return !known.has(key) && known.add(key)
  })
}

export function changedFacts(before: string, after: string): { added: string[]; removed: string[] } {
  return { added: factsNotIn(before, after.split('\n')), removed: factsNotIn(after, before.split('\n')) }
}
