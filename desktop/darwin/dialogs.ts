/*
 * Shows the open, save and question dialogs through three script bodies, which runScript wraps in
 * a function that defines `app` and `values` for them. The methods pass their options as values
 * and turn the printed text back into paths or a button's index. A script that fails, as it does
 * when the user cancels, becomes no paths, null or the cancel button.
 */
import { basename, dirname } from 'node:path'
import type { Dialogs } from '../api'
import { runScript } from './script'

const choose = `
  app.activate()
  const options = { withPrompt: values.title, multipleSelectionsAllowed: values.several }
  if (values.types.length > 0) options.ofType = values.types
  if (values.start) options.defaultLocation = Path(values.start)
  const chosen = values.folders ? app.chooseFolder(options) : app.chooseFile(options)
  return JSON.stringify([chosen].flat().map(String))`

const save = `
  app.activate()
  const options = { withPrompt: values.title, defaultName: values.name, defaultLocation: Path(values.folder) }
  return String(app.chooseFileName(options))`

const ask = `
  app.activate()
  const { buttons } = values
  const options = { withTitle: values.title, buttons, defaultButton: buttons[values.default] }
  return String(buttons.indexOf(app.displayDialog(values.text, options).buttonReturned))`

const choosePaths = async (values: object): Promise<string[]> => {
  // The script reads `values.types.length`, so a list must be there even for folders. The caller's
  // values come last and win.
  const answer = await runScript(choose, { types: [], several: false, folders: false, ...values }).catch(() => '[]')
  return JSON.parse(answer)
}

/** The system's own dialogs. It shows three buttons at most. */
export const dialogs: Dialogs = {
  openFiles: (_over, { title, several, filters = [] }) => {
    const types = filters.flatMap(filter => filter.extensions)
    // One "*" among the filters lifts them all: with an empty list the script sets no `ofType`.
    return choosePaths({ title, several, types: types.includes('*') ? [] : types })
  },

  openFolders: (_over, { title, several, start }) => choosePaths({ title, several, start, folders: true }),

  save: (_over, { title, path }) =>
    runScript(save, { title, name: basename(path), folder: dirname(path) }).catch(() => null),

  async ask(_over, { message, detail, ...o }) {
    const text = detail ? `${message}\n\n${detail}` : message
    const chosen = await runScript(ask, { ...o, text }).catch(() => '')
    // The index is still text here, so "0", the first button, counts as an answer; only the empty
    // text of a failure means cancel.
    return chosen ? Number(chosen) : o.cancel
  },
}
