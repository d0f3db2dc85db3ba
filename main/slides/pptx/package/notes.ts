/*
 * Writes the speaker notes of a deck: a master for the notes pages, and one page for each slide it
 * is called for. The master has to be known first, since a page links to it and takes the position
 * of its boxes from it. A fresh deck calls `putNotesMaster` directly, while `notesMasterOf` serves
 * a presentation that exists already and also enters a new master there. Master and pages build
 * their boxes from the same small table, which keeps them matched.
 */
import { type Attributes, el, escapeXml, namespaces, presentationRoot, wrap } from '../../../../shared/office/write-xml'
import type { LaidSlide } from '../../../../shared/slides/elements'
import { type DeckLanguages, languageOf } from '../../../../shared/slides/language'
import { runsLeftwards } from '../../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { presetGeometry } from '../slide/geometry'
import { kindOfBox, linesOf } from '../slide/text'
import { masterColors, shapeTree, textLevel } from './masters'
import { type OfficePackage, relationship } from './office-package'
import { colorMap, writeTheme } from './theme'

export function notesOf(slide: LaidSlide): string {
  return slide.notes?.trim() ?? ''
}

/** Adds the page that notes are printed on, with a theme of its own. Answers its part. */
export function putNotesMaster(file: OfficePackage, theme: DeckTheme): string {
  // Counts up until a name is free: with `theme1.xml` and `theme2.xml` taken it answers
  // `theme3.xml`. An opened file may hold any number of them, and `putXml` would replace a part of
  // the same name.
  const free = (stem: string, n = 1): string => (file.has(`${stem}${n}.xml`) ? free(stem, n + 1) : `${stem}${n}.xml`)
  const [master, themePart] = [free('ppt/notesMasters/notesMaster'), free('ppt/theme/theme')]
  file.putXml(master, writeNotesMaster(), 'presentationml.notesMaster+xml', [
    relationship('rId1', 'theme', master, themePart),
  ])
  file.putXml(themePart, writeTheme(theme, 'Tavrin Notes'), 'theme+xml')
  return master
}

/** The notes master of a presentation, which gets one if it has none. */
export async function notesMasterOf(file: OfficePackage, presentation: string, theme: DeckTheme): Promise<string> {
  const links = await file.linksOf(presentation)
  const own = links.find(({ kind }) => kind === 'notesMaster')
  if (own) return own.part
  const master = putNotesMaster(file, theme)
  // A telling id instead of a number, as the presentation's own links may already use any `rId`
  // with a number.
  const link = relationship('rIdTavrinNotes', 'notesMaster', presentation, master)
  // Some programs declare the prefix on each element that uses it.
  const entry = el('p:notesMasterIdLst', { 'xmlns:r': namespaces.r }, el('p:notesMasterId', { 'r:id': link.id }))
  // The schema wants the notes master list right after the list of slide masters, so it is put
  // behind that closing tag.
  const xml = (await file.text(presentation)).replace('</p:sldMasterIdLst>', end => end + entry)
  // No type is passed, so the presentation keeps the one it has. The old links must be passed
  // along, because the list given here replaces the whole former one.
  file.putXml(presentation, xml, undefined, [...links, link])
  return master
}

function writeNotesMaster(): string {
  // In EMU, on a notes page of 6858000 by 9144000. The picture is centred: 381000 + 6096000 leaves
  // 381000 on the right. It ends at 4114800, and the words begin 228600 below that.
  const at = (x: number, y: number, cx: number, cy: number) =>
    wrap('p:spPr', wrap('a:xfrm', el('a:off', { x, y }), el('a:ext', { cx, cy })), presetGeometry('rect'))
  const shapes = shapeTree(
    placeholder('picture', {}, at(381000, 685800, 6096000, 3429000)),
    placeholder('words', {}, at(685800, 4343400, 5486400, 4114800), textBody([''])),
  )
  return presentationRoot(
    'p:notesMaster',
    {},
    wrap('p:cSld', '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>', shapes),
    colorMap(),
    wrap('p:notesStyle', textLevel(1, 1200)),
  )
}

/** `slide` and `master`: the parts to which they belong. */
export function putNotesSlide(
  file: OfficePackage,
  part: string,
  { notes, slide, master }: { notes: string; slide: string; master: string },
  languages: DeckLanguages,
): void {
  // Direction is decided line by line, so one note can mix both. The paragraph properties must
  // stand before the run, and the words are escaped here because `textBody` takes finished markup.
  const lines = linesOf(notes).map(
    line =>
      (runsLeftwards(line) ? '<a:pPr algn="r" rtl="1"/>' : '') +
      wrap('a:r', el('a:rPr', { ...languageOf(line, notes, languages), dirty: 0 }), wrap('a:t', escapeXml(line))),
  )
  // The empty `p:spPr` lets both boxes inherit position and size from the master's placeholders.
  const shapes = shapeTree(
    placeholder('picture', { noRot: 1, noChangeAspect: 1 }, '<p:spPr/>'),
    placeholder('words', {}, '<p:spPr/>', textBody(lines)),
  )
  const xml = presentationRoot('p:notes', {}, wrap('p:cSld', shapes), masterColors)
  // These links lead from the notes to the slide. The one from the slide to its notes is left to
  // the caller, as `addNotes` does for a part it has newly made.
  file.putXml(part, xml, 'presentationml.notesSlide+xml', [
    relationship('rId1', 'notesMaster', part, master),
    relationship('rId2', 'slide', part, slide),
  ])
}

/**
 * Shape ids begin at 2 because the group header in `shapeTree` has 1. `type` and `idx` are what
 * ties a box on a page to its counterpart on the master.
 */
const placeholders = {
  picture: { id: 2, name: 'Slide Image Placeholder 1', type: 'sldImg', idx: '2' },
  words: { id: 3, name: 'Notes Placeholder 2', type: 'body', idx: '1' },
}

function placeholder(which: keyof typeof placeholders, locks: Attributes, ...inner: string[]): string {
  const { id, name, ...place } = placeholders[which]
  return wrap('p:sp', wrap('p:nvSpPr', el('p:cNvPr', { id, name }), kindOfBox(place, locks)), ...inner)
}

function textBody(paragraphs: string[]): string {
  return wrap('p:txBody', '<a:bodyPr/><a:lstStyle/>', ...paragraphs.map(inner => wrap('a:p', inner)))
}
