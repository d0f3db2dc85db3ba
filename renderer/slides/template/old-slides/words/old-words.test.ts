import { expect, test } from 'vitest'
import { placeholder } from '../../../../../shared/office/template.fixture'
import { nameTalkAtFoot } from './old-words'

test("a footer that names the old talk, if only without its articles, is none of the house's own", () => {
  const withFoot = (foot: string) => {
    const [cover, inner] = [
      ['ctrTitle', 'Owls of the valley: the year in review'],
      ['ftr', foot],
    ].map(([type = '', text = '']) => placeholder(type).replace('<a:p>', `<a:p><a:r><a:t>${text}</a:t></a:r>`))
    const slide = (xml = '') => ({ part: '', rels: {}, layout: '', xml })
    return nameTalkAtFoot({ slides: [slide(cover), slide(inner), slide(inner), slide(inner)] })
  }
  expect([withFoot('Owls of the valley: year in review'), withFoot('Valley Trust')]).toEqual([true, false])
})
