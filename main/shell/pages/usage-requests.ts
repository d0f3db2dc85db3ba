/*
 * Passes each new usage record on to all pages, and lets them read, clear or export what was
 * recorded.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { facts } from '../../../desktop'
import { fileDate } from '../../../shared/basics/format'
import { usageNews, usageRequests } from '../../../shared/channels/usage'
import { translate } from '../../../shared/texts/translate'
import { usageCsv } from '../data/usage/usage-csv'
import { saveWhole } from '../disk/save-whole'
import type { Program } from '../program'
import { answerRequests, tellPages } from './requests'

export function answerUsage({ platform, usage, mainWindow }: Program): void {
  const { channels, dialogs } = platform
  usage.onRecord(record => tellPages(channels, usageNews.onUsage, record))
  answerRequests(channels, usageRequests, {
    getUsage: () => usage.get(),
    clearUsage() {
      usage.clear()
      return true
    },
    async exportUsage() {
      // Null when the user cancels, which the page gets as false. A failed write rejects instead.
      const path = await dialogs.save(mainWindow(), {
        title: translate('导出用量'),
        path: join(facts.downloads, `orva-usage-${fileDate(Date.now())}.csv`),
        filters: [{ name: 'CSV', extensions: ['csv'] }],
      })
      // The usage is read only now, so records that came in while the dialog was open are exported
      // too. The text goes to the path that saveWhole hands over.
      if (path) await saveWhole(path, unfinished => writeFile(unfinished, usageCsv(usage.get())))
      return path !== null
    },
  })
}
