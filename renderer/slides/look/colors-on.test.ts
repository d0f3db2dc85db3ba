/*
 * Checks that one accent can come out as different colours for words and for shapes, on a ground
 * filled with a single colour.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../shared/slides/elements'
import { colorsOn } from './colors-on'
import { Ground } from './ground'

test('a house with green titles that writes no word in the blue of its theme has green words and blue shapes', () => {
  const white = new Ground(usualPage, new Uint8ClampedArray(240 * 135 * 4).fill(255))
  const [blue, green, red] = ['#4472C4', '#1E6B35', '#C00000']
  // Green has four of five titles: more than two, and just the share of 0.8 from which it can
  // replace an unwritten accent.
  const house = { texts: ['#000000'], accents: [blue], titles: [red, green, green, green, green] }
  const colorsWith = (written: string[]) => {
    const { accents, fills } = colorsOn(white, usualPage, { ...house, written })
    return [accents[0], fills?.[0]]
  }
  expect(colorsWith([red, green])).toEqual([green, blue])
  expect(colorsWith([red, green, blue])).toEqual([blue, blue])
})

test('on a dark page, words that count are never fainter than those around them, and may be in a bright colour', () => {
  const blue = new Ground(
    usualPage,
    new Uint8ClampedArray(240 * 135 * 4).map((_, i) => [0x34, 0x65, 0xa4, 255][i % 4] ?? 0),
  )
  const accentsOf = (...accents: string[]) => colorsOn(blue, usualPage, { texts: ['#FFFFFF'], accents })
  const { accents, fills } = accentsOf('#729FCF')
  // Dull, lighter than the ground and below 4.5 in contrast, it gives way to white in words;
  // shapes need less contrast.
  expect([accents, fills?.map(fill => fill === '#FFFFFF')]).toEqual([['#FFFFFF'], [false]])
  expect(accentsOf('#FFD320').accents).toEqual(['#FFD320'])
})
