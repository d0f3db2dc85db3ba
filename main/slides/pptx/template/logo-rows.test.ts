import { expect, test } from 'vitest'
import { picture, sheet, words } from '../../../../shared/office/template.fixture'
import { withClosedRows } from './logo-rows'

test('logos close up where one of their row is left out, and stay where each has words under it', () => {
  const logos = [40, 240, 440, 640].map((x, i) => picture(`p${i}`, [x, 460, 160, 40]))
  const names = [40, 240, 440, 640].map(x => words('Owls', [x, 504, 160, 20]))
  const rels = Object.fromEntries(logos.map((_, i) => [`p${i}`, `${i}.png`]))
  const leftsOf = (shapes: string[], ...gone: string[]) => {
    const { xml } = withClosedRows({ part: 's1', rels, xml: sheet('sld', shapes) }, new Set(gone))
    return [...xml.matchAll(/<p:pic>.*?<a:off x="(\d+)"/gs)].map(([, x]) => Math.round(Number(x) / 12700))
  }
  const title = words('Owls', [40, 100, 600, 80])
  expect(leftsOf([title, ...logos], '1.png')).toEqual([40, 240, 320, 600])
  // Two at both ends would seem lost.
  expect(leftsOf([title, ...logos], '1.png', '3.png')).toEqual([40, 240, 320, 640])
  expect(leftsOf([...logos, ...names], '1.png')).toEqual([40, 240, 440, 640])
})
