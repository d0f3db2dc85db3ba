import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../shared/office/template.fixture'
import { child, rootOf } from '../nodes'
import { placeholdersOf } from '../placeholders'
import { isFirstOverRest } from './filled-places'

test('one line stands over all others in a place where each slide has it so', () => {
  const filledWith = (...levels: number[]) => {
    const lines = levels.map(lvl => `<a:p><a:pPr lvl="${lvl}"/><a:r><a:t>Owls</a:t></a:r></a:p>`)
    const slide = sheet('sld', [placeholder('body').replace(/<a:p>.*<\/a:p>/, lines.join(''))])
    return placeholdersOf(child(rootOf(slide), 'cSld', 'spTree'))
  }
  expect(isFirstOverRest([...filledWith(0, 1), ...filledWith(0, 1, 1)])).toBe(true)
  const others = [filledWith(0), filledWith(0, 1, 2), [...filledWith(0, 1), ...filledWith(0, 0, 0)]]
  expect(others.map(isFirstOverRest)).toEqual([false, false, false])
})
