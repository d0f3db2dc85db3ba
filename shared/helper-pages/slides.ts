/*
 * Describes a page that only takes jobs and reports on them, with no requests.
 */
import type { SlidesJob } from '../slides/jobs'
import { jobRows } from './jobs'
import type { HelperTable } from './table'

export const slidesPage = { kind: 'slides', asks: {}, ...jobRows<SlidesJob, unknown>('slides') } satisfies HelperTable
