import { basename, join, normalize } from 'node:path'
import { type Argument, hasOption, plainWords, readArguments, valuesOf } from './arguments'
import { isPlainAwk, isPlainJq, isPlainSed, isPlainSql, runsWhenCounted } from './code'
import { curlTakes, onlyFetches } from './curl'
import { git, gitCommands } from './git'
import { mayHoldSecrets } from './paths'
import { namesStream } from './script'

/** Variables that usually hold keys. */
export const secretNames = /key|token|secret|passw|credential/i

/** A program, or one of its commands ("git branch"), as far as its row knows it. */
export interface Program {
  /** With one of these it deletes, publishes, sends, runs foreign code or changes what can't be brought back. */
  asks?: string
  /** Its words have to pass this. `isThere`: a file is there. `isKnown`: a text is all that will be given. */
  only?: (args: readonly Argument[], isThere: (path: string) => boolean, isKnown: (text: string) => boolean) => boolean
  /** Options whose value is only a text, and no path. */
  text?: string
  /** So many of its first words are only texts, unless one of the options `textFrom` gives them. */
  texts?: number
  textFrom?: string
  /** All behind so many words are only texts. */
  textsBehind?: number
  /** Further options that take the word behind them. It matters where the first word has a meaning. */
  takes?: string
  /**
   * What it runs: a command behind `skip` words, or one that may come from a package, also from those that the project
   * has installed; its `texts` as shell; a script of its language, or code that the option `code` gives it.
   */
  runs?: 'command' | 'packaged' | 'installed' | 'text' | 'found' | 'shell' | 'python' | 'node' | 'script'
  skip?: number
  code?: string
  /** With these it only looks whether a script has mistakes. */
  checks?: string
  /** Packages and files of the project that it loads, and so runs. Their ends may be missing. */
  loads?: (args: readonly Argument[]) => string[]
  /** Its words name tasks of the project, and only the name tells what they do. */
  tasks?: true
  /** Its words leave the computer, so all of them must be known. */
  sends?: true
  /** Only shows what files hold, unless one of the options `changes` is there. */
  shows?: true
  changes?: string
  /**
   * What it writes: names in the folder, or also further down; one in the folder for what is temporary; a value, in which a
   * slash only stands when it gets one; the words that it gets; the lines that it reads; the name or the folder of what it
   * gets, or the folder in which it runs. Without this, and with the options `parts`, nobody knows. `lists`: with these, the
   * files that it has found.
   */
  prints?: 'names' | 'paths' | 'temporary' | 'value' | 'words' | 'input' | 'name' | 'folder' | 'nothing'
  parts?: string
  lists?: string
  /** Whatever it prints, it changes something. */
  acts?: true
  /**
   * What it puts into the folder: new folders, files that nobody has seen yet, those of its addresses, what it is told to
   * keep ("-o"), or copies.
   */
  brings?: 'folders' | 'files' | 'anything' | 'downloads' | 'output' | 'copies'
  /** Of its copies, nothing stays where it was. */
  moves?: true
  /** With these it leaves alone what is there already. Absent where nothing is lost anyway. */
  keeps?: string
  /** Further files that it writes to, beside those that an option such as "-o" names. */
  writes?: (args: readonly Argument[]) => string[]
  /** Throws away what git has not stored. Answers what to ask `git status` for that. */
  discards?: (args: readonly Argument[]) => string[]
  /** Changes the files that a patch names. */
  patches?: true
  /** Options that name where its copies go. Without them that is the last word. */
  target?: string
  /** Runs a command for what it reads, which this option puts in place of a mark. */
  fromInput?: string
}

/** Programs by their names. Behind a colon stand the commands of one; it has no others. */
export type KnownPrograms = [names: string, program?: Program][]

/** Whether it is marked as one that only looks. What it runs in turn counts by itself. */
export function onlyLooks(program: Program, words: readonly string[]): boolean {
  const { shows, changes, prints, texts, acts, writes, brings, runs, takes = '', text = '' } = program
  if (runs) return /^(?:command|text|found|shell)$/.test(runs)
  const args = readArguments(words, `${takes} ${text}`)
  return (shows || prints !== undefined || texts === 99) && !(acts || writes || brings || hasOption(args, changes))
}

/** Programs that delete what they are given. */
export const deleting = new Set('rm rd del erase remove-item ri rimraf unlink shred'.split(' '))

/** Programs that always ask, also as the name of a task, or in a variable from which another program may run them. */
export const neverUnasked = new Set(
  `rm rmdir rd del erase remove-item ri rimraf format mkfs diskpart shutdown restart-computer stop-computer reg regedit
  set-executionpolicy takeown icacls chmod chown sudo runas taskkill stop-process kill pkill killall schtasks bcdedit
  cipher sdelete iex invoke-expression shred dd wipefs truncate reboot poweroff halt`.split(/\s+/),
)

