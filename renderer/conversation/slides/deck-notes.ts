import { translate } from '../../../shared/texts/translate'
import type { SlidesToolMeta } from '../../../shared/tool-cards'

/** What the user should know of the deck, one line for each kind of trouble. */
export function deckNotes({ warnings = [], left = [] }: SlidesToolMeta): string[] {
  const note = (text: string, slides: number[]) =>
    slides.length > 0 ? [translate(text, slides.join(translate('、')))] : []
  const leftOut = (kept: boolean) => left.filter(slide => Boolean(slide.kept) === kept).map(({ n }) => n)
  return [
    ...note('第 {0} 页内容偏多，可以让模型精简一下', slideWarningNumbers(warnings)),
    ...note('第 {0} 页的图没画出来，可以让模型改一下代码', slideWarningNumbers(warnings, true)),
    ...note('模型写的第 {0} 页有误，这一版先没放进去', leftOut(false)),
    ...note('模型对第 {0} 页的修改有误，这一页保留了原来的', leftOut(true)),
  ]
}

/** Slides whose content did not fit, or those whose drawing failed. Warnings read "slide 3: …". */
function slideWarningNumbers(warnings: string[], failedDrawings = false): number[] {
  const numbers = warnings
    .filter(warning => /could(n't| not) be drawn/.test(warning) === failedDrawings)
    .flatMap(warning => Number(/^slide (\d+)/.exec(warning)?.[1]) || [])
  return [...new Set(numbers)].sort((one, other) => one - other)
}
