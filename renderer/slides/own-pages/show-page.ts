/*
 * Opens one page of a template and hands its drawing to `settleStage`. A page that can't be opened
 * throws at once, before there is a promise to reject.
 */
import type { JobPayload } from '../../../shared/slides/jobs'
import { drawnPage } from '../as-it-stands/standing-page'
import { settleStage } from '../stage/settle'
import { openPage } from './page-tree'

/** A page of the template as its people left it. */
export const showOwnPage = (job: JobPayload<'standing'>) => settleStage(ownPage(job)).then(() => {})

export function ownPage({ template, page }: JobPayload<'standing'>): string {
  const open = openPage(template, page, 1)
  if (!open) throw new Error(`no page ${page.name}`)
  return drawnPage(open.tree, open)
}