/** What is piped to these of PowerShell's commands are paths, or objects that have some. */
export const takesPipedPaths = new Set(
  `get-content gc cat type import-csv get-filehash get-childitem gci ls dir get-item gi resolve-path rvpa copy-item cp copy
  cpi move-item mv move mi rename-item ren rni new-item ni expand-archive`.split(/\s+/),
)

/** What some programs take for a file, and send there: `ffmpeg -i a.mp4 tcp:example.com:80`. */
const network =
  /\w:\/\/|\b(?:tcp|udp\w*|rtm?s?p\w*|srtp|https?\w*|s?ftp|srt|tls|sctp|icecast|gophers?|mms\w*|zmq|smb):/i

/** Many builders empty the folder for what they make. */
const outputFolders = '--outDir --outdir --out-dir --out --output --output-dir --output-path --dist-dir --site-dir'
export const madeByBuilds =
  /^\/tmp\/|(?:^|[\\/])[._]?(?:dist|buil[dt]|out|target|coverage|site|release|lib|esm?|cjs|www|test-results|te?mp)(?![a-z])[^\\/]*(?:[\\/]|$)/i

/** Files that compilers leave. */
export const compiled = /\.(?:l?o|obj|py[co]|class|gc(?:da|no)|aux|toc|bbl|blg|fls|fdb_latexmk)$/

const riskyTask = new RegExp(
  `(?<![a-z])(?:${[
    'deploy|publish|release|push|upload|ship(?![a-z])|destroy|drop|reset|wipe|purge|erase|nuke|uninstall|flush|fresh',
    'truncate|delete',
  ].join('|')})`,
  'i',
)

/** Whether a command or task of this name deletes or publishes something. */
export const namesLoss = (name: string) => riskyTask.test(name) || deleting.has(name.toLowerCase())
export const isRiskyTask = (name: string) => namesLoss(name) || neverUnasked.has(name.toLowerCase())

const copier: Program = {
  only: args => !args.some(({ value }) => /^(?:\/dev\/|nul$)/i.test(value)),
  brings: 'copies',
  asks: '--strip-program',
  target: '-t --target-directory -Destination -NewName',
}

const compiler: Program = {
  asks: '-wrapper',
  // `java -XX:OnError='rm a'` runs that when it fails.
  only: args => !args.some(({ option, value }) => /OnError|OnOutOfMemory|linker=/.test(`${option}=${value}`)),
}

const go: Program = {
  asks: '-modcache -toolexec -exec -vettool',
  only: args => !args.some(({ value }) => value.includes('@')),
}

/** The options of its commands may stand before them. */
const hugo: Program = {
  asks: '--cleanDestinationDir --editor -f --force',
  takes: '-s --source -d --destination -b --baseURL -t --theme -e --environment -p --port --config --bind',
  only: listensHere('--bind'),
}

/**
 * The programs that may run unasked, and with what they may not. A program that stands nowhere here asks.
 */
