import type { JobPayload } from '../../../../shared/slides/jobs'
import { settleStage } from '../../stage/settle'
import { anyNumber } from '../sheet'
import { drawnPage } from './draw-page'
import { openPage } from './page-tree'

/** A page of the template as its people left it. */
export const showOwnPage = (job: JobPayload<'standing'>) => settleStage(ownPage(job)).then(() => {})

export function ownPage({ template, page }: JobPayload<'standing'>): string {
  const open = openPage(template, page)
  if (!open) throw new Error(`no page ${page.name}`)
  return drawnPage(open.tree, open).replaceAll(anyNumber, '1')
}
