/*
 * Runs the choice between a title's usual width of 600 and the narrower 420 and 440, with a
 * measurer simple enough to reckon by hand. `shown` supplies the placing that `inShorterLines`
 * calls for each look, then reads width and letter size at the step it returns. Those two numbers
 * tell which way out was taken.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import type { PlacedWords } from './placed-words'
import { inShorterLines } from './shorter-lines'

test('a title keeps off the picture beside it in shorter lines or smaller letters, unless the old one went as far', () => {
  // Letters are half as wide as they are high.
  const text = (paras: TextPara[], w: number, { size, line }: TextElement) => {
    let [lines, used] = [1, 0]
    for (const word of runsText(paras[0]?.runs ?? []).split(' ')) {
      const next = (word.length * size) / 2
      if (used > 0 && used + size / 2 + next > w) [lines, used] = [lines + 1, next]
      else used += (used > 0 ? size / 2 : 0) + next
    }
    return { h: lines * line }
  }
  const context = { m: { text } } as unknown as LayoutContext
  const lookAt = (w: number) => ({ box: { x: 40, y: 100, w, h: 130 }, levels: [{ size: 40 }] }) as PlaceLook
  const look = { ...lookAt(600), narrower: [lookAt(420), lookAt(440)] }
  const written = (words: string, w: number, size: number) =>
    ({ paras: [{ runs: [{ text: words }] }], w, size, line: size }) as TextElement
  const shown = (title: string, old = 'Owls') => {
    const place = (own: PlaceLook) => {
      // A spread's scale takes the place of the step, which otherwise lowers the size by a tenth
      // of 40 each time.
      const at: PlacedWords['at'] = (step, spread) => written(title, own.box.w, (spread?.scale ?? 1 - step / 10) * 40)
      const step = [0, 1, 2, 3, 4].find(step => text(at(step).paras, own.box.w, at(step)).h <= own.box.h) ?? 4
      return { look: own, at, step } as PlacedWords
    }
    const words = inShorterLines(look, written(old, 600, 40), place, context)
    const { w, size } = words.at(words.step)
    return [w, Math.round(10 * size) / 10]
  }
  expect(shown('Owls and barns')).toEqual([420, 40])
  expect(shown('Nightingales nightingales nightingales')).toEqual([420, 40])
  // Its 24 characters are 480 wide at size 40. At 35.2, the smallest share tried, they take 422.4:
  // too much for 420, but not for 440.
  expect(shown('Why owls need open barns')).toEqual([440, 35.2])
  expect(shown('A plan for our owls 22')).toEqual([420, 36.8])
  expect(shown('A plan for our owls 22', 'What we have done for owls')).toEqual([600, 40])
  // Even at 35.2 this takes 457.6, more than 440, and a single line may not become two where the
  // old title had one as well.
  expect(shown('What owls need by night 27')).toEqual([600, 40])
  // The old title took two lines here, so the new one may too, and keeps its full size.
  expect(shown('What owls need by night 27', 'Owls and bats, mice and men at night')).toEqual([420, 40])
})
