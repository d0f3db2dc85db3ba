// Lines in two looks: a bold name, and behind a gap or a sign what is said of it in smaller, grey letters.
import type { TextRun } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'

/** What may part the two: a tab, several spaces, or a sign with air around it. */
const joints: Record<Joint, RegExp> = {
  '\t': /\s*\t\s*/,
  '  ': / {2,}/,
  '|': /\s+\|\s+/,
  '·': /\s+[·•]\s+/,
  '–': /\s+[–—]\s+/,
}

type Joint = NonNullable<PlaceLook['twoLooks']>['joint']

const partedAt = (text: string, joint: Joint) => joints[joint].exec(text.trim())

/** That between two parts of an old line. */
export const jointIn = (text: string, end: number): Joint | undefined =>
  (Object.keys(joints) as Joint[]).find(joint => {
    const { index = Infinity, 0: found = '' } = partedAt(text, joint) ?? {}
    return index <= end && end <= index + found.length
  })

/** `own`: how the line looks otherwise. None where it has another form. */
export function runsInTwoLooks(
  text: string,
  usual: Omit<TextRun, 'text'>,
  { twoLooks }: Pick<PlaceLook, 'twoLooks'>,
  own: LevelLook,
  scale: number,
): TextRun[] | undefined {
  const said = text.replaceAll('**', '').trim()
  const end = twoLooks && partedAt(said, twoLooks.joint)?.index
  if (!twoLooks || !end) return undefined
  const parts = [said.slice(0, end), said.slice(end)]
  return parts.flatMap((part, i) => {
    const { size, color, bold, italic } = twoLooks.looks[i] ?? own
    return stressRuns(part, undefined, {
      ...usual,
      bold: !!bold,
      ...(italic && { italic }),
      ...(color !== own.color && { color, isStressed: true }),
      ...(size !== own.size && { size: scale * size }),
    })
  })
}