const table: KnownPrograms = [
  // Programs that only look, compare and count.
  [
    `nl wc comm diff cmp fold fmt expand unexpand od hexdump strings file bc md5sum sha1sum sha224sum
    sha256sum sha384sum sha512sum b2sum cksum zcat bzcat xzcat readlink realpath get-filehash rev base64 base32 iconv
    jo csvcut csvlook`,
    { shows: true, changes: '-o --output' },
  ],
  // With these it puts in what other files hold, which the document names.
  ['xmllint', { shows: true, changes: '-o --output', asks: '--noent --xinclude --noxincludenode --shell' }],
  // It writes to the second file.
  ['xxd', { takes: '-c -g -l -n -o -s', shows: true, only: args => plainWords(args).length < 2 }],
  ['cat type gc get-content import-csv head tail tac', { shows: true, prints: 'input', parts: '-c --bytes' }],
  // Commands that get no paths, but objects and the names of their properties.
  [
    `select-object select sort-object group-object group measure-object measure compare-object compare format-table ft
    format-list fl convertfrom-json convertto-json convertfrom-csv convertto-csv out-string out-host out-null get-unique
    get-member gm where-object ? where measure-command`,
    { texts: 99, prints: 'input' },
  ],
  ['ls dir gci get-childitem get-item gi resolve-path rvpa test-path du', { prints: 'names', parts: '--time-style' }],
  ['stat', { prints: 'names', parts: '-c -f --format --printf' }],
  [
    `uptime uname whoami id groups nproc free top nvidia-smi pstree lsof ss netstat arch lscpu lsblk tty locale cal which whereis
    where.exe get-date get-process gps get-command gcm get-service get-random get-host get-help get-history
    get-location gl`,
    { prints: 'names' },
  ],
  // With "e" it shows the variables of each, and so the keys among them.
  [
    'ps',
    {
      takes: '-C -p -o -u -U -t -G --sort --ppid --pid',
      only: args => !plainWords(args).some(word => /^[a-z]*e/i.test(word)),
      prints: 'names',
    },
  ],
  ['df', { texts: 99, prints: 'names' }],
  ['tree', { asks: '-o', prints: 'names' }],
  ['mktemp', { takes: '-p --tmpdir', prints: 'temporary', acts: true }],
  ['date', { asks: '-s --set -f --file', takes: '-d --date -r', text: '-d --date', texts: 1, prints: 'value' }],
  ['hostname', { only: args => args.length === 0, prints: 'names' }],
  ['man', { asks: '-P --pager -H --html' }],
  ['bat', { asks: '--pager', shows: true }],
  ['less more zless', { only: args => !plainWords(args).some(word => word.startsWith('+')), shows: true }],
  ['pwd dirname', { shows: true, prints: 'folder' }],
  ['uniq', { takes: '-f -s -w', only: args => plainWords(args).length < 2, prints: 'input' }], // the second is written
  [
    'sort',
    {
      asks: '--compress-program',
      text: '-t --field-separator',
      shows: true,
      changes: '-o --output',
      prints: 'input',
    },
  ],
  ['cut paste', { text: '-d --delimiter', shows: true }],
  ['join', { text: '-t', shows: true }],
  ['column', { text: '-s --separator -o --output-separator', shows: true }],
  ['basename', { texts: 99, prints: 'name' }],
  ['seq expr factor sleep start-sleep', { texts: 99, prints: 'value' }],
  ['tr', { texts: 99 }],
  [
    'split csplit',
    {
      asks: '--filter',
      takes: '-l -b -n -a -C -t -f --lines --bytes --number --suffix-length --additional-suffix --separator --prefix',
      brings: 'output',
      writes: args => [...valuesOf(args, '-f --prefix'), plainWords(args)[1] ?? 'x'].map(start => `${start}??*`),
    },
  ],
  ['echo printf write-output write-host write-error write-warning write', { asks: '-v', texts: 99, prints: 'words' }],
  ['grep egrep fgrep zgrep', grep()],
  ['ag ack', grep('--pager', '')],
  ['rg', grep('--pre --hostname-bin', '-g --glob --iglob -t -T --type')],
  [
    'select-string sls',
    { text: '-Pattern -Include -Exclude', texts: 1, takes: '-Path -Context', shows: true, prints: 'input' },
  ],
  [
    'sed',
    {
      asks: '-f --file',
      takes: '-l --line-length',
      text: '-e --expression',
      texts: 1,
      textFrom: '-e --expression',
      only: isPlainSed,
      shows: true,
      changes: '-i --in-place',
    },
  ],
  [
    'awk gawk mawk nawk',
    {
      text: '-F -v --assign --field-separator',
      texts: 1,
      only: isPlainAwk,
      shows: true,
    },
  ],
  [
    'jq',
    {
      takes: '-L --indent',
      text: '--arg --argjson',
      texts: 1,
      textFrom: '-f --from-file',
      only: isPlainJq,
      shows: true,
    },
  ],
  [
    'find',
    {
      asks: '-delete -fprint -fprint0 -fprintf -fls',
      takes: '-maxdepth -mindepth -type -mtime -mmin -newer',
      text: '-name -iname -path -ipath -wholename -regex -iregex -printf -size -perm -user -group',
      runs: 'found',
      prints: 'paths',
      parts: '-printf',
    },
  ],
  ['fd fdfind', { asks: '-x -X --exec --exec-batch', text: '-e -E --exclude', texts: 1, prints: 'paths' }],
  ['sqlite3', { textsBehind: 1, only: isPlainSql }],

  // Words of the shells themselves.
  ['true false :', { texts: 99, prints: 'nothing' }],
  ['exit return break continue shift wait', { prints: 'nothing' }],
  ['jobs times umask ulimit setopt getopts join-path'],
  ['foreach-object %', { texts: 99, only: args => plainWords(args).every(isBlockOrProperty), prints: 'words' }],
  // Alone they show all variables, and so the keys among them.
  [
    'set',
    {
      asks: '-p -i -a',
      only: args => args.length > 0 && !args.some(({ value }) => value === 'allexport'),
      prints: 'nothing',
    },
  ],
  // "-n" makes one variable another name of a second one.
  [
    'export declare typeset readonly local',
    {
      asks: '-p -i -n',
      only: args => plainWords(args).length > 0 && !plainWords(args).some(runsWhenCounted),
      prints: 'nothing',
    },
  ],
  ['test [', { texts: 99, asks: '-v' }],
  ['read unset', { texts: 99, only: args => plainWords(args).every(name => /^\w+$/.test(name)) }],

  ['printenv', { texts: 99, only: args => args.length > 0 && !args.some(({ value }) => secretNames.test(value)) }],
  ['shopt', { asks: 'dotglob' }],

  // Programs that change files in the folder, as the file tools do.
  ['touch', { prints: 'nothing', acts: true }],
  ['chmod', { texts: 1, only: args => /^[ugoa]*\+x$/.test(plainWords(args)[0] ?? ''), prints: 'nothing', acts: true }],
  ['dos2unix unix2dos', { prints: 'nothing', writes: plainWords }],
  ['compress-archive'],
  ['gzip gunzip bzip2 bunzip2 xz unxz zstd', { asks: '-c --stdout --to-stdout -f --force' }],
  // Without a file's name, what it reads says which files it changes.
  ['patch', { takes: '-p -i -d', only: args => plainWords(args).length > 0, brings: 'files' }],
  ['mkdir md', { brings: 'folders' }],
  [
    'new-item ni',
    {
      takes: '-ItemType -Type -Path -Name -Value',
      only: args =>
        !args.some(({ value }) => /^(?:(?:hard|symbolic)link|junction)$/i.test(value)) &&
        (!hasOption(args, '-Force') || /^dir/i.test(valuesOf(args, '-ItemType -Type').join())), // else it empties a file
      brings: 'folders',
    },
  ],
  ['tee tee-object add-content out-file export-csv expand-archive', { brings: 'files' }],
  ['set-content', { brings: 'files', only: args => args.at(-1)?.value !== '' }],
  ['cp install copy-item copy cpi', copier],
  ['mv move-item move mi rename-item ren rni', { ...copier, moves: true, keeps: '-n --no-clobber' }],
  [
    'ln',
    {
      asks: '-f --force',
      only: args => !args.some(({ value }) => namesStream(value)),
      brings: 'copies',
      target: '-t --target-directory',
    },
  ],
  ['unzip', { asks: '-:', takes: '-d', brings: 'anything' }],
  ['zip', { asks: '-m --move -T --test --unzip-command', writes: args => plainWords(args).slice(0, 1) }],
  [
    'tar bsdtar',
    {
      asks: `--to-command --checkpoint-action --use-compress-program -I --rsh-command --rmt-command --remove-files --info-script -F
        --new-volume-script -P --absolute-names -O --to-stdout`,
      takes: '-C -f -T -X',
      only: isHere,
      brings: 'anything',
      writes: archiveMade,
    },
  ],
  [
    'rsync',
    {
      asks: '-e --rsh --rsync-path --daemon --remove-source-files',
      brings: 'copies',
      only: args => isHere(args) && !args.some(({ option }) => option.startsWith('--del')),
    },
  ],
  ['ffprobe identify pdfinfo', { only: readsFiles, shows: true }],
  // What it reads stands behind "-i", so each plain word is a value or a file that it writes.
  ['ffmpeg', { takes: '-i', only: readsFiles, brings: 'output', writes: numbered }],
  ['convert magick pdftoppm sox dot optipng', { only: readsFiles, brings: 'output', writes: numbered }],
  [
    'pdftotext',
    { only: readsFiles, brings: 'output', writes: args => [...plainWords(args), ...besideThem(args, 'txt')] },
  ],
  [
    'libreoffice soffice',
    {
      takes: '--convert-to --outdir',
      only: isConverting,
      brings: 'output',
      writes: args =>
        valuesOf(args, '--convert-to').flatMap(kind => besideThem(args, kind, valuesOf(args, '--outdir')[0] ?? '.')),
    },
  ],

  ['pandoc', { asks: '-F --filter -L --lua-filter --pdf-engine', changes: '-o --output' }],
  ['pdflatex xelatex', { only: isPlainTex }],
  // The files with its settings are programs.
  ['latexmk', { only: isPlainTex, loads: () => ['./latexmkrc', './.latexmkrc'] }],
  [
    'typst: compile c',
    {
      asks: '--open --timings --deps --make-deps',
      takes: '--root --input --font-path --package-path --pages --format -f --ppi',
      brings: 'output',
      writes: args => plainWords(args).slice(1),
    },
  ],
  [
    'tesseract',
    {
      takes: '-l -c --psm --oem --dpi --tessdata-dir --user-words --user-patterns',
      only: isPlainReading,
      brings: 'output',
      writes: args => ['txt', ...plainWords(args).slice(2)].map(kind => `${plainWords(args)[1]}.${kind}`),
    },
  ],

  // Programs that run others.
  ['env cross-env', { runs: 'command', takes: '-u --unset', asks: '-S --split-string -C --chdir' }],
  ['timeout', { runs: 'command', takes: '-s --signal -k --kill-after', skip: 1 }],
  ['nice', { runs: 'command', takes: '-n --adjustment' }],
  ['ionice', { runs: 'command', takes: '-c -n' }],
  ['time', { runs: 'command', takes: '-f --format', asks: '-o --output' }],
  ['stdbuf', { runs: 'command', takes: '-i -o -e' }],
  ['valgrind', { runs: 'command', asks: '--db-command' }],
  ['nohup setsid builtin exec command coproc unbuffer chronic caffeinate busybox c8 nyc', { runs: 'command' }],
  [
    'xargs',
    {
      runs: 'command',
      takes: '-I -n -P -L -s -d -E --max-args --max-procs --max-lines --delimiter',
      asks: '-a --arg-file',
      fromInput: '-I',
    },
  ],
  ['eval', { runs: 'text' }],
  ['trap', { runs: 'text', texts: 1 }],
  ['watch', { runs: 'text', takes: '-n --interval' }],
  [
    'sh bash zsh dash ash ksh',
    { runs: 'shell', code: '-c', checks: '-n', takes: '-o -O', asks: '--rcfile --init-file' },
  ],
  ['source .', { runs: 'shell' }],
  ['python python2 python3 py pypy pypy3', { runs: 'python', code: '-c', takes: '-W -X -m' }],
  [
    'node nodejs tsx ts-node',
    {
      runs: 'node',
      code: '-e --eval -p --print -pe',
      checks: '-c --check',
      takes: '-r --require --import --loader --env-file -C',
      only: args => !args.some(({ value }) => /^(?:data|file):/.test(value)),
    },
  ],
  ['perl', { runs: 'script', code: '-e -E -M -m', changes: '-i' }],
  ['ruby', { runs: 'script', code: '-e -r', changes: '-i' }],
  ['php', { runs: 'script', code: '-r -B -R -E -S -d' }],
  ['lua luajit rscript Rscript julia tclsh', { runs: 'script', code: '-e -E --eval' }],

  // Programs that build, test and check.
  [
    `gcc g++ cc c++ clang clang++ ld ar nm objdump size ranlib strip rustc rustfmt javac javap kotlinc scalac swiftc
    erlc elixirc msbuild gofmt goimports protoc as nasm readelf addr2line gcov clang-format clang-tidy`,
    compiler,
  ],
  ['java', { ...compiler, runs: 'script' }],
  [
    `tsc eslint oxlint biome prettier stylelint vitest jest mocha ava tap vue-tsc svelte-check webpack vite rollup
    esbuild rolldown parcel tsup tsdown next nuxt astro remix ng storybook playwright cypress typedoc knip madge depcheck
    markdownlint commitlint size-limit tailwindcss postcss sass babel swc
    pytest py.test mypy ruff black isort flake8 pylint pyright bandit coverage tox nox sphinx-build mkdocs pre-commit
    unittest doctest venv virtualenv py_compile compileall cython pydoc
    rspec rubocop phpunit phpstan shellcheck shfmt hadolint yamllint actionlint cloc tokei scc ctest ninja`,
    {
      tasks: true,
      takes: `-k -t ${outputFolders}`,
      asks: '--emptyOutDir --basetemp --clear --pastebin --record --allow-remove-files',
      only: (args, isThere) => !args.some(({ value }) => value.includes('://')) && !emptiesFolder(args, isThere),
      loads: args => valuesOf(args, '--require --import'),
    },
  ],
  ['json.tool', { takes: '--indent', brings: 'output', writes: args => plainWords(args).slice(1) }],
  ['make gmake', { tasks: true, asks: '--eval -E - install', takes: '-C -f -j', only: isPlainMake }],
  ['prove', { tasks: true, takes: '-j -I', asks: '-e --exec -P -M -m --source --archive --formatter --harness' }],
  ['autoreconf autoconf automake aclocal autoheader libtoolize', { takes: '-I', asks: '-o --output' }],
  ['rake', { tasks: true, asks: '-e -E -p --execute --execute-print --execute-continue' }],
  ['just task gradle gradlew mvn mvnw ant invoke nx turbo', { tasks: true, asks: '--command exec exec:exec' }],
  ['cmake', { asks: '-E --install install', takes: '-D -S -B -G' }],
  ['meson: setup compile test configure introspect'],
  ['bazel, bazelisk: build test query info version'],
  [
    `npm: ci test t tst start list ls outdated view info show explain why fund doctor root prefix bin search help audit
    pack rebuild dedupe ping`,
    { asks: '-g --global --location --force --script-shell' },
  ],
  ['npm: install i add init create', { asks: '-g --global --location --force --script-shell', only: isPackage }],
  ['npm, composer: run run-script', { tasks: true, asks: '--script-shell' }],
  ['npm config: get list ls'],
  ['npm: version', { only: args => plainWords(args).length === 0 }], // with a word it sets the project's
  ['npm pkg: get'],
  ['npm', { takes: '--prefix -w --workspace -C', asks: '--script-shell' }],
  ['pnpm', { takes: '--filter -F --dir -C' }],
  ['yarn', { takes: '--cwd' }],
  [
    'pnpm, yarn, bun: test start run dev build lint check typecheck preview coverage list ls outdated why info',
    { tasks: true, asks: '-g --global' },
  ],
  ['pnpm, yarn, bun: install i add create init', { asks: '-g --global', only: isPackage }],
  [
    'npm, pnpm, yarn, bun: exec x',
    { runs: 'installed', takes: '-p --package', asks: '-c --call --shell-mode', only: takesPackages },
  ],
  ['pnpm, yarn: dlx', { runs: 'packaged', takes: '-p --package', asks: '-c --shell-mode', only: takesPackages }],
  ['npx bunx', { runs: 'installed', takes: '-p --package', asks: '-c --call', only: takesPackages }],
  ['uvx', { runs: 'packaged', takes: '-p --python', asks: '--from --with' }],
  [
    'pip, pip3: install list show freeze check download wheel index',
    { asks: '--target -t --root --prefix', only: isFromRegistry },
  ],
  ['conda: install', { asks: '--revision', only: isFromRegistry }],
  ['uv: sync lock tree version init build venv'],
  ['uv, poetry: add', { only: isFromRegistry }],
  ['uv pip: install list show freeze check compile tree', { only: isFromRegistry }],
  ['poetry: install lock show check build version update'],
  [
    'uv, poetry, pipenv, pdm, hatch, rye: run',
    { runs: 'packaged', takes: '--with -p --python --extra --group', only: isFromRegistry },
  ],
  ['bundle: install check list show outdated'],
  ['bundle: exec', { runs: 'packaged' }],
  ['rails: test routes server s generate g db:migrate'],
  ['composer: install update require show validate dump-autoload test'],
  [
    `cargo: build b check c test t run r clippy fmt doc bench tree metadata new init add update fetch search version
    nextest expand audit`,
    { asks: '--config --git' },
  ],
  [
    'cargo: clean',
    {
      asks: '--config',
      takes: '--target --target-dir -p',
      only: (args, isThere) => !emptiesFolder(args, isThere, '--target-dir'),
    },
  ],
  ['go: build test vet fmt mod get list version doc work tool generate clean', go],
  ['go: run', { ...go, runs: 'script' }],
  ['go: env', { asks: '-w -u' }],
  ['dotnet: build test run restore new add list watch sln'],
  ['swift: build test run'],
  ['flutter, dart: analyze test build run create doctor fix'],
  ['mix: compile test deps.get credo dialyzer phx.server phx.routes'],
  ['stack, cabal: build test run repl'],
  ['deno: test fmt lint check doc info cache compile coverage types', { only: isFromRegistry }],
  ['deno: run', { runs: 'script' }],
  ['deno: task', { tasks: true }],
  ['rustup: show component target toolchain', { asks: 'remove uninstall' }],

  // Only for this computer.
  ['http.server', { takes: '-b --bind -d --directory', only: listensHere('-b --bind', 'all') }],
  ['streamlit: run', { runs: 'script', takes: '--server.address', only: listensHere('--server.address', 'all') }],
  [
    'uvicorn',
    {
      asks: '--log-config',
      takes: '--host',
      only: listensHere('--host'),
      loads: args => plainWords(args).map(moduleFile),
    },
  ],
  ['flask', { takes: '-A --app -e --env-file', loads: args => valuesOf(args, '-A --app').map(moduleFile) }],
  ['flask: run', { takes: '-h --host -p --port', only: listensHere('-h --host'), loads: () => ['./app', './wsgi'] }],
  ['hugo', hugo],
  ['hugo: build server serve new version', hugo],

  // Programs that look after the system and its services. Here they only look.
  ['brew, apt, apt-cache, apt-get: list info search show policy outdated deps'],
  ['systemctl, service: status is-active is-enabled list-units show'],
  // To another computer they send the whole folder, or what proves who the user is.
  ['docker podman', { asks: '-H --host -c --context --connection --url --config' }],
  ['kubectl', { takes: '-n --namespace --context', asks: '-s --server --kubeconfig' }],
  [
    'docker, podman: build ps images logs inspect version info stats top port history events diff pull',
    { asks: '--push -o --output' },
  ],
  ['docker: compose', { takes: '-f --file -p --project-name --profile --env-file' }],
  [
    'docker compose, docker-compose: up build ps logs config ls images top port version pull start',
    { asks: '-V --renew-anon-volumes --push' },
  ],
  ['docker image, docker container, docker volume, docker network: ls list inspect'],
  [
    'kubectl: get describe logs version explain top api-resources cluster-info',
    { asks: '-s --server --kubeconfig', only: args => !args.some(({ value }) => /\bsecrets?\b/i.test(value)) },
  ],
  ['terraform: init plan validate fmt show output version providers graph'],
  [
    'gh pr, gh issue, gh run, gh release, gh repo, gh workflow: list view status diff checks watch',
    { text: '-S --search -q --jq --template' },
  ],
  ['gh pr: checkout'],
  ['gh auth: status', { asks: '-t --show-token' }],

  // The network.
  [
    'curl',
    {
      sends: true,
      asks: `-K --config --url --proxy -x --connect-to --resolve --next --url-query --unix-socket -Q --quote --variable`,
      takes: curlTakes(),
      only: onlyFetches,
      brings: 'output',
    },
  ],
  [
    'wget',
    {
      sends: true,
      takes: '-O --output-document -o -P -t -T -U --header',
      asks: `--post-data --post-file --method --body-data --body-file -e --execute -i --input-file --use-askpass --config
        --delete-after`,
      brings: 'downloads',
    },
  ],
  [
    'invoke-webrequest iwr invoke-restmethod irm',
    {
      sends: true,
      // With the user's name, a stranger gets what proves who the user is.
      asks: '-Method -Body -InFile -Form -CustomMethod -UseDefaultCredentials -Credential -Certificate -Proxy',
      takes: '-Uri -OutFile',
      brings: 'output',
    },
  ],
  ['ping dig nslookup host', { sends: true, asks: '-f', texts: 99 }],
  ...gitCommands,
]

