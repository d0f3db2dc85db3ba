/*
 * Shows a menu inside the page, in a closed shadow root laid over the whole window, and hands back
 * the id of the chosen item. `showMenu` builds the host and the first list; `openList` builds a
 * list and calls itself for a submenu, passing on the same `choose`, so a pick at any depth closes
 * the menu before it is reported. The state they share is the module's `close`, which removes the
 * menu that is open now and does nothing when there is none.
 */
import type { DrawnItem } from '../windows/drawn-item'

/** Takes its colours and letters from the page, whatever that looks like. */
const style = `
  :host { all: initial; position: fixed; inset: 0; z-index: 2147483647 }
  .menu {
    position: fixed; box-sizing: border-box; min-width: 190px; max-width: 360px; max-height: calc(100vh - 12px);
    overflow: auto; padding: 5px; border-radius: 12px; outline: 0; font-size: 13.5px; line-height: 20px;
    background: color-mix(in srgb, var(--back) 94%, white); color: var(--front); user-select: none; cursor: default;
    box-shadow: 0 0 0 1px color-mix(in srgb, var(--front) 14%, transparent), 0 14px 36px -10px rgb(0 0 0 / .35);
    animation: come 140ms ease-out;
  }
  @keyframes come { from { opacity: 0; transform: translateY(-4px) } }
  .item { display: flex; align-items: center; padding: 6px 9px; border-radius: 7px }
  .item.parent::after { content: '›'; margin-left: auto; padding-left: 16px; opacity: .6 }
  .item[aria-disabled=true] { opacity: .42 }
  .item.on { background: color-mix(in srgb, var(--front) 8%, transparent) }
  .line { height: 1px; margin: 5px 9px; background: color-mix(in srgb, var(--front) 14%, transparent) }
  @media (prefers-reduced-motion: reduce) { .menu { animation: none } }
`

let close = () => {}

