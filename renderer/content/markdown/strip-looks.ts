import { runsFromRight } from '../texts/right-to-left'

const paragraphs = 'p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, table'

/** Leaves what a text is, such as a heading or a table, and takes away how we show it. */
export function stripLooks(copy: ParentNode): void {
  for (const task of copy.querySelectorAll('.task')) task.replaceWith(task.matches('.done') ? '☑ ' : '☐ ')
  for (const wrap of copy.querySelectorAll('.table-wrap, span')) wrap.replaceWith(...wrap.childNodes)
  for (const one of copy.querySelectorAll('*')) {
    for (const { name } of [...one.attributes]) {
      if (!/^(?:href|align|colspan|rowspan|start)$/.test(name)) one.removeAttribute(name)
    }
    // Other programs don't look at the letters, as our window does.
    if (one.matches(paragraphs) && runsFromRight(one.textContent ?? '')) one.setAttribute('dir', 'rtl')
    // Pasted tables have no lines of their own.
    if (one.matches('table')) one.setAttribute('border', '1')
  }
}
