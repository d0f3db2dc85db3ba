import type { TemplateParts } from '../../../../shared/slides/template'

/** Fewer slides are examples, which may have been made in haste. */
export const wholeTalk = 8

/** Of a whole talk that was given without numbers, the places for them say nothing: every master has one. */
export function isNeverCounted(slides: TemplateParts['slides']): boolean {
  const counted = slides.filter(({ xml }, i) => {
    // Also "3 | Our year" that was typed by hand.
    const typed = new RegExp(`<a:t>\\s*0?${i + 1}(?!\\d|[.,]\\d)|(?<!\\d|\\d[.,])0?${i + 1}\\s*</a:t>`)
    return /sldNum|slidenum/.test(xml) || typed.test(xml)
  })
  return slides.length >= wholeTalk && counted.length < slides.length / 2
}
