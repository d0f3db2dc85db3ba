import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { enginesFromPackages } from '../../safety/engines.fixture'
import { afterAMinute } from '../../shell/in-thread.fixture'
import { Workspace } from '../workspace.fixture'
import { checkChangedFiles } from './check-changed-files'
import { type ChangedWork, planChangeCheck } from './plan-change-check'
import { runChangeCheck } from './run-change-check'
import { detectTestCommand, isProjectCheckCommand } from './test-command'

enginesFromPackages()
const { signal } = new AbortController()

/** Files after a change, and what stood in some of them before. */
function changedSpace(files: Record<string, string>, before: Record<string, string>) {
  const space = new Workspace(files)
  const changed = new Map(
    Object.keys(files).map(name => {
      const text = before[name]
      if (text === undefined) return [space.path(name), {}]
      const backup = join(space.base, `1-ab-${name}`)
      writeFileSync(backup, text)
      return [space.path(name), { backup }]
    }),
  )
  return { space, changed }
}

async function problemsIn(files: Record<string, string>, before: Record<string, string> = {}) {
  const { space, changed } = changedSpace(files, before)
  const problems = await checkChangedFiles([...changed.keys()], changed, signal)
  return problems.map(problem => problem.replace(space.path('/'), ''))
}

test('broken files are found, with the place and what is wrong', async () => {
  const loose = '{\n  // for people\n  "a": [1, 2,],\n}\n'
  expect(
    await problemsIn({
      'data.json': '{\n  "a": 1,\n}',
      'cut.json': '{\n  "a": [1',
      'tsconfig.json': loose,
      'a.js': 'const a = 1\nconst a = 2\n',
      'module.js': 'import fs from "node:fs"\nexport const a = fs\n',
      'bad-module.js': 'export const a = 1\nexport const = 2\n',
      'page.js': 'const a = () => <b>hi</b>',
      'html.js': "list.innerHTML = '<b>hi</b>'\nconst = 1\n",
    }),
  ).toEqual([
    expect.stringMatching(
      /^data\.json:3: JSON 多了逗号，或者属性名没有加双引号（Expected double-quoted property name）$/,
    ),
    expect.stringMatching(/^cut\.json:2: JSON 内容不完整/),
    expect.stringMatching(/^a\.js:2: SyntaxError: /),
    expect.stringMatching(/^bad-module\.js:2: SyntaxError: /),
    expect.stringMatching(/^html\.js:2: SyntaxError: /),
  ])
})

test('what was broken before the task is nobody’s fault now', async () => {
  const broken = { 'a.json': '{', 'tsconfig.json': '{ /* */ ', 'a.js': 'const' }
  expect(await problemsIn(broken, broken)).toEqual([])
})

test.skipIf(spawnSync('python3', ['--version']).status !== 0)('Python files are read by Python', async () => {
  // Many installations complain at every start.
  vi.stubEnv('PYTHONWARNINGS', 'nonsense')
  onTestFinished(() => void vi.unstubAllEnvs())
  const warned = 'import re\nre.compile("\\d")\n'
  const files = { 'a.py': `${warned}def f(:\n`, 'fine.py': warned, 'was-broken.py': 'def' }
  expect(await problemsIn(files, { 'was-broken.py': 'def' })).toEqual([
    expect.stringMatching(/^a\.py:3: .*（Python 语法错误）$/),
  ])
})

