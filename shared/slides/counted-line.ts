/** The number of a slide and what the talk is about, typed by hand into one line at its foot. */
export interface CountedLine {
  number: string
  gap: string
  said: string
  /** The number stands at its end. */
  isLast?: boolean
}

/** "3   Our year" and "Our year · 3" */
export function countedLine(text: string): CountedLine | undefined {
  const [, first, after = '', rest = ''] = /^(\d{1,3})(\s*[|·•–—/-]?\s+)(\D.*)$/.exec(text) ?? []
  if (first) return { number: first, gap: after, said: rest }
  const [, said = '', gap = '', last] = /^(.*[^\s|·•–—/-])(\s*[|·•–—/]\s*|\s{2,})(\d{1,3})$/.exec(text) ?? []
  return last ? { number: last, gap, said, isLast: true } : undefined
}
