import { existsSync } from 'node:fs'
import { dirname, extname } from 'node:path'
import type { AppWindow, Dialogs, Filter } from '../api'
import { facts } from '../system/facts'
import { findProgram } from '../system/find-program.mjs'
import { MissingProgram } from '../system/missing-program'
import { run } from '../system/run'

export const hasDialogs = () => findProgram(['zenity']) !== null

/** Left to itself, a dialog opens on the list of recent files, where a typed path cannot be confirmed. */
const startIn = (folder = facts.home) => `--filename=${folder}/`
/** Where the user last chose files. The next ones often lie there too. */
let lastFolder: string | undefined

/** Dialogs of the desktop, drawn by zenity. */
export const dialogs: Dialogs = {
  async openFiles(over, o) {
    const chosen = await choosePaths(over, [
      `--title=${o.title}`,
      ...(o.several ? ['--multiple'] : []),
      startIn(lastFolder),
      ...filterArguments(o.filters),
    ])
    if (chosen[0]) lastFolder = dirname(chosen[0])
    return chosen
  },

  openFolders: (over, o) =>
    choosePaths(over, [
      '--directory',
      `--title=${o.title}`,
      ...(o.several ? ['--multiple'] : []),
      startIn(o.start || undefined),
    ]),

  async save(over, o) {
    const chosen = await choosePaths(over, [
      '--save',
      '--confirm-overwrite',
      `--title=${o.title}`,
      `--filename=${o.path}`,
      ...filterArguments(o.filters),
    ])
    return chosen[0] === undefined ? null : withExtension(chosen[0], o.filters)
  },

  async ask(over, o) {
    const text = o.detail ? `${o.message}\n\n${o.detail}` : o.message
    const common = [`--title=${o.title}`, `--text=${folded(text)}`, '--no-markup', '--width=420']
    if (o.buttons.length === 1) {
      await zenity(over, ['--info', `--ok-label=${label(o.buttons[0])}`, ...common])
      return 0
    }
    const accept = o.default === o.cancel ? o.buttons.findIndex((_, i) => i !== o.cancel) : o.default
    const others = o.buttons.filter((_, i) => i !== accept && i !== o.cancel)
    const { code, out } = await zenity(over, [
      '--question',
      `--ok-label=${label(o.buttons[accept])}`,
      `--cancel-label=${label(o.buttons[o.cancel])}`,
      ...others.map(button => `--extra-button=${label(button)}`),
      ...(o.default === o.cancel ? ['--default-cancel'] : []),
      ...common,
    ])
    if (code === 0) return accept
    const other = o.buttons.findIndex(button => label(button) === out.trim())
    return other < 0 ? o.cancel : other
  },
}

async function zenity(over: AppWindow | null, args: string[]) {
  const all = over?.nativeHandle ? [...args, '--modal', `--attach=${over.nativeHandle}`] : args
  const env = {
    // Where the user's locale is not installed, it would take and give no letters beyond ASCII: "Mar?a" for "María".
    CHARSET: 'UTF-8',
    // Under Wayland no dialog can be kept in front of a window that is drawn through its X server, as ours are.
    ...(process.env.DISPLAY && { GDK_BACKEND: 'x11,wayland' }),
  }
  const outcome = await run('zenity', all, { env })
  if (outcome.code === 127) throw new MissingProgram('zenity')
  return outcome
}

async function choosePaths(over: AppWindow | null, args: string[]): Promise<string[]> {
  const { code, out } = await zenity(over, ['--file-selection', '--separator=\n', ...args])
  // A name may hold a line feed itself, but every path begins with a slash.
  return code === 0 ? out.replace(/\n$/, '').split(/\n(?=\/)/) : []
}

/** In lines of at most 64 Latin letters, or half as many Chinese ones: a dialog gets as wide as its longest line. */
export function folded(text: string): string {
  let width = 0
  const pieces = text.match(/\n|[\u2e80-\uffff][，。、；：！？）」”]*|[^\s\u2e80-\uffff]+|[^\S\n]+/g) ?? []
  return pieces
    .map(piece => {
      const own = piece.length + (piece.match(/[\u2e80-\uffff]/g)?.length ?? 0)
      const next = piece !== '\n' && piece.trim() !== '' && width > 0 && width + own > 64
      width = piece === '\n' ? 0 : next ? own : width + own
      return next ? `\n${piece}` : piece
    })
    .join('')
}

// An underscore would mark the next letter as the button's key.
const label = (text = '') => text.replaceAll('_', '__')

const filterArguments = (filters: Filter[] = []) =>
  filters.map(({ name, extensions }) => {
    const patterns = extensions.flatMap(end => (end === '*' ? '*' : [`*.${end}`, `*.${end.toUpperCase()}`]))
    return `--file-filter=${name.replaceAll('|', '/')} | ${patterns.join(' ')}`
  })

/** People type a name and expect its usual ending. Not when that would hit another file: nobody was asked about it. */
function withExtension(path: string, filters: Filter[] = []): string {
  const usual = filters.flatMap(filter => filter.extensions).filter(end => end !== '*')
  if (!usual[0] || usual.includes(extname(path).slice(1).toLowerCase())) return path
  const full = `${path}.${usual[0]}`
  return existsSync(full) ? path : full
}
