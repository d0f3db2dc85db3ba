import type { TextPiece } from '../../../../shared/office/text-lines'
import { escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { decodedText, encodedText } from '../../../../shared/sheets/sheet-text'
import { rewritten } from '../../office/edit/text-pieces'
import { type Cell, isTextCell, storedText } from '../sheet-xml'

const run = /<r>(<rPr>(?:(?!<\/rPr>)[\s\S])*<\/rPr>)?<t(?:\s[^<>]*)?>([^<]*)<\/t><\/r>/g

type Run = TextPiece & { look: string }

/** The words of a cell that have a look of their own. `shared`: the markup of texts that cells refer to, by their place. */
export function runsOf({ attributes, inner }: Cell, shared: ReadonlyMap<number, string>): Run[] {
  const isShared = attributeOf(attributes, 't') === 's'
  const markup = isShared ? shared.get(Number(/<v>(\d+)</.exec(inner)?.[1])) : inner
  return [...(markup ?? '').matchAll(run)].map(([, look = '', text = '']) => {
    return { start: 0, end: 0, look, text: decodedText(decodeEntities(text)) }
  })
}

/** Gives the words that stay in a changed cell the look that they had. */
export function keepRuns(cell: Cell, runs: readonly Run[]): void {
  if (runs.length === 0 || !isTextCell(cell)) return
  const written = rewritten(runs, storedText(cell, [])).map(({ look, text }) => {
    return text && `<r>${look}<t xml:space="preserve">${escapeXml(encodedText(text))}</t></r>`
  })
  cell.inner = `<is>${written.join('')}</is>`
}
