import type { PlaceLook } from '../../../../shared/slides/template-designs'

export interface TypedLine {
  text: string
  level: 0 | 1 | 2
  /** Among points: whether it stands over or under these, and is none. */
  isPlain?: boolean
}

const hyphen = /^\s*(?:[-–*]\s+|[•·]\s*)(?=\S)/

/**
 * Lines of a text that begin with a hyphen are points, and have the marks of the place in its stead. Where old lines stood
 * under others, models read these so, and write their own like them.
 */
export function typedPoints(
  lines: string[],
  { levels: [first, second], hasLinesBelow }: Pick<PlaceLook, 'levels' | 'hasLinesBelow'>,
): TypedLine[] {
  if (hasLinesBelow && lines.some(line => hyphen.test(line)))
    return lines.map(line => ({ text: line.replace(hyphen, ''), level: hyphen.test(line) ? 1 : 0, isPlain: false }))
  const arePoints = lines.filter(line => hyphen.test(line)).length > 1 && !!(first?.mark ?? second?.mark)
  return lines.map(line => {
    if (!arePoints) return { text: line, level: 0 }
    if (!hyphen.test(line)) return { text: line, level: 0, isPlain: true }
    return { text: line.replace(hyphen, ''), level: first?.mark ? 0 : 1, isPlain: false }
  })
}

/** What people typed before each line of a place that has no marks of its own. */
export function typedSign({ sample, levels: [first] }: Pick<PlaceLook, 'sample' | 'levels'>): string {
  const lines = sample.split('\n').filter(line => line.trim())
  const [sign = '', ...others] = lines.map(line => hyphen.exec(line)?.[0])
  return !first?.mark && others.length > 0 && others.every(other => other === sign) ? sign : ''
}
