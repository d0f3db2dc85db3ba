import type { Settings } from '../settings/settings'
import type { SearchHit } from '../workspace'
import { ask } from './row'

/** Where a page that was read says what the answer claims. */
export interface PassageMatch {
  url: string
  title: string
  /** Number of pages; PDFs only. */
  pdf?: number
  found: boolean
  /** Empty when not found. */
  passage: string
  /** Where the quoted words start and end in the passage. */
  mark?: [start: number, end: number]
  /** The page of a PDF on which the passage starts. */
  page?: number
}

export const webRequests = {
  /** Asks the chosen engine only, so that its own failure shows. */
  testSearch: ask<[query: string, settings: Settings['webSearch']], SearchHit[]>('search:test'),
  /** Null when the page was never read. */
  passage: ask<[address: string, query: string, quote: string], PassageMatch | null>('web:passage'),
}
