/*
 * Builds a presentation package part by part, starting from an empty one. The theme comes first,
 * then the master with its layouts, the settings, the slides with their notes, and last the
 * presentation part that lists them. The parts find each other through relationships, so an id
 * written into the XML has to be the same as the one in the relationship list beside it. The
 * package is handed back unsaved.
 */
import { el, namespaces, presentationRoot, wrap } from '../../../../shared/office/write-xml'
import { usualPage } from '../../../../shared/slides/elements'
import type { DeckWriteInput } from '../deck-write-input'
import { emuPerPoint } from '../slide/units'
import { slideList, writeSlides } from '../slide/write-slides'
import { background, masterId, themeFaces } from './masters'
import { notesOf, putNotesMaster } from './notes'
import { OfficePackage, relationship } from './office-package'
import { ownLayoutPart, ownMaster, putOwnLayouts } from './own-layouts'
import { putProperties } from './properties'
import { writeTheme } from './theme'

const presentation = 'ppt/presentation.xml'
const themePart = 'ppt/theme/theme1.xml'

/** Parts that say nothing of ours, but that presentation programs expect. By the kind of their relationship. */
const settings = {
  presProps: presentationRoot('p:presentationPr', {}),
  viewProps: presentationRoot(
    'p:viewPr',
    {},
    '<p:normalViewPr><p:restoredLeft sz="15620"/><p:restoredTop sz="94660"/></p:normalViewPr>',
    '<p:gridSpacing cx="76200" cy="76200"/>',
  ),
  tableStyles: el('a:tblStyleLst', { 'xmlns:a': namespaces.a, def: '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}' }),
}

/** A deck in a package of its own: its master and layouts are in the deck's theme. */
export async function freshPackage(input: DeckWriteInput): Promise<OfficePackage> {
  const { theme } = input
  const file = new OfficePackage()
  file.putXml(themePart, writeTheme(theme), 'theme+xml')
  putOwnLayouts(file, theme, themePart)
  // One key serves as file name, content type and, further down, relationship kind: `presProps`
  // gives `ppt/presProps.xml` and `presentationml.presProps+xml`. Renaming a key changes all
  // three.
  for (const [kind, xml] of Object.entries(settings)) file.putXml(`ppt/${kind}.xml`, xml, `presentationml.${kind}+xml`)

  // Notes of nothing but blanks come back from `notesOf` as an empty string and are not counted.
  const notes = input.slides.filter(notesOf).length
  // Has to follow the writing of `theme1.xml`: the notes master takes the first free theme name,
  // which is then `theme2.xml`. Done earlier, it would take the first name, and the deck's theme
  // would overwrite it.
  const notesMaster = notes > 0 ? putNotesMaster(file, theme) : ''
  const parts = await writeSlides(file, input, {
    emuScale: 1,
    layout: ownLayoutPart,
    notesMaster,
    prefix: '',
    look: () => ({ bg: background(theme.bg) }),
  })
  // Slides count from `rId100`, well clear of the fixed ids: 1 is the master, 2 the theme, 3 to 5
  // the settings and 6 the notes master.
  const slides = parts.map((part, i) => relationship(`rId${100 + i}`, 'slide', presentation, part))
  file.putXml(presentation, writePresentation(slideList(slides), notes > 0), 'presentationml.presentation.main+xml', [
    relationship('rId1', 'slideMaster', presentation, ownMaster),
    relationship('rId2', 'theme', presentation, themePart),
    ...Object.keys(settings).map((kind, i) => relationship(`rId${3 + i}`, kind, presentation, `ppt/${kind}.xml`)),
    ...(notesMaster ? [relationship('rId6', 'notesMaster', presentation, notesMaster)] : []),
    ...slides,
  ])
  // Ids only need to be unique within one source, so this `rId1` of the package itself does not
  // clash with the one of the presentation. With an empty source the target becomes
  // `ppt/presentation.xml`.
  const start = relationship('rId1', 'officeDocument', '', presentation)
  putProperties(file, { ...input, slides: slides.length, notes }, [start], ['rId2', 'rId3'])
  return file
}

/**
 * The schema fixes the order of these elements: masters, notes master, slides, sizes, then text
 * style. `rId1` and `rId6` must match the relationships that `freshPackage` passes along.
 */
function writePresentation(slides: string, withNotes: boolean): string {
  return presentationRoot(
    'p:presentation',
    { saveSubsetFonts: 1 },
    wrap('p:sldMasterIdLst', el('p:sldMasterId', { id: masterId, 'r:id': 'rId1' })),
    withNotes && '<p:notesMasterIdLst><p:notesMasterId r:id="rId6"/></p:notesMasterIdLst>',
    wrap('p:sldIdLst', slides),
    el('p:sldSz', { cx: usualPage.w * emuPerPoint, cy: usualPage.h * emuPerPoint }),
    '<p:notesSz cx="6858000" cy="9144000"/>',
    wrap('p:defaultTextStyle', el('a:lvl1pPr', { marL: 0, algn: 'l' }, el('a:defRPr', { sz: 1800 }, themeFaces('mn')))),
  )
}