test('the tests of a project are found', async () => {
  const script = (test: string) => JSON.stringify({ scripts: { test } })
  const pytest = `${process.platform === 'win32' ? 'python' : 'python3'} -m pytest -q`
  const ownPython = join('venv', process.platform === 'win32' ? 'Scripts/python.exe' : 'bin/python')
  const django = "os.environ.setdefault('DJANGO_SETTINGS_MODULE', 'shop.settings')"
  const cases: [Record<string, string>, string | null][] = [
    [{ 'package.json': script('vitest'), 'node_modules/x': '', 'yarn.lock': '' }, 'yarn test'],
    [{ 'package.json': script('vitest'), 'node_modules/x': '', 'bun.lock': '' }, 'bun run test'],
    [{ 'package.json': script('react-scripts test'), 'node_modules/x': '' }, 'npm test -- --watchAll=false'],
    [{ 'package.json': script('ng test'), 'node_modules/x': '', 'yarn.lock': '' }, 'yarn test --watch=false'],
    [{ 'package.json': script('jest --watch'), 'node_modules/x': '' }, null],
    [{ 'package.json': script('jest --watch=false'), 'node_modules/x': '' }, 'npm test'],
    [{ 'package.json': script('vitest') }, null],
    [{ 'package.json': script('echo "Error: no test specified"'), 'node_modules/x': '' }, null],
    [{ 'tests/test_a.py': '' }, pytest],
    [{ 'tests/test_a.py': '', 'uv.lock': '' }, 'uv run python -m pytest -q'],
    [{ 'tests/test_a.py': '', 'uv.lock': '', [ownPython]: '' }, `${ownPython} -m pytest -q`],
    [{ 'tests/test_a.py': '', 'manage.py': django }, pytest.replace('-m pytest -q', 'manage.py test')],
    [{ 'tests/test_a.py': '', 'manage.py': django, 'pytest.ini': '' }, pytest],
    [{ 'test_a.py': 'import a\n\ndef test_sum():\n', 'a.py': '' }, pytest],
    [{ 'test_a.py': 'def test_sum():\n', 'test_camera.py': 'open_camera()\n' }, null],
    [{ 'package.json': '{', 'Cargo.toml': '' }, 'cargo test'],
    [{ 'a.txt': '' }, null],
  ]
  for (const [files, command] of cases) expect(await detectTestCommand(new Workspace(files).root)).toBe(command)
})

test('tests run, unless only the model can tell whether they may; without any, the syntax is checked', async () => {
  const plan = async (files: Record<string, string>, more: Partial<ChangedWork> & { file?: string } = {}) => {
    const { file = 'a.js', ...others } = more
    const space = new Workspace({ [file]: '', ...files })
    const work = { commands: true, said: 'Correct the sum.', modelTest: null, ...others }
    const roots = [...(more.roots ?? []), space.root]
    const found = await planChangeCheck({ ...work, roots, changed: new Map([[space.path(file), {}]]) })
    const untested = found?.untested?.replace(space.root, '…').replaceAll('\\', '/')
    return found && (untested ?? found.command?.command.replace(/^/, 'runs ') ?? 'syntax')
  }
  const go = { 'go.mod': '' }
  expect(await plan(go)).toBe('runs go test ./...')
  expect(await plan(go, { said: 'Fix the failing test' })).toBe('`go test ./...`')
  expect(await plan(go, { said: '别运行它' })).toBe('`go test ./...`')
  expect(await plan({ ...go, 'AGENTS.md': 'Tests live beside their code.' })).toBe('`go test ./...`')
  expect(await plan(go, { file: 'rules.xlsx' })).toBeNull()
  expect(await plan({ 'AGENTS.md': 'Not `npm run test:watch`, but `make check`.' })).toBe('`make check`')
  const below = { 'shop/go.mod': '', 'shop/AGENTS.md': 'Be kind.' }
  expect(await plan(below, { file: 'shop/src/a.go' })).toBe('`go test ./...` with cwd `…/shop`')
  const notes = new Workspace({ 'a.txt': '' }).root
  expect(await plan(go, { said: 'Fix the test', roots: [notes] })).toBe('`go test ./...` with cwd `…`')

  const [build, make] = ['tsc --noEmit', 'make check'].map(command => ({ modelTest: { command, ok: true } }))
  expect(await plan(go, build)).toBe('runs go test ./...')
  expect(await plan({}, build)).toBe('syntax')
  expect(await plan({ 'AGENTS.md': 'Run `make check`.' }, make)).toBe('syntax')

  expect(await plan({})).toBe('syntax')
  for (const file of ['backup.sh', 'notes.md', 'prices.csv']) expect(await plan({}, { file })).toBeNull()
})

