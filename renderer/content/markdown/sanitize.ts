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

// Reads the rules once. Given with each call, they cost more than the cleaning.
const nodeCleaner = purify(window)
nodeCleaner.setConfig({ ...rules, RETURN_DOM_FRAGMENT: true })

export function sanitizeHtml(html: string): string {
  return purify.sanitize(html, rules)
}

/** Cleaned HTML as nodes, ready to be put into the page. */
export function sanitizedNodes(html: string): DocumentFragment {
  if (!isPlain(html))
    return nodeCleaner.sanitize(html, { RETURN_DOM_FRAGMENT: true }) ?? document.createDocumentFragment()
  const template = document.createElement('template')
  template.innerHTML = html
  return template.content
}

/**
 * Words, and elements without any attribute of the model's making: there is nothing to clean. Most blocks are like that,
 * and the one that is being written is drawn with every word.
 */
function isPlain(html: string): boolean {
  return !otherTag.test(html)
}

const plainTags = [
  '/?(?:p|br|strong|em|del|code|ul|ol|li|blockquote|hr|h[1-6]|span|div|table|thead|tbody|tr|th|td)',
  '(?:span|div) class="(?:math|table-wrap)[a-z -]*"(?: tabindex="0")?',
  't[hd] align="(?:left|center|right)"',
  'ol start="\\d+"',
]
const otherTag = new RegExp(`<(?!(?:${plainTags.join('|')})>)`)
