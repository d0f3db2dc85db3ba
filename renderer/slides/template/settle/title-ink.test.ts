import { expect, test } from 'vitest'
import { background, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

test('where a blue too pale for titles is one of several bright colours, they have one of the others and no dull tone', async () => {
  const pale = `<a:lstStyle><a:lvl1pPr><a:defRPr>${fill('60C4E4')}</a:defRPr></a:lvl1pPr></a:lstStyle>`
  const layouts = { obj: [placeholder('title').replace('<a:p>', `${pale}<a:p>`), placeholder('body')] }
  const inkBeside = async (...colors: string[]) => {
    const slides = ['60C4E4', ...colors, '60C4E4'].map((color, i) => ({
      shapes: [
        placeholder('title', [40, 20, 880, 60], `Owls ${i}`).replace('<a:t>', `<a:rPr>${fill(color)}</a:rPr><a:t>`),
        words('They hunt by night, and sleep in a tree or a barn all day. '.repeat(3), [40, 120, 600, 200]),
      ],
    }))
    const { content } = await framesOf(design('m', layouts), slides)
    return content.title?.color
  }
  expect(await inkBeside('60C4E4', 'F8B622', '7F59AE')).toBe('#7F59AE')
  expect(await inkBeside('60C4E4', '60C4E4', '60C4E4')).not.toMatch(/#(7F59AE|60C4E4)/)
})

test('on a strong colour, dark titles stay where all other words are light, and small print at the foot is no place beside them', async () => {
  const ink = `<a:lstStyle><a:lvl1pPr><a:defRPr sz="900">${fill('0C0D11')}</a:defRPr></a:lvl1pPr></a:lstStyle>`
  const inInk = (place: string) => place.replace('<a:p>', `${ink}<a:p>`)
  const chapter = [placeholder('title', [40, 300, 760, 170]), placeholder('body', [40, 504, 560, 14], 'Topic')]
  const look = design('m', { ...plain, secHead: chapter.map(inInk) })
  const [, page] = look.layouts
  if (page) page.xml = page.xml.replace('<p:spTree>', `${background('FF4F9A')}<p:spTree>`)
  const onPaper = (await framesOf(look)).section
  look.master.xml = look.master.xml.replace('bg1="lt1" tx1="dk1"', 'bg1="dk1" tx1="lt1"')
  const inTheDark = (await framesOf(look)).section
  expect([onPaper?.title?.color, inTheDark?.title?.color]).toEqual(['#FFFFFF', '#0C0D11'])
  expect(inTheDark?.sub?.y).toBe(480)
})
