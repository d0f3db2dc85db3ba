import { expect, test } from 'vitest'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { chooseFrame } from '../../layouts/choose-frame'
import { paint } from '../template.fixture'
import { amongShapes } from './among-shapes'

const rect = (x: number, y: number, w: number, h: number, fill: string) => ({ t: 'rect' as const, x, y, w, h, fill })

test('a cover of large shapes opens talks with few words, and another page those with more', async () => {
  const own: TemplateFrame = {
    part: 'shapes',
    name: '',
    role: 'cover',
    under: [rect(0, 0, 400, 220, '#D01010'), rect(410, 0, 550, 200, '#A04000'), rect(0, 340, 960, 200, '#3366AA')],
    title: { x: 40, y: 20, w: 384, h: 90, size: 40, color: '#FFFFFF', align: 'c' },
    sub: { x: 357, y: 181, w: 244, h: 177, size: 24, color: '#666666', align: 'c' },
  }
  const cover = { ...own, part: 'inner' }
  const shapedCover = amongShapes(own, own, await paint(own.under))
  const frames = { content: cover, cover, shapedCover } as TemplateFrames
  const talk: SlideOf<'title'> = {
    layout: 'title',
    title: 'Owls at night',
    subtitle: 'What they hear',
    authors: 'O. Owl',
  }
  const { part, sub } = chooseFrame(talk, frames)
  expect(part).toBe('shapes')
  expect(sub?.y).toBeGreaterThanOrEqual(200)
  for (const more of [{ title: 'Owls at night in the old mill' }, { subtitle: 'What they hear '.repeat(9) }])
    expect(chooseFrame({ ...talk, ...more }, frames).part).toBe('inner')
  // Nothing can be read where the shapes are as dark as the words.
  expect(amongShapes(own, own, await paint([rect(0, 0, 960, 540, '#555555')]))).toBeUndefined()
})