/** Shows a menu at a point of the page. Only one is open at a time. */
export function showMenu(items: DrawnItem[], x: number, y: number, pick: (id: number) => void): void {
  // An open menu goes first and gives the focus back, so that `before` is the page's own element
  // and not the old menu's host.
  close()
  const before = document.activeElement
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  root.adoptedStyleSheets = [sheet]
  const look = getComputedStyle(document.body)
  host.style.setProperty('--back', solid(look.backgroundColor) ?? 'Canvas')
  host.style.setProperty('--front', look.color)
  host.style.fontFamily = look.fontFamily
  document.documentElement.append(host)

  const away = new AbortController()
  close = () => {
    // From here on a second call does nothing, so the host is removed and the focus given back
    // once for each menu.
    close = () => {}
    away.abort()
    host.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
  const choose = (item: DrawnItem) => {
    close() // first, so that the page has its focus and selection back for what was chosen
    pick(item.id)
  }
  const menu = openList(root, items, choose)
  // A point has no width, so both edges are x: near the right end of the window the menu opens to
  // the left of the pointer.
  place(menu, { left: x, right: x, top: y })
  menu.focus({ preventScroll: true })

  // One abort takes off all these listeners. Those on the window would otherwise outlive the host.
  const { signal } = away
  host.addEventListener('pointerdown', event => event.composedPath()[0] === host && close(), { signal })
  // The page's own handler for `contextmenu` passes over events that are already prevented, so a
  // right click on the menu asks for no second one.
  host.addEventListener('contextmenu', event => event.preventDefault(), { signal })
  host.addEventListener('wheel', event => event.composedPath()[0] === host && close(), { signal, passive: true })
  // Lists are placed once, in pixels of the window, so a resize closes them instead of moving
  // them. An element's blur doesn't bubble, so only the window's own counts here.
  for (const name of ['blur', 'resize']) addEventListener(name, () => close(), { signal })
}

/** One list of items. A submenu is a list of its own beside it. */
function openList(root: ShadowRoot, items: DrawnItem[], choose: (item: DrawnItem) => void): HTMLElement {
  const list = document.createElement('div')
  list.className = 'menu'
  list.tabIndex = -1
  list.role = 'menu'
  let marked = -1
  let inner: HTMLElement | null = null
  const depth = root.childElementCount // no two rows in the root may share their id

  const rows = items.map((item, index) => {
    const row = document.createElement('div')
    row.className = item.separator ? 'line' : item.items ? 'item parent' : 'item'
    row.id = `row-${depth}-${index}`
    row.role = item.separator ? 'separator' : 'menuitem'
    if (item.items) row.ariaHasPopup = 'menu'
    row.textContent = item.label ?? ''
    if (item.disabled) row.ariaDisabled = 'true'
    // Without the test, every move over a marked parent row would tear down its submenu and build
    // it anew.
    row.addEventListener('pointermove', () => index !== marked && mark(index))
    row.addEventListener('click', () => take(index))
    list.append(row)
    return row
  })

  const usable = (index: number) => items[index] && !items[index].separator && !items[index].disabled
  // Marks a usable row, or none (-1) for a separator, a disabled row or an index outside the list.
  // A parent row opens its submenu at once, but the focus stays in this list until ArrowRight
  // hands it on.
  const mark = (index: number) => {
    inner?.remove()
    inner = null
    rows[marked]?.classList.remove('on')
    marked = usable(index) ? index : -1
    rows[marked]?.classList.add('on')
    list.setAttribute('aria-activedescendant', rows[marked]?.id ?? '') // for screen readers: the list keeps the focus
    const below = items[marked]?.items
    const row = rows[marked]
    if (!below || !row) return
    inner = openList(root, below, choose)
    const { left, right, top } = row.getBoundingClientRect()
    // The 5 pixels are the list's padding: the submenu's first row comes level with the row it
    // belongs to.
    place(inner, { left, right, top: top - 5 })
  }
  const step = (by: number) => {
    // With five items and none marked, ArrowDown goes from -1 to 0. ArrowUp has to start from 0 to
    // reach (0 - 1 + 5) % 5 = 4, the last; from -1 it would land on 3.
    let index = marked === -1 && by < 0 ? 0 : marked
    // At most one round, so a list without a usable row ends the search with the mark unchanged.
    for (let tries = 0; tries < items.length; tries++) {
      index = (index + by + items.length) % items.length
      if (usable(index)) return mark(index)
    }
  }
  const take = (index: number) => {
    const item = items[index]
    if (item && usable(index) && !item.items) choose(item)
  }
  const keys: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    ArrowRight: () => inner?.focus(),
    Enter: () => take(marked),
    ' ': () => take(marked),
    Escape: () => close(),
    Tab: () => {},
  }
  // Keys without an entry are swallowed as well, so nothing that waits for them to bubble up hears
  // them, and Tab cannot carry the focus out of the menu.
  list.addEventListener('keydown', event => {
    event.stopPropagation()
    event.preventDefault()
    keys[event.key]?.()
  })
  root.append(list)
  return list
}

/** Below and right of the given edges, or on their other side where the window ends. */
function place(menu: HTMLElement, at: { left: number; right: number; top: number }): void {
  // The list must already be in the document to have a size, which is why `openList` appends it
  // before this is called.
  const { width, height } = menu.getBoundingClientRect()
  // In a window 1000 wide, a list of 200 at 900 would end at 1100, past 994, so it starts at 900 -
  // 200 = 700. The lower bound of 6 is applied last and wins where neither side has room.
  const left = at.right + width > innerWidth - 6 ? at.left - width : at.right
  menu.style.left = `${Math.max(6, left)}px`
  menu.style.top = `${Math.max(6, Math.min(at.top, innerHeight - height - 6))}px`
}

const solid = (colour: string) => (/,\s*0\)$/.test(colour) ? null : colour)
