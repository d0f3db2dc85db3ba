import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { paint } from '../template.fixture'
import { withSpare } from './title-room'

test('a long title under its content may take a line more up to that, but none of its room', async () => {
  const frame: TemplateFrame = { part: '', name: '', role: 'content', under: [] }
  const title = { x: 45, y: 445, w: 660, h: 41, size: 28 }
  const spareUnder = async (h: number) => {
    const ground = await paint([{ t: 'rect', ...usualPage, fill: '#FFFFFF' }])
    return withSpare(title, { x: 45, y: 45, w: 860, h }, frame, ground).spare
  }
  const spare = await spareUnder(370)
  expect(spare?.above).toBeGreaterThan(20)
  expect(spare?.above).toBeLessThan(30)
  expect(spare?.below).toBe(0)
  expect(await spareUnder(400)).toEqual({ above: 0, below: 0 })
})