/** `% Delete` calls the method of that name. */
function isBlockOrProperty(word: string): boolean {
  return (
    /\s/.test(word) ||
    /^(?:(?:full|base|file)?name|path|line|length|extension|value|version|inputobject|id)$/i.test(word)
  )
}

function grep(asks = '', more = ''): Program {
  return {
    asks,
    text: `-e --regexp --include --exclude --exclude-dir ${more}`,
    texts: 1,
    textFrom: '-e -f --regexp --file --files',
    parts: '-o --only-matching --replace',
    lists: '-l -L --files-with-matches --files-without-match',
    only: args => !valuesOf(args, '--include -g --glob --iglob').some(mayHoldSecrets),
    takes: '-A -B -C -m',
    shows: true,
    prints: 'input',
  }
}

/** The files that it writes may get a number, "page-1.png" or as "page-%02d.png" tells. */
function numbered(args: readonly Argument[]): string[] {
  return plainWords(args).flatMap(name => [name.replace(/%\d*d/g, '*'), name.replace(/(?=\.\w+$)|(?<!\.\w+)$/, '-*')])
}

/** What is made of each file has its name and another end. It lies beside it, or in a folder of its own. */
function besideThem(args: readonly Argument[], kind: string, into?: string): string[] {
  return plainWords(args).map(name => {
    const made = name.replace(/(?:\.\w+)?$/, `.${kind.replace(/:.*/s, '')}`)
    return into === undefined ? made : join(into, basename(made))
  })
}