test('a conflict marker that a change has left or brought is told, whatever the tests say', async () => {
  const [both, last] = ['<<<<<<< main\na = 1\n=======\na = 2\n>>>>>>> mine\n', 'a = 2\n>>>>>>> mine\n']
  const files = { 'a.py': last, 'new.ts': last, 'README.md': last, 'fixture.js': `${both}\n`, 'git.md': both }
  const before = { 'a.py': both, 'README.md': both, 'fixture.js': both, 'git.md': 'About git' }
  const { space, changed } = changedSpace(files, before)
  const modelTest = { command: 'npm test', ok: true }
  const work = { roots: [space.root], changed, commands: true, said: '', modelTest }
  const plan = await planChangeCheck(work)
  expect(plan).toEqual({ files: ['a.py', 'new.ts', 'README.md'].map(name => space.path(name)) })
  const problems = await checkChangedFiles(plan?.files ?? [], changed, signal)
  expect(problems).toEqual(plan?.files.map(path => expect.stringContaining(`${path}: 文件里留有合并冲突标记`)))
  // Merged to the end, but wrongly
  expect(await problemsIn({ 'a.js': 'a = = 2\n' }, { 'a.js': both })).toHaveLength(1)
})

test('commands that check a project are known', () => {
  const checks = [
    'cd app && npm  test',
    'python3 -m pytest -x',
    'make',
    'make runtime-tests',
    './gradlew test',
    'FOO=1; tsc',
    'pytest -k "a|b" 2>&1 && ls;',
    'make clean && poetry run pytest',
    'npm t',
    'CI=1 npm test',
    'tox -e py312',
    'node --import tsx --test',
    './mvnw test',
    '.\\gradlew.bat test',
    '.venv/bin/python manage.py test shop',
    './node_modules/.bin/vitest run',
    'pytest -q && app --help | grep -A1 unique',
  ]
  const others = [
    'ls',
    'npm install',
    'makeup',
    'cat pytest.ini',
    'echo make',
    'tsc | tail',
    'tsc || true',
    'tsc; ls',
    'tsc && ls | wc; ls',
    'make clean',
    'make run PORT=80',
    'mvn spring-boot:run',
    './gradlew bootRun',
    'pytest --version',
    './make-slides.py',
    'python manage.py runserver',
    'tox -l',
    'node test.js',
  ]
  expect([checks.filter(isProjectCheckCommand), others.filter(isProjectCheckCommand)]).toEqual([checks, []])
})

test.skipIf(lacks.shell).each([
  ['echo ran', 'echo ran 通过'],
  ['seq 30; echo git is not installed; exit 1', /没通过（退出码 1）$/],
  ['echo No module named pytest; exit 1', /^没能运行.*；1 个文件的语法没问题$/],
  ['echo "\'jest\' is not recognized as an internal or external command,"; exit 1', /^没能运行/],
  ['echo "error: unrecognized arguments: --cov"; echo "  inifile: /a/tox.ini"; exit 4', /^没能运行/],
  ['echo Ran 0 tests in 0.000s; echo OK', '1 个文件的语法没问题'],
  ['echo no tests ran; exit 5', '1 个文件的语法没问题'],
])('tests that end with: %s', async (command, label) => {
  const { root, context } = new Workspace({ 'a.json': '{}' })
  const plan = { files: [join(root, 'a.json')], command: { command, cwd: root } }
  const { meta } = await runChangeCheck(plan, { ...context, mode: 'full', changed: new Map(), progress() {} })
  expect(meta.label).toMatch(label)
})

test('a file that takes hours to check is given up, and isn’t said to be fine', async () => {
  const space = new Workspace({ 'a.js': `${'\n'.repeat(390_000)}}` })
  const check = { ...space.context, mode: 'full', changed: new Map(), progress() {} } as const
  const { meta } = await afterAMinute(() => runChangeCheck({ files: [space.path('a.js')] }, check))
  expect(meta).toMatchObject({ skipped: true, label: expect.stringContaining('一分钟') })
})
