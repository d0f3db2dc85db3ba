/*
 * Starts the program against a practice model service, sends "hi" and counts the tokens in the
 * first request that arrives. This is done twice, without and with a working folder, each time
 * with a fresh service and program. Nothing is timed: the rows show sizes to hold against the
 * totals beside them.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { countTokens } from 'gpt-tokenizer'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from '../tests/program/program'
import { removeFolder } from '../tests/program/remove-folder'
import { workIn } from '../tests/program/user'
import { startModelService } from '../tests/services/model'
import { row } from './measure'

/** What a "hi" costs: the program's own texts, and the tools that it offers. */
export async function main(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'folder-'))
  row('A plain chat: tokens of texts + tools', await costOfHi(), '', '2,530 in all')
  row('  with a folder', await costOfHi(folder), '', '5,655 in all')
  // Both programs have stopped by now, since costOfHi returns only after its cleanup.
  await removeFolder(folder)
}

async function costOfHi(folder?: string): Promise<string> {
  const service = await startModelService({ withMedia: true })
  const workspace = { ...settingsDefaults.workspace, folders: folder ? [folder] : [], commands: true }
  const program = await startProgram({ settings: { ...service.settings, introSeen: true, workspace } })
  try {
    if (folder) await workIn(program.page, folder)
    const field = program.page.locator('textarea').first()
    await field.fill('hi')
    await field.press('Enter')
    // The request is all that matters here, so the answer isn't awaited.
    while (service.requests.length === 0) await program.page.waitForTimeout(50)
    const body = service.requests[0]?.body
    // The parts stay apart in the row: "900 + 1630" would be the 2,530 in all.
    return [body?.messages, body?.tools].map(part => countTokens(JSON.stringify(part))).join(' + ')
  } finally {
    await program.stop()
    service.stop()
  }
}
