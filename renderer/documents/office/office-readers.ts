import { type SlideLines, slidesText } from '../../../shared/office/slides-text'
import { docText } from '../old-office/doc'
import { pptSlides } from '../old-office/ppt'
import { xlsText } from '../old-office/xls'
import { openDocumentText } from '../open-document'
import { xlsxText } from '../sheets/xlsx'
import { pptxSlides } from '../slides'
import { TextBudget } from '../text-budget'
import { docxText } from '../word/text'

/** What a document says, with its number of pages or slides where it has any. */
export interface DocumentText {
  text: string
  pages?: number
  /** There is more that was not read. */
  stopped?: boolean
}

type Reader = (bytes: Uint8Array, budget: TextBudget) => DocumentText

/** By the ending of the name. They need nothing of the page. */
export const officeReaders: Record<string, Reader> = {
  docx: (bytes, budget) => ({ text: docxText(bytes, budget) }),
  pptx: slidesOf(pptxSlides),
  potx: slidesOf(pptxSlides),
  xlsx: (bytes, budget) => ({ text: xlsxText(bytes, budget) }),
  odt: openDocumentText,
  ods: openDocumentText,
  odp: openDocumentText,
  doc: (bytes, budget) => ({ text: docText(bytes, budget) }),
  ppt: slidesOf(pptSlides),
  pps: slidesOf(pptSlides),
  xls: (bytes, budget) => ({ text: xlsText(bytes, budget) }),
  // Of WPS, under names of its own
  wps: (bytes, budget) => ({ text: docText(bytes, budget) }),
  et: (bytes, budget) => ({ text: xlsText(bytes, budget) }),
  dps: slidesOf(pptSlides),
}

export function readOffice(kind: string, bytes: Uint8Array, enough?: number): DocumentText {
  const budget = new TextBudget(enough)
  return { text: '', ...officeReaders[kind]?.(bytes, budget), stopped: budget.isSpent }
}

function slidesOf(read: (bytes: Uint8Array, budget: TextBudget) => SlideLines[]): Reader {
  return (bytes, budget) => {
    const slides = read(bytes, budget)
    return { text: slidesText(slides), pages: slides.length }
  }
}
