/*
 * Tells which git commands may run without a question and what they would lose. A row in
 * `gitCommands` covers one or more subcommands, while `git` covers the options in front of them.
 * The functions given as `only` allow a command by returning true, and `discards` turns arguments
 * into the paths whose changes are at stake. `plainSettings` is shared by `-c` and `git config`,
 * so a key added there is allowed in both.
 */
import { type Argument, hasOption, plainWords, valuesOf } from './arguments'
import type { KnownPrograms, Program } from './programs'

/**
 * These let git start a program, or take in hooks and settings that do. `--output` differs: it
 * writes a file.
 */
const gitRunsOthers =
  '--upload-pack --receive-pack --exec --ext-diff --textconv --template --config -O --open-files-in-pager --output'
const gitSearches = '-S -G --grep --author --since --until --after --before --date= --format= --pretty='
const messages = '-m --message'

/** What loses work, runs what others wrote or publishes asks. So does each word that is none of git's: an alias. */
export const gitCommands: KnownPrograms = [
  ['git: stash', { takes: messages, discards }],
  [
    `git: log show diff blame annotate shortlog cat-file grep whatchanged range-diff diff-tree diff-index diff-files help
    var`,
    { text: gitSearches, asks: gitRunsOthers, shows: true, lists: '--name-only' },
  ],
  ['git: format-patch', { text: gitSearches, asks: gitRunsOthers, shows: true, acts: true }],
  [
    `git: status describe rev-parse rev-list ls-files ls-tree merge-base name-rev for-each-ref show-ref show-branch cherry
    count-objects fsck version check-ignore check-attr`,
    {
      asks: gitRunsOthers,
      prints: 'paths',
      parts: '--show-toplevel --show-cdup --git-dir --absolute-git-dir --git-common-dir --git-path --format',
    },
  ],
  ['git: add', { asks: gitRunsOthers, prints: 'nothing', acts: true }],
  ['git: mv', { asks: gitRunsOthers, brings: 'copies', moves: true }],
  ['git: commit', { text: `${messages} --author --date`, asks: gitRunsOthers }],
  ['git: fetch ls-remote', { asks: `${gitRunsOthers} -f --force`, only: isPlainAddress }],
  ['git: pull', { asks: `${gitRunsOthers} -f --force`, only: isPlainAddress, brings: 'output' }],
  [
    'git: clone',
    { asks: `${gitRunsOthers} -c -u`, takes: '-b --branch --depth -o', only: isPlainAddress, brings: 'downloads' },
  ],
  ['git: init', { asks: gitRunsOthers }],
  ['git: merge cherry-pick revert', { text: messages, asks: '--abort --quit --skip' }],
  ['git: am apply', { asks: '--abort --quit --skip --unsafe-paths', patches: true }],
  [
    'git: checkout',
    {
      asks: '-- -f --force -B -p --patch --ours --theirs --pathspec-from-file',
      only: changesBranch,
      discards,
    },
  ],
  ['git: switch', { asks: '-C -f --force --force-create --discard-changes', discards }],
  [
    'git: restore',
    {
      prints: 'nothing',
      acts: true,
      // With `--staged` alone only the index changes and the files keep their edits. Without it,
      // or with `--worktree` too, the files are overwritten.
      only: args => hasOption(args, '-S --staged') && !hasOption(args, '-W --worktree'),
      discards,
    },
  ],
  ['git: reset', { asks: '--hard --merge --keep', discards }],
  [
    'git: clean rm',
    {
      takes: '-e --exclude',
      // `-n` only lists what would go, and `git rm --cached` leaves the file on disk.
      only: args => args.some(arg => arg.option !== '' && hasOption([arg], '-n --dry-run --cached')), // `-- -n` is a path
      discards,
    },
  ],
  ['git: branch', { asks: '-d -D -M -C -f --delete --force', prints: 'names', acts: true }],
  ['git: tag', { text: messages, asks: '-d -f --delete --force' }],
  ['git: gc', { asks: '--prune --aggressive' }],
  ['git: config', { texts: 99, only: isPlainConfig }],
  ['git stash: push', { text: messages, discards }],
  ['git stash: save', { discards: () => [] }], // its words are a message
  ['git stash: list show apply pop branch'],
  ['git remote: show get-url add', { only: isPlainAddress }],
  ['git submodule: status init update summary sync add', { asks: '-f --force', only: isPlainAddress }],
  ['git worktree: list add', { asks: '-f --force -B' }],
  ['git bisect: start good bad old new skip log'],
  ['git reflog, git notes: show list', { shows: true }],
  ['git lfs: ls-files status track pull fetch'],
]

