import { chroma, colorDistance, contrast, hueDistance } from '../../../shared/slides/colors'

/** Not everybody sees hues, and not every printer has them. */
const leastBetween = 1.25

/**
 * The wanted colours, but for those that are too much like one before them: neighbours in a legend differ in lightness,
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
