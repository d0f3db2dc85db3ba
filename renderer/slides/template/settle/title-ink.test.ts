import { expect, test } from 'vitest'
import { fill, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf } from '../template.fixture'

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
