import type { TextRun } from '../../../../shared/slides/elements'
import { slanted } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'

/**
 * A line in which the stressed words look as a company writes them. `usual`: what all of the line has. `isOnly`: nothing
 * else stands in its place.
 */
export function asHouseStresses(
  runs: TextRun[],
  usual: Omit<TextRun, 'text'>,
  { kind, stressed, stressedLine }: Pick<PlaceLook, 'kind' | 'stressed' | 'stressedLine'>,
  isOnly: boolean,
): TextRun[] {
  const [first, ...others] = runs
  if (stressedLine && !isOnly && others.length === 0 && first?.bold && !usual.bold)
    return [{ ...first, color: stressedLine, isStressed: true }]
  // A whole line is a heading, but in a title it stands out from the others.
  if (!stressed || (runs.length === 1 && (isOnly || kind !== 'title'))) return runs
  const { color, bold, italic } = stressed
  return runs.map(run => {
    const isStressed = (run.bold && !usual.bold) || (italic && run.italic && !usual.italic)
    return isStressed ? { ...run, color, bold: bold ?? usual.bold, ...(italic && slanted(run.text)), isStressed } : run
  })
}
