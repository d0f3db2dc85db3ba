/*
 * Shows the requests in progress above the latest finished ones, or a note when there are neither.
 * Running calls come from a hook of their own, finished ones from the records passed in. Both
 * kinds become rows that open their conversation, finished ones only as long as it is still in the
 * store.
 */
import { memo } from 'react'
import { formatClock, formatCompact } from '../../shared/basics/format'
import type { UsageRecord } from '../../shared/chat/usage'
import { modelLabel } from '../../shared/models/model-labels'
import { translate } from '../../shared/texts/translate'
import { mediaUsageText, usageKindLabels, usageTooltip } from '../content/texts/usage-texts'
import { classNames } from '../kit/class-names'
import { lastUsageRecord, useStore } from '../state'
import { ConversationRow } from './ConversationRow'
import { type StreamingCall, useStreamingCalls } from './use-streaming-calls'
import './LiveCalls.css'

/** The requests that run right now, and the latest ones before them. */
export function LiveCalls({ recent }: { recent: UsageRecord[] }) {
  // A conversation that is gone has no entry here, and its undefined title is what tells UsageRow
  // so.
  const titles = new Map(useStore(state => state.convs).map(({ id, title }) => [id, title]))
  // Takes the last 40 from the end of the list and turns them around, so the end of the list
  // stands on top.
  const latest = recent.slice(-40).toReversed()
  // Only a yes or no is selected, so the value stays the same while an answer streams on.
  const running = useStore(({ streaming }) => Object.keys(streaming).length > 0)
  return (
    <section>
      <h4>
        {translate('实时调用')}
        <i className="live-dot" />
      </h4>
      {running || latest.length > 0 ? (
        <div className="usage-rows">
          {running && <StreamingRows />}
          {latest.map(record => (
            <UsageRow
              key={record.id}
              record={record}
              fresh={record === lastUsageRecord()}
              title={record.convId === undefined ? undefined : titles.get(record.convId)}
            />
          ))}
        </div>
      ) : (
        <p className="usage-note">{translate('还没有调用记录。发一条消息试试，这里会实时出现。')}</p>
      )}
    </section>
  )
}

/**
 * The hook is called in here and not in LiveCalls, so that its updates render these rows again and
 * not the list of finished calls.
 */
function StreamingRows() {
  return useStreamingCalls().map(call => <StreamingRow key={call.convId} call={call} />)
}

function StreamingRow({ call: { convId, title, model, provider, out, secs } }: { call: StreamingCall }) {
  return (
    <ConversationRow className="call-row" convId={convId}>
      <span>
        <span className="spin" />
      </span>
      <span className="call-name">
        <b className="ell">{modelLabel(model, provider)}</b>
        <small className="ell">{title}</small>
      </span>
      <span className="call-kind">{translate('进行中 {0}s', Math.floor(secs))}</span>
      <span>—</span>
      <span data-tip={translate('正在生成，结束后换成服务商返回的准确数字')}>≈{formatCompact(out)}</span>
    </ConversationRow>
  )
}

interface UsageRowProps {
  record: UsageRecord
  /** The record has just come in. */
  fresh: boolean
  /** The title of its conversation, if that is still there. */
  title?: string
}

/**
 * The props are a record, a flag and a string, which memo compares one by one. When a request
 * comes in, rows whose record, flag and title are unchanged are not rendered again.
 */
const UsageRow = memo(function UsageRow({ record, fresh, title }: UsageRowProps) {
  const { t, model, provider, providerId, kind, aborted, estimated, input, output, convId } = record
  // Widened to plain strings, so that a kind without a label shows its own name.
  const labels: Record<string, string> = usageKindLabels
  // Each part after the first brings its own separator. Those that do not apply are falsy and drop
  // out before the parts are joined with nothing between them.
  const about = [
    translate(labels[kind] ?? kind),
    mediaUsageText(record) && ` · ${mediaUsageText(record)}`,
    aborted && translate(' · 已停止'),
    estimated && translate(' · 估算'),
  ]
  // Without a title the id is held back, which makes the row plain text and not a button. An empty
  // title still counts as one, so the check is for undefined.
  return (
    <ConversationRow
      className={classNames('call-row', fresh && 'fresh')}
      convId={title === undefined ? undefined : convId}
      tip={usageTooltip(record)}
    >
      <time>{formatClock(t)}</time>
      <span className="call-name">
        <b className="ell">{modelLabel(model, providerId ?? provider)}</b>
        <small className="ell">{title === undefined ? provider : `${provider} · ${title}`}</small>
      </span>
      <span className="call-kind">{about.filter(Boolean).join('')}</span>
      <span>↑{formatCompact(input)}</span>
      <span>↓{formatCompact(output)}</span>
    </ConversationRow>
  )
})
