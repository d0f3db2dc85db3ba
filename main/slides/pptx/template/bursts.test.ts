import { expect, test } from 'vitest'
import { fill, shape, sheet, textBody, xfrm } from '../../../../shared/office/template.fixture'
import { withoutBurst } from './bursts'

test('a starburst that only one slide has is gone from behind its words, unless these need it', () => {
  const burst = (color: string) =>
    shape(
      `${xfrm([1, 2, 3, 4])}<a:prstGeom prst="irregularSeal1"/>${fill('FFC000')}`,
      textBody('312!!').replace('<a:t>', `<a:rPr>${fill(color)}</a:rPr><a:t>`),
    )
  const slidesWith = (...colors: string[]) => colors.map(color => ({ xml: sheet('sld', [burst(color)]) }))
  const [bare] = withoutBurst(slidesWith('C00000'))
  expect(bare?.xml).toMatch(/<a:off x="12700" y="25400"\/>.*<a:noFill\/>.*C00000.*312!!/)
  expect(bare?.xml).not.toMatch(/irregularSeal|FFC000/)
  for (const slides of [slidesWith('FFFFFF'), slidesWith('C00000', 'C00000')]) expect(withoutBurst(slides)).toBe(slides)
})
