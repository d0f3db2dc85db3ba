import { expect, test } from 'vitest'
import { type TextElement, type TextPara, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { overSpeaker } from './over-speaker'

/** Each line takes 10 letters. */
const text = (paras: TextPara[], _: number, { line }: { line: number }) => ({
  h: line * Math.ceil(runsText(paras.flatMap(({ runs }) => runs)).length / 10),
})

test('a short quote ends where the longer one of the template did, right over its speaker, but not in a box', () => {
  const box = { x: 80, y: 100, w: 700, h: 160 }
  // With its quotation marks the sample has 30 letters, so the old quote took three lines, 120
  // high.
  const look: PlaceLook = {
    kind: 'text',
    name: '',
    mark: {},
    box,
    outer: box,
    levels: [],
    sample: `“${'o'.repeat(28)}”`,
  }
  const speaker = { ...look, sample: 'Ann' }
  const paras = [{ runs: [{ text: '“Owls!”' }] }]
  const quote: TextElement = {
    t: 'text',
    ...box,
    paras,
    size: 40,
    line: 40,
    color: '#000000',
    inherits: { scale: 1, closer: 0 },
  }
  const placed = (behind: DesignFrame['behind'] = []) => {
    const design = { places: [look, speaker], behind } as unknown as DesignFrame
    const context = { m: { text }, page: usualPage, design } as unknown as LayoutContext
    return overSpeaker(new Map([[look, quote]]), context).get(look)
  }
  // The new quote takes one line of 40, so it starts 120 - 40 = 80 further down, and its box loses
  // as much height.
  expect(placed()).toMatchObject({ y: 180, h: 80, inherits: { down: 80 } })
  // The rectangle holds the whole box of the quote, so the very same text comes back.
  expect(placed([{ t: 'rect', x: 60, y: 80, w: 740, h: 200, fill: '#FFFFFF' }])).toBe(quote)
})