/** Otherwise it opens its window, or runs a macro that an address names. */
function isConverting(args: readonly Argument[]): boolean {
  const plain = /^--(?:headless|convert-to|outdir|invisible|norestore|nologo|nolockcheck|nofirststartwizard)$/
  const isPlain = ({ option, value }: Argument) => (option ? plain.test(option) : !/^\w{2,}:/.test(value))
  return hasOption(args, '--convert-to') && args.every(isPlain)
}

/** `|program` is a file to some of them. */
function readsFiles(args: readonly Argument[]): boolean {
  return !args.some(({ value }) => /^\||^(?:ephemeral|msl):/.test(value) || network.test(value))
}

function archiveMade(args: readonly Argument[]): string[] {
  const isMade =
    hasOption(args, '-c -r -u --create --append --update') || /^[a-z]*[cru]/.test(plainWords(args)[0] ?? '')
  return isMade ? [archiveOf(args)] : []
}

/** `tar xzf a.tgz`, `tar -xzf a.tgz` and `unzip a.zip`. */
export function archiveOf(args: readonly Argument[]): string {
  const [first = '', second = ''] = plainWords(args)
  return valuesOf(args, '-f --file')[0] ?? (/^[a-z]+$/.test(first) ? second : first)
}

function emptiesFolder(
  args: readonly Argument[],
  isThere: (path: string) => boolean,
  options = outputFolders,
): boolean {
  return valuesOf(args, options).some(
    folder => folder !== '' && !madeByBuilds.test(normalize(folder)) && isThere(folder),
  )
}

