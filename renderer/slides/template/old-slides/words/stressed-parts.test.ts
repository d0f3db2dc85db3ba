/*
 * Checks how the look of stressed words is found, first through whole decks, where the slides must
 * agree on one colour, then on single shapes, where the plain words beside them decide.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, prefixes, shape, words } from '../../../../../shared/office/template.fixture'
import type { PartContext } from '../../drawing/theme'
import { children, rootOf } from '../../nodes'
import { design, framesOf, plain } from '../../template.fixture'
import { stressedIn, stressedInTitle } from './stressed-parts'

/**
 * The look must close the opening tag itself, so attributes come before its > and a fill after it.
 */
const run = (text: string, look = '>') => `<a:r><a:rPr ${look}</a:rPr><a:t>${text}</a:t></a:r>`
const red = `i="1">${fill('CC0000')}`

/** Of titles in a deck whose own begin plainly and end so. */
async function stressedAfter(...ends: string[]) {
  // Each argument makes one slide, and its runs follow plain words in the same title, because
  // stressed words count only beside plain ones.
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
  // One slide with colour against one with just bold is a tie, which the colour wins. Two bold
  // ones outvote it in the last case below.
  expect(await stressedAfter(quiet, run('here'), bold)).toEqual({
    title: { color: '#CC0000', italic: true },
  })
  expect(await stressedAfter(quiet, run('loud', `b="1">${fill('0000CC')}`))).toEqual({})
  expect(await stressedAfter(quiet, bold, bold)).toEqual({})
  // In a title, a colour is enough, also for a line of its own, which is as bold as the others.
  const gold = run('No owl sleeps', `>${fill('FFB52E')}`)
  // The argument closes the first paragraph and opens another, so the gold words fill a line of
  // their own.
  expect(await stressedAfter(`</a:p><a:p>${gold}`)).toEqual({ title: { color: '#FFB52E', italic: false } })
})

test('points on a usual page are stressed as other texts of the house', async () => {
  const box = words('Old', [100, 200, 700, 100]).replace(
    /<a:p>.*<\/a:p>/,
    `<a:p>${run('By May: ', red)}${run('all owls')}</a:p>`,
  )
  const { content } = await framesOf(design('m', plain), [{ shapes: [placeholder('title', undefined, 'Owls'), box] }])
  expect(content.points?.stressed).toMatchObject({ color: '#CC0000', italic: true })
})

test('on a ground of its own, a text has its own colour for the words that count', () => {
  const context = { pal: { scheme: {}, map: {} }, k: 1 / 12700 } as unknown as PartContext
  const [gold, white] = [`b="1">${fill('E9CFA6')}`, `>${fill('FFFFFF')}`]
  const stressedWith = (runs: string[], find = stressedIn) => {
    const node = children(
      rootOf(`<p:t ${prefixes}>${shape('', `<p:txBody><a:p>${runs.join('')}</a:p></p:txBody>`)}</p:t>`),
    )
    return node[0] && find(node[0], context)
  }
  expect(stressedWith([run('By May: ', gold), run('all owls are counted', white)])).toMatchObject({ color: '#E9CFA6' })
  // Here the plain words have the same gold, so the colour sets nothing apart.
  expect(stressedWith([run('By May: ', gold), run('all owls are counted', gold)])).toBeUndefined()
  expect(stressedWith([run('By May: ', gold), run('all owls are counted')])).toMatchObject({ color: '#E9CFA6' })
  // In a title, the colour of most letters is its own, and any other is for the words that count.
  const title = [run('All owls are', `>${fill('FFFFFF')}`), run('back', `>${fill('FF5A3C')}`)]
  // White covers twelve characters and the other colour four, so white is taken as the title's own
  // although neither run is bold or italic.
  expect(stressedWith(title, stressedInTitle)).toMatchObject({ color: '#FF5A3C' })
})
