/*
 * Shows how the last learning from a chat went and offers to repeat it when it failed. The report
 * is loaded again when `learnRev` in the store moves on, while a running learning takes the place
 * of the report. A retry goes through the store, so its progress comes back by the same route.
 */
import type { LearnReport } from '../../../shared/memory'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { relativeTime } from '../../content/texts/time-labels'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { SettingRow } from '../../kit/forms/SettingRow'
import { ipcClient, learnNow, showToast, useStore } from '../../state'

export function LastLearnStatus() {
  const isLearning = useStore(({ learning }) => Object.keys(learning).length > 0)
  const revision = useStore(state => state.learnRev)
  const report = useLoaded(ipcClient.memoryLastLearn, revision).value
  const isThere = useStore(({ convs }) => convs.some(({ id }) => id === report?.convId))
  // Holds the id of the chat to retry, or something falsy. A chat that is no longer in the list
  // cannot be learned from again, so it gets no button.
  const failedOn = !isLearning && isThere && report?.ok === false && report.convId
  return (
    <SettingRow label={translate('上次学习')} hint={isLearning ? <Learning /> : <Report report={report} />}>
      {failedOn && (
        <Button size="sm" onClick={() => void retry(failedOn)}>
          {translate('再试一次')}
        </Button>
      )}
    </SettingRow>
  )
}

async function retry(convId: string): Promise<void> {
  const { error } = await learnNow(convId)
  if (error) showToast(error, 'error')
}

function Learning() {
  return (
    <span className="memory-learning">
      <span className="spin" />
      {translate('正在从对话里学习…')}
    </span>
  )
}

function Report({ report }: { report: LearnReport | null | undefined }) {
  // Null means that nothing was ever learned. Undefined means that the report has not arrived, and
  // then nothing is claimed.
  if (!report) return report === null && translate('还没有学习过')
  const { ok, model, failed = [] } = report
  // These are the models that were tried in vain. Of their errors only the last is shown.
  const tried = failed.map(one => modelLabel(one.model)).join(translate('、'))
  return (
    <span className={classNames('memory-report', !ok && 'failed')}>
      <span>{outcomeOf(report)}</span>
      {model && ` · ${modelLabel(model)}`}
      {tried && <small>{translate('先试了 {0}，没成功（{1}）', tried, failed.at(-1)?.error ?? '')}</small>}
    </span>
  )
}

function outcomeOf({ at, ok, convTitle, added = 0, removed = 0, error }: LearnReport): string {
  const when = `${relativeTime(at)} · `
  const chat = convTitle ? translate('「{0}」', convTitle) : translate('一段对话')
  if (!ok) return translate('{0}看{1}时没成功：{2}', when, chat, error || translate('未知原因'))
  if (added + removed === 0) return translate('{0}看了{1}，没有新的值得记住的', when, chat)
  // Reached only when something changed: added 0 and removed 2 still reads as 0 noted, followed by
  // 2 deleted.
  return translate('{0}从{1}记下 {2} 条', when, chat, added) + (removed > 0 ? translate('，删掉 {0} 条', removed) : '')
}
