import { expect, test } from 'vitest'
import { fill, placeholder } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

const run = (text: string, look = '>') => `<a:r><a:rPr ${look}</a:rPr><a:t>${text}</a:t></a:r>`
const red = `i="1">${fill('CC0000')}`

/** Of titles in a deck whose own begin plainly and end so. */
async function stressedAfter(...ends: string[]) {
  const slides = ends.map(end => {
    const title = placeholder('title', undefined, 'Old').replace(
      /<a:p>.*<\/a:p>/,
      `<a:p>${run('Owls are ')}${end}</a:p>`,
    )
    return { shapes: [title, placeholder('body', undefined, 'They hunt by night')] }
  })
  const { habits } = await framesOf(design('m', plain), slides)
  return habits?.stressed
}

test('people stress words in one colour, unless they have several, or more often none', async () => {
  const [quiet, bold] = [run('quiet', red), run('quiet', 'b="1">')]
  expect(await stressedAfter(quiet, run('here'), bold)).toEqual({
    title: { color: '#CC0000', bold: false, italic: true },
  })
  expect(await stressedAfter(quiet, run('loud', `b="1">${fill('0000CC')}`))).toEqual({})
  expect(await stressedAfter(quiet, bold, bold)).toEqual({})
})
