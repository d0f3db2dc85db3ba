/** In the text of a PDF each page begins with a line of its own that numbers it. */
const marker = /^--- (?:Page (\d+)(?: \(printed: .+\))?|第 (\d+) 页(?:（印着 .+）)?) ---$/gm

export const isMarkerLine = (line: string) => line.search(marker) === 0

export interface PageMarker {
  /** Where its line starts in the text. */
  at: number
  page: number
}

export function pageMarkers(text: string): PageMarker[] {
  return [...text.matchAll(marker)].map(({ index, 1: english, 2: chinese }) => ({
    at: index,
    page: Number(english ?? chinese),
  }))
}

/** The pages of a PDF that a part of its text touches. */
export function pageRange(text: string, from: number, to: number): [first: number, last: number] | undefined {
  const before = pageMarkers(text).filter(({ at }) => at < to)
  const last = before.at(-1)
  if (!last) return undefined
  const first = before.findLast(({ at }) => at <= from) ?? last
  return [first.page, last.page]
}
