import { css, filling } from '../../markup'
import { lookOf, marks } from './reading'

const looks = `appearance accent-color color-scheme color background border-top border-right border-bottom border-left
  border-radius padding font`
/** Colours and borders that a page leaves as they are. To set them would already make the browser draw a plainer bar. */
const isUnset = /^rgba\(0, 0, 0, 0\)|^0px/

/** What a field shows is in no node of the page, so each becomes a picture. */
export function drawFields(body: HTMLElement): void {
  for (const field of body.querySelectorAll<HTMLElement>('input, textarea, select, progress, meter')) {
    const alone = field.cloneNode(true) as HTMLElement
    const look = Object.entries(lookOf(getComputedStyle(field), looks)).filter(([, value]) => !isUnset.test(value))
    alone.style.cssText = css({ ...Object.fromEntries(look), ...filling, margin: 0 })
    field.setAttribute(marks.drawn, rulesForParts(field) + alone.outerHTML)
  }
}

/** The page's rules for such things as a hint or the bar in a progress bar, which no script can ask for its look. */
function rulesForParts(field: Element): string {
  const computed = (written: string, name: string) => getComputedStyle(field).getPropertyValue(name) || written
  const rules = [...field.ownerDocument.styleSheets].flatMap(sheet => [...sheet.cssRules]) as CSSStyleRule[]
  const found = rules.flatMap(({ selectorText = '', style }) => {
    const [, owner, part] = /^([^,]*)(::[\w-]+)$/.exec(selectorText) ?? []
    const applies = part && field.matches(owner || '*')
    return applies ? `${part}{${style.cssText.replace(/var\((--[\w-]+)\)/g, computed)}}` : []
  })
  return `<style>:where(input, textarea, select){border:0;background:none;resize:none}${found.join('')}</style>`
}
