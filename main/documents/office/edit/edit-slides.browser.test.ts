import { readFileSync } from 'node:fs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, onTestFinished, test } from 'vitest'
import { shape, sheet, themeXml, words, xfrm } from '../../../../shared/office/template.fixture'
import { startSlidesWindow } from '../../../slides/window/window.fixture'
import { Workspace } from '../../../workspace/workspace.fixture'

const links = (kind: string, target: string) =>
  `<Relationships><Relationship Id="r0" Type="x/${kind}" Target="${target}"/></Relationships>`

const table = `<p:graphicFrame><a:graphic><a:graphicData><a:tbl><a:tr h="9"><a:tc><a:txBody><a:p><a:r><a:t>系列</a:t></a:r></a:p></a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`

/** Its first words have their size from the master. */
const deck = (shapes: string[]) => {
  const master = `<p:txStyles><p:otherStyle><a:lvl1pPr><a:defRPr sz="3600"/></a:lvl1pPr></p:otherStyle></p:txStyles>`
  const parts = {
    '[Content_Types].xml': '<Types/>',
    '_rels/.rels': links('officeDocument', 'main.xml'),
    'main.xml': '<p:presentation><p:sldSz cx="12192000" cy="6858000"/><p:sldId id="256" r:id="r0"/></p:presentation>',
    '_rels/main.xml.rels': links('slide', 'slide.xml'),
    'slide.xml': sheet('sld', shapes),
    '_rels/slide.xml.rels': links('slideLayout', 'layout.xml'),
    'layout.xml': sheet('sldLayout', []),
    '_rels/layout.xml.rels': links('slideMaster', 'master.xml'),
    'master.xml': sheet('sldMaster', [], { after: master }),
    '_rels/master.xml.rels': links('theme', 'theme.xml'),
    'theme.xml': themeXml,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])))
}

test('longer words fit where the old ones did, and the model sees slides that may look different', async () => {
  const { window, stop } = await startSlidesWindow()
  onTestFinished(stop)
  const title = `<p:txBody><a:bodyPr><a:spAutoFit/></a:bodyPr><a:p><a:r><a:t>宁波恒悦进出口有限公司</a:t></a:r></a:p></p:txBody>`
  const boxes = [words('员工46人', [0, 60, 300, 200], 18), words('电话', [0, 270, 60, 14], 10)]
  const space = new Workspace({ 'a.pptx': deck([shape(xfrm([0, 0, 500, 50]), title), ...boxes, table]) })
  const { context } = space
  context.see = async () => null
  context.fitWords = (slide, signal) => window.queueSlidesJob('template:fit', slide, signal)
  const edit = (old_string: string, new_string: string) =>
    space.run('edit_file', { path: 'a.pptx', old_string, new_string })
  const slide = () => strFromU8(unzipSync(readFileSync(space.path('a.pptx')))['slide.xml'] ?? new Uint8Array())
  const sizeOf = (text: string) => Number(new RegExp(`(?:sz="(\\d+)"/>|<a:r>)<a:t>${text}`).exec(slide())?.[1] ?? 0)

  const before = slide()
  expect(await edit('员工46人', '员工52人')).not.toHaveProperty('lookAfter')
  expect(slide()).toContain(before.replace('46', '52'))

  expect(await edit('宁波恒悦进出口有限公司', 'Ningbo Hengyue Import & Export Co.')).toMatchObject({
    pages: [1],
    lookAfter: expect.any(Function),
  })
  expect(sizeOf('Ningbo')).toBeLessThan(3400)
  expect(sizeOf('Ningbo')).toBeGreaterThan(2000)
  // There is room for two lines.
  expect(await edit('员工52人', '52 employees, of whom 18 are in sales')).toMatchObject({ pages: [1] })
  expect(sizeOf('52 employees')).toBe(1800)
  // Smaller ones could not be read: the model has to find shorter words.
  expect(await edit('电话', 'Telephone and telefax, both day and night')).toMatchObject({ pages: [1] })
  expect(sizeOf('Telephone')).toBe(1000)
  expect(await edit('系列', 'Range')).toMatchObject({ pages: [1] })

  context.fitWords = () => Promise.reject(new Error('the slides window is gone'))
  expect(await edit('52 employees', '53 employees')).toMatchObject({ ok: true, pages: [1] })
})
