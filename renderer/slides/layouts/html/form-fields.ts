import { css, filling } from '../../markup'
import { copyLook, keepingLooks, ownElement } from './prepare'
import { marks, type Style } from './reading'

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement | HTMLProgressElement | HTMLMeterElement

const withoutWords = 'progress, meter, [type=checkbox], [type=radio], [type=range], [type=color]'
const withOwnSigns =
  'select:is([multiple], [size]:not([size="1"])), [type^=date], [type=month], [type=week], [type=time], [type=file]'

/** What a field shows is in no node of the page. Beside each we put an element that looks the same and can be read. */
export function showFields(body: HTMLElement): void {
  for (const field of body.querySelectorAll<Field>('input, textarea, select, progress, meter')) {
    const style = getComputedStyle(field)
    if (style.display === 'none' || !field.parentElement) continue
    const shown = ownElement(field, marks.field, field.localName, '')
    copyLook(style, shown)
    if (field.matches(withoutWords)) shown.append(...field.querySelectorAll(`[${marks.pseudo}]`))
    else writeInto(shown, field, style)
    const isPlainBox = style.appearance === 'none' && field.matches('[type=checkbox], [type=radio]')
    if (!isPlainBox && field.matches(`${withoutWords}, ${withOwnSigns}`)) photographLater(field, style, shown)
    keepingLooks(field.parentElement, () => field.before(shown))
    // The field stays there for rules such as `:checked + label`.
    field.style.setProperty('display', 'none', 'important')
    field.replaceChildren()
  }
}

const looks = 'appearance accent-color color-scheme color background border border-radius padding font'.split(' ')
/** Colours and borders that a page leaves as they are. To set them would already make the browser draw a plainer bar. */
const isUnset = /^rgba\(0, 0, 0, 0\)|^0px/

function photographLater(field: Field, style: Style, shown: HTMLElement): void {
  const alone = field.cloneNode(true) as HTMLElement
  const look = looks.map(name => [name, style.getPropertyValue(name)]).filter(([, value = '']) => !isUnset.test(value))
  alone.style.cssText = css({ ...Object.fromEntries(look), ...filling, margin: 0 })
  shown.setAttribute(marks.drawn, rulesForParts(field) + alone.outerHTML)
  Object.assign(shown.style, { background: 'none', borderColor: 'transparent', boxShadow: 'none' })
  if (field.matches('[type=checkbox]')) shown.style.marginBottom = '0' // it stands on the line, whatever its margin
}

/** The page's rules for such things as the bar in a progress bar, which no script can ask for its look. */
function rulesForParts(field: Field): string {
  const computed = (written: string, name: string) => getComputedStyle(field).getPropertyValue(name) || written
  const rules = [...field.ownerDocument.styleSheets].flatMap(sheet => [...sheet.cssRules]) as CSSStyleRule[]
  const found = rules.flatMap(({ selectorText = '', style }) => {
    const [, owner, part] = /^([^,]*)(::-webkit-[\w-]+)$/.exec(selectorText) ?? []
    const applies = part && field.matches(owner || '*')
    return applies ? `${part}{${style.cssText.replace(/var\((--[\w-]+)\)/g, computed)}}` : []
  })
  return `<style>${found.join('')}</style>`
}

function writeInto(shown: HTMLElement, field: Field, style: Style): void {
  const own = wordsIn(field)
  const hint = own ? '' : (field.getAttribute('placeholder') ?? '')
  const color = hint && getComputedStyle(field, '::placeholder').color
  const isList = field.localName === 'select'
  const room = css({ display: 'block', flex: '1', 'min-width': 0, ...(isList && { padding: '0 4px' }), color })
  const words = ownElement(field, marks.field, 'words', room)
  words.textContent = own || hint || '\u00a0' // so that an empty one stands in its line as one with words does
  shown.append(words)
  if (field.localName === 'textarea') return
  shown.style.display = style.display.startsWith('inline') ? 'inline-flex' : 'flex'
  shown.style.alignItems = 'center'
  if (isList && style.appearance !== 'none') shown.append(ownElement(field, marks.field, 'arrow', arrow))
}

const arrow = css({
  flex: 'none',
  width: 0,
  height: 0,
  margin: '0 4px',
  border: '4px solid transparent',
  'border-top-color': 'currentcolor',
  'border-bottom-width': 0,
})

function wordsIn(field: Field): string {
  if ('selectedOptions' in field) return [...field.selectedOptions].map(option => option.text).join(', ')
  const value = String(field.value)
  return field.getAttribute('type') === 'password' ? '•'.repeat(value.length) : value
}
