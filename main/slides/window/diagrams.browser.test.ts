/*
 * Lays out a long flow chart in a running slides window and checks that it is folded, keeps its
 * labels and brings no warning.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

test('a long flow chart stands in two rows, where its labels can be read', async () => {
  const steps = ['Order', 'Stock', 'Pack', 'Weigh', 'Label', 'Load', 'Deliver', 'Bill']
  const chain = steps.map((step, i) => `S${i}[${step}]`).join(' --> ')
  const slide = { layout: 'figure' as const, title: 'Way', mermaid: `flowchart LR\n${chain}`, bullets: [] }
  const { slides: laid, warnings } = await slides.window.queueSlidesJob('layout', {
    deck: { title: 'Talk', theme: 'clarity', slides: [slide] },
  })
  const drawing = laid[0]?.els.find(element => element.t === 'draw')
  // Without a drawing, every step would count as missing and fail here. The ratio below couldn't
  // tell, since it would be 0 and pass.
  expect(steps.filter(step => !drawing?.code.includes(`>${step}<`))).toEqual([])
  expect((drawing?.w ?? 0) / (drawing?.h ?? 1)).toBeLessThan(6)
  expect(warnings).toEqual([])
})
