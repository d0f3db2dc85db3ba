import { css, tag } from '../markup'

export interface TabStop {
  /** From where lines begin to where words go on after a tab. */
  tab?: number
  /** Words end at the tab, as prices do. */
  endsAtTab?: boolean
}

/** Browsers know only tabs at which words go on. `write`: some of the runs, as HTML. */
export function withTab<Run extends { text: string }>(
  runs: readonly Run[],
  { tab = 0, endsAtTab }: TabStop,
  write: (runs: Run[]) => string,
): string {
  const text = runs.map(run => run.text).join('')
  const start = text.indexOf('\t') + 1
  if (!endsAtTab || !start || text.includes('\n', start)) return write([...runs])
  const [before, after]: [Run[], Run[]] = [[], []]
  let at = 0
  for (const run of runs) {
    const cut = Math.max(0, start - at)
    if (cut > 0) before.push({ ...run, text: run.text.slice(0, cut) })
    if (cut < run.text.length) after.push({ ...run, text: run.text.slice(cut) })
    at += run.text.length
  }
  const style = css({ float: 'right', 'margin-right': `max(0px, calc(100% - ${tab}px))` })
  return write(before) + tag('span', { style }, write(after))
}
