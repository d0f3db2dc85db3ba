/** What a page shows as it is written, and its tags. */
const untouched = /(<(style|script|pre|code|svg|math|textarea)\b.*?<\/\2\s*>|<!--.*?-->|<[^<>]*>)/is

/** Between single signs only what no price and no name of a variable looks like. */
const formula =
  /\$\$(.{1,2000}?)\$\$|\\\[(.{1,2000}?)\\\]|\\\((.{1,500}?)\\\)|\$((?=\S)(?:[^$]{0,200}?(?:\\[a-z]|\^|\b[a-z]_)[^$]{0,200}?|[a-z]{1,2}|[a-z] ?(?:=|&[lg]t;)[^$]{1,200}?)(?<=\S))\$(?!\d)/gis

const entities: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&amp;': '&', '&nbsp;': ' ' }

/** Models write formulas in LaTeX, as in their answers. On paper and in Word they are set as such. */
export async function withFormulas(html: string): Promise<string> {
  if (html.search(formula) < 0) return html
  const { default: katex } = await import('katex')
  const set = (written: string, ...[shown, block, inline, single]: string[]) => {
    const tex = (shown ?? block ?? inline ?? single ?? '').replace(/&\w+;/g, entity => entities[entity] ?? entity)
    const options = { output: 'mathml', displayMode: (shown ?? block) !== undefined, strict: 'ignore' } as const
    try {
      return katex.renderToString(tex, options)
    } catch {
      return written // as the model will see it
    }
  }
  return html
    .split(untouched)
    .map((piece, i) => (i % 3 === 0 ? piece.replace(formula, set) : i % 3 === 1 ? piece : ''))
    .join('')
}
