import type { AppWindow, Dialogs } from '../api'
import type { ChooseFiles } from '../browser/file-chooser'

/** A window has one dialog for files at a time. Whoever asks meanwhile, as with a second click, counts as cancelled. */
export function oneAtATime(dialogs: Dialogs): Dialogs {
  const taken = new Set<AppWindow | null>()
  async function alone<T>(over: AppWindow | null, cancelled: T, open: () => Promise<T>): Promise<T> {
    if (taken.has(over)) return cancelled
    taken.add(over)
    return open().finally(() => taken.delete(over))
  }
  return {
    ask: dialogs.ask,
    openFiles: (over, o) => alone(over, [], () => dialogs.openFiles(over, o)),
    openFolders: (over, o) => alone(over, [], () => dialogs.openFolders(over, o)),
    save: (over, o) => alone(over, null, () => dialogs.save(over, o)),
  }
}

/** What the file fields of a page open, when the user works with it in the given window. */
export const fileFieldDialogs =
  (dialogs: Dialogs, title: string) =>
  (over: AppWindow | null): ChooseFiles =>
  ({ several, folder, filters }) =>
    folder ? dialogs.openFolders(over, { title }) : dialogs.openFiles(over, { title, several, filters })
