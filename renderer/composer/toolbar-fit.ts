import { type RefObject, useLayoutEffect } from 'react'

/** Each level takes something more away; the last puts the right group on a line of its own. */
const lastLevel = 6
const gap = 8
/** A name that shows this much of itself is not cut. */
const enoughName = 72
/** Room that a level needs to spare, or it would come and go with every pixel. */
const spare = 6

/**
 * Keeps the toolbar on one line. The attribute `data-fit` holds the level, found by measuring, so that it is right for
 * every language, font and number of controls.
 */
export function useToolbarFit(bar: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const toolbar = bar.current
    if (!toolbar) return
    const listening = new AbortController()
    const refit = () => fitToolbar(toolbar)
    const sizes = new ResizeObserver(refit)
    sizes.observe(toolbar.querySelector(':scope > .bar-ruler') ?? toolbar)
    const changes = new MutationObserver(records => {
      if (records.some(({ type, target }) => type !== 'attributes' || target !== toolbar)) refit()
    })
    changes.observe(toolbar, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
      attributeFilter: ['class'],
    })
    toolbar.addEventListener('transitionend', event => resizing.has(event.propertyName) && refit(), {
      signal: listening.signal,
    })
    document.fonts?.ready.then(() => !listening.signal.aborted && refit())
    refit()
    return () => {
      listening.abort()
      sizes.disconnect()
      changes.disconnect()
    }
  }, [bar])
}

const resizing = new Set(['max-width', 'width', 'grid-template-columns', 'margin-left', 'gap'])

function fitToolbar(bar: HTMLElement): void {
  if (bar.offsetWidth === 0) return
  const level = Number(bar.dataset.fit ?? 0)
  const tooWide = overflowOf(bar) > 0.5
  if (!tooWide && level === 0) return
  bar.classList.add('fit-measure') // no transitions: sizes are final at once
  if (tooWide) tighten(bar, level)
  else loosen(bar, level)
  void bar.offsetWidth // the last change takes effect; left for later, it would be a transition, whose end refits again
  bar.classList.remove('fit-measure')
}

function tighten(bar: HTMLElement, from: number): void {
  let level = from
  while (level < lastLevel && (level === from || overflowOf(bar) > 0.5)) setLevel(bar, ++level)
}

function loosen(bar: HTMLElement, from: number): void {
  for (let level = from - 1; level >= 0; level--) {
    setLevel(bar, level)
    if (overflowOf(bar) <= -spare) continue
    setLevel(bar, level + 1)
    return
  }
}

function setLevel(bar: HTMLElement, level: number): void {
  if (level > 0) bar.dataset.fit = String(level)
  else delete bar.dataset.fit
}

/** By how many pixels the line is too long; below zero what is left. */
function overflowOf(bar: HTMLElement): number {
  const left = bar.querySelector<HTMLElement>(':scope > .bar-left')
  const right = bar.querySelector<HTMLElement>(':scope > .bar-right')
  const shown = [...(right?.children ?? [])].filter(child => child instanceof HTMLElement && child.offsetWidth > 0)
  const [first] = shown
  if (!left || !right || !first) return Number.NEGATIVE_INFINITY
  const leftBox = left.getBoundingClientRect()
  if (right.getBoundingClientRect().top >= leftBox.bottom - 1) return Number.NEGATIVE_INFINITY
  const name = right.querySelector<HTMLElement>('.model-btn-name')
  const cut = [
    name?.offsetWidth ? Math.min(name.scrollWidth, enoughName) - name.clientWidth : 0,
    ...shown
      .filter(child => getComputedStyle(child).minWidth === '0px')
      .map(child => child.scrollWidth - child.clientWidth),
  ]
  // What is not cut says nothing about the room that is left.
  return Math.max(leftBox.right + gap - first.getBoundingClientRect().left, ...cut.filter(by => by > 0.5))
}
