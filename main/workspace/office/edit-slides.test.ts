/*
 * Checks that `edit_file` changes words in a slide deck while the runs around them and the order
 * of the slides stay. The deck is a few short XML parts zipped in memory, edited through a
 * `Workspace` and read back from disk.
 */
import { readFileSync } from 'node:fs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { pptxText } from '../../../renderer/documents/slides'
import { Workspace } from '../workspace.fixture'

const links = (kind: string, ...targets: string[]) =>
  `<Relationships>${targets.map((target, i) => `<Relationship Id="r${i}" Type="x/${kind}" Target="${target}"/>`).join('')}</Relationships>`
const paragraph = (...runs: string[]) =>
  `<a:p>${runs.map(run => `<a:r><a:rPr b="1"/><a:t>${run}</a:t></a:r>`).join('')}</a:p>`

test("a word on the user's own slides changes, and nothing else", async () => {
  // `links` counts from r0, so `b.xml` is r1. The list of slides names r1 first, which makes
  // `b.xml` the first slide.
  const parts = {
    '[Content_Types].xml': '<Types/>',
    '_rels/.rels': links('officeDocument', 'ppt/presentation.xml'),
    'ppt/presentation.xml': '<p:sldIdLst><p:sldId id="1" r:id="r1"/><p:sldId id="2" r:id="r0"/></p:sldIdLst>',
    'ppt/_rels/presentation.xml.rels': links('slide', 'a.xml', 'b.xml'),
    'ppt/a.xml': `<p:sld>${paragraph('Thanks')}</p:sld>`,
    'ppt/b.xml': `<p:sld>${paragraph('Report of ', '30 ', 'May')}${paragraph()}${paragraph('Ann &amp; Bo')}</p:sld>`,
  }
  const deck = zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])))
  const space = new Workspace({ 'report.pptx': deck })
  const edit = (old_string: string, new_string: string) =>
    space.run('edit_file', { path: 'report.pptx', old_string, new_string })
  // The old words touch three runs in two paragraphs. The empty paragraph between these is no line
  // of the text.
  expect((await edit('30 May\nAnn', '31 May\nAnna')).ok).toBe(true)
  const now = readFileSync(space.path('report.pptx'))
  expect(pptxText(now).text).toBe('--- 幻灯片 1 ---\nReport of 31 May\nAnna & Bo\n\n--- 幻灯片 2 ---\nThanks')
  expect(strFromU8(unzipSync(now)['ppt/b.xml'] ?? new Uint8Array())).toContain(paragraph('Report of ', '31 ', 'May'))
  // One line more than the slide has is refused.
  expect((await edit('Thanks', 'Thanks\nBye')).ok).toBe(false)
})
