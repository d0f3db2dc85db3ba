import purify, { type Config } from 'dompurify'

/**
 * Cleans HTML of foreign origin: what a model or a document wrote must neither run, nor send, nor restyle the window.
 * Scripts and event handlers go by the sanitiser's own rules.
 */
const rules: Config = {
  ADD_TAGS: ['video', 'audio'],
  ADD_ATTR: [
    'target',
    'data-copy',
    'controls',
    'preload',
    'playsinline',
    'loading',
    'draggable',
    'data-tip',
    'data-quote',
  ],
  FORBID_TAGS: ['style', 'form', 'input', 'textarea'],
  // The usual schemes, embedded media, and addresses without a scheme.
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|mailto|tel|zivel-file):|data:(?:image|video|audio)\/|#|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i,
}

export function sanitizeHtml(html: string): string {
  return purify.sanitize(html, rules)
}

/** The same as nodes, ready to be put into the page. */
export function sanitizedNodes(html: string): DocumentFragment {
  return purify.sanitize(html, { ...rules, RETURN_DOM_FRAGMENT: true }) ?? document.createDocumentFragment()
}
