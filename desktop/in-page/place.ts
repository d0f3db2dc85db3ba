/*
 * Describes what lies under a click that asks for a menu: link, media, selection, and which
 * editing commands apply there. `placeOf` starts from the innermost element and looks upwards for
 * the rest, while `isEditable` and `hasMarkedText` judge that element alone.
 */
import type { MenuPlace } from '../api'

const media = { IMG: 'image', VIDEO: 'video', AUDIO: 'audio' } as const
/** The input types in which text is written. */
const textTypes = new Set(['text', 'search', 'url', 'tel', 'email', 'password', 'number'])

/** What lies where the user asked for a menu. `stored` turns a loaded address back into ours. */
export function placeOf(event: MouseEvent, stored: (src: string) => string): MenuPlace {
  // The path reaches into open shadow roots, where `event.target` would name just their host.
  const [target] = event.composedPath()
  const element = target instanceof Element ? target : document.body
  const link = element.closest('a[href]')
  const shown = element.closest<HTMLImageElement | HTMLMediaElement>('img, video, audio')
  const editable = isEditable(element)
  const selection = String(getSelection())
  // Text marked in a field may be absent from the page's selection, so the field's own ends are
  // asked too.
  const marked = editable ? hasMarkedText(element) || selection !== '' : selection !== ''
  return {
    x: event.clientX,
    y: event.clientY,
    ...(link instanceof HTMLAnchorElement && { link: stored(link.href) }),
    ...(shown?.currentSrc && {
      media: { kind: media[shown.tagName as keyof typeof media], src: stored(shown.currentSrc) },
    }),
    editable,
    can: {
      undo: editable && document.queryCommandEnabled('undo'),
      redo: editable && document.queryCommandEnabled('redo'),
      cut: editable && marked,
      copy: marked,
      paste: editable,
    },
    selection,
  }
}

function isEditable(element: Element): boolean {
  if (element instanceof HTMLTextAreaElement) return !element.readOnly && !element.disabled
  if (element instanceof HTMLInputElement) return textTypes.has(element.type) && !element.readOnly && !element.disabled
  return element instanceof HTMLElement && element.isContentEditable
}

function hasMarkedText(element: Element): boolean {
  const field = element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement ? element : null
  // Types such as `email` and `number` have null for both ends, which counts as nothing marked.
  return field !== null && field.selectionStart !== field.selectionEnd
}
