import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type CellLook, looksIn } from '../../../../shared/sheets/cell-looks'
import { areaOf } from '../../../../shared/sheets/formula'
import { cellsText } from '../../../../shared/sheets/references'
import type { Sheet, WorkbookFile } from '../workbook-file'

/**
 * The rules by which cells of a sheet get their colours, as a text says them: `A2:C9 if $C2>5 {background: #FFFF00}`. With
 * each, its markup. Those of other kinds, such as scales, are left out.
 */
export function colorRules({ xml }: Sheet, { styles }: WorkbookFile): Map<string, string> {
  const groups = [...xml.rest.matchAll(/<conditionalFormatting\s([^<>]*)>([\s\S]*?)<\/conditionalFormatting>/g)]
  const looks = groups.length > 0 ? looksIn(styles.toString()).rules : []
  return new Map(
    groups.flatMap(([, group = '', inner = '']) =>
      [...inner.matchAll(/<cfRule\s([^<>]*)>\s*<formula>([^<]*)<\/formula>\s*<\/cfRule>/g)].flatMap(
        ([markup, attributes = '', formula = '']) => {
          const words = wordsOf(looks[Number(attributeOf(attributes, 'dxfId') ?? -1)])
          if (attributeOf(attributes, 'type') !== 'expression' || !words) return []
          const cells = (attributeOf(group, 'sqref') ?? '').split(/\s+/).filter(Boolean).map(areaOf).map(cellsText)
          return [[`${cells.join(', ')} if ${decodeEntities(formula)} {${words}}`, markup] as const]
        },
      ),
    ),
  )
}

export function dropColorRule({ xml }: Sheet, markup: string): void {
  xml.changeRest(part =>
    part.replace(markup, '').replace(/^<conditionalFormatting\s[^<>]*>\s*<\/conditionalFormatting>$/, ''),
  )
}

const wordsOf = ({ fill, color, ...marks }: CellLook = {}) =>
  [fill && `background: ${fill}`, color && `color: ${color}`, ...Object.keys(marks)].filter(Boolean).join('; ')
