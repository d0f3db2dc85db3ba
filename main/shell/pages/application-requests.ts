/*
 * Answers what pages ask of the application as a whole: facts about it, window looks and reloads,
 * and handing texts or HTML to the disk and the system's browser. Handlers take what they need
 * from the shared program object and pass the work on to the platform. Saving a text goes through
 * a generator that puts pictures in place as the file is being written.
 */
import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { facts } from '../../../desktop'
import { applicationRequests, type TextWithPictures } from '../../../shared/channels/application'
import { noteCode } from '../../../shared/model-texts/own-notes'
import { translate } from '../../../shared/texts/translate'
import { saveWhole } from '../disk/save-whole'
import { contentTypeOf } from '../media/content-types'
import { dataUrlOf } from '../media/data-url'
import type { Program } from '../program'
import { savePage } from '../window/save-page'
import type { Artifacts } from './artifacts'
import { answerRequests } from './requests'

export function answerApplication(program: Program, artifacts: Artifacts): void {
  const { platform, mainWindow } = program
  answerRequests(platform.channels, applicationRequests, {
    info: () => ({
      platform: facts.platform,
      version: program.version,
      runtimeVersion: facts.runtime.version,
      engineVersion: facts.engineVersion,
      dataDir: program.dataDir,
      noteCode: noteCode(),
      canCapture: platform.caps.screenPictures && platform.caps.overlays,
      hasTray: platform.caps.tray,
      learnIdleMs: Number(process.env.TAVRIN_MEMORY_IDLE_MS) || 120_000,
      tidyDelayMs: Number(process.env.TAVRIN_MEMORY_TIDY_MS) || 30_000,
    }),
    notify: (_from, note) => program.notify(note),
    async openExternal(_from, address) {
      await platform.shell.openAddress(address)
    },
    openDataDir: () => platform.shell.openPath(program.dataDir),
    // A sender without a window is passed over. The background changes only when a base colour
    // comes along.
    setOverlay(from, { color, symbolColor, base }) {
      from.window?.setTitleBar({ color, symbolColor, height: 48 })
      if (base) from.window?.setBackground(base)
    },
    async reloadWindow(from) {
      // The page is saved first, as the reload discards what it holds in memory.
      await savePage(from)
      await from.reload({ veil: true })
    },
    setArtifact(_from, id, html) {
      artifacts.set(id, html)
      return true
    },
    async saveFile(_from, name, text) {
      // 'chat.md' gives 'md'; a name without an extension gives 'txt', so the dialog has a filter
      // in either case.
      const extension = extname(name).slice(1) || 'txt'
      const path = await platform.dialogs.save(mainWindow(), {
        title: translate('保存文件'),
        path: join(facts.downloads, basename(name)),
        filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
      })
      // A plain string becomes a list of one piece, so both forms take the same way. A cancelled
      // dialog writes nothing and answers false.
      if (path) await saveWhole(path, unfinished => writeFile(unfinished, withPictures([text].flat(), program)))
      return path !== null
    },
    async openInBrowser(_from, name, html) {
      // A folder of a name that others know could be theirs, with links in it that lead to our files. Each time another
      // one, as systems clear away what has lain here for some days.
      const path = join(await mkdtemp(join(facts.temp, 'zivel-preview-')), `${plainName(name)}.html`)
      await writeFile(path, html, { mode: 0o600 })
      await platform.shell.openPath(path)
      return true
    },
  })
}

/** One picture after the other: together they may be longer than any text that fits into memory. */
async function* withPictures(pieces: TextWithPictures, { attachments }: Pick<Program, 'attachments'>) {
  for (const piece of pieces) {
    if (typeof piece === 'string') yield piece
    else {
      const path = attachments.attachmentPathOfRef(piece.picture) ?? ''
      // A failed read does not end the saving: the picture's address is written instead.
      const bytes = await readFile(path).catch(() => null) // it may have been deleted
      yield bytes ? dataUrlOf(contentTypeOf(extname(path).slice(1)), bytes) : piece.picture
    }
  }
}

function plainName(name: string): string {
  // Keeps ASCII letters, digits, `_`, `.`, `-` and the Chinese characters of the range. Each run
  // of others, slashes too, becomes one underscore: 'a b/?c' gives 'a_b_c'. Only an empty name
  // becomes 'preview'.
  return name.replace(/[^\w.\-\u4e00-\u9fa5]+/g, '_').slice(0, 60) || 'preview'
}
