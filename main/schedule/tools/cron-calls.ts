/*
 * Carries out the model's calls on one conversation's scheduled prompts and on its loop, and words
 * the answers. The question to the user and the creation read the arguments through the same
 * helper, so both describe the same plan; they do so separately, and "in N minutes" counts anew
 * from the creation. Where the store returns a string instead of an entry, that is a refusal:
 * creating passes it on as the answer, and asking drops the question.
 */
import { formatClock, localTime } from '../../../shared/basics/format'
import { asText, ellipsize } from '../../../shared/basics/values'
import { nextCronMatch } from '../../../shared/cron/cron'
import { describeCron, describeRepeated, describeSchedule, namedTime } from '../../../shared/cron/describe'
import type { ConversationCron } from '../../../shared/schedule'
import type { WriteApproval } from '../../../shared/tools/tool'
import { approvalOfPlan, comingTimes, type ScheduleAnswer, type ScheduleCall } from './schedule-call'

const onlyWhileOpen = 'once — lost if Tavrin is closed then, where a scheduled task would be made up'

/**
 * "in 2.5 minutes" gives `at` = now + 150,000 ms and no `cron`, and makes a one-time reminder even
 * if `recurring` is true. Other texts go on unchecked as `cron`, for the store to judge; they
 * recur unless `recurring` is exactly false.
 */
function wishOf({ args, now, mode }: ScheduleCall) {
  const time = asText(args.cron)
  const [, minutes] = /^\s*in (\d+(?:\.\d+)?) min/i.exec(time) ?? []
  const recurring = args.recurring !== false && !minutes
  const kind = recurring ? ('cron' as const) : ('reminder' as const)
  const when = minutes ? { at: now() + Number(minutes) * 60_000 } : { cron: time }
  return { ...when, prompt: asText(args.prompt), title: asText(args.title), recurring, kind, wsMode: mode }
}

/**
 * What comes again and again asks first: its words may be those of a page. A reminder that sets the next one comes again,
 * too, also when the end of a command that it has started does so.
 */
export function approvalOfCron(call: ScheduleCall): WriteApproval | undefined {
  const { crons, convId, ledger, now } = call
  const planned = crons.plan(convId, wishOf(call))
  // Nothing would be scheduled, so there is nothing to ask; the reason reaches the model through
  // createCron.
  if (typeof planned === 'string') return undefined
  if (!planned.recurring && !ledger.fromReminder) return undefined
  return approvalOfPlan(planned.title, timesOf(planned, now()), planned.prompt)
}

const timesOf = (cron: ConversationCron, now: number) =>
  cron.recurring ? describeRepeated(cron) : describeSchedule({ kind: 'once', at: namedTime(cron) }, now)

export function createCron(call: ScheduleCall): ScheduleAnswer {
  const { crons, convId, now } = call
  const made = crons.create(convId, wishOf(call))
  if (typeof made === 'string') return made
  // A reminder set by "in N minutes" may have no expression, hence the empty default.
  const { id, cron = '', prompt, title, recurring } = made
  const nextAt = namedTime(made)
  const label = timesOf(made, now())
  const rhythm = recurring ? `"${cron}" (${label}), recurring — it ends by itself in 7 days` : onlyWhileOpen
  // A one-time prompt gives null for what follows, so only its own time is named.
  const text = `Scheduled ${id}: ${rhythm}; next fires ${localTime(nextAt)} (local time), ${comingTimes(nextAt, now(), time => (recurring ? nextCronMatch(cron, time) : null))}. It comes back into this conversation as a new message; the user can cancel it in the task panel (or you, with cron_delete).`
  return { text, id, label, nextAt, prompt, recurring, ...(title && { title }) }
}

export function listCrons({ crons, convId }: ScheduleCall): ScheduleAnswer {
  const list = crons.list(convId)
  const loop = crons.loopOf(convId)
  const lines = list.length > 0 ? list.map(cronLine) : ['Nothing is scheduled in this conversation.']
  // The loop is no entry of the list: its line isn't in `count`, and it can follow "Nothing is
  // scheduled".
  if (loop) lines.push(`A self-paced loop is going on: "${ellipsize(loop.prompt, 200)}".`)
  return { text: lines.join('\n'), count: list.length }
}

function cronLine({
  id,
  kind,
  cron,
  recurring,
  reason = '',
  waits,
  nextAt,
  expiresAt,
  prompt,
}: ConversationCron): string {
  const rhythm = cron ? `"${cron}" ${recurring ? 'recurring' : 'once'}` : 'once'
  const what = kind === 'wakeup' ? `the loop's next iteration (${reason})` : rhythm
  const end = expiresAt ? `, ends ${localTime(expiresAt)}` : ''
  // An entry that waits has come due during a turn, so a next time would mislead.
  const next = waits
    ? 'due now, comes when this turn has ended'
    : `next ${localTime(namedTime({ kind, cron, nextAt }))}`
  return `${id} — ${what}, ${next}${end}: ${ellipsize(prompt, 200)}`
}

export function deleteCron({ crons, convId, args }: ScheduleCall): ScheduleAnswer {
  const id = asText(args.id).trim()
  const gone = crons.remove(convId, id)
  if (!gone) return `Error: there is no scheduled prompt "${id}" in this conversation.`
  return { text: `Cancelled ${id}.`, id, prompt: gone.prompt, ...(gone.cron && { label: describeCron(gone.cron) }) }
}

export function scheduleWakeup({ crons, convId, args, now }: ScheduleCall): ScheduleAnswer {
  const reason = asText(args.reason).slice(0, 200)
  // Comes before the delay is looked at, so that stopping needs no `delaySeconds`.
  if (args.stop === true) {
    crons.stopLoop(convId)
    return { text: 'The loop has ended.', op: 'stop', reason }
  }
  const made = crons.wakeup(convId, args.delaySeconds, reason)
  if (typeof made === 'string') return made
  const { id, nextAt } = made
  // Counted from the time that the store has set, not from the delay asked for: 90,400 ms ahead
  // reads "in 90 s".
  const text = `Next iteration at ${formatClock(nextAt)} (in ${Math.round((nextAt - now()) / 1000)} s).`
  return { text, id, nextAt, reason }
}
