// The master and the layouts of a deck without a template, for the slides that somebody adds to it later.

import { el, presentationRoot, wrap } from '../../../../shared/office/write-xml'
import { type Box, type LaidSlide, type TextPlace, usualPage } from '../../../../shared/slides/elements'
import { type OwnLayoutType, ownLayouts, titleTypes } from '../../../../shared/slides/own-layouts'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { position, presetGeometry } from '../slide/geometry'
import { kindOfBox } from '../slide/text'
import { background, masterColors, masterId, shapeTree, textLevel } from './masters'
import { type OfficePackage, relationship } from './office-package'
import { colorMap, hasDarkPage } from './theme'

export const ownMaster = 'ppt/slideMasters/slideMaster1.xml'

/**
 * The order of these keys numbers everything: the first type gets `slideLayout1.xml`, `rId1` and
 * the first layout id. `putOwnLayouts` and `writeMaster` both count by it and so agree.
 */
const types = Object.keys(ownLayouts) as OwnLayoutType[]
const partOf = (type: OwnLayoutType) => `ppt/slideLayouts/slideLayout${types.indexOf(type) + 1}.xml`

/** The part of the layout that a slide is bound to. */
export function ownLayoutPart({ part }: LaidSlide): string {
  // `part` is the kind of slide here, not a path in the package. One that matches no layout is
  // bound to the blank one.
  return partOf(types.find(type => type === part) ?? 'blank')
}

/**
 * The layouts take `rId1` onwards, as `writeMaster` lists them, and the theme takes the next: with
 * five layouts, `rId6`. Links need only the names of parts, so the master can be written before
 * its layouts.
 */
export function putOwnLayouts(file: OfficePackage, theme: DeckTheme, themePart: string): void {
  file.putXml(ownMaster, writeMaster(theme), 'presentationml.slideMaster+xml', [
    ...types.map((type, i) => relationship(`rId${i + 1}`, 'slideLayout', ownMaster, partOf(type))),
    relationship(`rId${types.length + 1}`, 'theme', ownMaster, themePart),
  ])
  for (const type of types) {
    const { name, places } = ownLayouts[type]
    const sheet = el('p:cSld', { name }, shapeTree(...placeholders(type, places)))
    // Master and layout must point at each other, so every layout gets this link back.
    file.putXml(
      partOf(type),
      presentationRoot('p:sldLayout', { type, preserve: 1 }, sheet, masterColors),
      'presentationml.slideLayout+xml',
      [relationship('rId1', 'slideMaster', partOf(type), ownMaster)],
    )
  }
}

function writeMaster(theme: DeckTheme): string {
  // Layout ids go on from the master's own, because both share one range and may not repeat: the
  // master has 2147483648, the first layout 2147483649.
  const list = types.map((_, i) => el('p:sldLayoutId', { id: masterId + 1 + i, 'r:id': `rId${i + 1}` }))
  const shapes = placeholders('obj', [{ type: 'title' }, { type: 'body', idx: '1' }])
  return presentationRoot(
    'p:sldMaster',
    {},
    wrap('p:cSld', background(theme.bg), shapeTree(...shapes)),
    colorMap(hasDarkPage(theme)),
    wrap('p:sldLayoutIdLst', ...list),
    wrap(
      'p:txStyles',
      wrap('p:titleStyle', textLevel(1, 2600, 'mj')),
      wrap('p:bodyStyle', textLevel(1, 2000), textLevel(2, 1800)),
      wrap('p:otherStyle', textLevel(1, 1800)),
    ),
  )
}

/**
 * Points. The margin of 56 on both sides makes up the 112 taken from the width.
 */
const [left, width, gap] = [56, usualPage.w - 112, 40]

/** A title, and below it the other places side by side. */
function placeholders(type: OwnLayoutType, places: readonly TextPlace[]): string[] {
  const isPage = type === 'title' || type === 'secHead'
  // All places but the title share the width, with a gap between neighbours. On a page 960 wide,
  // two of them get (848 + 40) / 2 - 40 = 404 each, at x 56 and 500, and the second ends at 904,
  // the right margin. `Math.max` prevents a division by zero when the title stands alone.
  const w = (width + gap) / Math.max(1, places.length - 1) - gap
  return places.map((place, i) => {
    const isTitle = titleTypes.includes(place.type ?? '')
    // The title has to be first in the list, since `i - 1` puts the place after it at the left
    // margin. Title pages have the title from 180 to 260 and text from 280 to 380; other layouts
    // have them from 40 to 90 and from 110 to 494.
    const box: Box = isTitle
      ? { x: left, y: isPage ? 180 : 40, w: width, h: isPage ? 80 : 50 }
      : { x: left + (i - 1) * (w + gap), y: isPage ? 280 : 110, w, h: isPage ? 100 : 384 }
    const name = isTitle ? 'Title' : 'Text'
    // Ids begin at 2, as the group around the shapes has 1.
    return wrap(
      'p:sp',
      wrap('p:nvSpPr', el('p:cNvPr', { id: i + 2, name: `${name} Placeholder ${i + 2}` }), kindOfBox(place)),
      wrap('p:spPr', position(box, { emuScale: 1 }), presetGeometry('rect')),
      wrap(
        'p:txBody',
        '<a:bodyPr><a:normAutofit/></a:bodyPr><a:lstStyle/>',
        wrap('a:p', wrap('a:r', '<a:rPr lang="en-US"/>', wrap('a:t', name))),
      ),
    )
  })
}
