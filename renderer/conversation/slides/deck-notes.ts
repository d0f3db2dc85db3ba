import { translate } from '../../../shared/texts/translate'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'

/** What the user should know of the deck, one line for each kind of trouble. */
export function deckNotes({ warnings = [], left = [] }: SlidesToolMeta): string[] {
  const note = (text: string, slides: number[]) =>
    slides.length > 0 ? [translate(text, slides.join(translate('、')))] : []
  const leftOut = (kept: boolean) => left.filter(slide => Boolean(slide.kept) === kept).map(({ n }) => n)
  const crowded = slidesWith('tooMuch', warnings)
  const others = slidesWith('other', warnings).filter(slide => !crowded.includes(slide))
  return [
    ...note('第 {0} 页内容偏多，可以让模型精简一下', crowded),
    ...note('第 {0} 页的图没画出来，可以让模型改一下代码', slidesWith('noDrawing', warnings)),
    ...note('第 {0} 页有些地方可能不太对，可以让模型检查一下', others),
    ...note('模型写的第 {0} 页有误，这一版先没放进去', leftOut(false)),
    ...note('模型对第 {0} 页的修改有误，这一页保留了原来的', leftOut(true)),
  ]
}

/** A warning is written for the model. The user only has to know what it is about. */
function troubleOf(warning: string): 'tooMuch' | 'noDrawing' | 'other' {
  if (/could(n't| not) be drawn/.test(warning)) return 'noDrawing'
  return /too (much|many|long)|(do|does)(n't| not) fit|fewer|shorten|split|to fit its box/.test(warning)
    ? 'tooMuch'
    : 'other'
}

/** Warnings read "slide 3: …". */
function slidesWith(trouble: ReturnType<typeof troubleOf>, warnings: string[]): number[] {
  const numbers = warnings
    .filter(warning => troubleOf(warning) === trouble)
    .flatMap(warning => Number(/^slide (\d+)/.exec(warning)?.[1]) || [])
  return [...new Set(numbers)].sort((one, other) => one - other)
}