/** For the words before its command. */
export const git: Program = {
  takes: '-C -c --namespace',
  asks: '--exec-path --git-dir --work-tree --config-env',
  // Only the key before the first "=" counts: `-c core.pager=less` gives `core.pager`, which isn't
  // listed. Without `-c` there is nothing to refuse.
  only: args => valuesOf(args, '-c').every(setting => plainSettings.test(setting.split('=')[0] ?? '')),
}

/** All others name programs that git runs, or files that hold such settings. */
const plainSettings = new RegExp(
  `^(?:${[
    'user\\.(?:name|email)|(?:color|advice|log)\\.\\w+|init\\.defaultbranch|pull\\.(?:rebase|ff)|commit\\.gpgsign',
    'core\\.(?:quotepath|autocrlf|filemode|ignorecase|longpaths|abbrev)|push\\.(?:default|autosetupremote)',
    'merge\\.conflictstyle|diff\\.(?:renames|algorithm|colormoved)|http\\.version|gc\\.auto',
  ].join('|')})$`,
  'i',
)

function isPlainConfig(args: readonly Argument[]): boolean {
  const [first = '', ...more] = plainWords(args)
  if (hasOption(args, '--get --get-all --get-regexp --list -l') || /^(?:get|list)$/.test(first)) return true
  if (hasOption(args, '-e --edit --unset --unset-all --remove-section --rename-section --replace-all')) return false
  // `set user.name Ann` and `user.name Ann` both end as key `user.name` with one value. Another
  // verb, as in `unset user.name`, is itself taken for the key and fails the list below.
  const [key = '', ...values] = first === 'set' ? more : [first, ...more]
  if (values.length === 0) return true
  return plainSettings.test(key) && !hasOption(args, '--global --system -f --file --worktree')
}

/** All of it, or only what lies at these paths. A branch's name is no path, and so finds nothing. */
function discards(args: readonly Argument[]): string[] {
  const isAll = hasOption(args, '-f --force --hard --discard-changes')
  // `checkout a.txt` gives `-- a.txt`, and `reset --hard` gives `-- :/`, git's way to write the
  // top of the repository. `--ignored` has to stand before `--`, since behind it git would read a
  // path.
  return [...(hasOption(args, '-x -X') ? ['--ignored'] : []), '--', ...(isAll ? [':/'] : plainWords(args))]
}

/** `ext::sh -c …` is an address to git, and "+" before a branch overwrites it. */
function isPlainAddress(args: readonly Argument[]): boolean {
  // Looks at all arguments alike: `origin main:main` passes, `origin +main:main` does not.
  return !args.some(({ value }) => value.includes('::') || value.startsWith('+'))
}

/** `git checkout README.md` throws changes away, `git checkout main` does not. */
function changesBranch(args: readonly Argument[], isThere: (path: string) => boolean): boolean {
  // A new branch is made here, so the other word can only be where it starts.
  if (hasOption(args, '-b --orphan')) return true
  const [name = '.', ...more] = plainWords(args)
  // Without a word, "." fails the pattern. A second word may be a path, so `main src` fails too.
  // The ending is tested besides `isThere` because a deleted file isn't on disk, yet git can still
  // take its name for a path. `v1.2` passes, as a digit follows the dot, but a branch called
  // `fix.login` looks like a file and is refused.
  return more.length === 0 && !/^\.|[*?[:\0]|\.[a-z]\w{0,5}$|\/$/i.test(name) && !isThere(name)
}
