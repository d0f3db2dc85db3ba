import { controlLine } from './control-line'
import { clip, interactiveRoles, isInteractive, isVisible, roleOf, shownText } from './elements'
import type { PageSnapshot } from './records'
import { refOf } from './refs'

const unread = 'script, style, noscript, template, svg, canvas, iframe, object, embed, head, meta, link'
const skipped = `${unread}, [aria-hidden=true]`
const textBlocks =
  'p, li, td, th, dd, dt, blockquote, figcaption, pre, caption, label, span, em, strong, b, i, small, code, time, h1, h2, h3, h4, h5, h6'
const actionable = [
  'a[href], button, summary, input:not([type=hidden]), select, textarea, [onclick], [tabindex="0"]',
  '[contenteditable]:not([contenteditable=false])',
  ...[...interactiveRoles].map(role => `[role=${role}]`),
].join()
/** What they hold is indented. */
const groups = 'ul, ol, nav, form, table, section, dialog, [role=dialog]'
const dialogs = 'dialog[open], [role=dialog]:not([aria-hidden=true]), [aria-modal=true]'
const onlySeparators = /^[\s|·•,，、/]*$/
const deepestIndent = 6
/** Some pages keep all that the user does in their address. */
const longestAddress = 2000

export function snapshot(budget: number): PageSnapshot {
  const outline = new Outline(budget)
  const root: HTMLElement | null = document.body ?? document.documentElement
  if (root) outline.walk(root, 0) // a page that has only begun to arrive has none
  const { lines, leftOut, refs } = outline
  const tail = leftOut > 0 ? `\n… (${leftOut} more lines not shown — scroll, or use find, to see the rest)` : ''
  const text = `${headLines().join('\n')}\n\n${lines.join('\n')}${tail}`
  return { text, refs, url: location.href, title: document.title }
}

/** The walk always covers the whole page, so that elements get their numbers also where the text has no room for them. */
class Outline {
  readonly lines: string[] = []
  leftOut = 0
  refs = 0
  private length = 0

  constructor(private readonly budget: number) {}

  walk(parent: HTMLElement | ShadowRoot, depth: number): void {
    // Not by `children`: in a hotel's form that is the field of this name.
    for (let child = parent.firstElementChild; child; child = child.nextElementSibling) {
      const element = child as HTMLElement
      if (element.matches(skipped) || !isVisible(element) || this.describe(element, depth)) continue
      if (element.shadowRoot) this.walk(element.shadowRoot, depth + 1)
      this.walk(element, element.matches(groups) ? depth + 1 : depth)
    }
  }

  /** True when that has told all that is inside it. */
  private describe(element: HTMLElement, depth: number): boolean {
    const role = roleOf(element)
    if (role === 'heading') {
      const text = clip(shownText(element), 120)
      const level = Number(/^h([1-6])$/.exec(element.localName)?.[1] ?? 2)
      if (text) this.add(depth, () => `${'#'.repeat(level)} ${text}`)
      return !holdsControls(element) // the results of a search are links in headings
    }
    if (isInteractive(element, role)) {
      const ref = refOf(element)
      this.refs++
      this.add(depth, () => `[${ref}] ${controlLine(element, role)}`)
      if (role) return true
    } else if (role === 'img') {
      const text = clip(element.getAttribute('alt'), 80)
      if (text) this.add(depth, () => `img ${JSON.stringify(text)}`)
      return true
    } else if (element.matches(textBlocks) && !holdsControls(element)) {
      const text = clip(shownText(element), 300)
      if (text.length > 1) this.add(depth, () => text)
      return true
    }
    const text = clip(ownText(element), 240)
    if (text.length > 1 && !onlySeparators.test(text)) this.add(depth, () => text)
    return false
  }

  /** A line that finds no room is never written. */
  private add(depth: number, write: () => string): void {
    if (this.length > this.budget) {
      this.leftOut++
      return
    }
    const line = '  '.repeat(Math.min(depth, deepestIndent)) + write()
    this.lines.push(line)
    this.length += line.length + 1
  }
}

/** A component counts: what it holds can't be asked from outside. */
function holdsControls(element: HTMLElement): boolean {
  if (element.shadowRoot) return true
  if (!element.firstElementChild) return false
  return element.querySelector(actionable) !== null || [...element.querySelectorAll('*')].some(one => one.shadowRoot)
}

function ownText(element: HTMLElement): string {
  return [...element.childNodes].map(node => (node instanceof Text ? node.data : ' ')).join('')
}

function headLines(): string[] {
  const lines = [`Page: ${clip(document.title, 120)}`, `URL: ${clip(location.href, longestAddress)}`, extentLine()]
  // Pages keep dialogs ready inside boxes that they hide.
  const dialog = [...document.querySelectorAll<HTMLElement>(dialogs)].find(
    one => one.checkVisibility() && isVisible(one),
  )
  if (dialog) lines.push(`A dialog is open: ${JSON.stringify(clip(dialog.ariaLabel || shownText(dialog), 80))}`)
  return lines
}

function extentLine(): string {
  if (document.contentType === 'application/pdf') {
    return "It is a PDF, whose text can't be listed here: read it with fetch_url, or look at a screenshot"
  }
  const height = Math.max(0, ...[document.documentElement, document.body].map(element => element?.scrollHeight ?? 0))
  const hidden = height - innerHeight
  if (hidden <= 4) return 'The whole page is visible'
  return `Scrolled ${Math.round((scrollY / hidden) * 100)}% (page ${height}px tall, ${innerHeight}px visible)`
}
