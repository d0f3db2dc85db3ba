import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { ownPages } from './own-pages'

test('a model sees the lines of the company’s cover as they are broken there', () => {
  const occasion = placeholder('subTitle', [40, 200, 880, 80], 'Barn review</a:t></a:r><a:br/><a:r><a:t>Third meeting')
  const shapes = [placeholder('ctrTitle', [40, 100, 880, 60], 'Old owls'), occasion]
  const part = (name: string, kind: string, xml = shapes) => ({ part: name, rels: {}, xml: sheet(kind, xml) })
  const { slides } = ownPages({
    theme: '',
    master: part('master', 'sldMaster'),
    layouts: [part('layout', 'sldLayout')],
    others: [],
    media: {},
    size: { cx: 12192000, cy: 6858000 },
    slides: [{ ...part('s1', 'sld'), layout: 'layout' }],
  })
  expect(slides).toMatchObject([{ title: 'Old owls', places: [{ text: 'Barn review\nThird meeting' }] }])
})
