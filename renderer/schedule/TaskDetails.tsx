/*
 * Lays out one scheduled task in full: what it is told to do, the scopes it may use without
 * asking, and up to twelve entries from the front of its history. The task comes in as a prop and
 * is never altered here. Withdrawing a scope sends a request whose promise goes to changeTask,
 * which toasts a refusal and reloads the tasks either way, so a row goes only when a new task prop
 * arrives without that scope.
 */
import type { ScheduledTask, TaskRunEntry } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'
import { formatDateTime } from '../content/texts/time-labels'
import { CloseIcon } from '../kit/icons'
import { ScrollingText } from '../kit/ScrollingText'
import { ipcClient, openConversation, openSchedules, useStore } from '../state'
import { changeTask } from './change-task'
import { allowScopeLabel, runLabel } from './labels'

/** What a task does, what it may do unasked, and how its last runs went. */
export function TaskDetails({ task: { id, description, prompt, allow = [], history } }: { task: ScheduledTask }) {
  // Undefined until settings are there. allowScopeLabel then uses its empty default list, so
  // "mcp:files" is labelled with the id "files" instead of the server's name.
  const servers = useStore(({ settings }) => settings?.mcp?.servers)
  return (
    <div className="task-details">
      {description && <p>{description}</p>}
      <ScrollingText className="task-prompt">{prompt}</ScrollingText>
      {allow.length > 0 && (
        <>
          <h3>{translate('总是允许')}</h3>
          <ul className="task-scopes">
            {allow.map(scope => (
              <li key={scope}>
                <span className="ell">{allowScopeLabel(scope, servers)}</span>
                <button
                  type="button"
                  aria-label={translate('{0}：{1}', translate('不再总是允许'), allowScopeLabel(scope, servers))}
                  data-tip={translate('不再总是允许')}
                  onClick={() => void changeTask(ipcClient.scheduleRevoke(id, scope))}
                >
                  <CloseIcon />
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
      <h3>{translate('运行记录')}</h3>
      {history.length === 0 && <p className="task-no-runs">{translate('还没有运行过')}</p>}
      <ul>
        {history.slice(0, 12).map((entry, index) => (
          <Run key={index} entry={entry} />
        ))}
      </ul>
    </div>
  )
}

function Run({ entry }: { entry: TaskRunEntry }) {
  const { at, status, convId } = entry
  // Closes the schedule window first, as it would otherwise stay open over the conversation. The
  // id is a parameter because convId may be missing here; the check around the button guarantees
  // it.
  const show = (id: string) => {
    openSchedules(null)
    void openConversation(id)
  }
  return (
    <li className="task-run" data-status={status}>
      <time className="num">{formatDateTime(at)}</time>
      <span className="ell">{runLabel(entry)}</span>
      {convId && (
        <button type="button" className="link-button" onClick={() => show(convId)}>
          {translate('打开对话')}
        </button>
      )}
    </li>
  )
}
