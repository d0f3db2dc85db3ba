import { basename, dirname, join, relative, sep } from 'node:path'
import { projectInstructionFiles } from '../../shared/workspace'
import { isInsideFolders, realPathOf } from '../shell/disk/folders'
import { isFile, isFolder, namesIn } from '../shell/disk/look'

/** Folders of version control. Their settings and hooks run as soon as anybody asks how a folder stands. */
const repositories = /^(?:\.git|\.hg|\.svn|\.bzr|\.jj)$/i

/** Folders from which other programs take what to run: hooks, editors, the desktop's start. */
const folders = new RegExp(
  `^(?:${[
    '\\.(?:husky|githooks|vscode|idea|devcontainer|config|local|ssh|gnupg|direnv|vim|emacs\\.d|doom\\.d|theia|fleet|oh-my-zsh)',
    'site-packages|Launch(?:Agents|Daemons)|Start Menu|XLSTART',
  ].join('|')})$`,
  'i',
)

/** Such files count wherever they lie: a setting may have git look for its hooks in any folder. */
const files = new RegExp(
  `^(?:${[
    '(?:pre|post)-(?:applypatch|commit|merge-commit|rebase|checkout|merge|push|receive|update|auto-gc|rewrite|index-change)',
    '(?:applypatch|commit|prepare-commit)-msg|reference-transaction|proc-receive|push-to-checkout|sendemail-validate',
    'fsmonitor-watchman|HEAD', // any folder with a HEAD can be taken for a repository
    '\\.(?:bash(?:rc|_\\w+)|profile|z(?:shrc|shenv|profile|login|logout)|k?shrc|login|x(?:profile|initrc|session(?:rc)?))',
    '\\.(?:gitconfig|hgrc|envrc|g?vimrc|exrc|nvim(?:rc|\\.lua)|emacs|inputrc|gdbinit|lldbinit|tmux\\.conf|screenrc)',
    '_g?vimrc|\\.(?:Rprofile|irbrc|pryrc|t?cshrc|forward|huskyrc|dir-locals\\.el|devcontainer\\.json)',
    '\\.mcp\\.json|[^\\\\/]+\\.code-workspace|\\.pre-commit-config\\.ya?ml',
    '\\.(?:autoenv|lvimrc|nexrc|ghci|ocamlinit|pdbrc|ideavimrc|spacemacs|sdkmanrc|gemrc|pam_environment)|\\.?mise\\.toml',
    'activate(?:\\.(?:c?sh|fish|ps1))?|ipython_config\\.py',
    '\\.?lefthook(?:-local)?\\.\\w+|(?:site|user)customize\\.py|(?:[\\w.]+[._])?profile\\.ps1',
  ].join('|')})(?:\\.exe)?$`,
  'i',
)

/** Files that, in a hidden folder, belong to some tool and name what it runs: its hooks, tasks and servers. */
const settings =
  /^(?:settings|hooks?|mcp|tasks|config|init|languages)(?:[.-]local)?(?:\.(?:json[5c]?|toml|ya?ml|xml|gradle))?$/i

/**
 * Whether other programs may run by themselves what is written there. To write it is to run commands. Sources, tests and
 * build files are not meant: they run when somebody has them run.
 */
export function isRunByOthers(path: string, roots: readonly string[]): boolean {
  const place = realPathOf(path)
  // What lies above the open folder is no choice of the model's.
  const root = roots
    .filter(folder => isInsideFolders(place, [folder]))
    .map(realPathOf)
    .reduce((deepest, folder) => (folder.length > deepest.length ? folder : deepest), '')
  const below = partsOf(relative(root, place))
  return (
    partsOf(place).some(part => repositories.test(part)) ||
    below.some(part => folders.test(part)) ||
    files.test(below.at(-1) ?? '') ||
    (below.some(part => /^\.\w/.test(part)) && settings.test(below.at(-1) ?? '')) ||
    liesInRepository(dirname(place), root)
  )
}

/** Skills and definitions of agents. What agents note for themselves there is no matter. */
const guides = /\/\.(?:claude|codex)(?:\/(?!agent-memory|worktrees)|$)/i

/** Whether later conversations go by what is written there. */
export function steersLaterChats(path: string): boolean {
  return [path, realPathOf(path)].some(place => {
    const plain = `/${partsOf(place).join('/')}`
    return guides.test(plain) || projectInstructionFiles.some(file => isNamed(plain, file))
  })
}

const isNamed = (path: string, file: string) => path.toLowerCase().endsWith(`/${file.toLowerCase()}`)

/** Where something lands that is moved or copied `to` a place: settings and instructions come along in a folder, or into one. */
export function placesOfCopy(path: string, to: string, isInto = isFolder(to)): string[] {
  const names = isFolder(path) ? namesIn(path) : isInto ? [basename(path)] : []
  // A folder lands within one that is there, unless only what it holds is copied.
  const places = isFolder(path) && isInto ? [to, join(to, basename(path))] : [to]
  const counts = (name: string) => settings.test(name) || steersLaterChats(join(to, name))
  return [to, ...names.filter(counts).flatMap(name => places.map(place => join(place, name)))]
}

/** Windows reads "name. " and "name::$DATA" as "name". */
function partsOf(path: string): string[] {
  return path.split(sep).map(part => part.replace(/:.*$/, '').replace(/(?<=[^. ])[. ]+$/, ''))
}

/** A repository's own folder may have any name. */
function liesInRepository(folder: string, root: string): boolean {
  if (isFile(`${folder}${sep}HEAD`) && isFolder(`${folder}${sep}objects`)) return true
  return folder.length > root.length && basename(folder) !== '' && liesInRepository(dirname(folder), root)
}