/** With others it runs commands, such as latexmk's own (`-e`, `-pdflatex=…`), or deletes what it has made (`-C`). */
const texOptions =
  /^--?(?:version|silent|quiet|f|g|c|cd|pdf|pdfxe|xelatex|ps|dvi|bibtex|file-line-error|halt-on-error)$/
const texSettings = /^--?(?:interaction|synctex|out-?dir|output-directory|auxdir)$/

/** A word that isn't a file's name is run as TeX. */
function isPlainTex(args: readonly Argument[], isThere: (path: string) => boolean): boolean {
  return args.every(({ option, value }) => {
    if (option) return texSettings.test(option) || (!value && texOptions.test(option))
    return !/[\\^&|]/.test(value) || isThere(value)
  })
}

/** Behind the text's name it takes files with settings. These, and some variables, have it write to any file. */
function isPlainReading(args: readonly Argument[]): boolean {
  const [, , ...settings] = plainWords(args)
  const isKnown = settings.every(name => /^(?:txt|pdf|hocr|tsv|quiet|digits)$/.test(name))
  return isKnown && readsFiles(args) && !valuesOf(args, '-c').some(variable => /file/i.test(variable))
}

/** Whether a server listens to this computer alone. `usual` is where it does when it isn't told. */
function listensHere(options: string, usual = 'localhost') {
  return (args: readonly Argument[]) => /^(?:127\.0\.0\.1|localhost|::1)$/.test(valuesOf(args, options).at(-1) ?? usual)
}

