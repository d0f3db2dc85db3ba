/*
 * Shows a check of changed files as one step: its title, icon and class tell the outcome, its body
 * the findings. VerifyCard reads the call's meta and falls back on the arguments for the command
 * and the files. From the meta and the status it works out passed, failed and skipped, which steer
 * the look. verifyTitle and verifyDetail put the same state into words, and VerifyDetails fills
 * the body.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { VerifyMeta } from '../../../shared/workspace'
import { displayPath, useWorkspaceFolders } from '../../content/steps/paths'
import { Terminal } from '../../content/steps/Terminal'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { classNames } from '../../kit/class-names'
import { CheckIcon, CodeIcon, DeniedIcon, VerifyIcon, WarningIcon } from '../../kit/icons'
import './VerifyCard.css'

/** The check of changed files at the end of a task. */
export const VerifyCard = memo(function VerifyCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<VerifyMeta>(part, 'verify')
  const args = parseToolArgs(part.args)
  // An empty command in the meta gives way to the argument, while an empty file list in the meta
  // stands as it is.
  const command = meta?.command || textArg(args, 'command')
  const files = meta?.files ?? (Array.isArray(args.files) ? args.files.map(String) : [])
  const running = part.status === 'running'
  // Live output comes from the call itself; once it has ended only the output kept in the meta
  // counts.
  const output = (running ? part.output : meta?.output) ?? ''
  const problems = meta?.problems ?? []
  // With ok true but no command, neither passed nor failed holds: the step gets CodeIcon and the
  // title 已检查, but no check mark.
  const passed = meta?.ok === true && !meta.skipped && Boolean(meta.command) // a syntax check proves little
  const failed = meta?.ok === false && !meta.skipped && !meta.error // one that was stopped has found nothing
  const skipped = Boolean(meta?.skipped) || part.status === 'denied'
  // While the check runs, files alone do not fill the body, since the detail line already gives
  // their number or the command.
  const hasContent = output !== '' || (!running && (problems.length > 0 || files.length > 0))
  // Skipped comes first, because a denied call counts as skipped whatever its meta says of ok. A
  // call without meta keeps the neutral VerifyIcon.
  const Icon = skipped ? DeniedIcon : failed ? WarningIcon : passed || !meta ? VerifyIcon : CodeIcon
  return (
    <ToolStep
      part={part}
      className={classNames('work verify', passed && 'passed', failed && 'failed', skipped && 'skipped')}
      icon={<Icon />}
      verb={translate(verifyTitle(part, { failed, skipped, command }))}
      detail={verifyDetail(part, meta, command, files.length)}
      // The words say how it went; only tests that passed get their mark.
      status={
        running || part.status === 'waiting' ? undefined : passed ? (
          <CheckIcon className="verify-passed" weight="bold" />
        ) : (
          ''
        )
      }
      reveal={failed && !meta?.known}
    >
      {hasContent && (
        <VerifyDetails
          problems={problems}
          files={files}
          output={output}
          command={command}
          cwd={meta?.cwd}
          running={running}
        />
      )}
    </ToolStep>
  )
})

/**
 * Gives the untranslated text, which the caller passes to translate. The status is asked before
 * the flags, so a check that waits or runs is never given a result.
 */
function verifyTitle(
  { status }: ToolPart,
  { failed, skipped, command }: { failed: boolean; skipped: boolean; command: string },
): string {
  if (status === 'waiting') return '检查这次修改'
  if (status === 'running') return command ? '正在运行测试' : '正在检查修改'
  if (skipped) return '没有检查'
  if (failed) return '检查发现问题'
  // A result with an error of its own is not failed even when ok is false, so the status decides
  // here whether the check broke off.
  return status === 'error' ? '检查没完成' : '已检查'
}

function verifyDetail(part: ToolPart, meta: VerifyMeta | undefined, command: string, files: number) {
  if (part.status === 'running' || part.status === 'waiting') {
    return command ? <code>{command}</code> : translate('{0} 个文件', files)
  }
  // After the run the label of the check stands here; when it is missing or empty, the error of
  // the call takes its place.
  return meta?.label || part.meta?.error
}

interface VerifyDetailsProps {
  problems: string[]
  files: string[]
  output: string
  command: string
  cwd?: string
  running: boolean
}

function VerifyDetails({ problems, files, output, command, cwd, running }: VerifyDetailsProps) {
  const folders = useWorkspaceFolders()
  // VerifyCard draws this only when there is something to show, so without output and problems at
  // least one file is left to name.
  if (!output && problems.length === 0) {
    const names = files.map(file => displayPath(file, folders)).join(translate('、'))
    return <p className="tool-text">{translate('检查了：{0}', names)}</p>
  }
  return (
    <>
      {problems.length > 0 && (
        <ul className="verify-problems">
          {problems.map((problem, i) => (
            <li key={i}>{displayPath(problem, folders)}</li>
          ))}
        </ul>
      )}
      {output && <Terminal command={command} cwd={cwd} output={output} running={running} />}
    </>
  )
}
