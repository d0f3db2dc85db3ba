import type { TextPlace } from './elements'

export interface OwnLayout {
  name: string
  places: TextPlace[]
}

/** The types of placeholders for titles. */
export const titleTypes = ['title', 'ctrTitle']

/** The types of placeholders for footers, days and numbers. */
export const footTypes = ['ftr', 'dt', 'sldNum']

/** The id that a page's number has as a field, for programs that want one. */
export const pageNumberField = '{6E0B6C5A-3D1F-4B7E-9C42-8A5D17F2E390}'

const title: TextPlace = { type: 'title' }

/** The layouts of a deck without a template, by the types that PowerPoint knows. */
export const ownLayouts = {
  title: { name: 'Title Slide', places: [{ type: 'ctrTitle' }, { type: 'subTitle', idx: '1' }] },
  obj: { name: 'Title and Content', places: [title, { idx: '1' }] },
  secHead: { name: 'Section Header', places: [title, { type: 'body', idx: '1' }] },
  twoObj: { name: 'Two Content', places: [title, { idx: '1' }, { idx: '2' }] },
  titleOnly: { name: 'Title Only', places: [title] },
  blank: { name: 'Blank', places: [] },
} satisfies Record<string, OwnLayout>

export type OwnLayoutType = keyof typeof ownLayouts
