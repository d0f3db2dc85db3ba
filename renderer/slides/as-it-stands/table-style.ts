/*
 * Finds the style of a table by its id, first among those in the file and then, for one well-known
 * id, in a look that is written here as XML and parsed on demand.
 */
import { attribute, children, type Node, rootOf } from '../template/nodes'

/** PowerPoint's usual style, which many programs name without writing it into the file. */
const usualStyle = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}'

/**
 * Tints count in thousandths of a percent: 20_000 is a faint accent, 100_000 the full one.
 */
const filled = (by: number) =>
  `<fill><solidFill><schemeClr val="accent1"><tint val="${by}"/></schemeClr></solidFill></fill>`

const sides = ['left', 'right', 'top', 'bottom', 'insideH', 'insideV']
const line = '<ln w="12700"><solidFill><schemeClr val="lt1"/></solidFill></ln>'

const usualLook = `<tblStyle>
  <wholeTbl><tcStyle><tcBdr>${sides.map(side => `<${side}>${line}</${side}>`).join('')}</tcBdr>${filled(20_000)}</tcStyle></wholeTbl>
  <band1H><tcStyle>${filled(40_000)}</tcStyle></band1H>
  ${['firstRow', 'lastRow', 'firstCol', 'lastCol'].map(part => `<${part}><tcTxStyle b="on"><schemeClr val="lt1"/></tcTxStyle><tcStyle>${filled(100_000)}</tcStyle></${part}>`).join('')}
</tblStyle>`

export function tableStyle(styles: Node, id: string | undefined): Node {
  // A style in the file wins over the one built here, even under the same id.
  const own = children(styles, 'tblStyle').find(one => attribute(one, 'styleId') === id)
  return own ?? (id === usualStyle ? rootOf(usualLook) : undefined)
}