/** "shop.main:app" lies in "./shop/main.py". */
function moduleFile(name: string): string {
  const module = name.replace(/(?:\.py)?(?::.*)?$/s, '')
  return module.replace(/(?<=\w)\.(?=\w)/g, '/').replace(/^(?=\w)/, './')
}

/** Neither `host:folder` nor an address. */
function isHere(args: readonly Argument[]): boolean {
  return !args.some(({ value }) => /^(?![a-z]:[\\/])[^-/\\=][^/\\=]*:/i.test(value))
}

/** No address: neither `git+https://…` nor `github:somebody/project`. */
function isFromRegistry(args: readonly Argument[]): boolean {
  return !args.some(({ value }) => /:(?!\\)/.test(value))
}

/** To npm and its like, "somebody/project" is one on the net. */
function isPackage(args: readonly Argument[]): boolean {
  return isFromRegistry(args) && !plainWords(args).some(word => /^\w[\w.-]*\//.test(word))
}

/** Whether all that npx and its like fetch before they run a program are packages, too. */
function takesPackages(args: readonly Argument[]): boolean {
  return valuesOf(args, '-p --package').every(name => !/:|^\w[\w.-]*\//.test(name))
}

/** What make gets as a variable may be run as a command. */
function isPlainMake(args: readonly Argument[]): boolean {
  if (valuesOf(args, '-f --file --makefile').some(file => /^-|^\/dev\//.test(file))) return false
  return plainWords(args).every(word => {
    const value = /^[\w.]+[:+?]?=(.*)$/s.exec(word)?.[1] ?? ''
    return !/\$[({]|`/.test(word) && !/^[^-\s].*\s/.test(value) && !neverUnasked.has(value)
  })
}

const programs = new Map<string, Program>([['git', git]])
const withCommands = new Set<string>()
for (const [names, program = {}] of table) {
  const [before = '', commands] = names.split(': ')
  if (commands === undefined) for (const name of names.split(/\s+/)) programs.set(name, program)
  for (const parent of commands ? before.split(', ') : []) {
    withCommands.add(parent).add(parent.split(' ')[0] ?? '')
    for (const name of commands?.split(/\s+/) ?? []) programs.set(`${parent} ${name}`, program)
  }
}

/** One program, or one of its commands, with what it gets. */
export interface Call {
  program: Program
  words: string[]
}

/** What is known of a program with these words; first come those before its command. Null when nothing is known. */
export function findProgram(name: string, words: readonly string[]): Call[] | null {
  const calls: Call[] = []
  let key = name
  let rest = [...words]
  while (withCommands.has(key)) {
    const program = programs.get(key) ?? {}
    const at = readArguments(rest, program.takes).find(({ option }) => option === '')?.at ?? rest.length
    calls.push({ program, words: rest.slice(0, at) })
    if (at === rest.length) return calls // alone it only shows its help, or how things stand
    key = `${key} ${rest[at]}`
    rest = rest.slice(at + 1)
  }
  const program = programs.get(key)
  return program ? [...calls, { program, words: rest }] : null
}
