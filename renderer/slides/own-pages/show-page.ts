import type { JobPayload } from '../../../shared/slides/jobs'
import { drawnPage } from '../as-it-stands/standing-page'
import { settleStage } from '../stage/settle'
import { openPage } from './page-tree'

/** A page of the template as its people left it. */
export async function showOwnPage({ template, page }: JobPayload<'standing'>): Promise<void> {
  const open = openPage(template, page, 1)
  if (!open) throw new Error(`no page ${page.name}`)
  await settleStage(drawnPage(open.tree, open))
}
