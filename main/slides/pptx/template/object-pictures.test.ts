/*
 * Builds a slide and the drawing beside it from strings and opens them through an object that has
 * just the two package methods the code calls. Four frames cover the cases: a picture inside, a
 * picture found in the drawing, no object at all, and an object the drawing doesn't know.
 */
import { expect, test } from 'vitest'
import { picture, sheet } from '../../../../shared/office/template.fixture'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { openWithObjectPictures } from './object-pictures'

test('an embedded object is the picture that was taken of it, which older files keep in a drawing beside', async () => {
  const place = '<a:off x="1" y="2"/><a:ext cx="3" cy="4"/>'
  const object = (inner: string) =>
    `<p:graphicFrame><p:xfrm>${place}</p:xfrm><a:graphic><a:graphicData>${inner}</a:graphicData></a:graphic></p:graphicFrame>`
  const table = object('<a:tbl/>')
  const unseen = object('<p:oleObj spid="s9"/>')
  const inside = picture('rId5', [0, 0, 9, 9])
  // The last two must come back as they were: a table is no object, and no shape in the drawing is
  // called s9.
  const shapes = [object(`<p:oleObj>${inside}</p:oleObj>`), object('<p:oleObj spid="s2"/>'), table, unseen]
  const endless = '<v:shape id="s3">'.repeat(50_000) // a file from outside must not keep its reader busy
  // The second shape has both names: the frame asks for s2, which stands in o:spid, while its id
  // is Object_2.
  const texts: Record<string, string> = {
    'ppt/slides/slide1.xml': sheet('sld', shapes),
    'ppt/drawings/d.vml': `<v:shape id="s1"><v:imagedata o:relid="a"/></v:shape><v:shape id="Object_2" o:spid="s2"><v:imagedata o:relid="b"/></v:shape>${endless}`,
  }
  const image = (id: string, part: string) => ({ id, kind: 'image', type: 'image', target: '', part })
  const links = {
    'ppt/slides/slide1.xml': [{ ...image('v', 'ppt/drawings/d.vml'), kind: 'vmlDrawing' }],
    'ppt/drawings/d.vml': [image('a', 'ppt/media/other.png'), image('b', 'ppt/media/emblem.png')],
  }
  const file = {
    text: async (part: string) => texts[part] ?? '',
    linksOf: async (part: keyof typeof links) => links[part],
  } as unknown as OfficePackage
  const opened = await openWithObjectPictures(file, 'ppt/slides/slide1.xml')
  expect(opened.xml).toContain(`${inside}<p:pic>`)
  expect(opened.xml).toContain(`<a:xfrm>${place}</a:xfrm>`)
  expect(opened.xml).toContain(table + unseen)
  // The id is read out of the slide, so that the new picture and its link are held to agree.
  const [, id] = /<p:pic><p:nvPicPr>.*r:embed="(object[^"]*)"/.exec(opened.xml) ?? []
  expect(opened.links.find(link => link.id === id)).toMatchObject({
    part: 'ppt/media/emblem.png',
    target: '../media/emblem.png',
  })
})
