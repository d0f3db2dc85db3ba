import { chroma, colorDistance, contrast, hueDistance } from '../../../shared/slides/colors'

/** Not everybody sees hues, and not every printer has them. */
const leastBetween = 1.25

/**
 * These colours, but for those that are too much like one before them: neighbours in a legend differ in their lightness,
 * too. `picked`: what all of them lie beside. `spare`: what else there is, the best first.
 * `areThin`: as lines, orange and red would pass for one.
 */
export function toldApart(wanted: string[], spare: string[], areThin: boolean, picked?: string): string[] {
  const used = picked ? [picked] : []
  for (const color of wanted) {
    const beside = [picked, used.at(-1)].flatMap(one => one ?? [])
    const isOther = (one: string) =>
      used.every(other => colorDistance(one, other) > 60 && !(areThin && areTones(one, other)))
    // Behind one that is picked out, two greys may be alike.
    const leastTo = (one: string, other: string) => (areThin && !picked && areGreys(one, other) ? 2.5 : leastBetween)
    const isClear = (one: string) => isOther(one) && beside.every(other => contrast(one, other) >= leastTo(one, other))
    const all = [color, ...spare]
    used.push(all.find(isClear) ?? all.find(isOther) ?? color)
  }
  return picked ? used.slice(1) : used
}

const areTones = (one: string, other: string) =>
  Math.min(chroma(one), chroma(other)) > 60 && hueDistance(one, other) < 0.1 && contrast(one, other) < 2.5

const areGreys = (one: string, other: string) => Math.max(chroma(one), chroma(other)) < 40

/** The series that counts and the one that is seen first change their colours, unless it is the first and has the house's `main` one. */
export function withStrongest(colors: string[], counts: number, page: string, main: string): string[] {
  const own = colors[counts] ?? page
  const isMain = counts === 0 && colorDistance(own, main) < 30
  if (isMain && chroma(own) >= 40 && contrast(own, page) >= leastSeen) return colors
  const [strongest] = colors.toSorted((one, other) => strengthOn(page, other) - strengthOn(page, one))
  return strongest && strengthOn(page, own) < 0.95 * strengthOn(page, strongest)
    ? colors.map(color => (color === own ? strongest : color === strongest ? own : color))
    : colors
}

const leastSeen = 2.2

/** Red is seen before a dark grey, but yellow on white isn't. */
function strengthOn(page: string, color: string): number {
  return colorDistance(color, page) + (contrast(color, page) >= leastSeen ? 1.25 * chroma(color) : 0)
}
