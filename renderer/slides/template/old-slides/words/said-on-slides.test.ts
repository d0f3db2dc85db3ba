import { expect, test } from 'vitest'
import { background, block, placeholder, words } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

test("the logo that a house drew on its cover from a plate and its name stays on a new one, and another line doesn't", async () => {
  const title = [placeholder('ctrTitle', [40, 200, 880, 100]), placeholder('subTitle', [40, 320, 880, 60])]
  const house = { ...design('m', { ...plain, title }, [], background('FFCD00')), houseNames: ['OWLS'] }
  const page = { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'They see at night')] }
  const groundWith = async (said: string) => {
    const drawn = [block([40, 40, 40, 40]), words('O', [40, 40, 40, 40]), words(said, [90, 40, 120, 40])].join('')
    const shapes = [placeholder('ctrTitle', undefined, 'Nests'), `<p:grpSp><p:grpSpPr/>${drawn}</p:grpSp>`]
    const { habits } = await framesOf(house, [{ shapes, layout: 'm/title' }, page, page])
    return JSON.stringify(habits?.grounds['m/title'] ?? '')
  }
  expect(await groundWith('OWLS')).toMatch(/>O<.*>OWLS</)
  expect(await groundWith('SPRING')).not.toContain('SPRING')
})
