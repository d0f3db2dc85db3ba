import { settingsAt, withProperties } from '../restyle/word-properties'
import type { Revisions } from './revisions'

/** Stands for a form feed until its paragraph is whole. */
export const newPage = '<w:newPage/>'

/** A paragraph that begins with a form feed begins on a new page. Elsewhere in it, the page ends there. */
export function withNewPages(xml: string, revisions?: Revisions): string {
  const [first = '', ...others] = xml.split(newPage)
  return others.reduce((before, after) => {
    const start = before.indexOf('>', Math.max(before.lastIndexOf('<w:p>'), before.lastIndexOf('<w:p '))) + 1
    if (/<w:(?:t|br|drawing|pict|object)[\s/>]/.test(before.slice(start)))
      return `${before}<w:br w:type="page"/>${after}`
    const { end, xml } = settingsAt(before, start, 'pPr')
    const settings = withProperties('pPr', xml, { pageBreakBefore: {} }, revisions)
    return before.slice(0, start) + settings + before.slice(end) + after
  }, first)
}
