/**
 * What stands above each page or slide in a document's text: "--- Page 4 ---", or "--- Page 4 (printed: ii) ---". A sheet
 * has a name there.
 */
const mark = /^--- ([^\d：]*\d+[^\d：]{0,2}(?: \(printed: .+\)|（印着 .+）)?) ---$/

/** "Page 4", where the line begins it. */
export const pageBegunBy = (line: string) => mark.exec(line)?.[1]

/** The mark of the page that goes on below these lines, unless a new one begins there. */
export function markOfPage(above: readonly string[], next = ''): string | undefined {
  return pageBegunBy(next) ? undefined : above.findLast(line => mark.test(line))
}
