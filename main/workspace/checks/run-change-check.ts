import { lastCharacters } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { VerifyMeta } from '../../../shared/workspace'
import { type Approver, approveCommand } from '../approve-action'
import { ShellProcess } from '../commands/shell-process'
import { failureText } from '../failure-text'
import type { OwnFiles } from '../own-files'
import { type ChangedFiles, checkChangedFiles } from './check-changed-files'
import type { ChangeCheckPlan } from './plan-change-check'

const timeLimitSec = 300

export interface ChangeCheckContext extends Approver {
  roots: readonly string[]
  changed: ChangedFiles
  own?: OwnFiles
  signal: AbortSignal
  /** Output of the tests as it comes. */
  progress(text: string): void
}

export interface ChangeCheck {
  meta: VerifyMeta
  /** For the model, which then goes on. */
  feedback?: string
}

/** Runs the project's tests. When they can't be run, the syntax of the changed files is checked instead. */
export async function runChangeCheck(plan: ChangeCheckPlan, context: ChangeCheckContext): Promise<ChangeCheck> {
  if (plan.modelRan) {
    const { modelRan: command, files } = plan
    return { meta: { kind: 'verify', ok: true, label: translate('{0} 已通过', command), command, files } }
  }
  const tests = plan.command ? await runTests(plan.command, context) : plan.untested ? translate('还没测试') : ''
  return typeof tests === 'string' ? checkSyntax(plan, tests, context) : tests
}

/** How the tests went, or why they did not run, for the user. */
async function runTests(
  { command, cwd }: { command: string; cwd: string },
  context: ChangeCheckContext,
): Promise<ChangeCheck | string> {
  const { signal, progress } = context
  const mayRun = await approveCommand(context, translate('检查这次修改'), command, cwd)
  if (signal.aborted) return stopped()
  if (!mayRun) return translate('没有运行测试（你没有允许）')

  const { code, output, timedOut } = await runShellCommand(command, {
    cwd,
    timeoutSec: timeLimitSec,
    signal,
    onText: progress,
  })
  const ran = { command, cwd, output: endOf(output, 60_000) }
  if (signal.aborted) return stopped(ran)
  const result = (ok: boolean, label: string): VerifyMeta => ({ kind: 'verify', ok, label, ...ran, exitCode: code })
  if (timedOut) return { meta: result(false, translate('{0} 超过 5 分钟，已停止', command)) }
  const isBrief = output.trim().split('\n').length <= mostLinesWithoutTests
  const ranNone = isBrief && /^Ran 0 tests/m.test(output) // Python's own tests then call it a success
  if (code === 0 && !ranNone) return { meta: result(true, translate('{0} 通过', command)) }
  if (isBrief && noTests.test(output)) return translate('没有找到测试')
  if (code === 9009 || code === 127 || (isBrief && missingTool.test(output))) {
    return translate('没能运行 {0}（这台电脑上缺少需要的工具）', command)
  }
  return {
    meta: result(false, translate('{0} 没通过（退出码 {1}）', command, code ?? '?')),
    feedback: [
      `[Tavrin: After your changes, Tavrin ran \`${command}\` (in ${cwd}) to check them. It failed with exit code ${code}. If your changes caused this, fix it now. If it has nothing to do with them (it failed before as well, or something is missing on this computer), do not try to fix it: just tell the user briefly. The end of the output:]`,
      fenced(endOf(output.trim(), 6000)),
    ].join('\n\n'),
  }
}

/** No line of backticks in the text closes it. */
function fenced(text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(run => run.length))
  const fence = '`'.repeat(longest + 1)
  return [fence, text, fence].join('\n')
}

/** Tests that have run write more, and may say the same of something else. */
const mostLinesWithoutTests = 20

/** To pytest, Jest, Vitest and Mocha a project without tests has failed. */
const noTests = /no tests ran|^ran 0 tests|no tests? (?:files )?found/im

/** What shells and programs say when there is nothing to run the tests with. */
const missingTool = new RegExp(
  [
    'command not found',
    'not recognized as (?:a cmdlet|the name of a cmdlet|an internal or external command)',
    '不是内部或外部命令',
    '无法将.*识别为',
    `No module named '?"?pytest`,
    "Couldn't import Django",
    'unrecognized arguments: .*\\n *inifile: ', // the project's settings are for a plugin of pytest
    'Missing script',
    'ERR_PNPM_NO_SCRIPT',
    'is not installed',
    'was not found; run without arguments',
    'executable file not found',
    'No such file or directory.*(?:python|node|go|cargo)',
  ].join('|'),
  'i',
)

async function checkSyntax({ files, command }: ChangeCheckPlan, note: string, context: ChangeCheckContext) {
  const { changed, signal } = context
  if (files.length === 0) return { meta: skipped(note, command?.command) }
  const problems = await checkChangedFiles(files, changed, signal).catch(failureText)
  if (signal.aborted) return stopped()
  if (typeof problems === 'string') return { meta: skipped(problems) }
  const before = note && translate('{0}；', note)
  if (problems.length === 0) {
    const label = translate('{0}{1} 个文件的语法没问题', before, files.length)
    return { meta: { kind: 'verify', ok: true, label, files } } satisfies ChangeCheck
  }
  return {
    meta: {
      kind: 'verify',
      ok: false,
      label: translate('{0}发现 {1} 处问题', before, problems.length),
      files,
      problems,
    },
    feedback: [
      '[Tavrin: Tavrin checked the files you changed and found problems. Fix them now (read the lines around each one first), then tell the user briefly:]',
      ...problems.map(problem => `- ${problem}`),
    ].join('\n'),
  } satisfies ChangeCheck
}

function skipped(note: string, command?: string): VerifyMeta {
  const label = note || translate('这类文件没有语法检查')
  return { kind: 'verify', ok: true, label, skipped: true, ...(command && { command }) }
}

function stopped(ran?: Pick<VerifyMeta, 'command' | 'cwd' | 'output'>): ChangeCheck {
  const label = translate('已停止')
  return { meta: { kind: 'verify', ok: false, label, error: label, ...ran } }
}

function endOf(text: string, length: number): string {
  return text.length > length ? `…\n${lastCharacters(text, length)}` : text
}

/** Runs a command line to its end. It is killed when the time is up or the signal comes. */
async function runShellCommand(
  command: string,
  options: { cwd: string; timeoutSec: number; signal: AbortSignal; onText(text: string): void },
) {
  const { cwd, timeoutSec, signal, onText } = options
  signal.throwIfAborted()
  const shell = new ShellProcess(command, cwd)
  shell.onText = onText
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    shell.kill()
  }, timeoutSec * 1000)
  const stop = () => shell.kill()
  signal.addEventListener('abort', stop)
  const code = await shell.done
  clearTimeout(timer)
  signal.removeEventListener('abort', stop)
  return { code, output: shell.output.text, timedOut }
}
