// Before a page is read, all that it shows is made an element with a box that can be asked for.
import type { FontTriple } from '../../../../shared/slides/fonts'
import { css } from '../../markup'
import type { TextMeasurer } from '../pieces/measurer'
import { isAnySans, resolveCssFont } from '../values/css-font'
import { type Counters, countOn, generatedText } from './generated-text'
import { fontSizeOf, hasWords, isElement, isInlineLevel, isSvg, isText, marks, type Reading } from './reading'

/** An element of ours, under a name that none of the page's own rules means. */
function ownElement(near: Element, mark: string, value: string, style: string): HTMLElement {
  const element = near.ownerDocument.createElement('tavrin-box')
  element.setAttribute(mark, value)
  element.style.cssText = style
  return element
}

/** Rules such as `:first-child` and `p > b` no longer find the same children once we have put something among them. */
function keepingLooks(parent: Element, change: () => void): void {
  const lookOf = (child: Element) =>
    new Map([...child.computedStyleMap()].map(([name, value]) => [name, String(value)]))
  const before = [...parent.childNodes].filter(isElement).map(child => ({ child, look: lookOf(child) }))
  change()
  for (const { child, look } of before) {
    const now = lookOf(child)
    for (const [name, value] of look) if (now.get(name) !== value) child.style.setProperty(name, value)
  }
}

export function expandPseudoElements(body: HTMLElement): void {
  const owners = [body, ...body.querySelectorAll('*')].filter(element => !isSvg(element))
  const countersIn = new Map<Element | null, Counters>()
  const found = owners.map(owner => {
    const around = countersIn.get(owner.parentElement) ?? new Map()
    const counters: Counters = new Map(countOn(around, getComputedStyle(owner)))
    countersIn.set(owner, counters)
    return { owner, before: copyOf(owner, '::before', counters), after: copyOf(owner, '::after', counters) }
  })
  for (const { owner, before, after } of found.filter(({ before, after }) => before || after)) {
    owner.setAttribute(marks.noPseudo, '')
    keepingLooks(owner, () => {
      if (before) owner.prepend(before)
      if (after) owner.append(after)
    })
  }
}

function copyOf(owner: Element, pseudo: string, counters: Counters): HTMLElement | undefined {
  const style = getComputedStyle(owner, pseudo)
  if (['', 'none', 'normal'].includes(style.content) || style.display === 'none') return undefined
  const copy = ownElement(owner, marks.pseudo, pseudo, '')
  for (const name of style) if (name !== 'content') copy.style.setProperty(name, style.getPropertyValue(name))
  copy.textContent = generatedText(style.content, countOn(counters, style))
  return copy
}

/**
 * What is in a face that this computer lacks is measured in the one that stands in for it when the slide is shown. In a
 * template, words that may have any face have the template's.
 */
export function settleFaces(body: HTMLElement, usual: FontTriple, fonts: Reading['fonts'], inTemplate: boolean) {
  const root = body.ownerDocument.documentElement
  const setFace = (element: HTMLElement, font: FontTriple) => {
    element.style.setProperty('font-family', font.css, 'important')
    fonts.set(getComputedStyle(element).fontFamily, font)
  }
  setFace(root, usual)
  const all = [body, ...body.querySelectorAll<HTMLElement>('*')].filter(element => !isSvg(element))
  const named = all.map(element => {
    const { fontFamily } = getComputedStyle(element)
    const isOpen = inTemplate && !fonts.has(fontFamily) && isAnySans(fontFamily)
    return { element, font: isOpen ? usual : resolveCssFont(fontFamily, usual, fonts) }
  })
  for (const { element, font } of named) setFace(element, font)
}

const amongWords = 'span, i, em, b, strong, small, sub, sup, a, label, code, .inline'

/** Each formula gives way to an empty box of the size that it will have. */
export function placeFormulas(body: HTMLElement, m: TextMeasurer): void {
  for (const element of body.querySelectorAll('.tex, .math, .katex, [data-tex]')) {
    const tex = (element.getAttribute('data-tex') || element.textContent || '').trim()
    if (!tex || !element.isConnected || element.closest('svg')) continue
    const display = element.matches('.display') || !element.matches(amongWords)
    const { w, h } = m.math(tex, fontSizeOf(getComputedStyle(element)), display)
    const style = css({ display: 'inline-block', flex: 'none', width: w, height: h, 'vertical-align': 'middle' })
    const placeholder = ownElement(element, marks.formula, tex, style)
    placeholder.toggleAttribute(marks.inline, !display)
    element.replaceChildren(placeholder)
  }
}

/** Words that stand between blocks, or bare in a flex box or a grid, get a block of their own. */
export function wrapLooseText(element: Element): void {
  if (isSvg(element)) return
  const runs = looseRuns(element)
  if (runs.length > 0) {
    keepingLooks(element, () => {
      for (const run of runs) {
        const wrapper = ownElement(element, marks.loose, '', 'display:block')
        run[0]?.before(wrapper)
        wrapper.append(...run)
      }
    })
  }
  for (const child of element.children) wrapLooseText(child)
}

function looseRuns(element: Element): ChildNode[][] {
  const nodes = [...element.childNodes]
  if (/flex|grid/.test(getComputedStyle(element).display))
    return nodes.filter(node => isText(node) && hasWords(node)).map(node => [node])
  if (nodes.every(isInlineLevel) && element.localName !== 'body') return []
  const runs: ChildNode[][] = [[]]
  for (const node of nodes) {
    if (isInlineLevel(node)) runs.at(-1)?.push(node)
    else runs.push([])
  }
  // Pictures alone need none, and in one their heights in percent would be lost.
  return runs.filter(run => run.some(node => hasWords(node) && !(isElement(node) && isSvg(node))))
}
