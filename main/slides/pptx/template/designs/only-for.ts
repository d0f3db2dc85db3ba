import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { haveOwnDrawings } from './drawn-at-parts'
import type { Leaf } from './leaves'

const saysSigning =
  /approved|signature|sign(ed)? (here|by)|unterschrift|genehmigt|firma(to|do)|aprobad|aprovad|approuvé|assinatura|podpis|签字|签名|批准|簽名|署名|承認|서명/i

/** What is drawn at each part may be good for one thing alone, however well its places suit another: stars, or lines to sign on. */
export function onlyFor(parts: Leaf[][], leaves: Leaf[]): Pick<NamedDesign, 'onlyFor'> {
  const drawn = leaves.filter(({ kind }) => kind === 'drawn')
  const stars = drawn.filter(({ preset = '' }) => /^star\d/.test(preset))
  if (stars.length === parts.length) return { onlyFor: 'awards' }
  // Lines and bars are no drawings.
  const byHand = leaves.filter(({ kind, outline }) => kind !== 'drawn' || outline)
  if (haveOwnDrawings(parts, byHand)) return { onlyFor: 'drawings' }
  const isToSignOn = ({ box: { x, y, w, h } }: Leaf) => {
    const over = parts.flat().filter(({ box }) => box.x < x + w && box.x + box.w > x)
    const isFree = over.every(({ box }) => box.y >= y - h || box.y + box.h < y - leastToSign)
    return h < 0.02 * w && isFree && over.some(({ box }) => Math.abs(box.y - y) < 0.5 * leastToSign)
  }
  const isSigned = leaves.some(({ words }) => saysSigning.test(words))
  return isSigned && drawn.filter(isToSignOn).length === parts.length ? { onlyFor: 'signing' } : {}
}

/** In EMU, over the line. */
const leastToSign = 250_000

const told = {
  awards: 'each part has a star: only for awards and what else is best',
  drawings: 'each part has a drawing of its own, which stays: only for a slide about what these show',
  signing: 'each part has a line to sign on: only for what people are to sign',
}

export const describeOnlyFor = ({ onlyFor }: NamedDesign) => (onlyFor ? [told[onlyFor]] : [])
