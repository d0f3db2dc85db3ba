/*
 * Writes a deck through `writeDeck`, reads it back with fflate and parses its parts for the tests.
 * A deck's faults are gathered as lines of text and compared with an empty list, so a failing test
 * shows them all at once. Calls share one path in a temporary folder, so each must be awaited
 * before the next begins.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, expect } from 'vitest'
import { parseRelationships, relsPathOf, resolvePartPath } from '../../../shared/office/relationships'
import { allInside, attributeOf, parseXml } from '../../../shared/office/xml'
import type { LaidSlide, TextElement } from '../../../shared/slides/elements'
import { deckThemes } from '../../../shared/slides/themes'
import type { DeckWriteInput } from './deck-write-input'
import { writeDeck } from './write-deck'

export const folder = mkdtempSync(join(tmpdir(), 'pptx-'))
// Registered on import, so a test file that uses the fixture needs no cleanup of its own.
afterAll(() => rmSync(folder, { recursive: true }))

export const box = { x: 100, y: 50, w: 300, h: 40 }
export const text: TextElement = {
  t: 'text',
  ...box,
  paras: [{ runs: [{ text: 'Hi' }] }],
  size: 20,
  line: 28,
  color: '#111111',
}

/** Writes a deck with the picture "photo", unpacks it with another library, and sees that it hangs together. */
export async function written(slides: LaidSlide[], more: Partial<DeckWriteInput> = {}) {
  const path = join(folder, 'deck.pptx')
  // The picture is four bytes of text, so writing a deck must not depend on decoding it.
  const media: DeckWriteInput['media'] = new Map([['photo', { data: Buffer.from('ours'), ext: 'png' }]])
  // `more` comes last and replaces whole entries: a test that passes `media` loses "photo".
  await writeDeck({ title: 'Talk', theme: deckThemes.clarity, slides, media, ...more }, path)
  const bytes = readFileSync(path)
  const files = unzipSync(bytes)
  // A part that isn't there reads as empty text, so checks fail on their content instead of
  // throwing.
  const read = (part: string) => strFromU8(files[part] ?? new Uint8Array())
  const names = Object.keys(files)
  expect(faultsOf(names, read)).toEqual([])
  const values = (part: string, element: string, name: string) => valuesIn(read(part), element, name)
  return {
    bytes,
    files,
    names,
    read,
    values,
    targets: (part: string) => values(relsPathOf(part), 'Relationship', 'Target'),
  }
}

function valuesIn(xml: string, element: string, name: string): string[] {
  // Elements without the attribute are left out, so the list can be shorter than the number of
  // elements. An empty value stays.
  return allInside(parseXml(xml), element).flatMap(({ attributes }) => attributeOf(attributes, name) ?? [])
}

/** What makes PowerPoint offer to repair a file. */
function faultsOf(names: string[], read: (part: string) => string): string[] {
  const types = read('[Content_Types].xml')
  // Part names start with a slash here, but not in the zip.
  const typed = valuesIn(types, 'Override', 'PartName').map(name => name.slice(1))
  // The default for xml doesn't count, so every XML part needs a type of its own.
  const extensions = valuesIn(types, 'Default', 'Extension').filter(extension => extension !== 'xml')
  const parts = names.filter(name => !/\.rels$|^\[/.test(name))
  const ofPart = (part: string) => {
    const links = parseRelationships(read(relsPathOf(part)))
    const used = [...read(part).matchAll(/\sr:\w+="([^"]+)"/g)].map(([, id]) => id)
    // Names each repeat after the first: a, b, a gives "a twice".
    const twice = (ids: string[]) => ids.filter((id, i) => ids.indexOf(id) !== i).map(id => `${id} twice`)
    return [
      ...links
        .filter(({ external, target }) => !external && !names.includes(decodeURI(resolvePartPath(part, target))))
        .map(({ target }) => `no ${target}`),
      ...used.filter(id => !links.some(link => link.id === id)).map(id => `no ${id}`),
      ...twice(links.map(({ id }) => id)),
      ...twice(part.startsWith('ppt/slides/') ? valuesIn(read(part), 'p:cNvPr', 'id') : []),
      ...((part.endsWith('.xml') && read(part).match(/NaN|undefined/g)) || []), // any bytes can spell these
    ].map(fault => `${part}: ${fault}`)
  }
  // The empty name goes along with the parts so that the relationships of the package itself are
  // checked too.
  return [
    ...typed.filter(part => !names.includes(part)).map(part => `${part} has a type, but is missing`),
    ...parts
      .filter(part => !typed.includes(part) && !extensions.includes(extname(part).slice(1)))
      .map(part => `${part} has no type`),
    ...['', ...parts].flatMap(ofPart),
  ]
}
